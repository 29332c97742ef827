/*
 * Stores a rigid motion as an origin, two polar angles for the axis and one signed, shifted angle,
 * and rebuilds the matrix from them. Both directions negate the x column of a mirror, so they must
 * change together.
 */
#include "Bedrock/Geometry/Transforms/TrfIsometric.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Geometry/Transforms/Trf.h"

BEDROCK_DEFINE_PERSISTENT(TrfIsometric) {
    DD_ENTRY(m_origin);
    DD_ENTRY(m_axisTheta);
    DD_ENTRY(m_axisPhi);
    DD_ENTRY(m_rotAngle);
}

Err TrfIsometric::assignFromTrf(const Trf& trf) {
    if (!trf.isFinite()) return Err::InvalidInput;
    const double determinant = trf.det();
    if (std::fabs(determinant) <= Tolerance::Length) return Err::Degenerate;
    Trf rotation = trf;
    if (determinant < 0) rotation.setAxis(0, -rotation.getAxis(0));
    XYZ axis;
    double angle = 0;
    if (const Err err = rotation.extractRotationAxisAndAngle(&axis.asVec3d(), &angle); failed(err))
        return err;

    // Members are written only after the last check, which keeps a failed call without effect.
    m_origin = XYZ(trf.getOrigin());
    m_axisTheta = std::atan2(axis.y(), axis.x());
    m_axisPhi = safeAcos(axis.z() / axis.length());
    // The shift keeps the magnitude away from 0, so the sign can carry the handedness: a mirror
    // with angle 0 is stored as -TwoPi.
    m_rotAngle = std::copysign(angle + TwoPi, determinant);
    return Err::Success;
}

void TrfIsometric::convertToTrf(Trf* out) const {
    const double cosPhi = std::cos(m_axisPhi);
    // The polar angle comes from an arc cosine, so its sine is never negative and the positive
    // root is right.
    const double sinPhi = safeSqrt(1 - cosPhi * cosPhi);
    const XYZ axis(std::cos(m_axisTheta) * sinPhi, std::sin(m_axisTheta) * sinPhi, cosPhi);
    if (failed(out->setToRotation(axis, std::fabs(m_rotAngle) - TwoPi))) return dbgWarn("Rotation failure");
    if (det() < 0) out->setAxis(0, -out->getAxis(0));
    out->setOrigin(m_origin);
}
