// What the header of a FAST-L7A scene says about one band, and its placement, as properties.
#pragma once

#include "Pictor/Codecs/Fast/FastDataSet.h"
#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

enum class FastCode : std::uint32_t {
    Member, // of a choice
    BandType,
    BandFilename, // the value is the name of the band file, the default its path
    ReqId,
    LocationFirst,
    AcquisitionDateFirst,
    LookAngle,
    LocationLast,
    ProductType,
    ProductSize,
    TypeOfProcessing,
    Resampling,
    Bias,
    Gain,
    MapProjectionType,
    Ellipsoid,
    Datum,
    UsgsParams,
    ZoneNum,
    CenterPixelNumber,
    CenterLineNumber,
    Offset,
    OrientationAngle,
    SunElevationAngle,
    SunAzimuthAngle,
    Correlation,
    Unused, // has a name, but no property
    SampleFormat,
};

// The name of each code from 1 on.
inline constexpr int fastPropertyNameTexts[] = {
    25235, 25246, 25192, 25194, 25196, 25198, 25200, 25202, 25208, 25213, 25218, 25230, 25232, 25108,
    25172, 25174, 25176, 25178, 25180, 25182, 25184, 25186, 25188, 25190, 25104, 25228, 25106};
static_assert(std::size(fastPropertyNameTexts) == std::size_t(FastCode::SampleFormat));

// For every code but Member.
constexpr int fastPropertyNameText(FastCode code) { return fastPropertyNameTexts[int(code) - 1]; }

// The second base of every property of this codec. Properties of one class differ in their code.
using FASTCustomProperty = PropertyCode<FastCode>;
using FASTStringProperty = CodedProperty<FormatCodecStringProperty, FASTCustomProperty>;
using FASTIntProperty = CodedProperty<FormatCodecIntProperty, FASTCustomProperty>;
using FASTDoubleProperty = CodedProperty<FormatCodecDoubleProperty, FASTCustomProperty>;
using FASTDateProperty = CodedProperty<FormatCodecDateProperty, FASTCustomProperty>;
using FASTChoice = CodedProperty<FormatCodecExclusivePropertySetInterface, FASTCustomProperty>;
using FASTVoidProperty = CodedProperty<ValuelessProperty, FASTCustomProperty>; // a member of a choice
using FASTSampleFormat = CodedProperty<FormatCodecSampleFormatProperty, FASTCustomProperty>;
using FASTCorrelation = CodedProperty<FormatCodecGeoCorrelation, FASTCustomProperty>;

// The parameters of the projection, as the header spells them.
class FASTUSGSParams : public ClonedProperty<FASTUSGSParams>, public FASTCustomProperty {
public:
    explicit FASTUSGSParams(const GeoHeader::Parameters& parameters);

    const GeoHeader::Parameters& parameters() const { return m_parameters; }

private:
    GeoHeader::Parameters m_parameters;
};

// Appends 26 properties; a band without bias and gain has 24.
void buildFASTPropertySet(const FASTDataSet& dataSet, const FASTDataSet::LocatedBand& band,
                          FormatCodecPropertySetIterator& list);

} // namespace Pictor
