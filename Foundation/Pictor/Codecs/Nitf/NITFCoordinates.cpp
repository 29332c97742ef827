/*
 * Turns grid references and rational camera models into coordinates on the ground. A grid
 * reference is first split into its fields, then its letters are resolved into 100 km squares of a
 * UTM zone, with the latitude band settling what the repeating row letters leave open. A camera
 * model maps ground to image, so it is inverted by iteration from the middle of its range. Text or
 * models that can't be resolved give an empty result.
 */
#include "Pictor/Codecs/Nitf/NITFCoordinates.h"

#include "Pictor/Codecs/Nitf/NITFImageHeader.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <cmath>
#include <numbers>

namespace Pictor {

namespace {

constexpr auto notFound = std::string_view::npos;
constexpr std::string_view digits = "0123456789";
constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";

// The grid has no I and no O. Northings count squares of 100 km.
constexpr double squareMetres = 100000;
constexpr std::string_view rowLetters = "ABCDEFGHJKLMNPQRSTUV";
constexpr std::string_view bandLetters = "CDEFGHJKLMNPQRSTUVWX";
// The lowest northing of each latitude band in squares of 100 km, in the order of `bandLetters`:
// the first line is the southern bands C to M, the second the northern ones N to X.
constexpr int leastNorthings[] = {11, 20, 28, 37, 46, 55, 64, 73, 82, 91,
                                  0,  8,  17, 26, 35, 44, 53, 62, 70, 79};
static_assert(std::size(leastNorthings) == bandLetters.size());

struct MgrsGridOrigin {
    std::string_view columnLetters;
    int falseNorthing;
};

// Column letters repeat every three zones and row letters shift between odd and even ones. In an
// even zone F, at index 5, stands for 0, since 5 + 15 is a full round of 20.
MgrsGridOrigin getMgrsGridOrigin(int zone) {
    constexpr std::string_view columnLetters[] = {"STUVWXYZ", "ABCDEFGH", "JKLMNPQR"};
    return {columnLetters[zone % 3], zone % 2 == 0 ? 15 : 0};
}

std::string_view takeRun(std::string_view& text, std::string_view characters) {
    // When every character matches, the search gives `npos` and the run is the whole text. The run
    // may also be empty, and it points into the caller's text.
    const std::string_view run = text.substr(0, text.find_first_not_of(characters));
    text.remove_prefix(run.size());
    return run;
}

// A function of the normalized longitude L and latitude P, with its derivatives.
struct Residual {
    double value, byL, byP;
};

// numerator - target * denominator at height 0: it is 0 where their ratio is the target.
Residual residualOf(const NITFRpc::Polynomial& numerator, const NITFRpc::Polynomial& denominator,
                    double target, double l, double p) {
    // Folds both polynomials into one, which spares a division by the denominator. At height 0 the
    // terms with a height factor vanish, leaving the ten used here.
    const auto c = [&](std::size_t i) { return numerator[i] - target * denominator[i]; };
    return {.value = c(0) + c(1) * l + c(2) * p + c(4) * l * p + c(7) * l * l + c(8) * p * p +
                     c(11) * l * l * l + c(12) * l * p * p + c(14) * l * l * p + c(15) * p * p * p,
            .byL = c(1) + c(4) * p + 2 * c(7) * l + 3 * c(11) * l * l + c(12) * p * p + 2 * c(14) * l * p,
            .byP = c(2) + c(4) * l + 2 * c(8) * p + 2 * c(12) * l * p + c(14) * l * l + 3 * c(15) * p * p};
}

} // namespace

std::optional<MgrsReference> parseMgrs(std::string_view text) {
    takeRun(text, " ");
    // "33UXP0500444993" splits into 33, UXP and 0500444993. Blanks are skipped only in front, and
    // what follows the last run of digits is not looked at.
    const std::string_view zone = takeRun(text, digits);
    const std::string_view square = takeRun(text, letters);
    const std::string_view place = takeRun(text, digits);
    if (zone.size() > 2 || square.size() != 3 || square.find_first_of("IOio") != notFound) return {};
    if (place.size() > 10 || place.size() % 2 != 0) return {};
    const int zoneNumber = leadingInteger(zone);
    // A missing zone is allowed here and becomes 0; `convertMgrsToUtm` turns it down.
    if (!zone.empty() && (zoneNumber < 1 || zoneNumber > 60)) return {};

    // Capitals come first in `letters`, so the remainder maps both cases to one: u is at 46, and
    // 46 % 26 = 20 is U.
    const auto capital = [square](std::size_t i) { return letters[letters.find(square[i]) % 26]; };
    const std::size_t precision = place.size() / 2;
    // Five digits count metres, two count kilometres. The limit of ten digits above keeps the
    // unsigned difference from wrapping.
    const double unit = std::pow(10, double(5 - precision));
    return MgrsReference{.zone = zoneNumber,
                         .band = capital(0),
                         .column = capital(1),
                         .row = capital(2),
                         .precision = int(precision),
                         .easting = leadingInteger(place.substr(0, precision)) * unit,
                         .northing = leadingInteger(place.substr(precision)) * unit};
}

std::optional<UtmPosition> convertMgrsToUtm(std::string_view text) {
    const auto place = parseMgrs(text);
    if (!place || place->zone == 0) return {};
    // Around Svalbard the neighboring zones are widened and leave these out.
    if (place->band == 'X' && (place->zone == 32 || place->zone == 34 || place->zone == 36)) return {};
    const MgrsGridOrigin origin = getMgrsGridOrigin(place->zone);
    const std::size_t band = bandLetters.find(place->band);
    const std::size_t column = origin.columnLetters.find(place->column);
    const std::size_t row = rowLetters.find(place->row);
    if (band == notFound || column == notFound || row == notFound) return {};

    // The row letters repeat; the band tells which round is meant.
    constexpr int round = int(rowLetters.size());
    const int least = leastNorthings[band];
    // Finds the first northing at or above the band's lowest one that has this row letter. For
    // 33UXP the band gives 53 and P is 13, so (13 + 0 + 20 - 13) % 20 = 0 and the square begins at
    // 5300 km. Adding a round keeps the remainder from going negative.
    const int northing = least + (int(row) + origin.falseNorthing + round - least % round) % round;
    return UtmPosition{.zone = place->zone,
                       .hemisphere = place->band >= 'N' ? GeoHemisphere::North : GeoHemisphere::South,
                       .easting = double(column + 1) * squareMetres + place->easting,
                       .northing = northing * squareMetres + place->northing};
}

double geocentricToGeodeticLatitude(double latitude) {
    constexpr double squaredAxisRatio = 1.0067394967565868;
    // The tangents of the two latitudes differ by the squared ratio of the axes: 45 degrees become
    // about 45.19, while the equator stays at 0.
    return std::atan(std::tan(latitude * std::numbers::pi / 180) * squaredAxisRatio) * 180 / std::numbers::pi;
}

std::optional<Point3d> solveRpcGround(const NITFRpc& rpc, double sample, double line) {
    constexpr double tolerance = 1e-9;
    constexpr int mostSteps = 50;
    const auto& scale = rpc.scale;
    // Sample and line scale are divisors, and without the other two every solution would land on
    // the same longitude or latitude.
    if (scale.sample == 0 || scale.line == 0 || scale.longitude == 0 || scale.latitude == 0) return {};
    const double x = (sample - rpc.offset.sample) / scale.sample;
    const double y = (line - rpc.offset.line) / scale.line;

    // Newton's method. The first step is always taken, so that a model of zeros does not pass as solved.
    double l = 0, p = 0;
    // The limit is inclusive so that the result of the fiftieth step is still tested.
    for (int steps = 0; steps <= mostSteps; ++steps) {
        const Residual f = residualOf(rpc.sampleNumerator, rpc.sampleDenominator, x, l, p);
        const Residual g = residualOf(rpc.lineNumerator, rpc.lineDenominator, y, l, p);
        if (steps > 0 && std::abs(f.value) <= tolerance && std::abs(g.value) <= tolerance) {
            const Point3d ground{l * scale.longitude + rpc.offset.longitude,
                                 p * scale.latitude + rpc.offset.latitude, rpc.offset.height};
            // The offsets and scales come from the file, so even a converged solution can end up
            // infinite or not a number.
            return std::isfinite(ground.x) && std::isfinite(ground.y) ? std::optional(ground) : std::nullopt;
        }
        const double determinant = g.byP * f.byL - g.byL * f.byP;
        // With no unique direction to step in, the search gives up rather than divide by zero.
        if (determinant == 0) return {};
        // Both corrections use the residuals taken before the step, so changing `p` first does not
        // affect `l`.
        p -= (f.byL * g.value - g.byL * f.value) / determinant;
        l -= (g.byP * f.value - f.byP * g.value) / determinant;
    }
    return {};
}

std::optional<Point3d> getRpcCornerGround(const NITFImageHeader& image) {
    const auto rpc = readRpc00b(image);
    // A model that does not report success is treated as absent.
    if (!rpc || rpc->success != 1) return {};
    return solveRpcGround(*rpc, 0.5, image.rows - 1.5);
}

} // namespace Pictor
