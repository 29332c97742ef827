/*
 * Converts between a placement and the bytes of a small GeoTIFF. Reading takes the geometry from
 * the tags, then the EPSG code, then the names that belong to the code, and last the names in the
 * citation, which win. Writing goes the other way and reads its own result back, to learn whether
 * the names survive without a citation. The two helpers that turn a code into names and names into
 * a code must agree, or that round trip fails.
 */
#include "Pictor/Codecs/Wavelet/GeoJp2.h"

#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Codecs/Streams/MemoryStream.h"
#include "Pictor/Codecs/Tiff/GeoTiffBlock.h"

#include <cmath>

namespace Pictor {

namespace {

constexpr struct DatumName {
    GeoDatum datum;
    std::string_view name;
} datumNames[] = {{GeoDatum::Nad27, "NAD27"},
                  {GeoDatum::Nad83, "NAD83"},
                  {GeoDatum::Wgs72, "WGS72"},
                  {GeoDatum::Wgs84, "WGS84"}};

constexpr std::string_view geodetic = "GEODETIC", northernUtm = "NUTM", southernUtm = "SUTM",
                           epsgPrefix = "EPSG:";
constexpr std::string_view datumLabel = "Datum = ", projectionLabel = "|Projection = ";

bool isGeographic(std::uint32_t code) { return GeoKeys::kindOf(code) == GeoKey::GeographicSystem; }

// The number behind the prefix; nothing unless the text is just these two.
std::optional<std::uint32_t> numberAfter(std::string_view prefix, std::string_view text) {
    if (!startsWithNoCase(text, prefix)) return {};
    const std::optional<std::int64_t> number = parseCount(text.substr(prefix.size()));
    if (!number || *number >= Epsg::UserDefined) return {};
    return std::uint32_t(*number);
}

// Tries the most explicit form first: "EPSG:" and a number in the projection decides alone,
// whatever the datum says. Otherwise the datum must be in the table, and the projection must be
// "GEODETIC" or a UTM zone: "WGS84" with "SUTM05" asks for zone 5 in the south. Case does not
// matter.
std::optional<std::uint32_t> codeOfNames(const WaveletPlacement& placement) {
    if (const auto code = numberAfter(epsgPrefix, placement.projection)) return code;
    const DatumName* const row = std::ranges::find_if(
        datumNames, [&](const DatumName& known) { return equalsNoCase(known.name, placement.datum); });
    if (row == std::end(datumNames)) return {};
    std::uint32_t code;
    if (equalsNoCase(placement.projection, geodetic) && GeoReferenceNaming::geographicCode(row->datum, code))
        return code;
    for (const auto& [prefix, hemisphere] :
         {std::pair(northernUtm, GeoHemisphere::North), {southernUtm, GeoHemisphere::South}}) {
        const std::optional<std::uint32_t> zone = numberAfter(prefix, placement.projection);
        if (zone && GeoReferenceNaming::coordinateSystemCode(row->datum, GeoProjectionKind::Utm, *zone,
                                                             hemisphere, code))
            return code;
    }
    return {};
}

// Several systems have the same two names.
bool isCodeOfNames(const WaveletPlacement& placement) {
    // Names a copy by its code and compares. Where this holds, the writer keeps the code it was
    // given, as a search by name could return another system of the same names. The test for 0 is
    // needed because such a copy keeps its names and would compare equal.
    WaveletPlacement system = placement;
    nameSystem(system);
    return placement.epsgCode != 0 && system.datum == placement.datum &&
           system.projection == placement.projection;
}

void takeNamesFromCitation(WaveletPlacement& placement, const std::string& citation) {
    const std::size_t middle = citation.find(projectionLabel);
    // The first label contains no "|", so once the text starts with it, the second label can only
    // be found behind it and the length below cannot wrap around.
    if (!citation.starts_with(datumLabel) || middle == citation.npos) return;
    placement.datum = citation.substr(datumLabel.size(), middle - datumLabel.size());
    placement.projection = citation.substr(middle + projectionLabel.size());
    // A code from the tags stays, even if the citation has other names. Only a missing one is
    // looked up.
    if (placement.epsgCode == 0) placement.epsgCode = codeOfNames(placement).value_or(0);
}

// The tags have placed the centres of the pixels.
void moveToOuterCorner(WaveletPlacement& placement) {
    const double sin = std::sin(placement.rotation), cos = std::cos(placement.rotation);
    const Vector2d cell = placement.cellIncrement;
    placement.origin.x -= (cell.x * cos + cell.y * sin) / 2;
    placement.origin.y -= (cell.x * sin - cell.y * cos) / 2;
}

} // namespace

void nameSystem(WaveletPlacement& placement) {
    const std::uint32_t code = placement.epsgCode;
    if (code == 0) return;
    // A name that is right for any code comes first, and each return below leaves what has been
    // refined so far. A projected system on a known datum that is not UTM thus gets the datum's
    // name but keeps "EPSG:" and the number as projection, which codeOfNames can read back.
    placement.datum = placement.projection = std::string(epsgPrefix) + std::to_string(code);
    GeoDatum datum;
    GeoProjectionKind kind;
    std::uint32_t zone;
    if (!GeoReferenceNaming::decodeCoordinateSystemCode(code, datum, kind, zone)) return;
    const DatumName* const row = std::ranges::find(datumNames, datum, &DatumName::datum);
    if (row == std::end(datumNames)) return;
    placement.datum = row->name;
    if (kind == GeoProjectionKind::Geographic) placement.projection = geodetic;
    if (kind != GeoProjectionKind::Utm) return;
    const bool isSouthern = GeoReferenceNaming::hemisphereOfCode(code) == GeoHemisphere::South;
    // The zone gets two digits: 5 in the south becomes "SUTM05".
    placement.projection =
        std::string(isSouthern ? southernUtm : northernUtm) + (zone < 10 ? "0" : "") + std::to_string(zone);
}

WaveletPlacement readGeoJp2(const BoundedReader& geoTiff, const Size2i& size) {
    WaveletPlacement placement;
    const std::optional<GeoTiffCorrelation> tags = readGeoTiffBlock(geoTiff, size);
    if (!tags) return placement;
    placement.copyGeometryFrom(*tags, size.height);
    placement.origin = tags->upperLeftCorner();
    RasterType rasterType;
    tags->rasterType(rasterType);
    if (rasterType == RasterType::PixelIsPoint) moveToOuterCorner(placement);
    placement.cellIncrement.y = -placement.cellIncrement.y;

    tags->coordinateSystemCode(placement.epsgCode);
    // User-defined means that no registered code applies. As 0 it makes nameSystem do nothing and
    // lets the names in the citation supply a code.
    if (placement.epsgCode == Epsg::UserDefined) placement.epsgCode = 0;
    nameSystem(placement);
    StringBuffer citation;
    tags->coordinateSystemText(citation);
    // Must follow nameSystem, which would overwrite the names from the citation.
    takeNamesFromCitation(placement, citation.utf8());

    GroundUnits units;
    tags->units(units);
    // Only fills a gap; units that the tags state are kept.
    if (units == GroundUnits::Unknown && isGeographic(placement.epsgCode)) units = GroundUnits::Degree;
    placement.units = cellSizeUnitsOf(units);
    return placement;
}

std::vector<std::uint8_t> makeGeoJp2(const WaveletPlacement& placement, const Size2i& size) {
    FormatCodecGeoCorrelation tags;
    placement.copyGeometryTo(tags, size.height);
    tags.validate();
    if (!tags.isValid()) return {};
    // When the names are not those of the code, a code found by the names replaces it. If none is
    // found, the given code is stored all the same, and the citation below carries the names.
    const std::uint32_t code =
        isCodeOfNames(placement) ? placement.epsgCode : codeOfNames(placement).value_or(placement.epsgCode);
    tags.setCoordinateSystemCode(code);
    // For a geographic system the units of the placement are ignored.
    tags.setUnits(isGeographic(code) ? GroundUnits::Degree : groundUnitsOf(placement.units));

    WaveletPlacement wanted = placement;
    // Without any names, the reader is expected to return those of the code. If just one name is
    // missing, it stays empty and is compared as such.
    if (!wanted.hasDatum() && !wanted.hasProjection()) nameSystem(wanted);
    MemoryStream block(makeGeoTiffBlock(tags, size));
    // A trial read by the same function that will read the file later. For names that follow from
    // the code the first block is enough; others, such as those of a local grid, come back
    // different and need the citation.
    const WaveletPlacement stored = readGeoJp2(BoundedReader(block), size);
    if (stored.datum == wanted.datum && stored.projection == wanted.projection) return block.bytes;
    const std::string citation =
        std::string(datumLabel) + wanted.datum + std::string(projectionLabel) + wanted.projection;
    tags.setCoordinateSystemText(AsciiStringBuffer(citation.c_str()));
    return makeGeoTiffBlock(tags, size);
}

} // namespace Pictor
