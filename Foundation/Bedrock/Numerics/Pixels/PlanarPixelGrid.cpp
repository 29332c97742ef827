/*
 * Lays a grid of equal pixels over a rectangle in UV space and converts between grid coordinates,
 * positions and flat array indices. initialize() derives the pixel size, and the position getters
 * check their coordinates and then scale and shift them in positionAt(). One range check serves
 * both pixels and vertices; it warns about missing arrays or negative counts but only returns
 * false for a place outside the grid, so the calling function chooses how to report that.
 */
#include "Bedrock/Numerics/Pixels/PlanarPixelGrid.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <climits>
#include <cmath>

namespace {

enum class Place { Pixel, Vertex };

bool areInGrid(const int numPixels[2], const int coords[2], Place place, const char* badInput) {
    if (!numPixels || !coords) return warnAndReturn(false, badInput);
    for (int axis = 0; axis < 2; ++axis) {
        if (numPixels[axis] < 0) return warnAndReturn(false, badInput);
        // Each axis has one more vertex than pixels: 4 pixels are numbered 0 to 3 and their
        // vertices 0 to 4. A count of 0 gives -1 here, so no pixel is valid.
        const int last = place == Place::Pixel ? numPixels[axis] - 1 : numPixels[axis];
        if (coords[axis] < 0 || coords[axis] > last) return false;
    }
    return true;
}

bool hasPixels(const int numPixels[2]) { return numPixels && numPixels[0] > 0 && numPixels[1] > 0; }

// A side must be longer than the length tolerance, which also rules out reversed limits and NaN.
// The difference is tested for being finite because two finite limits can still overflow: -1e308
// and 1e308 lie too far apart.
bool isSide(double low, double high) { return high - Tolerance::Length > low && std::isfinite(high - low); }

} // namespace

Err PlanarPixelGrid::initialize(const int numPixels[2], const double domain[2][2]) {
    // A refused call therefore leaves an invalid grid, not the previous one.
    clear();
    if (!hasPixels(numPixels) || !domain || !isSide(domain[0][0], domain[1][0]) ||
        !isSide(domain[0][1], domain[1][1]))
        return informAndReturn(Err::InvalidInput, "Invalid input for PlanarPixelGrid::initialize.");
    m_numPixels = IntVec2d(numPixels);
    // The first index of a domain selects the low or high corner, the second the axis. A width of
    // 10 over 4 pixels gives pixels 2.5 wide.
    for (int axis = 0; axis < 2; ++axis) {
        m_pixelDomain[0][axis] = domain[0][axis];
        m_pixelDomain[1][axis] = domain[1][axis];
        m_pixelDimensions[axis] = (domain[1][axis] - domain[0][axis]) / numPixels[axis];
    }
    m_bValid = true;
    return Err::Success;
}

// The fields of an invalid grid are zero, which is what the getters answer after a failure.

Err PlanarPixelGrid::getNumPixels(int numPixels[2]) const {
    // The values are written before validity is tested, so a failed call still fills the array. A
    // null array skips the loop and is reported below.
    for (int axis = 0; numPixels && axis < 2; ++axis) numPixels[axis] = m_numPixels[axis];
    if (m_bValid && numPixels) return Err::Success;
    return warnAndReturn(Err::InvalidInput, "Invalid input for PlanarPixelGrid::getNumPixels.");
}

Err PlanarPixelGrid::getPixelDomain(double domain[2][2]) const {
    for (int corner = 0; domain && corner < 2; ++corner)
        for (int axis = 0; axis < 2; ++axis) domain[corner][axis] = m_pixelDomain[corner][axis];
    if (m_bValid && domain) return Err::Success;
    return warnAndReturn(Err::InvalidInput, "Invalid input for PlanarPixelGrid::getPixelDomain.");
}

Err PlanarPixelGrid::getPixelDimensions(double dims[2]) const {
    for (int axis = 0; dims && axis < 2; ++axis) dims[axis] = m_pixelDimensions[axis];
    if (m_bValid && dims) return Err::Success;
    return warnAndReturn(Err::InvalidInput, "Invalid input for PlanarPixelGrid::getPixelDimensions.");
}

