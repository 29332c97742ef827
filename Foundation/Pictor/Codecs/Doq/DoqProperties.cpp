/*
 * Turns the values that a DoqHeader finds into properties and appends them to the caller's list.
 * buildDoqPropertySet runs a ListBuilder through a fixed sequence, and each step asks the header
 * for its keywords and adds nothing if a required one is missing. Sets are filled in a local
 * object and reach the list only once complete, so a failure halfway leaves no partial entry. The
 * placements differ from the rest: they are computed from the origin, the resolution and the image
 * size, and come as a single correlation as well as in a set for both datums.
 */
#include "Pictor/Codecs/Doq/DoqProperties.h"

#include "Pictor/Codecs/Doq/DoqHeader.h"
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

using enum DoqKeyword;

// The keywords that describe the picture in one datum.
struct DatumKeywords {
    // The code also selects the label of the finished set, through labelOf.
    DoqCode code;
    DoqKeyword name, origin;
    DoqKeyword corners[4];
};

// The corners run clockwise from the north-west, in step with the corner name texts in addDatum.
// Reordering one without the other would put coordinates under the wrong name.
constexpr DatumKeywords primaryDatum = {DoqCode::PrimaryDatum,
                                        HorizontalDatum,
                                        XyOrigin,
                                        {NwQuadCornerXy, NeQuadCornerXy, SeQuadCornerXy, SwQuadCornerXy}};
constexpr DatumKeywords secondaryDatum = {
    DoqCode::SecondaryDatum,
    SecondaryHorizontalDatum,
    SecondaryXyOrigin,
    {SecondaryNwQuadXy, SecondaryNeQuadXy, SecondarySeQuadXy, SecondarySwQuadXy}};

PropertyLabel labelOf(int nameText) { return {.name = nameText, .usage = PropertyUsage::Choice}; }

// Takes codes from 1 to CoordinateZone; code 1 reads entry 0 of the name table. Member has no
// entry there, so members of a set get their label from a text number instead.
PropertyLabel labelOf(DoqCode code) {
    using enum DoqCode;
    PropertyLabel label = labelOf(doqPropertyNameTexts[int(code) - 1]);
    // The comparisons rely on the numeric order of DoqCode: the flag is set for codes 1 to 3, for
    // 6, and from 16 on. A code inserted into the enumeration shifts these ranges as well as the
    // name table.
    label.flagA = code <= SecondaryDatum || code == RootMeanSquareError || code >= CoordinateSystem;
    return label;
}

// The length passed on counts the terminating null: "VA" gives 3.
DoqStringProperty textProperty(DoqCode code, const PropertyLabel& label, const std::string& text) {
    return {code, label, AsciiStringBuffer(text.c_str()), int(text.size()) + 1};
}

DoqStringProperty textMember(int nameText, const std::string& text) {
    return textProperty(DoqCode::Member, labelOf(nameText), text);
}

DoqDateProperty dateProperty(DoqCode code, const PropertyLabel& label, const DoqDate& date) {
    return {code, label, date.year, date.month, date.day};
}

// Has no value if an angle is out of range.
DoqInternalLatLong cornerMember(int nameText, const DoqAngle& latitude, const DoqAngle& longitude) {
    // The corner is returned even if setting its angles fails. It then still counts as a member of
    // its set, which keeps the number of members independent of the values.
    DoqInternalLatLong corner(DoqCode::Member, labelOf(nameText));
    corner.setDegreesMinutesSeconds(latitude.degrees, latitude.minutes, latitude.seconds, longitude.degrees,
                                    longitude.minutes, longitude.seconds);
    return corner;
}

// Ignores case, so "nad83" gives Nad83, but the whole name has to match. Any other name gives
// None, with which a coordinate system name is still built.
GeoDatum datumNamed(std::string_view name) {
    constexpr std::pair<std::string_view, GeoDatum> datums[] = {{"NAD27", GeoDatum::Nad27},
                                                                {"NAD83", GeoDatum::Nad83},
                                                                {"WGS72", GeoDatum::Wgs72},
                                                                {"WGS84", GeoDatum::Wgs84},
                                                                {"Old Hawaii Datum", GeoDatum::OldHawaiian},
                                                                {"Puerto Rico Datum", GeoDatum::PuertoRico}};
    for (const auto& [text, datum] : datums)
        if (equalsNoCase(name, text)) return datum;
    return GeoDatum::None;
}

// Each `add` appends its property if the header has all that it needs.
class ListBuilder {
public:
    // Keeps references to both arguments, so header and list have to outlive the builder.
    ListBuilder(const DoqHeader& header, FormatCodecPropertySetIterator& list)
        : m_header(header), m_list(list) {}

