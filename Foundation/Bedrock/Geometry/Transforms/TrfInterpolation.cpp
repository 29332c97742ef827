/*
 * Blends two conformal transforms by splitting each into scale, rotation, mirror and origin. Scale
 * and origin are interpolated linearly, the rotation along the shorter arc between unit
 * quaternions, and the parts are then put together again. Both inputs must be mirrored or neither,
 * and `t` may lie outside [0, 1] while the scale does not turn negative.
 */
#include "Bedrock/Geometry/Transforms/TrfInterpolation.h"

#include "Bedrock/Geometry/Transforms/Quaternion.h"
#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>

namespace {

constexpr const char* InvalidInputMessage = "Invalid input for interpolateTransforms.";

// The rotation that remains without scale, and without a mirror of the z axis.
bool findRotation(const Trf& trf, Quaternion& rotation) {
    // Both ends must lose their mirror along the same axis, the one that interpolate negates again
    // afterwards.
    constexpr int FlipZ = 3;
    Trf rigid;
    double q[4];
    if (failed(Trf::convertConformalToRigidBodyTrf(trf, &rigid, FlipZ)) ||
        failed(convertMatrix3x3ToQuaternion(rigid.linearPart(), q)))
        return false;
    rotation = {q[0], q[1], q[2], q[3]};
    return true;
}

// Moves `from` towards `to`.
Err interpolateRotations(Quaternion& from, Quaternion to, double t) {
    double cosine = from.dot(to);
    if (std::fabs(cosine) >= 1 + Tolerance::Relative)
        return informAndReturn(Err::InvalidInput,
                               "Non-unit quaternion? convertMatrix3x3ToQuaternion() may have goofed.");
    // q and -q are the same rotation; negating one takes the shorter way round.
    if (cosine < -Tolerance::Relative) {
        to = -to;
        cosine = -cosine;
    }
    // The arc between quaternions is half the angle between the rotations, so Pi / 2 means a half
    // turn. There both ways round are equally long, and only a whole `t`, which lands on an end,
    // is accepted.
    const double arc = std::min(safeAcos(std::max(cosine, 0.0)), Pi / 2);
    const bool isHalfTurn = arc > Pi / 2 - Tolerance::Length;
    if (isHalfTurn && !(std::fabs(t - std::round(t)) < Tolerance::Length))
        return informAndReturn(Err::Degenerate, "Interpolation of rotations is ambiguous.");
    // Nearly equal rotations would divide by a vanishing sine, so `from` stands as it is.
    if (arc < Tolerance::Length) return Err::Success;
    // For rotations 90 degrees apart the arc is Pi / 4, and t = 0.5 weighs each by about 0.541,
    // which gives the unit quaternion of the 45 degree turn.
    from *= std::sin((1 - t) * arc) / std::sin(arc);
    to *= std::sin(t * arc) / std::sin(arc);
    from += to;
    return Err::Success;
}

Err interpolate(const Trf& a, const Trf& b, double t, Trf& out) {
    if (isAnyNull(a, b) || !std::isfinite(t)) return informAndReturn(Err::InvalidInput, InvalidInputMessage);
    bool isMirrorA = false;
    bool isMirrorB = false;
    double scaleA = 0;
    double scaleB = 0;
    if (!a.isConformal(&isMirrorA, &scaleA) || !b.isConformal(&isMirrorB, &scaleB))
        return informAndReturn(Err::InvalidInput,
                               "Invalid input for interpolateTransforms: non-conformal transform.");
    if (isMirrorA != isMirrorB || std::min(scaleA, scaleB) <= Tolerance::Length)
        return informAndReturn(
            Err::InvalidInput,
            "Invalid input for interpolateTransforms: input transforms must be conformal.");
    // Scales 1 and 3 give 0.5 at t = -0.25, but -1 at t = -1, which is refused.
    const double scale = t * scaleB + (1 - t) * scaleA;
    if (scale <= -Tolerance::Length)
        return informAndReturn(
            Err::InvalidInput,
            "Invalid input for interpolateTransforms: interpolated scale would be negative..");

    Quaternion rotation;
    Quaternion rotationB;
    if (!findRotation(a, rotation) || !findRotation(b, rotationB)) return Err::Failure;
    if (const Err err = interpolateRotations(rotation, rotationB, t); failed(err)) return err;
    if (failed(rotation.getTrf(&out, /*checkUnit=*/true))) return Err::Failure;
    if (isMirrorA) out.setAxis(2, -out.getAxis(2));
    out.setOrigin(t * XYZ(b.getOrigin()) + (1 - t) * XYZ(a.getOrigin()));
    // A scale within the tolerance below zero passed the check above and is clamped here.
    if (!almostEqual(scale, 1)) out.scaleRight(std::max(scale, 0.0));
    return out.isFinite() ? Err::Success : Err::InvalidInput;
}

} // namespace

Err interpolateTransforms(const Trf& a, const Trf& b, double t, Trf* out) {
    if (!out) return informAndReturn(Err::InvalidInput, InvalidInputMessage);
    // The separate result lets `out` be `a` or `b`; after a failure `out` is the zero transform.
    Trf result;
    const Err err = interpolate(a, b, t, result);
    if (failed(err)) result.setToZero();
    *out = result;
    return err;
}