// A caller that passes err learns of a failure from it, and no warning is given here; without err
// the warning is the only sign. An invalid grid has no pixels, so it fails the same check.
UV PlanarPixelGrid::getCenterOfPixelUV(const int pixelCoords[2], Err* err) const {
    const bool isInside = pixelCoords && pixelCoordsAreValid(m_numPixels, pixelCoords);
    if (err) *err = isInside ? Err::Success : Err::InvalidInput;
    // Half a pixel beyond the low corner: with a width of 2.5 and a domain starting at 0, pixel 1
    // has its centre at 3.75.
    if (isInside) return positionAt(pixelCoords[0] + 0.5, pixelCoords[1] + 0.5);
    return err ? UV() : warnAndReturn(UV(), "Invalid input for PlanarPixelGrid::getCenterOfPixelUV.");
}

Err PlanarPixelGrid::getCornerOfPixelUVs(const int pixelCoords[2], Arr<UV>& corners) const {
    corners.clear();
    if (!pixelCoords || !pixelCoordsAreValid(m_numPixels, pixelCoords))
        return warnAndReturn(Err::InvalidInput, "Invalid input for PlanarPixelGrid::getCornerOfPixelUVs.");
    // The corners come row by row, (0, 0), (1, 0), (0, 1), (1, 1), and not in order around the
    // pixel.
    for (int b = 0; b < 2; ++b)
        for (int a = 0; a < 2; ++a) corners.push_back(positionAt(pixelCoords[0] + a, pixelCoords[1] + b));
    return Err::Success;
}

UV PlanarPixelGrid::getGridVertexUV(const int vertexCoords[2]) const {
    if (!vertexCoords || !pixelGridVertexCoordsAreValid(m_numPixels, vertexCoords))
        return warnAndReturn(UV(), "Invalid input for PlanarPixelGrid::getGridVertexUV.");
    return positionAt(vertexCoords[0], vertexCoords[1]);
}

// Takes coordinates in units of pixels, fractions included, and does not check them.
UV PlanarPixelGrid::positionAt(double a, double b) const {
    return UV(a * m_pixelDimensions[0] + m_pixelDomain[0][0], b * m_pixelDimensions[1] + m_pixelDomain[0][1]);
}

int getFlattenedPixelArrayIndex(const int numPixels[2], const int pixelCoords[2]) {
    if (hasPixels(numPixels) && pixelCoords && pixelCoordsAreValid(numPixels, pixelCoords)) {
        // Rows follow one another: with 4 pixels per row, pixel (1, 2) has index 2 * 4 + 1 = 9.
        // The product is formed in Int64 because it can exceed an int.
        const Int64 index = Int64(pixelCoords[1]) * numPixels[0] + pixelCoords[0];
        if (index <= INT_MAX) return int(index);
    }
    // 0 is also the index of pixel (0, 0), so the result alone does not reveal a failure.
    return warnAndReturn(0, "Invalid input for getFlattenedPixelArrayIndex.");
}

void getPixelCoordsFromFlattenedPixelArrayIndex(const int numPixels[2], int index, int pixelCoords[2]) {
    // Written before any check, so the output array must not be null, and bad input yields (0, 0).
    pixelCoords[0] = pixelCoords[1] = 0;
    if (!hasPixels(numPixels) || index < 0 || index >= Int64(numPixels[0]) * numPixels[1])
        return dbgWarn("Invalid input for getPixelCoordsFromFlattenedPixelArrayIndex.");
    // Reverses the flattening: with 4 pixels per row, index 9 gives 9 % 4 = 1 and 9 / 4 = 2.
    pixelCoords[0] = index % numPixels[0];
    pixelCoords[1] = index / numPixels[0];
}

bool pixelCoordsAreValid(const int numPixels[2], const int pixelCoords[2]) {
    return areInGrid(numPixels, pixelCoords, Place::Pixel, "Invalid input for pixelCoordsAreValid.");
}

// Accepts one more position per axis than pixelCoordsAreValid, for the vertices on the far sides
// of the last pixels.
bool pixelGridVertexCoordsAreValid(const int numPixels[2], const int vertexCoords[2]) {
    return areInGrid(numPixels, vertexCoords, Place::Vertex,
                     "Invalid input for pixelGridVertexCoordsAreValid.");
}