    void addText(DoqCode code, DoqKeyword keyword) {
        if (const auto text = m_header.findString(keyword))
            m_list.add(textProperty(code, labelOf(code), *text));
    }
    void addDate(DoqCode code, DoqKeyword keyword) {
        if (const auto date = m_header.findDate(keyword))
            m_list.add(dateProperty(code, labelOf(code), *date));
    }
    // For a date of two numbers, year and month, which findDate could not deliver because it needs
    // a day as well.
    void addMonth(DoqCode code, DoqKeyword keyword) {
        if (const auto date = m_header.findIntPair(keyword))
            m_list.add(DoqDateProperty(code, labelOf(code), date->first, date->second));
    }
    void addInteger(DoqCode code, DoqKeyword keyword) {
        if (const auto value = m_header.findInt(keyword))
            m_list.add(DoqIntProperty(code, labelOf(code), *value, *value, *value));
    }
    void addReal(DoqCode code, DoqKeyword keyword) {
        if (const auto value = m_header.findDouble(keyword))
            m_list.add(DoqDoubleProperty(code, labelOf(code), *value, *value, *value));
    }
    void addTextList(DoqCode code, DoqKeyword keyword, int memberNameText);
    void addQuadrangle();
    void addDatum(const DatumKeywords& keywords);
    void addSourceImages();
    void addPlacements();

private:
    std::optional<DoqCorrelation> placementIn(const DatumKeywords& datum) const;
    std::optional<StringBuffer> coordinateSystemName(DoqKeyword datumKeyword) const;

    const DoqHeader& m_header;
    FormatCodecPropertySetIterator& m_list;
};

void ListBuilder::addTextList(DoqCode code, DoqKeyword keyword, int memberNameText) {
    // collectStrings returns an empty list as soon as one record lacks its value, so a single bad
    // record drops the whole set. Two good STATE records give a set of two members.
    DoqPropertySet set(code, labelOf(code));
    for (const std::string& text : m_header.collectStrings(keyword))
        set.add(textMember(memberNameText, text));
    if (set.count() > 0) m_list.add(set);
}

void ListBuilder::addQuadrangle() {
    const auto name = m_header.findString(QuadrangleName);
    const auto north = m_header.findAngle(NorthLatitude);
    const auto south = m_header.findAngle(SouthLatitude);
    const auto east = m_header.findAngle(EastLongitude);
    const auto west = m_header.findAngle(WestLongitude);
    const auto date = m_header.findDate(ProductionDate);
    // All six are required, although the quadrant below is not. A complete quadrangle therefore
    // has four members, or five with a quadrant.
    if (!name || !north || !south || !east || !west || !date) return;

    DoqQuadrangle quadrangle(DoqCode::Quadrangle, labelOf(DoqCode::Quadrangle));
    quadrangle.add(textMember(16131, *name));
    if (const auto quadrant = m_header.findString(Quadrant)) quadrangle.add(textMember(16133, *quadrant));
    // Two opposite corners describe the whole area: north with west, then south with east.
    quadrangle.add(cornerMember(16123, *north, *west));
    quadrangle.add(cornerMember(16125, *south, *east));
    // The production date appears only here, inside the quadrangle, but keeps its own code instead
    // of Member.
    quadrangle.add(dateProperty(DoqCode::ProductionDate, labelOf(DoqCode::ProductionDate), *date));
    m_list.add(quadrangle);
}

void ListBuilder::addDatum(const DatumKeywords& keywords) {
    const auto name = m_header.findString(keywords.name);
    const auto origin = m_header.findDoublePair(keywords.origin);
    // Unlike placementIn, this does not fall back to the primary origin: a secondary datum without
    // its own name and origin is not listed.
    if (!name || !origin) return;

    DoqDatum datum(keywords.code, labelOf(keywords.code));
    datum.add(textMember(16153, *name));
    datum.add(DoqCoordinatePair(DoqCode::Member, labelOf(16159), origin->x, origin->y));
    constexpr int cornerTexts[] = {16163, 16165, 16167, 16169};
    for (std::size_t i = 0; i < std::size(cornerTexts); ++i) {
        const auto corner = m_header.findDoublePair(keywords.corners[i]);
        // Leaves the function, not just the loop. The datum is added to the list after the loop,
        // so one missing corner discards the name, the origin and the corners gathered so far.
        if (!corner) return;
        PropertyLabel label = labelOf(cornerTexts[i]);
        label.description = label.name;
        datum.add(DoqCoordinatePair(DoqCode::Member, label, corner->x, corner->y));
    }
    m_list.add(datum);
}

// The shorter of the two lists repeats its last entry.
void ListBuilder::addSourceImages() {
    const std::vector<std::string> names = m_header.collectStrings(SourceImageId);
    const std::vector<DoqDate> dates = m_header.collectDates();
    // Needed for the indexes below too: size() - 1 of an empty list would wrap around to a huge
    // number.
    if (names.empty() || dates.empty()) return;

    DoqImageIdList images(DoqCode::SourceImageList, labelOf(DoqCode::SourceImageList));
    for (std::size_t i = 0; i < std::max(names.size(), dates.size()); ++i) {
        DoqImageId image(DoqCode::Member, labelOf(16185));
        // With three names and one date, i runs from 0 to 2 while the date index stays at 0, so
        // all three images share that date.
        image.add(textMember(16179, names[std::min(i, names.size() - 1)]));
        image.add(dateProperty(DoqCode::Member, labelOf(16181), dates[std::min(i, dates.size() - 1)]));
        images.add(image);
    }
    m_list.add(images);
}

