/*
 * Publishes the decoded labels as a list of properties and works out where the grid lies on the
 * ground. `buildDtedPropertySet` runs three groups of named properties through `NamedList`, then
 * adds the ones with labels of their own and finally the placement from `buildDtedCorrelation`.
 * The order of the calls is the order of the list, which differs from the order of the codes. The
 * header keeps arc-seconds, so angles and intervals are divided by 3600 on the way out.
 */
#include "Pictor/Codecs/Dted/DtedProperties.h"

#include "Pictor/Codecs/Dted/DtedDataSet.h"
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"
#include "Pictor/Codecs/Georeference/NoData.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <numbers>

namespace Pictor {

namespace {

using enum DtedCode;

constexpr double secondsPerDegree = 3600;
constexpr int choice = PropertyUsage::Choice;

// Works only for the codes 1 to `HorizontalDatum`, since the code less 1 indexes the table of name
// texts. The later codes have no entry there and get their labels where they are built.
PropertyLabel labelOf(DtedCode code) {
    // Those that a reader of the grid cannot do without.
    const bool isEssential =
        (code >= HorizontalUnits && code <= DtedCode::Orientation) || code == MultipleAccuracyCount;
    return {.name = dtedPropertyNameTexts[int(code) - 1], .usage = choice, .flagA = isEssential};
}

// Appends properties that have a name text; the type of the value chooses their class.
class NamedList {
public:
    // Holds only a reference, so the group functions can take a `NamedList` by value and still
    // append to the same list.
    explicit NamedList(FormatCodecPropertySetIterator& list) : m_list(list) {}

    void add(DtedCode code, const std::string& text) {
        // The length passed counts the terminating zero.
        append<DtedStringProperty>(code, AsciiStringBuffer(text.c_str()), int(text.size()) + 1);
    }
    void add(DtedCode code, int value) { append<DtedIntProperty>(code, value, value, value); }
    void add(DtedCode code, double value) { append<DtedDoubleProperty>(code, value, value, value); }
    // A string literal would end up here and not in the `std::string` overload, because the
    // built-in conversion from pointer to bool wins. Pass a `std::string`.
    void add(DtedCode code, bool value) { append<DtedBooleanProperty>(code, value); }
    void add(DtedCode code, const DtedDate& date) { append<DtedDateProperty>(code, date.year, date.month); }
    void add(DtedCode code, const Vector2d& point) {
        append<DtedPointProperty>(code, point.x, point.y, PropertyId::CodecSpecific);
    }
    // The hemispheres are not carried.
    void add(DtedCode code, const DtedPosition& position) {
        const auto& [latitude, longitude] = position;
        DtedLatLonProperty property(code, labelOf(code), PropertyId::CodecSpecific);
        property.setDegreesMinutesSeconds(latitude.degrees, std::uint32_t(latitude.minutes), latitude.seconds,
                                          longitude.degrees, std::uint32_t(longitude.minutes),
                                          longitude.seconds);
        m_list.add(property);
    }
    // The members share the code `Member` and differ by their name text. They are put in before
    // the selection is set, and the set joins the list once it is complete.
    void addChoice(DtedCode code, std::initializer_list<int> memberTexts, int selection) {
        DtedExclusivePropertySet set(code, labelOf(code));
        for (const int text : memberTexts)
            set.add(
                DtedVoidProperty(Member, {.name = text, .description = 20130, .usage = choice, .flagA = 1}));
        set.setSelection(selection);
        m_list.add(set);
    }

private:
    template <class Property, class... Arguments> void append(DtedCode code, const Arguments&... arguments) {
        m_list.add(Property(code, labelOf(code), arguments...));
    }

