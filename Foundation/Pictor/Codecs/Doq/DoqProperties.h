// What the header of a DOQ file says about the picture, and its placement, as properties.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Georeference/PointProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

class DoqHeader;

enum class DoqCode : std::uint32_t {
    Quadrangle = 1,
    PrimaryDatum,
    SecondaryDatum,
    NationList,
    StateList,
    RootMeanSquareError,
    ImageSource,
    SourceImageList,
    SourceDemDate,
    Agency,
    Producer,
    ProductionSystem,
    StandardVersion,
    MetadataDate,
    ProductionDate,
    CoordinateSystem,
    CoordinateZone,
    Member, // of a set
};

// The name of each code from 1 to CoordinateZone.
inline constexpr int doqPropertyNameTexts[] = {16115, 16149, 16151, 16173, 16171, 16175, 16121, 16183, 16145,
                                               16137, 16139, 16141, 16147, 16143, 16135, 16155, 16157};
static_assert(std::size(doqPropertyNameTexts) == std::size_t(DoqCode::CoordinateZone));

// The second base of every property of this codec but the placements.
using DoqProperty = PropertyCode<DoqCode>;
using DoqStringProperty = CodedProperty<FormatCodecStringProperty, DoqProperty>;
using DoqDateProperty = CodedProperty<FormatCodecDateProperty, DoqProperty>;
using DoqIntProperty = CodedProperty<FormatCodecIntProperty, DoqProperty>;
using DoqDoubleProperty = CodedProperty<FormatCodecDoubleProperty, DoqProperty>;
using DoqCoordinatePair = CodedProperty<FormatCodecPointProperty, DoqProperty>;
using DoqInternalLatLong = CodedProperty<FormatCodecLatLonProperty, DoqProperty>;

// The sets differ in their code.
using DoqPropertySet = CodedProperty<FormatCodecInclusivePropertySetInterface, DoqProperty>;
using DoqStateList = DoqPropertySet;
using DoqNationList = DoqPropertySet;
using DoqQuadrangle =
    DoqPropertySet;                // name, quadrant if any, north-west and south-east corner, production date
using DoqDatum = DoqPropertySet;   // name, origin, then the corners clockwise from the north-west
using DoqImageId = DoqPropertySet; // identifier and date of a source image
using DoqImageIdList = DoqPropertySet; // of DoqImageId

using DoqCorrelation = FormatCodecCorrelation;
using DoqCorrelationSet = FormatCodecCorrelationSet; // the placements in the primary and the secondary datum

// Appends the properties. One whose keywords are missing or malformed is left out.
void buildDoqPropertySet(const DoqHeader& header, FormatCodecPropertySetIterator& list);

} // namespace Pictor