void ListBuilder::addPlacements() {
    const std::optional<DoqCorrelation> primary = placementIn(primaryDatum);
    // No primary placement means no secondary one either, since both depend on the same four
    // required keywords.
    if (!primary) return;
    DoqCorrelationSet set = named(DoqCorrelationSet(), labelOf(16187));
    set.add(*primary);
    // Can be dereferenced without a check: placementIn returns nothing only if the resolution, the
    // units, the primary origin or the size is missing, and the primary call has just found them
    // all. A new condition there that depends on the datum would need a check here.
    set.add(*placementIn(secondaryDatum));
    m_list.add(*primary);
    m_list.add(set);
}

// A datum without an origin of its own takes the primary one.
std::optional<DoqCorrelation> ListBuilder::placementIn(const DatumKeywords& datum) const {
    const auto resolution = m_header.findDouble(HorizontalResolution);
    const auto units = m_header.findString(HorizontalUnits);
    const auto primaryOrigin = m_header.findDoublePair(XyOrigin);
    const auto size = m_header.findIntPair(SamplesAndLines);
    // The primary origin is required even when the secondary datum is asked for, because it is the
    // fallback.
    if (!resolution || !units || !primaryOrigin || !size) return {};

    const Vector2d upperLeft = m_header.findDoublePair(datum.origin).value_or(*primaryOrigin);
    DoqCorrelation placement = named(DoqCorrelation(), labelOf(16177));
    // The header gives the upper left corner, the placement wants the lower left one, so the
    // height of the image on the ground is subtracted. With origin 500 900, 3 lines and a
    // resolution of 2, y becomes 900 - 3 * 2 = 894.
    placement.setOrigin({upperLeft.x, upperLeft.y - size->second * *resolution, 0});
    placement.setSecondVector({*resolution, *resolution});
    // Compared exactly, unlike the names of datums and coordinate systems. Other units do not
    // reject the placement; they are recorded as Unknown.
    placement.setUnits(*units == "METERS" ? GroundUnits::Metre : GroundUnits::Unknown);
    placement.validate();
    // The name is optional. A secondary datum that borrows the primary origin but has no name of
    // its own yields a placement without a coordinate system name.
    if (const auto name = coordinateSystemName(datum.name)) placement.setCoordinateSystemName(*name);
    return placement;
}

std::optional<StringBuffer> ListBuilder::coordinateSystemName(DoqKeyword datumKeyword) const {
    const auto datumName = m_header.findString(datumKeyword);
    const auto system = m_header.findString(HorizontalCoordinateSystem);
    const auto zone = m_header.findInt(CoordinateZone);
    // The zone is required for each kind of system, although only UTM puts it into the name.
    if (!datumName || !system || !zone) return {};

    const GeoDatum datum = datumNamed(*datumName);
    StringBuffer name;
    if (equalsNoCase(*system, "Geographic")) {
        GeoReferenceNaming::nameGeographic(name, datum);
    } else if (equalsNoCase(*system, "UTM")) {
        GeoReferenceNaming::nameProjectionZone(name, datum, GeoProjectionKind::Utm, std::uint32_t(*zone));
    } else {
        GeoReferenceNaming::nameUnknownProjection(name, datum);
    }
    return name;
}

} // namespace

// The calls set the order in which the properties appear in the list. The list is only appended
// to, so entries it already holds stay in front.
void buildDoqPropertySet(const DoqHeader& header, FormatCodecPropertySetIterator& list) {
    ListBuilder builder(header, list);
    builder.addTextList(DoqCode::StateList, State, 16119);
    builder.addTextList(DoqCode::NationList, Nation, 16117);
    builder.addText(DoqCode::ImageSource, ImageSource);
    builder.addQuadrangle();
    builder.addText(DoqCode::Agency, Agency);
    builder.addText(DoqCode::Producer, Producer);
    builder.addText(DoqCode::ProductionSystem, ProductionSystem);
    builder.addDate(DoqCode::MetadataDate, MetadataDate);
    builder.addDate(DoqCode::SourceDemDate, SourceDemDate);
    builder.addMonth(DoqCode::StandardVersion, StandardVersion);
    builder.addText(DoqCode::CoordinateSystem, HorizontalCoordinateSystem);
    builder.addInteger(DoqCode::CoordinateZone, CoordinateZone);
    builder.addDatum(primaryDatum);
    builder.addSourceImages();
    builder.addPlacements();
    builder.addDatum(secondaryDatum);
    builder.addReal(DoqCode::RootMeanSquareError, RmseXy);
}

} // namespace Pictor
