// A plane as a point and a normal, which points to its positive side. The normal need not have unit length;
// tolerances count in units of that length.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class Trf;

class SimplePlane {
public:
    BEDROCK_PERSISTENT_VALUE(SimplePlane)

    constexpr SimplePlane() = default;
    constexpr SimplePlane(const XYZ& origin, const XYZ& norm) : m_origin(origin), m_norm(norm) {}

    XYZ& origin() { return m_origin; }
    const XYZ& origin() const { return m_origin; }
    XYZ& norm() { return m_norm; }
    const XYZ& norm() const { return m_norm; }

    // Returns 1 on the positive side, -1 on the negative side, 0 within `tolerance` of the plane.
    int positionOfPoint(const XYZ& point, double tolerance) const;
    // Returns 1 if `dir` points to the positive side and -1 if to the negative; `t`, if given, receives the
    // parameter of the hit, which may be negative. Returns 0 for a parallel ray; `t` then receives its signed
    // offset.
    int intersectWithRay(const XYZ& start, const XYZ& dir, double* t, double tolerance) const;
    int intersectWithSegment(const XYZ& a, const XYZ& b, double* t, double tolerance) const {
        return intersectWithRay(a, b - a, t, tolerance);
    }

    // Maps the normal as a direction, which is right for conformal transforms only.
    [[nodiscard]] SimplePlane transform(const Trf& trf) const;

private:
    XYZ m_origin;
    XYZ m_norm;
};