    FormatCodecPropertySetIterator& m_list;
};

// x runs from profile to profile and y from point to point, so 6 by 3 arc-seconds gives 6/3600 by
// 3/3600 degrees.
Vector2d cellSizeInDegrees(const DtedHeader& header) {
    return {header.xInterval / secondsPerDegree, header.yInterval / secondsPerDegree};
}

void addIdentification(const DtedHeader& header, NamedList list) {
    list.add(MultipleAccuracy, header.multipleAccuracy);
    list.add(SecurityClassification, header.securityClassification);
    list.add(SeriesDesignator, header.seriesDesignator);
    list.add(Edition, header.edition);
    list.add(MatchMergeVersion, header.matchMergeVersion);
    list.add(MaintenanceDate, header.maintenanceDate);
    list.add(MatchMergeDate, header.matchMergeDate);
    list.add(MaintenanceDescription, header.maintenanceDescription);
    list.add(Producer, header.producer);
    list.add(ProductSpecification, header.productSpecification);
    list.add(SpecificationAmendment, header.specificationAmendment);
    list.add(SpecificationChange, header.specificationChange);
    list.add(SpecificationDate, header.specificationDate);
    list.add(CompilationDate, header.compilationDate);
}

// The corners are the ones stated in the labels, not computed from origin, interval and counts.
// The origin follows them although its code is lower.
void addGrid(const DtedHeader& header, NamedList list) {
    list.add(SouthWestCorner, header.southWest);
    list.add(NorthWestCorner, header.northWest);
    list.add(NorthEastCorner, header.northEast);
    list.add(SouthEastCorner, header.southEast);
    list.add(Origin, header.origin);
    list.add(Interval, cellSizeInDegrees(header));
    list.addChoice(HorizontalUnits, {20126, 20127, 20128, 20129}, 3);
    // The decimal point matters: a plain 1 would choose the overload for int and so another class
    // of property.
    list.add(VerticalResolution, 1.0);
    list.addChoice(VerticalUnits, {20127, 20128}, 1);
    list.add(DtedCode::Orientation, header.orientation / secondsPerDegree);
    list.add(ProfileCount, header.profileCount);
    list.add(PointsPerProfile, header.pointsPerProfile);
    // The comparison yields a bool, so this becomes a boolean property, while the next line lists
    // the same field as a number.
    list.add(CompleteCell, header.partialCellIndicator == 0);
    list.add(PartialCellIndicator, header.partialCellIndicator);
}

// Follows the order of the array: absolute before relative, horizontal before vertical. An
// accuracy that the file does not state is listed as 0 and can no longer be told from a stated 0.
void addAccuracyAndDatums(const DtedHeader& header, NamedList list) {
    list.add(AbsoluteHorizontalAccuracy, header.accuracies[0].value_or(0));
    list.add(AbsoluteVerticalAccuracy, header.accuracies[1].value_or(0));
    list.add(RelativeHorizontalAccuracy, header.accuracies[2].value_or(0));
    list.add(RelativeVerticalAccuracy, header.accuracies[3].value_or(0));
    list.add(HasMultipleAccuracy, header.multipleAccuracyCount > 0);
    list.add(MultipleAccuracyCount, header.multipleAccuracyCount);
    list.add(VerticalDatum, header.verticalDatum);
    list.add(HorizontalDatum, header.horizontalDatum);
}

// Case is ignored. Other names, a blank field included, give `None`.
GeoVerticalDatum verticalDatumOf(const DtedHeader& header) {
    if (equalsNoCase(header.verticalDatum, "MSL")) return GeoVerticalDatum::MeanSeaLevel;
    return equalsNoCase(header.verticalDatum, "E96") ? GeoVerticalDatum::Egm96 : GeoVerticalDatum::None;
}

} // namespace

// Places the upright image, not the frame as stored. In the frame a row is a profile, so its width
// is the number of points; here the number of profiles comes first.
DtedCorrelation buildDtedCorrelation(const DtedDataSet& dataSet) {
    const DtedHeader& header = dataSet.header();
    DtedCorrelation placement(Correlation, {.name = 20106, .usage = choice, .flagA = 1});
    const Vector2d corner = dataSet.southWestCorner();
    placement.setUnits(GroundUnits::Degree);
    placement.setVerticalUnits(GroundUnits::Metre);
    // For an origin at 60 north, 45 west and intervals of 6 by 3 arc-seconds this is -45 - 3/3600
    // and 60 - 1.5/3600 degrees.
    placement.setOrigin({corner.x / secondsPerDegree, corner.y / secondsPerDegree, 0});
    placement.setSecondVector(cellSizeInDegrees(header));
    // From arc-seconds over degrees to radians: 324000 becomes 90 and then pi/2.
    placement.setRotation(header.orientation / secondsPerDegree * std::numbers::pi / 180);
    placement.setImageSize({header.profileCount, header.pointsPerProfile});
    placement.validate();

    StringBuffer name;
    // Only this datum gets a coordinate system code. With another one the placement keeps its
    // numbers, but its system is named as unknown.
    if (equalsNoCase(header.horizontalDatum, "WGS84")) {
        GeoReferenceNaming::nameGeographic(name, GeoDatum::Wgs84);
        GeoReferenceNaming::setCoordinateSystemCode(placement, GeoDatum::Wgs84,
                                                    GeoProjectionKind::Geographic);
    } else {
        GeoReferenceNaming::nameUnknownProjection(name, GeoDatum::None);
    }
    placement.setCoordinateSystemName(name);
    // Does not depend on the horizontal datum, so a grid of unknown projection can still have a
    // known vertical system.
    GeoReferenceNaming::setVerticalSystemCode(placement, verticalDatumOf(header));
    return placement;
}

void buildDtedPropertySet(const DtedDataSet& dataSet, FormatCodecPropertySetIterator& list) {
    addIdentification(dataSet.header(), NamedList(list));
    addGrid(dataSet.header(), NamedList(list));
    addAccuracyAndDatums(dataSet.header(), NamedList(list));
    // The void elevation goes in as 32 bits here and as 16 bits in the void data below; the cast
    // chooses the type handed to `withNoData`.
    list.add(
        withNoData(DtedTransparency(Transparency, {.name = 20110, .usage = PropertyUsage::Unset, .flagA = 1},
                                    TransparencyKind::Colors),
                   std::int32_t(DtedDataSet::voidElevation)));
    list.add(withNoData(DtedVoidData(VoidData, {.name = 20191, .flagA = 1}), DtedDataSet::voidElevation));
    // The code is qualified because `SampleFormat` is also a type of this namespace.
    list.add(
        DtedSampleFormat(DtedCode::SampleFormat, {.name = 20108, .usage = choice}, SampleFormatCode::Signed));
    list.add(buildDtedCorrelation(dataSet));
}

} // namespace Pictor
