// A rectangle of the (u, v) plane, cut into nu x nv equal pixels.
//
// Pixel (i, j) has 0 <= i < nu and 0 <= j < nv. It lies between the grid vertices (i, j) and (i + 1, j + 1),
// and its flattened index is j * nu + i. Bad input is reported with a warning; outputs are zero then.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Numerics/Pixels/IntVec2d.h"

class PlanarPixelGrid {
public:
    PlanarPixelGrid() = default;
    PlanarPixelGrid(const int numPixels[2], const double domain[2][2]) { initialize(numPixels, domain); }
    PlanarPixelGrid(const PlanarPixelGrid&) = default;
    PlanarPixelGrid& operator=(const PlanarPixelGrid&) = default;
    virtual ~PlanarPixelGrid() = default;

    // `domain` is {lower corner, upper corner}; both sides must be finite and longer than 1e-9. A failure
    // leaves the grid invalid.
    Err initialize(const int numPixels[2], const double domain[2][2]);
    void clear() { *this = PlanarPixelGrid(); }
    bool isValid() const { return m_bValid; }

    Err getNumPixels(int numPixels[2]) const;
    Err getPixelDomain(double domain[2][2]) const;
    Err getPixelDimensions(double dims[2]) const;

    // If `err` is given, it receives the result and there is no warning.
    UV getCenterOfPixelUV(const int pixelCoords[2], Err* err = nullptr) const;
    // Lower left, lower right, upper left, upper right: not a walk around the pixel.
    Err getCornerOfPixelUVs(const int pixelCoords[2], Arr<UV>& corners) const;
    UV getGridVertexUV(const int vertexCoords[2]) const;

private:
    UV positionAt(double a, double b) const;

    IntVec2d m_numPixels;
    double m_pixelDomain[2][2] = {};
    double m_pixelDimensions[2] = {};
    bool m_bValid = false;
};

// An index that no int can hold is bad input.
int getFlattenedPixelArrayIndex(const int numPixels[2], const int pixelCoords[2]);
void getPixelCoordsFromFlattenedPixelArrayIndex(const int numPixels[2], int index, int pixelCoords[2]);

// These warn only of a missing argument or a negative size.
bool pixelCoordsAreValid(const int numPixels[2], const int pixelCoords[2]);
bool pixelGridVertexCoordsAreValid(const int numPixels[2], const int vertexCoords[2]);
