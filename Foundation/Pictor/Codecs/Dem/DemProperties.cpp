/*
 * Presents the header of a DEM as a list of properties, with its values for reading and with blank
 * ones for writing. addDemReadProperties runs the add helpers over the header, then adds the pixel
 * properties for the given frame and the placement on the ground. NamedList picks the class of a
 * property from the type of its value and the label from its id. Codes go through two kinds of
 * table: Members for the texts of a choice, and the tables given to meaningOf for the
 * georeference.
 */
#include "Pictor/Codecs/Dem/DemProperties.h"

#include "Pictor/Codecs/Dem/DemDataSet.h"
#include "Pictor/Codecs/Georeference/NoData.h"

#include <numbers>

namespace Pictor {

namespace {

constexpr int choice = PropertyUsage::Choice;

// Ids count from 1, and demPropertyNameTexts follows their order. The range test below relies on
// the order of DemId as well: an id placed between ReferenceSystem and ProfileCount becomes
// essential.
PropertyLabel labelOf(DemId id) {
    // The text, and those that a reader of the grid cannot do without.
    const bool isEssential =
        id == DemId::DescriptiveText ||
        (id >= DemId::ReferenceSystem && id <= DemId::ProfileCount && id != DemId::AccuracyRecord);
    return {.name = demPropertyNameTexts[int(id) - 1], .flagA = isEssential};
}

// The members of a choice stand for a run of codes, and are named by a run of texts.
struct Members {
    // Code firstCode + i has the text firstText + i. For verticalDatums, code 2 is member 1, with
    // text 19152.
    int firstCode, count;
    int firstText, description;
};

constexpr Members referenceSystems = {.firstCode = 0, .count = 3, .firstText = 19121, .description = 19120};
constexpr Members planimetricUnits = {.firstCode = 0, .count = 4, .firstText = 19111, .description = 19110};
// Starts one code and one text later than planimetricUnits, so that code 1 has text 19112 in both.
constexpr Members elevationUnits = {.firstCode = 1, .count = 2, .firstText = 19112, .description = 19110};
constexpr Members voidFlags = {.firstCode = 0, .count = 4, .firstText = 19170, .description = 19305};
constexpr Members verticalDatums = {.firstCode = 1, .count = 3, .firstText = 19151, .description = 19150};
constexpr Members horizontalDatums = {.firstCode = 1, .count = 6, .firstText = 19161, .description = 19160};

// Appends properties that have a name text; the type of the value chooses their class.
class NamedList {
public:
    explicit NamedList(FormatCodecPropertySetIterator& list) : m_list(list) {}

    void add(DemId id, const std::string& text) {
        append<DemStringProperty>(id, AsciiStringBuffer(text.c_str()), int(text.size()) + 1);
    }
    void add(DemId id, int value) { append<DemIntProperty>(id, value, value, value); }
    // Takes the float members too: float to double is a promotion, which overload resolution
    // prefers to the conversion to int.
    void add(DemId id, double value) { append<DemDoubleProperty>(id, value, value, value); }
    void add(DemId id, const Vector2d& point) { append<DemPointProperty>(id, point.x, point.y); }
    // The corner holds the longitude first, while the property wants the latitude first. Only the
    // degrees are passed with a sign.
    void add(DemId id, const DEMHeader::Corner& corner) {
        const auto& [longitude, latitude] = corner;
        DemLatLonProperty property(id, labelOf(id));
        property.setDegreesMinutesSeconds(latitude.degrees, std::uint32_t(latitude.minutes), latitude.seconds,
                                          longitude.degrees, std::uint32_t(longitude.minutes),
                                          longitude.seconds);
        m_list.add(property);
    }
    void addBoolean(DemId id, bool value) { append<DemBooleanProperty>(id, value); }
    void addYear(DemId id, int year) { append<DemDateProperty>(id, year); }

    template <class Value> void addIfPresent(DemId id, const std::optional<Value>& value) {
        if (value) add(id, *value);
    }
    void addIfPresent(DemId id, const std::string& text) {
        if (!text.empty()) add(id, text);
    }

    // Adds nothing for a code that no member stands for.
    void addChoice(DemId id, const Members& members, int code) {
        if (code < members.firstCode || code >= members.firstCode + members.count) return;
        DemExclusivePropertySet set(id, labelOf(id));
        for (int i = 0; i < members.count; ++i)
            set.add(DemVoidProperty(DemId::Member, {.name = members.firstText + i,
                                                    .description = members.description,
                                                    .usage = choice,
                                                    .flagA = set.flagA()}));
        // The selection is an index into the members, not a code: code 3 of horizontalDatums
        // selects member 2, with text 19163.
        set.setSelection(code - members.firstCode);
        m_list.add(set);
    }

private:
    template <class Property, class... Arguments> void append(DemId id, const Arguments&... arguments) {
        m_list.add(Property(id, labelOf(id), arguments...));
    }

