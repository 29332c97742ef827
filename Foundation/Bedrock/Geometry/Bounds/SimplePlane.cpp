/*
 * Places points and rays relative to a plane through dot products with its normal, which
 * signBeyond reduces to -1, 0 or 1.
 */
#include "Bedrock/Geometry/Bounds/SimplePlane.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"

BEDROCK_DEFINE_PERSISTENT(SimplePlane) {
    DD_ENTRY(m_origin);
    DD_ENTRY(m_norm);
}

namespace {

int signBeyond(double value, double tolerance) {
    if (value < -tolerance) return -1;
    return value > tolerance ? 1 : 0;
}

} // namespace

int SimplePlane::positionOfPoint(const XYZ& point, double tolerance) const {
    return signBeyond(vecDot(m_norm, point - m_origin), tolerance);
}

int SimplePlane::intersectWithRay(const XYZ& start, const XYZ& dir, double* t, double tolerance) const {
    const double approach = vecDot(m_norm, dir);
    const double depth = vecDot(m_norm, m_origin - start);
    const int sign = signBeyond(approach, tolerance);
    // For the plane z = 0 with the normal (0, 0, 1), a ray from z = -5 along (0, 0, 2) has depth 5
    // and approach 2, so t is 2.5. With a tolerance of at least 0 the divisor cannot be zero.
    if (t) *t = sign != 0 ? depth / approach : -depth;
    return sign;
}

SimplePlane SimplePlane::transform(const Trf& trf) const {
    SimplePlane result;
    trf.transformPoint(m_origin, result.m_origin);
    trf.transformVector(m_norm, result.m_norm);
    return result;
}
