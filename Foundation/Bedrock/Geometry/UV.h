// A point or vector in a plane, or the parameters of a point on a surface.
#pragma once

#include "Bedrock/Geometry/CoordinateVector.h"

class UV : public CoordinateVector<UV, 2> {
public:
    constexpr UV() = default;
    constexpr UV(double u, double v) {
        (*this)[0] = u;
        (*this)[1] = v;
    }
    explicit constexpr UV(const double* coordinates) : UV(coordinates[0], coordinates[1]) {}

    constexpr Array& asVec2d() { return *this; }
    constexpr const Array& asVec2d() const { return *this; }
    constexpr double* asVec2dPtr() { return *this; }
    constexpr const double* asVec2dPtr() const { return *this; }

    static constexpr UV basisU() { return {1, 0}; }
    static constexpr UV basisV() { return {0, 1}; }
};
static_assert(sizeof(UV) == 2 * sizeof(double));
