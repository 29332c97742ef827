/*
 * Looks up coordinate systems in constant tables and builds their names from localized texts. One
 * table serves both directions: coordinateSystemCode goes from datum, kind and zone to a code, and
 * systemsWithCode finds the row from which a code is taken apart again. The searches run from the
 * top and stop at the first match, so the order of rows matters. Names go through compose, which
 * puts the datum's text before that of the projection. Text ids are computed from enum values and
 * zone indexes, which ties those numbers to the text resources.
 */
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"

#include <algorithm>

namespace Pictor::GeoReferenceNaming {

namespace {

namespace Text {
enum : int {
    // The value of GeoDatum is added to this id, so Nad27 has 15111 and PuertoRico 15116. The next
    // id, 15117, is already used by ResourceCorrelation.cpp, so the run cannot simply grow.
    UnknownDatum = 15110, // the datums follow
    Geographic = 15300,
    UnknownProjection = 15301,
    // These five take the zone number as insert 1.
    OtherZone = 15302,
    UtmZone = 15303,
    NorthernUtmZone = 15304,
    SouthernUtmZone = 15305,
    StatePlaneZone = 15306,
    FirstStatePlaneName = 15400,
};
}

// One system, or a run of zones whose codes count up with them.
struct CoordinateSystems {
    std::uint32_t firstCode;
    GeoDatum datum;
    GeoProjectionKind kind;
    // Both ends belong to the run. A first code of 32601 with zones 1 to 60 covers the codes 32601
    // to 32660; a single system has the same zone at both ends.
    std::uint32_t firstZone, lastZone;
    GeoHemisphere hemisphere;
};

// For a datum with UTM rows in both hemispheres the northern row has to come first, because a
// search with Either takes the first that fits.
constexpr CoordinateSystems coordinateSystemTable[] = {
#define GEOGRAPHIC(code, datum)                                                                              \
    {code, GeoDatum::datum, GeoProjectionKind::Geographic, 0, 0, GeoHemisphere::Either},
#define UTM_ZONES(code, datum, first, last, hemisphere)                                                      \
    {code, GeoDatum::datum, GeoProjectionKind::Utm, first, last, GeoHemisphere::hemisphere},
#define STATE_PLANE(code, datum, zone)                                                                       \
    {code, GeoDatum::datum, GeoProjectionKind::StatePlane, zone, zone, GeoHemisphere::North},
#include "Pictor/Codecs/Georeference/CoordinateSystems.def"
#undef GEOGRAPHIC
#undef UTM_ZONES
#undef STATE_PLANE
};

struct StatePlaneZone {
    // Indexes start at 1, since 0 means not found, and must not exceed the number of rows, or
    // statePlaneZoneTextId treats them as unknown.
    std::uint32_t code, index;
};

constexpr StatePlaneZone statePlaneZoneTable[] = {
#define STATE_PLANE_ZONE(code, index) {code, index},
#include "Pictor/Codecs/Georeference/StatePlaneZones.def"
#undef STATE_PLANE_ZONE
};

struct VerticalDatum {
    std::uint32_t code;
    GeoVerticalDatum datum;
};

constexpr VerticalDatum verticalDatumTable[] = {{5100, GeoVerticalDatum::MeanSeaLevel},
                                                {5102, GeoVerticalDatum::Ngvd29},
                                                {5103, GeoVerticalDatum::Navd88},
                                                {5773, GeoVerticalDatum::Egm96}};

const CoordinateSystems* systemsWithCode(std::uint32_t code) {
    // The lower bound is tested before the subtraction, which would wrap around for a smaller code
    // because the numbers are unsigned.
    for (const CoordinateSystems& row : coordinateSystemTable)
        if (code >= row.firstCode && code - row.firstCode <= row.lastZone - row.firstZone) return &row;
    return nullptr;
}

void compose(StringBuffer& name, GeoDatum datum, const StringBuffer& projection) {
    // A datum beyond PuertoRico would reach into unrelated texts, so it gets the text of the
    // unknown datum, as None does.
    const StringBuffer datumName =
        localizedText(Text::UnknownDatum + (datum <= GeoDatum::PuertoRico ? int(datum) : 0));
    // Only the datum's text is checked; an empty projection text still leaves the datum's name and
    // the blank.
    if (!datumName.isEmpty()) name = StringBuffer(datumName.wide() + u' ' + projection.wide());
}

StringBuffer zoneText(int textId, std::uint32_t zone) {
    FormatString format;
    format.setFormat(localizedText(textId));
    format.insertNumber(1, zone);
    StringBuffer text;
    format.getText(text);
    return text;
}

} // namespace

void nameGeographic(StringBuffer& name, GeoDatum datum) {
    compose(name, datum, localizedText(Text::Geographic));
}

void nameUnknownProjection(StringBuffer& name, GeoDatum datum) {
    compose(name, datum, localizedText(Text::UnknownProjection));
}

void nameStatePlaneZone(StringBuffer& name, GeoDatum datum, std::uint32_t zoneIndex) {
    compose(name, datum, localizedText(statePlaneZoneTextId(zoneIndex)));
}

void nameProjectionZone(StringBuffer& name, GeoDatum datum, GeoProjectionKind kind, std::uint32_t zone) {
    // Stays for a kind other than UTM and State Plane. State Plane shows the zone as a number
    // here, whereas nameStatePlaneZone gives its name.
    int textId = Text::OtherZone;
    if (kind == GeoProjectionKind::Utm) textId = Text::UtmZone;
    if (kind == GeoProjectionKind::StatePlane) textId = Text::StatePlaneZone;
    compose(name, datum, zoneText(textId, zone));
}

void nameUtmZone(StringBuffer& name, GeoDatum datum, std::uint32_t zone, GeoHemisphere hemisphere) {
    // Either keeps this text, which names no hemisphere.
    int textId = Text::UtmZone;
    if (hemisphere == GeoHemisphere::North) textId = Text::NorthernUtmZone;
    if (hemisphere == GeoHemisphere::South) textId = Text::SouthernUtmZone;
    compose(name, datum, zoneText(textId, zone));
}

bool geographicCode(GeoDatum datum, std::uint32_t& code) {
    return coordinateSystemCode(datum, GeoProjectionKind::Geographic, 0, GeoHemisphere::Either, code);
}

bool coordinateSystemCode(GeoDatum datum, GeoProjectionKind kind, std::uint32_t zone,
                          GeoHemisphere hemisphere, std::uint32_t& code) {
    // Geographic rows have the zone range 0 to 0, so another zone from the caller would match none
    // of them.
    if (kind == GeoProjectionKind::Geographic) zone = 0;
    // State Plane rows are stored as North. Without this step a caller that passes South would not
    // find them.
    if (kind != GeoProjectionKind::Utm) hemisphere = GeoHemisphere::Either;
    for (const CoordinateSystems& row : coordinateSystemTable) {
        if (row.datum != datum || row.kind != kind || zone < row.firstZone || zone > row.lastZone) continue;
        if (hemisphere != GeoHemisphere::Either && hemisphere != row.hemisphere) continue;
        // In a run that starts with code 32601 at zone 1, zone 18 gives 32601 + 17 = 32618.
        code = row.firstCode + (zone - row.firstZone);
        return true;
    }
    code = noCode;
    return false;
}

bool decodeCoordinateSystemCode(std::uint32_t code, GeoDatum& datum, GeoProjectionKind& kind,
                                std::uint32_t& zone) {
    const CoordinateSystems* const row = systemsWithCode(code);
    datum = row ? row->datum : GeoDatum::None;
    kind = row ? row->kind : GeoProjectionKind::None;
    // The reverse of coordinateSystemCode: 32618 in a run from 32601 and zone 1 gives 1 + 17 = 18.
    // A failure cannot be shown as 0, which is the zone of geographic systems.
    zone = row ? row->firstZone + (code - row->firstCode) : noCode;
    return row != nullptr;
}

bool statePlaneZoneIndex(std::uint32_t zoneCode, std::uint32_t& zoneIndex) {
    const auto* const row = std::ranges::find(statePlaneZoneTable, zoneCode, &StatePlaneZone::code);
    zoneIndex = row != std::end(statePlaneZoneTable) ? row->index : 0;
    // Index 0 doubles as the sign of failure, so no row of the table may use it.
    return zoneIndex != 0;
}

bool verticalDatumCode(GeoVerticalDatum datum, std::uint32_t& code) {
    const auto* const row = std::ranges::find(verticalDatumTable, datum, &VerticalDatum::datum);
    // None has no row and therefore ends here with noCode and false.
    code = row != std::end(verticalDatumTable) ? row->code : noCode;
    return code != noCode;
}

bool verticalDatumFromCode(std::uint32_t code, GeoVerticalDatum& datum) {
    const auto* const row = std::ranges::find(verticalDatumTable, code, &VerticalDatum::code);
    datum = row != std::end(verticalDatumTable) ? row->datum : GeoVerticalDatum::None;
    return datum != GeoVerticalDatum::None;
}

GeoHemisphere hemisphereOfCode(std::uint32_t code) {
    const CoordinateSystems* const row = systemsWithCode(code);
    // A State Plane code gives North, as its row says.
    return row ? row->hemisphere : GeoHemisphere::Either;
}

int statePlaneZoneTextId(std::uint32_t zoneIndex) {
    // Accepts the 0 that statePlaneZoneIndex leaves on failure, so its result can be passed on
    // unchecked.
    if (zoneIndex < 1 || zoneIndex > std::size(statePlaneZoneTable)) return Text::UnknownProjection;
    // Index 1 has the first name, so index 3 gives 15400 + 3 - 1 = 15402.
    return Text::FirstStatePlaneName + int(zoneIndex) - 1;
}

void setCoordinateSystemCode(FormatCodecGeoCorrelation& placement, GeoDatum datum, GeoProjectionKind kind,
                             std::uint32_t zone, GeoHemisphere hemisphere) {
    // Needs no initial value: coordinateSystemCode writes it on success and on failure.
    std::uint32_t code;
    if (coordinateSystemCode(datum, kind, zone, hemisphere, code)) placement.setCoordinateSystemCode(code);
}

void setVerticalSystemCode(FormatCodecGeoCorrelation& placement, GeoVerticalDatum datum) {
    std::uint32_t code;
    if (verticalDatumCode(datum, code)) placement.setVerticalSystemCode(code);
}

} // namespace Pictor::GeoReferenceNaming
