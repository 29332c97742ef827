/*
 * Converts between a placement, which has its origin in the upper-left corner, and a correlation,
 * which has it in the lower-left one, and translates the units of both. Each geometry conversion
 * moves the origin along the same left edge, so a round trip needs the same number of rows both
 * ways.
 */
#include "Pictor/Codecs/Wavelet/WaveletPlacement.h"

#include "Pictor/Codecs/Streams/FieldText.h"

#include <algorithm>
#include <cmath>

namespace Pictor {

namespace {

// Serves both directions of the lookup. Units without a row here become `Unknown`.
constexpr struct UnitPair {
    CellSizeUnits cell;
    GroundUnits ground;
} unitPairs[] = {
    {CellSizeUnits::Metres, GroundUnits::Metre},
    {CellSizeUnits::Degrees, GroundUnits::Degree},
    {CellSizeUnits::Feet, GroundUnits::Foot},
    {CellSizeUnits::UsSurveyFeet, GroundUnits::UsSurveyFoot},
};

// From the lower-left corner to the upper-left one.
Vector2d leftEdgeOf(const WaveletPlacement& placement, int height) {
    // 100 rows of 0.5 give (0, 50) without rotation and (-50, 0) after a quarter turn.
    const double length = height * std::abs(placement.cellIncrement.y);
    return {-length * std::sin(placement.rotation), length * std::cos(placement.rotation)};
}

} // namespace

GroundUnits groundUnitsOf(CellSizeUnits units) {
    const UnitPair* const pair = std::ranges::find(unitPairs, units, &UnitPair::cell);
    return pair != std::end(unitPairs) ? pair->ground : GroundUnits::Unknown;
}

CellSizeUnits cellSizeUnitsOf(GroundUnits units) {
    const UnitPair* const pair = std::ranges::find(unitPairs, units, &UnitPair::ground);
    return pair != std::end(unitPairs) ? pair->cell : CellSizeUnits::Unknown;
}

bool WaveletPlacement::hasDatum() const { return !equalsNoCase(datum, raw); }

bool WaveletPlacement::hasProjection() const { return !equalsNoCase(projection, raw); }

bool WaveletPlacement::isGeoreferenced() const {
    return hasDatum() || hasProjection() || epsgCode != 0 || origin.x != 0 || origin.y != 0 ||
           cellIncrement.x != 1 || cellIncrement.y != 1 || units != CellSizeUnits::Metres || rotation != 0;
}

void WaveletPlacement::copyGeometryTo(FormatCodecCorrelation& correlation, int height) const {
    const Vector2d edge = leftEdgeOf(*this, height);
    // With an edge of (0, 50), an upper-left corner at (1000, 2000) becomes a lower-left one at
    // (1000, 1950).
    correlation.setOrigin({origin.x - edge.x, origin.y - edge.y, 0});
    correlation.setSecondVector({cellIncrement.x, std::abs(cellIncrement.y)});
    correlation.setRotation(rotation);
}

void WaveletPlacement::copyGeometryFrom(const FormatCodecCorrelation& correlation, int height) {
    Point3d lowerLeft;
    correlation.origin(lowerLeft);
    correlation.rotation(rotation);
    cellIncrement = correlation.pixelSize();
    // `leftEdgeOf` reads `rotation` and `cellIncrement` from this object, so both must have been
    // taken over before.
    const Vector2d edge = leftEdgeOf(*this, height);
    origin = {lowerLeft.x + edge.x, lowerLeft.y + edge.y};
}

} // namespace Pictor
