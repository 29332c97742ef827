// A point or vector in space. It converts to double[3], so the functions of VecUtil.h take it directly.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Geometry/Vectors/CoordinateVector.h"

class XYZ : public CoordinateVector<XYZ, 3> {
public:
    BEDROCK_PERSISTENT_VALUE(XYZ)

    constexpr XYZ() = default;
    constexpr XYZ(double x, double y, double z) {
        (*this)[0] = x;
        (*this)[1] = y;
        (*this)[2] = z;
    }
    explicit constexpr XYZ(const double* coordinates) : XYZ(coordinates[0], coordinates[1], coordinates[2]) {}

    constexpr double& x() { return (*this)[0]; }
    constexpr double x() const { return (*this)[0]; }
    constexpr double& y() { return (*this)[1]; }
    constexpr double y() const { return (*this)[1]; }
    constexpr double& z() { return (*this)[2]; }
    constexpr double z() const { return (*this)[2]; }

    constexpr Array& asVec3d() { return *this; }
    constexpr const Array& asVec3d() const { return *this; }
    constexpr double* asVec3dPtr() { return *this; }
    constexpr const double* asVec3dPtr() const { return *this; }

    double length() const { return std::sqrt(squareOfLength()); } // may overflow; vecLength does not
    bool isZero() const { return isEachBelow(Tolerance::Length); }
    bool isUnit() const { return std::fabs(squareOfLength() - 1) < Tolerance::Relative; }
    // Like unit() on a copy.
    XYZ normalized() const {
        XYZ result = *this;
        result.unit();
        return result;
    }

    static constexpr XYZ zero() { return {}; }
    static constexpr XYZ basisX() { return {1, 0, 0}; }
    static constexpr XYZ basisY() { return {0, 1, 0}; }
    static constexpr XYZ basisZ() { return {0, 0, 1}; }
};
static_assert(sizeof(XYZ) == 3 * sizeof(double));

// Returns whether |a - b| <= 1e-9 * sqrt(|a|^2 + |b|^2), or that root itself is below 1e-9.
bool almostEqual(const XYZ& a, const XYZ& b);

// Returns (a x b) . c.
double tripleProduct(const XYZ& a, const XYZ& b, const XYZ& c);

// Both return 1 for the same sense, -1 for opposite senses, and 0 if the vectors are not parallel or one is
// zero. The first allows a tenth of a degree, the second a sine of 1e-9.
int vecsAreParallelApprox(const XYZ& a, const XYZ& b);
int vecsAreParallelExact(const XYZ& a, const XYZ& b);
