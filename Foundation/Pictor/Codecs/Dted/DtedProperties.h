// The labels of a DTED file, and its placement, as properties.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Georeference/PointProperties.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

// Named only by reference below, so the declaration is enough and the data set's header stays out
// of this one.
class DtedDataSet;

// The order carries meaning in two places. The codes up to `HorizontalDatum` index
// `dtedPropertyNameTexts`, so a code inserted among them needs its text at the same position, and
// the numbers behind it shift.
enum class DtedCode : int {
    // Starts at 1, so the text of a code stands at code - 1: `MaintenanceDate` is 6 and has the
    // sixth text, 20153.
    MultipleAccuracy = 1,
    SecurityClassification,
    SeriesDesignator,
    Edition,
    MatchMergeVersion,
    MaintenanceDate,
    MatchMergeDate,
    MaintenanceDescription,
    Producer,
    ProductSpecification,
    SpecificationAmendment,
    SpecificationChange,
    SpecificationDate,
    CompilationDate,
    Origin,
    SouthWestCorner,
    NorthWestCorner,
    NorthEastCorner,
    SouthEastCorner,
    // From here to `Orientation` the codes form a range that `labelOf` tests by comparison. A code
    // placed between them is flagged as essential too.
    HorizontalUnits,
    VerticalUnits,
    Interval,
    VerticalResolution,
    Orientation,
    ProfileCount,
    PointsPerProfile,
    CompleteCell,
    PartialCellIndicator,
    AbsoluteHorizontalAccuracy,
    AbsoluteVerticalAccuracy,
    RelativeHorizontalAccuracy,
    RelativeVerticalAccuracy,
    HasMultipleAccuracy,
    MultipleAccuracyCount,
    VerticalDatum,
    HorizontalDatum,
    // These are found by their id, not by name.
    Member,
    Transparency,
    Correlation,
    SampleFormat,
    VoidData,
};

// The name of each code from 1 to HorizontalDatum.
inline constexpr int dtedPropertyNameTexts[] = {
    20143, 20145, 20147, 20149, 20151, 20153, 20155, 20159, 20157, 20161, 20163, 20165,
    20167, 20169, 20120, 20112, 20114, 20116, 20118, 20124, 20133, 20122, 20131, 20135,
    20139, 20141, 20171, 20173, 20175, 20177, 20179, 20181, 20183, 20185, 20187, 20189};
// Guards the number of texts only: two codes swapped without their texts still compile. It also
// needs `HorizontalDatum` to remain the last code with a name.
static_assert(std::size(dtedPropertyNameTexts) == std::size_t(DtedCode::HorizontalDatum));

// The second base of every property of this codec.
using DtedProperty = PropertyCode<DtedCode>;
using DtedStringProperty = CodedProperty<FormatCodecStringProperty, DtedProperty>;
using DtedIntProperty = CodedProperty<FormatCodecIntProperty, DtedProperty>;
using DtedDoubleProperty = CodedProperty<FormatCodecDoubleProperty, DtedProperty>;
using DtedBooleanProperty = CodedProperty<FormatCodecBooleanProperty, DtedProperty>;
using DtedDateProperty = CodedProperty<FormatCodecDateProperty, DtedProperty>;
using DtedPointProperty = CodedProperty<FormatCodecPointProperty, DtedProperty>;
using DtedLatLonProperty = CodedProperty<FormatCodecLatLonProperty, DtedProperty>;
using DtedExclusivePropertySet = CodedProperty<FormatCodecExclusivePropertySetInterface, DtedProperty>;
using DtedTransparency = CodedProperty<FormatCodecTransparency, DtedProperty>;
using DtedSampleFormat = CodedProperty<FormatCodecSampleFormatProperty, DtedProperty>;
using DtedVoidData = CodedProperty<FormatCodecVoidDataProperty, DtedProperty>;
using DtedVoidProperty = CodedProperty<ValuelessProperty, DtedProperty>; // a member of a choice
using DtedCorrelation = CodedProperty<FormatCodecGeoCorrelation, DtedProperty>;

// In degrees.
DtedCorrelation buildDtedCorrelation(const DtedDataSet& dataSet);
// Appends forty properties, the placement last.
void buildDtedPropertySet(const DtedDataSet& dataSet, FormatCodecPropertySetIterator& list);

} // namespace Pictor
