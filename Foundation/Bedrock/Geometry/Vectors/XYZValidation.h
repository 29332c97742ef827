// The predicates with which the add-in interface checks points and vectors.
#pragma once

#include "Bedrock/Core/Values/Validation.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class XYZValidation {
public:
    static bool isNotZero(const XYZ& v) { return !v.isZero(); }
    static bool isUnit(const XYZ& v) { return v.isUnit(); }
    // Returns whether every coordinate lies within the extent of a model.
    static bool isWithinLengthLimits(const XYZ& v) {
        return DoubleValidation::isLength(v.x()) && DoubleValidation::isLength(v.y()) &&
               DoubleValidation::isLength(v.z());
    }
    static bool pointsAreDifferent(const XYZ& p, const XYZ& q) { return !vecAlmostEqual(p, q); }
    static bool vecsAreOrthogonal(const XYZ& a, const XYZ& b) { return ::vecsAreOrthogonal(a, b); }
};

class UVValidation {
public:
    static bool isNotZero(const UV& v) { return !v.isZero(Tolerance::Length); }
};
