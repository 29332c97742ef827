// The header of a DEM, and its placement, as properties.
#pragma once

#include "Pictor/Codecs/Dem/DemFormat.h"
#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"
#include "Pictor/Codecs/Georeference/PointProperties.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

class DEMDataSet;

enum class DemId : int {
    DescriptiveText = 1,
    Name, // this and the next have a name, but no frame lists them
    FreeText,
    SouthEastCorner,
    ProcessCode,
    SectionalIndicator,
    OriginCode,
    LevelCode,
    ReferenceSystem,
    Zone,
    PlanimetricUnits,
    ElevationUnits,
    Corner1, // clockwise from the south-west
    Corner2,
    Corner3,
    Corner4,
    MinElevation,
    MaxElevation,
    Angle, // degrees
    AccuracyRecord,
    Resolution,
    ZResolution,
    ProfileCount,
    SourceDate,
    RevisionDate,
    SuspectAndVoidAreas,
    VerticalDatum,
    HorizontalDatum,
    DataEdition,
    PercentVoid,
    VerticalDatumShift,
    // These are found by their property id, not by name.
    Member,
    Transparency,
    Correlation,
    SampleFormat,
    Association,
    VoidData,
};

// The name of each id from 1 to VerticalDatumShift.
inline constexpr int demPropertyNameTexts[] = {19200, 19202, 19204, 19206, 19208, 19210, 19212, 19214,
                                               19216, 19218, 19220, 19222, 19224, 19226, 19228, 19230,
                                               19232, 19234, 19236, 19238, 19240, 19242, 19244, 19300,
                                               19302, 19304, 19306, 19308, 19310, 19312, 19314};
static_assert(std::size(demPropertyNameTexts) == std::size_t(DemId::VerticalDatumShift));

enum class DemFrame : int { Elevations, Thumbnail };

// The second base of every property of this codec.
using DemProperty = PropertyCode<DemId>;
using DemStringProperty = CodedProperty<FormatCodecStringProperty, DemProperty>;
using DemIntProperty = CodedProperty<FormatCodecIntProperty, DemProperty>;
using DemDoubleProperty = CodedProperty<FormatCodecDoubleProperty, DemProperty>;
using DemBooleanProperty = CodedProperty<FormatCodecBooleanProperty, DemProperty>;
using DemDateProperty = CodedProperty<FormatCodecDateProperty, DemProperty>;
using DemPointProperty = CodedProperty<FormatCodecPointProperty, DemProperty>;
using DemLatLonProperty = CodedProperty<FormatCodecLatLonProperty, DemProperty>;
using DemExclusivePropertySet = CodedProperty<FormatCodecExclusivePropertySetInterface, DemProperty>;
using DemTransparency = CodedProperty<FormatCodecTransparency, DemProperty>;
using DemSampleFormat = CodedProperty<FormatCodecSampleFormatProperty, DemProperty>;
using DemAssociation = CodedProperty<FormatCodecAssociation, DemProperty>;
using DemVoidProperty = CodedProperty<ValuelessProperty, DemProperty>; // a member of a choice
using DemVizTransparency = DemTransparency;                            // of the thumbnail

// A float; Dem::voidElevation at first.
class DemVoidData : public ClonedProperty<DemVoidData, FormatCodecVoidDataProperty>, public DemProperty {
public:
    DemVoidData();
    bool setDataType(int type) override { return type == Float; }
};

// The placement that a DEM is written with. To be written it needs a `coordinateSystemText`, which becomes
// the file's name field, and an EPSG code that GeoReferenceNaming knows.
class DemCorrelation : public ClonedProperty<DemCorrelation, FormatCodecGeoCorrelation>, public DemProperty {
public:
    // In metres.
    DemCorrelation();
    // The data set has its grid.
    static DemCorrelation fromDataSet(const DEMDataSet& dataSet);
};

// The data set has its grid.
void addDemReadProperties(const DEMDataSet& dataSet, DemFrame frame, FormatCodecPropertySetIterator& list);
// Of these only the placement and the no-data value have an effect on the file.
void addDemWriteProperties(FormatCodecPropertySetIterator& list);

// --- The codes of a file beside those of a placement.

inline constexpr std::pair<Dem::Units, GroundUnits> demUnits[] = {
    {Dem::Units::Radians, GroundUnits::Radian},
    {Dem::Units::Feet, GroundUnits::UsSurveyFoot},
    {Dem::Units::Metres, GroundUnits::Metre},
    {Dem::Units::ArcSeconds, GroundUnits::ArcSecond}};
inline constexpr std::pair<Dem::ReferenceSystem, GeoProjectionKind> demReferenceSystems[] = {
    {Dem::ReferenceSystem::Geographic, GeoProjectionKind::Geographic},
    {Dem::ReferenceSystem::Utm, GeoProjectionKind::Utm},
    {Dem::ReferenceSystem::StatePlane, GeoProjectionKind::StatePlane}};
inline constexpr std::pair<Dem::HorizontalDatum, GeoDatum> demHorizontalDatums[] = {
    {Dem::HorizontalDatum::Nad27, GeoDatum::Nad27},
    {Dem::HorizontalDatum::Wgs72, GeoDatum::Wgs72},
    {Dem::HorizontalDatum::Wgs84, GeoDatum::Wgs84},
    {Dem::HorizontalDatum::Nad83, GeoDatum::Nad83},
    {Dem::HorizontalDatum::OldHawaii, GeoDatum::OldHawaiian},
    {Dem::HorizontalDatum::PuertoRico, GeoDatum::PuertoRico}};
inline constexpr std::pair<Dem::VerticalDatum, GeoVerticalDatum> demVerticalDatums[] = {
    {Dem::VerticalDatum::MeanSeaLevel, GeoVerticalDatum::MeanSeaLevel},
    {Dem::VerticalDatum::Ngvd29, GeoVerticalDatum::Ngvd29},
    {Dem::VerticalDatum::Navd88, GeoVerticalDatum::Navd88}};

} // namespace Pictor