    // A reference, so that a NamedList passed by value still appends to the caller's list, which
    // has to outlive it.
    FormatCodecPropertySetIterator& m_list;
};

void addDescription(const DEMHeader& header, NamedList list) {
    list.add(DemId::DescriptiveText, header.descriptiveText);
    list.addIfPresent(DemId::SouthEastCorner, header.southEastCorner);
    list.addIfPresent(DemId::ProcessCode, header.processCode);
    list.addIfPresent(DemId::SectionalIndicator, header.sectionalIndicator);
    list.addIfPresent(DemId::OriginCode, header.originCode);
    list.addIfPresent(DemId::LevelCode, header.levelCode);
}

void addGrid(const DEMHeader& header, NamedList list) {
    list.addChoice(DemId::ReferenceSystem, referenceSystems, int(header.referenceSystem));
    // The other reference systems get no zone property, whatever number the header holds.
    if (header.referenceSystem == Dem::ReferenceSystem::Utm ||
        header.referenceSystem == Dem::ReferenceSystem::StatePlane)
        list.add(DemId::Zone, header.zone);
    list.add(DemId::Resolution, header.resolution);
    list.addChoice(DemId::PlanimetricUnits, planimetricUnits, int(header.planimetricUnits));
    list.add(DemId::ZResolution, header.zResolution);
    list.addChoice(DemId::ElevationUnits, elevationUnits, int(header.elevationUnits));
    list.add(DemId::MinElevation, header.minElevation);
    list.add(DemId::MaxElevation, header.maxElevation);
    // Corner1 and the three ids after it must stay consecutive, in the order of header.corners.
    for (std::size_t i = 0; i < header.corners.size(); ++i)
        list.add(DemId(int(DemId::Corner1) + int(i)), header.corners[i]);
    // The header has radians; pi / 2 is given as 90.
    list.add(DemId::Angle, header.angle / std::numbers::pi * 180);
    if (header.hasAccuracyRecord) list.addBoolean(DemId::AccuracyRecord, /*value=*/true);
    list.add(DemId::ProfileCount, int(header.profileCount()));
}

void addOptionalFields(const DEMHeader& header, NamedList list) {
    if (header.sourceDate) list.addYear(DemId::SourceDate, *header.sourceDate);
    if (header.revisionDate) list.addYear(DemId::RevisionDate, *header.revisionDate);
    // A stored flag of 0 still gives a choice, with member 0 selected. A header that says nothing
    // about voids gives none.
    if (header.mayHaveVoids()) list.addChoice(DemId::SuspectAndVoidAreas, voidFlags, header.voidFlags());
    if (header.verticalDatum)
        list.addChoice(DemId::VerticalDatum, verticalDatums, int(*header.verticalDatum));
    if (header.horizontalDatum)
        list.addChoice(DemId::HorizontalDatum, horizontalDatums, int(*header.horizontalDatum));
    list.addIfPresent(DemId::DataEdition, header.dataEdition);
    list.addIfPresent(DemId::PercentVoid, header.percentVoid);
    list.addIfPresent(DemId::VerticalDatumShift, header.verticalDatumShift);
}

void addPixelProperties(DemFrame frame, FormatCodecPropertySetIterator& list) {
    const bool isThumbnail = frame == DemFrame::Thumbnail;
    DemTransparency transparency(DemId::Transparency,
                                 {.name = 19104, .usage = PropertyUsage::Unset, .flagA = 1},
                                 isThumbnail ? TransparencyKind::GrayTable : TransparencyKind::Colors);
    // In the thumbnail gray 0 is transparent and 1 to 255 are opaque. Otherwise the samples are
    // elevations, and the void elevation itself marks what is missing.
    if (isThumbnail) {
        std::array<std::uint8_t, 256> alpha = {0};
        std::fill(alpha.begin() + 1, alpha.end(), 255);
        transparency.setGrayTable(alpha.data());
    } else {
        setNoData(transparency, Dem::voidElevation);
    }
    list.add(transparency);
    list.add(DemSampleFormat(DemId::SampleFormat, {.name = 19248, .usage = choice},
                             isThumbnail ? SampleFormatCode::Unsigned : SampleFormatCode::Float));
    if (isThumbnail) list.add(DemAssociation(DemId::Association, {.name = 19250, .usage = choice}, 0, 0));
    list.add(DemVoidData());
}

// None, or Unknown, for a code that is absent or not in the table.
template <class Code, class Meaning, std::size_t count>
Meaning meaningOf(std::type_identity_t<std::optional<Code>> code,
                  const std::pair<Code, Meaning> (&table)[count]) {
    // type_identity_t keeps the first parameter out of deduction, so Code comes from the table and
    // callers may pass a plain code or an optional one. An empty optional equals no known code and
    // ends at Meaning().
    for (const auto& [known, meaning] : table)
        if (code == known) return meaning;
    return Meaning();
}

StringBuffer coordinateSystemNameOf(GeoDatum datum, GeoProjectionKind kind, std::uint32_t zone) {
    using namespace GeoReferenceNaming;
    StringBuffer name;
    // Set by statePlaneZoneIndex, and used only where that returns true. A state plane zone that
    // it turns down is named by nameProjectionZone, from the plain number.
    std::uint32_t zoneIndex;
    if (kind == GeoProjectionKind::None) {
        nameUnknownProjection(name, datum);
    } else if (kind == GeoProjectionKind::Geographic) {
        nameGeographic(name, datum);
    } else if (kind == GeoProjectionKind::StatePlane && statePlaneZoneIndex(zone, zoneIndex)) {
        nameStatePlaneZone(name, datum, zoneIndex);
    } else {
        nameProjectionZone(name, datum, kind, zone);
    }
    return name;
}

} // namespace

DemVoidData::DemVoidData() : DemProperty(DemId::VoidData) {
    giveName(*this, {.name = 19316, .flagA = 1});
    setNoData(*this, Dem::voidElevation);
}

// These are the blank values for writing. fromDataSet starts from them too, and then sets the
// units and the name from the header.
DemCorrelation::DemCorrelation() : DemProperty(DemId::Correlation) {
    giveName(*this, {.name = 19246, .flagA = 1});
    m_units = GroundUnits::Metre;
    setVerticalUnits(GroundUnits::Metre);
    setCoordinateSystemName({});
}

DemCorrelation DemCorrelation::fromDataSet(const DEMDataSet& dataSet) {
    const DEMHeader& header = dataSet.header();
    // The south-west point is taken as the middle of a cell, while the origin is the outer corner
    // of that cell. With cells of 30 by 30 and angle 0, a point at (500000, 4000000) gives the
    // origin (499985, 3999985). The offset is rotated because the cells are turned with the grid.
    Vector2d halfCell(header.resolution.x / 2, header.resolution.y / 2);
    halfCell.rotate(header.angle);
    DemCorrelation placement;
    placement.setOrigin(
        {dataSet.southWestPoint().x - halfCell.x, dataSet.southWestPoint().y - halfCell.y, 0});
    placement.setSecondVector(header.resolution);
    placement.setRotation(header.angle);
    placement.setUnits(meaningOf(header.planimetricUnits, demUnits));
    placement.setVerticalUnits(meaningOf(header.elevationUnits, demUnits));
    placement.setScaleValue(header.zResolution);
    placement.setImageSize(dataSet.gridSize());
    placement.setCoordinateSystemText(AsciiStringBuffer(header.descriptiveText.c_str()));
    placement.validate();

    // A datum or system that is absent or has no entry becomes the default meaning. The name and
    // the code below are both made from the same three values, so they describe one system.
    const GeoDatum datum = meaningOf(header.horizontalDatum, demHorizontalDatums);
    const GeoProjectionKind kind = meaningOf(header.referenceSystem, demReferenceSystems);
    const auto zone = std::uint32_t(header.zone);
    placement.setCoordinateSystemName(coordinateSystemNameOf(datum, kind, zone));
    GeoReferenceNaming::setCoordinateSystemCode(placement, datum, kind, zone);
    GeoReferenceNaming::setVerticalSystemCode(placement, meaningOf(header.verticalDatum, demVerticalDatums));
    return placement;
}

void addDemReadProperties(const DEMDataSet& dataSet, DemFrame frame, FormatCodecPropertySetIterator& list) {
    addDescription(dataSet.header(), NamedList(list));
    addGrid(dataSet.header(), NamedList(list));
    addOptionalFields(dataSet.header(), NamedList(list));
    addPixelProperties(frame, list);
    list.add(DemCorrelation::fromDataSet(dataSet));
}

void addDemWriteProperties(FormatCodecPropertySetIterator& list) {
    NamedList blank(list);
    blank.add(DemId::DescriptiveText, std::string());
    blank.add(DemId::SouthEastCorner, DEMHeader::Corner());
    for (const DemId id : {DemId::ProcessCode, DemId::SectionalIndicator, DemId::OriginCode})
        blank.add(id, std::string());
    blank.add(DemId::LevelCode, 0);
    blank.addBoolean(DemId::AccuracyRecord, /*value=*/false);
    blank.addYear(DemId::SourceDate, 0);
    blank.addYear(DemId::RevisionDate, 0);
    // Code 0 is a member of voidFlags. A code outside the range would leave the property out of
    // the list.
    blank.addChoice(DemId::SuspectAndVoidAreas, voidFlags, 0);
    blank.add(DemId::DataEdition, 0);
    // The blank has to be 0.0, since 0 would choose a DemIntProperty, while reading gives a
    // DemDoubleProperty for this id.
    blank.add(DemId::VerticalDatumShift, 0.0);
    list.add(DemCorrelation());
    list.add(DemVoidData());
}

} // namespace Pictor
