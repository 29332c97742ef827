// Transforms for tests.
#pragma once

#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Testing/Geometry.h"

// The null origin stays zero. An odd number of negative factors mirrors; factors of unequal size
// distort.
inline Trf scaling(double x, double y, double z) {
    return {XYZ(x, 0, 0), XYZ(0, y, 0), XYZ(0, 0, z), nullptr};
}

inline Trf rotation(const XYZ& axis, double angle, const XYZ& origin = {}) {
    Trf trf;
    EXPECT_EQ(trf.setToRotation(axis, angle), Err::Success);
    trf.setOrigin(origin);
    return trf;
}

// Applies b first. Since a is a copy, the product can be written into it without changing an
// operand.
inline Trf operator*(Trf a, const Trf& b) { return *Trf::concatTrf(&a, &b, &a); }

inline XYZ imageOf(XYZ point, const Trf& trf) { return XYZ(trf.transformPoint(point, point)); }

inline Trf randomMotion(RandomValues& random) {
    return rotation(random.direction(), random.number(), random.point());
}
