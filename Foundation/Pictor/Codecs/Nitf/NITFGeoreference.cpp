/*
 * Turns the corner texts or the rational polynomial model of an image into a placement on the
 * ground. Both public functions first find the position of the lower-left corner, as degrees or as
 * a UTM position, and then hand it to geographicPlacement or utmPlacement. These share placementAt
 * for the origin, scale and size, and add the units and the name and code of the coordinate
 * system.
 */
#include "Pictor/Codecs/Nitf/NITFGeoreference.h"

#include "Pictor/Codecs/Nitf/NITFCoordinates.h"
#include "Pictor/Codecs/Nitf/NITFImageHeader.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

using enum NITFCoordinateKind;

// The corners run clockwise from the upper left, so the lower left is the last one, at characters
// 45 to 59.
constexpr std::size_t cornerWidth = 15, cornerCount = 4, lowerLeft = 3;
constexpr int placementText = 24112, rpcPlacementText = 24254;
constexpr GeoDatum datum = GeoDatum::Wgs84;

std::string_view cornerOf(const NITFImageHeader& image, std::size_t index) {
    return fieldAt(image.corners, index * cornerWidth, cornerWidth);
}

bool isInDegrees(NITFCoordinateKind kind) {
    return kind == Geographic || kind == Geocentric || kind == DecimalDegrees;
}

NITFCorrelation placementAt(const Point3d& origin, const NITFImageHeader& image, NITFCode code) {
    NITFCorrelation placement(code,
                              {.name = code == NITFCode::RpcCorrelation ? rpcPlacementText : placementText,
                               .usage = PropertyUsage::Choice});
    // The magnification is 0 when its field is no number or divides by 0; such an image is placed
    // at full size. A magnification of 0.5 gives pixels of 2 units.
    const double scale = image.magnification == 0 ? 1 : 1 / image.magnification;
    placement.setOrigin(origin);
    placement.setFirstVector({scale, scale});
    placement.setImageSize({image.columns, image.rows});
    placement.validate();
    return placement;
}

NITFCorrelation geographicPlacement(const Point3d& origin, const NITFImageHeader& image, NITFCode code) {
    NITFCorrelation placement = placementAt(origin, image, code);
    placement.setUnits(GroundUnits::Degree);
    AsciiStringBuffer name;
    GeoReferenceNaming::nameGeographic(name, datum);
    placement.setCoordinateSystemName(name);
    GeoReferenceNaming::setCoordinateSystemCode(placement, datum, GeoProjectionKind::Geographic);
    return placement;
}

NITFCorrelation utmPlacement(const UtmPosition& position, const NITFImageHeader& image) {
    NITFCorrelation placement =
        placementAt({position.easting, position.northing, 0}, image, NITFCode::Correlation);
    placement.setUnits(GroundUnits::Metre);
    const auto zone = std::uint32_t(position.zone);
    AsciiStringBuffer name;
    GeoReferenceNaming::nameUtmZone(name, datum, zone, position.hemisphere);
    placement.setCoordinateSystemName(name);
    GeoReferenceNaming::setCoordinateSystemCode(placement, datum, GeoProjectionKind::Utm, zone,
                                                position.hemisphere);
    return placement;
}

// Reads degrees, minutes, seconds and a letter. "1223015W" with three degree digits gives 122 +
// 30/60 + 15/3600, about 122.504, and the W makes it negative. Any letter but the negative one
// leaves the angle positive.
double readAngle(NITFFieldReader& fields, int degreeDigits, std::string_view negativeLetter) {
    double angle = fields.real(degreeDigits);
    angle += fields.real(2) / 60;
    angle += fields.real(2) / 3600;
    return equalsNoCase(fields.bytes(1), negativeLetter) ? -angle : angle;
}

Point3d degreesOf(std::string_view corner, NITFCoordinateKind kind) {
    NITFFieldReader fields(corner, 0);
    // The latitude stands first in the text and must be read first, although the point takes the
    // longitude as its x.
    const double latitude = kind == DecimalDegrees ? fields.real(7) : readAngle(fields, 2, "S");
    const double longitude = kind == DecimalDegrees ? fields.real(8) : readAngle(fields, 3, "W");
    return {longitude, kind == Geocentric ? geocentricToGeodeticLatitude(latitude) : latitude, 0};
}

UtmPosition utmCornerOf(const NITFImageHeader& image, std::size_t index) {
    NITFFieldReader fields(cornerOf(image, index), 0);
    // The zone, easting and northing fill the 15 characters. The hemisphere is not among them and
    // comes from the coordinate kind of the whole image.
    return {.zone = fields.integer(2),
            .hemisphere = image.coordinateKind == UtmSouth ? GeoHemisphere::South : GeoHemisphere::North,
            .easting = fields.real(6),
            .northing = fields.real(7)};
}

// An image that reaches across the equator counts as northern, but its southern corners have southern
// northings.
UtmPosition utmOriginOf(const NITFImageHeader& image) {
    constexpr double fartherThanAnyImage = 5e6;
    UtmPosition origin = utmCornerOf(image, lowerLeft);
    // Southern northings count up to 10,000,000 at the equator, northern ones from 0. A lower-left
    // corner at 9,990,000 below an upper-left one at 10,000 exceeds 5,010,000 and so becomes
    // southern. Compared with itself the corner changes nothing.
    for (std::size_t i = 0; i < cornerCount; ++i)
        if (origin.northing > utmCornerOf(image, i).northing + fartherThanAnyImage)
            origin.hemisphere = GeoHemisphere::South;
    return origin;
}

} // namespace

std::optional<NITFCorrelation> buildNitfCorrelation(const NITFImageHeader& image) {
    const NITFCoordinateKind kind = image.coordinateKind;
    if (kind == Geographic || kind == Geocentric) {
        // The model is asked before the corner text is looked at, so it can place an image whose
        // corners are blank.
        if (const auto ground = getRpcCornerGround(image))
            return geographicPlacement(*ground, image, NITFCode::Correlation);
    }
    const std::string_view corner = cornerOf(image, lowerLeft);
    // An image of kind None has no corner text and ends here. Only MGRS and UTM are left after the
    // next line.
    if (trimmed(corner).empty()) return {};
    if (isInDegrees(kind)) return geographicPlacement(degreesOf(corner, kind), image, NITFCode::Correlation);
    const auto position = kind == Mgrs ? convertMgrsToUtm(corner) : utmOriginOf(image);
    if (!position) return {};
    return utmPlacement(*position, image);
}

std::optional<NITFCorrelation> buildNitfRpcCorrelation(const NITFImageHeader& image) {
    // For G and C buildNitfCorrelation has already tried the model, and for D it uses the corners
    // alone.
    if (isInDegrees(image.coordinateKind)) return {};
    const auto ground = getRpcCornerGround(image);
    if (!ground) return {};
    return geographicPlacement(*ground, image, NITFCode::RpcCorrelation);
}

} // namespace Pictor
