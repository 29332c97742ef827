// A point or vector in space.
#pragma once

#include "Bedrock/Geometry/CoordinateVector.h"

// Names the three coordinates of a CoordinateVector x, y and z. The asVec3d methods copy nothing:
// what is written through them changes the point itself.
class XYZ : public CoordinateVector<XYZ, 3> {
public:
    constexpr XYZ() = default;
    constexpr XYZ(double x, double y, double z) {
        (*this)[0] = x;
        (*this)[1] = y;
        (*this)[2] = z;
    }
    // Reads three consecutive doubles, so the pointer must not be null.
    explicit constexpr XYZ(const double* coordinates) : XYZ(coordinates[0], coordinates[1], coordinates[2]) {}

    constexpr Array& asVec3d() { return *this; }
    constexpr const Array& asVec3d() const { return *this; }
    constexpr double* asVec3dPtr() { return *this; }
    constexpr const double* asVec3dPtr() const { return *this; }

    double length() const { return std::sqrt(squareOfLength()); }

    static constexpr XYZ zero() { return {}; }
    static constexpr XYZ basisX() { return {1, 0, 0}; }
    static constexpr XYZ basisY() { return {0, 1, 0}; }
    static constexpr XYZ basisZ() { return {0, 0, 1}; }
};
// Fails if a new member or a virtual function makes points larger.
static_assert(sizeof(XYZ) == 3 * sizeof(double));
