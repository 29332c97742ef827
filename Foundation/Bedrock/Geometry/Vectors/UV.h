// A point or vector in a plane, or the parameters of a point on a surface.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Geometry/Vectors/CoordinateVector.h"

class UV : public CoordinateVector<UV, 2> {
public:
    BEDROCK_PERSISTENT_VALUE(UV)

    constexpr UV() = default;
    constexpr UV(double u, double v) {
        (*this)[0] = u;
        (*this)[1] = v;
    }
    explicit constexpr UV(const double* coordinates) : UV(coordinates[0], coordinates[1]) {}

    constexpr double& u() { return (*this)[0]; }
    constexpr double u() const { return (*this)[0]; }
    constexpr double& v() { return (*this)[1]; }
    constexpr double v() const { return (*this)[1]; }

    constexpr Array& asVec2d() { return *this; }
    constexpr const Array& asVec2d() const { return *this; }
    constexpr double* asVec2dPtr() { return *this; }
    constexpr const double* asVec2dPtr() const { return *this; }

    bool isZero(double eps) const { return isEachBelow(eps); }
    // Like unit() on a copy, except that a squared length below 1e-9 already gives zero.
    UV normalized() const {
        UV result = *this;
        result.makeUnitAbove(Tolerance::Length);
        return result;
    }

    static constexpr UV zero() { return {}; }
    static constexpr UV basisU() { return {1, 0}; }
    static constexpr UV basisV() { return {0, 1}; }
};
static_assert(sizeof(UV) == 2 * sizeof(double));

// Returns whether |a - b| <= eps * sqrt(|a|^2 + |b|^2), or that root itself is below `eps`.
bool almostEqual(const UV& a, const UV& b, double eps);
