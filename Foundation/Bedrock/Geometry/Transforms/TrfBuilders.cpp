// The members of Trf that build a transform from geometric data or take one apart, and its free functions.
#include "Bedrock/Geometry/Transforms/Trf.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Geometry/Transforms/ConformalCheck.h"
#include "Bedrock/Geometry/Transforms/Quaternion.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"
#include "Bedrock/Numerics/Matrices/MatrixProducts.h"

namespace {

// Sets the origin so that `from` maps to `to`.
void pin(Trf& trf, const double* from, const double* to) {
    // transformVector ignores the old origin, so this is to - M from. M must be final before the
    // call, as a later change to it would move the image of `from`.
    XYZ origin;
    trf.setOrigin(vecSub(to, trf.transformVector(from, origin), origin));
}

// The right-handed rows: the normal, the direction within the plane, and their cross product.
bool findPlaneAxes(const double* normal, const double* dir, double axes[3][3]) {
    // `dir` need not be perpendicular to `normal`: the two cross products drop its part along the
    // normal. For normal (0, 0, 1) and dir (1, 0, 5) they give (0, 1, 0) and then (1, 0, 0).
    // Parallel or zero input gives a zero cross product, which has no unit vector.
    return !failed(vecUnit(normal, axes[0])) && !failed(vecUnit(vecCross(normal, dir, axes[2]), axes[2])) &&
           !failed(vecUnit(vecCross(axes[2], normal, axes[1]), axes[1]));
}

// Finds the angle of a transform whose fixed direction is known, and verifies that it is a rotation.
Err findAngleAbout(const XYZ& axis, const Trf& trf, double& angle) {
    XYZ v;
    XYZ w;
    // v and w span the plane perpendicular to the axis.
    vecCross(axis, getOrientedOrthoVecFrom(axis, v), w);
    XYZ imageOfV;
    XYZ imageOfW;
    // A rotation turns v and w by the same angle and keeps them in their plane. A mirror that
    // keeps v and negates w would give 0 and Pi.
    const double angleOfV = vecAngle(v, trf.transformVector(v, imageOfV), axis);
    const double angleOfW = vecAngle(w, trf.transformVector(w, imageOfW), axis);
    if (std::fabs(angleOfW - angleOfV) > Tolerance::Length || !vecsAreOrthogonal(axis, imageOfV) ||
        !vecsAreOrthogonal(axis, imageOfW))
        return informAndReturn(Err::InvalidInput, "Trf::extractRotationAxisAndAngle: the transform does not "
                                                  "represent a rotation plus translation.");
    // A uniform scale within the plane changes neither angle, so only the lengths reveal it.
    if (!almostEqual(vecLength(imageOfV), 1) || !almostEqual(vecLength(imageOfW), 1))
        return informAndReturn(Err::InvalidInput,
                               "Trf::extractRotationAxisAndAngle: the transform does not represent a "
                               "rotation plus translation - scaling is involved.");
    angle = angleOfV;
    return Err::Success;
}

void dumpInFull(ADumpContext& dc, const Trf& trf) {
    const auto dumpVector = [&](const char* name, const double* v) {
        dc.printf("%s=(%.16g, %.16g, %.16g)\n", name, v[0], v[1], v[2]);
    };
    dumpVector("origin", trf.getOrigin());
    dumpVector("normal", trf.getAxis(2));
    dumpVector("xVec", trf.getAxis(0));
    dumpVector("yVec", trf.getAxis(1));
    double axis[3];
    // Appears only if M is a rotation; a pure translation counts as one, with angle 0. The angle
    // is printed in radians.
    if (double angle = 0; !failed(trf.extractRotationAxisAndAngle(&axis, &angle))) {
        dc.printf("  or\n");
        dc.printf("rotation around axis[%f %f %f] with angle %f\n", axis[0], axis[1], axis[2], angle);
    }
    bool isMirror = false;
    double scale = 0;
    const bool isConformal = trf.isConformal(&isMirror, &scale);
    dc.printf("   isConformal=%d, isMirror=%d, scale=%f\n", int(isConformal), int(isMirror), scale);
}

} // namespace

Err Trf::setToRotation(const double* axis, double angle) {
    XYZ unitAxis;
    if (failed(vecUnit(axis, unitAxis))) return Err::InvalidInput;
    if (failed(Quaternion(angle, unitAxis).getTrf(this, /*checkUnit=*/true))) return Err::Failure;
    if (failsConformalCheck(*this)) reportNonConformalTrf();
    return Err::Success;
}

Err Trf::setToRotationAtPoint(const double* point, const double* axis, double angle) {
    // A copy, because `point` may be this transform's own origin, which the rotation can overwrite
    // before pin reads it.
    const XYZ center(point);
    if (!center.isFinite() || failed(setToRotation(axis, angle))) return Err::Failure;
    // Mapping the center to itself gives the origin c - M c. A quarter turn about z at (1, 0, 0)
    // has M c = (0, 1, 0), so the origin is (1, -1, 0).
    pin(*this, center, center);
    return Err::Success;
}

// Builds M = I - 2 n n^T and the origin 2 (n . point) n. The normal is not normalized here, so
// another length would distort the result. For the plane z = 3 the origin is (0, 0, 6), and z = 1
// goes to 5.
void Trf::setMirrorTrf(const double* point, const double* unitNormal) {
    // A copy, because `unitNormal` may point into this transform, which the next lines overwrite.
    const XYZ normal(unitNormal);
    vecScale(2 * vecDot(normal, point), normal, m_or);
    for (int row = 0; row < 3; ++row) vecLinCom(1, vecGetBasis(row), -2 * normal[row], normal, m_3x3[row]);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
}

Err Trf::setToMinimalTransform(const double* v1, const double* v2, const double* p1, const double* p2) {
    if (!p1 != !p2)
        return informAndReturn(Err::InvalidInput, "Invalid input for Trf::setToMinimalTransform.");
    XYZ from;
    XYZ to;
    double fromLength = 0;
    double toLength = 0;
    if (failed(vecUnit(v1, from, &fromLength)) || failed(vecUnit(v2, to, &toLength)))
        return Err::InvalidInput;
    const double cosinePlusOne = vecDot(from, to) + 1;
    // For opposite vectors every perpendicular axis gives an equally short rotation, and the
    // formula below would divide by zero. The limit 1e-6 refuses vectors within about 0.0014
    // radians of opposite.
    if (cosinePlusOne <= 1e-6) return Err::Degenerate;
    // The scale below divides by this length, so a tiny `v1` is refused even if it could be
    // normalized.
    if (fromLength <= Tolerance::Length)
        return informAndReturn(Err::InvalidInput,
                               "Invalid input for Trf::setToMinimalTransform: v1 is zero.");

    const XYZ sum = from + to;
    Trf result;
    // With s = from + to, the rotation is I - s s^T / (1 + cosine) + 2 to from^T. Applied to
    // `from`, it gives from - s + 2 to = to; vectors perpendicular to both stay put, apart from
    // the scale. For v1 = (2, 0, 0) and v2 = (0, 3, 0) it is the quarter turn about z, times 1.5.
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 3; ++c)
            result.m_3x3[r][c] =
                ((r == c) - sum[r] * sum[c] / cosinePlusOne + 2 * to[r] * from[c]) * (toLength / fromLength);
    // Without points the origin stays zero.
    if (p1) pin(result, p1, p2);
    if (!result.isFinite()) return Err::InvalidInput;
    copyNumbers(result);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
    return Err::Success;
}

// Each frame is a transform that takes the basis axes to its own, so target source^-1 goes from
// the first frame through the basis to the second. setVectors skips a null point, which leaves the
// zero origin of a default Trf. The return value does not tell whether the inverse was found.
Trf* Trf::findTrf(const double (*from)[3], const double* fromPoint, const double (*to)[3],
                  const double* toPoint) {
    Trf source;
    Trf target;
    if (failsConformalCheck(*source.setVectors(from[0], from[1], from[2], fromPoint)))
        reportNonConformalTrf();
    if (failsConformalCheck(*target.setVectors(to[0], to[1], to[2], toPoint))) reportNonConformalTrf();
    Trf inverse;
    if (failed(source.findInverse(inverse))) return this;
    setToProduct(target, inverse);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
    return this;
}

Trf* Trf::findPlaneMappingTrf(const double* p1, const double* normal1, const double* dir1, const double* p2,
                              const double* normal2, const double* dir2) {
    double from[3][3];
    double to[3][3];
    if ((p1 && !XYZ(p1).isFinite()) || (p2 && !XYZ(p2).isFinite())) return nullptr;
    // Both frames are orthonormal and right-handed, so the mapping between them has neither scale
    // nor mirror. They are complete before findTrf changes this transform.
    if (!findPlaneAxes(normal1, dir1, from) || !findPlaneAxes(normal2, dir2, to)) return nullptr;
    return findTrf(from, p1, to, p2);
}

Trf* Trf::findRigidBodyTrf(const double* p1, const double* normal1, const double* dir1, const double* p2,
                           const double* normal2, const double* dir2) {
    if (!p1 || !normal1 || !p2 || !normal2 || !dir1 != !dir2)
        return informAndReturn(nullptr, "Invalid input for Trf::findRigidBodyTrf.");
    if (!almostEqual(vecDot(normal1, normal1), vecDot(normal2, normal2))) return nullptr;
    XYZ chosen1;
    XYZ chosen2;
    // Without directions the turn about the normal is free, and the perpendicular vectors chosen
    // here settle it.
    if (!dir1) {
        dir1 = getOrientedOrthoVecFrom(normal1, chosen1);
        dir2 = getOrientedOrthoVecFrom(normal2, chosen2);
    } else if (!almostEqual(vecDot(dir1, dir1), vecDot(dir2, dir2)) ||
               !almostEqual(vecDot(normal1, dir1), vecDot(normal2, dir2))) {
        return nullptr;
    }
    return findPlaneMappingTrf(p1, normal1, dir1, p2, normal2, dir2);
}

Err Trf::conformalize(Trf* out, double* scaleOut) const {
    if (scaleOut) *scaleOut = 0;
    if (!out) return informAndReturn(Err::InvalidInput, "Invalid input for Trf::conformalize.");
    // Clearing `out` when it is this would destroy the input before it is read.
    if (out != this) out->identity();
    double scale = 0;
    // The scale is set even for a matrix that is not conformal, and serves below to restore the
    // volume.
    const bool isConformalAlready = isConformal(nullptr, &scale);
    if (scale <= Tolerance::Length) return informAndReturn(Err::Degenerate, "Input transform is singular.");

    Trf result;
    result.copyNumbers(*this);
    if (!isConformalAlready) {
        Matrix axes(3, 3);
        getVectors(axes[0], axes[1], axes[2], nullptr);
        if (failed(orthogonalizeRows(&axes)))
            return informAndReturn(Err::Failure, "orthogonalizeRows failed in Trf::conformalize.");
        // Fewer than three rows left means that the axes were dependent.
        if (axes.numRows() != 3) return Err::Degenerate;
        // The null origin keeps the one copied above, and scaleRight does not touch it. Axes (2,
        // 0, 0), (2, 2, 0), (0, 0, 2) have determinant 8 and scale 2; y loses its part along x and
        // becomes (0, 2, 0).
        result.setVectors(axes[0], axes[1], axes[2], nullptr)->scaleRight(scale);
    }
    double resultScale = 0;
    if (!result.isConformal(nullptr, &resultScale))
        return informAndReturn(Err::Failure, "Output of Trf::conformalize is not conformal!");
    if (std::fabs(resultScale - scale) > Tolerance::Length)
        dbgWarn("Output of Trf::conformalize has the wrong scale; proceeding anyway.", DbgWarnSeverity::Info);
    out->copyNumbers(result);
    if (scaleOut) *scaleOut = resultScale;
    return Err::Success;
}

Err Trf::convertConformalToRigidBodyTrf(const Trf& in, Trf* out, int axisToFlip) {
    if (!out) return warnAndReturn(Err::InvalidInput, "Invalid output pointer");
    *out = in;
    bool isMirror = false;
    double scale = 0;
    if (!in.isConformal(&isMirror, &scale)) return Err::NotConformal;
    if (scale <= Tolerance::Length)
        return warnAndReturn(Err::Failure, "Unexpected error: scale should be positive");
    const int column = axisToFlip == 2 || axisToFlip == 3 ? axisToFlip - 1 : 0;
    // Negating one column changes the sign of the determinant, which removes the mirror.
    if (isMirror) out->setAxis(column, -out->getAxis(column));
    // Scaling on the right leaves the origin alone: with scale 2 and origin (4, 0, 0), the origin
    // stays (4, 0, 0).
    if (!almostEqual(scale, 1)) out->scaleRight(1 / scale);
    return Err::Success;
}

Err Trf::extractRotationAxisAndAngle(double (*axis)[3], double* angle) const {
    // The defaults come first, so that each later return without a verified rotation leaves them
    // in place.
    if (axis) vecSetBasis(2, *axis);
    if (angle) *angle = 0;
    if (!axis || !angle)
        return warnAndReturn(Err::InvalidInput, "Invalid input for Trf::extractRotationAxisAndAngle.");
    if (isTranslation(Tolerance::Length)) return Err::Success;

    // The range of M - I is the plane of the rotation; its complement is the axis.
    Matrix displacement(3, 3);
    for (int row = 0; row < 3; ++row) vecSub(m_3x3[row], vecGetBasis(row), displacement[row]);
    Matrix basis;
    int rank = 0;
    if (failed(rangeAndComplement(&displacement, &basis, &rank)))
        return informAndReturn(Err::Failure, "Trf::extractRotationAxisAndAngle: rangeAndComplement failed.");
    if (rank == 0)
        return warnAndReturn(Err::Success,
                             "Trf::extractRotationAxisAndAngle: inconsistency: Trf::isIdentity() == false "
                             "but rangeAndComplement says the rank of (M - I) is 0.");
    // A mirror in a plane gives rank 1, and the inversion -I gives rank 3; a rotation by a nonzero
    // angle gives 2.
    if (rank != 2)
        return informAndReturn(Err::InvalidInput,
                               "Trf::extractRotationAxisAndAngle: unexpected rank for transform's matrix. "
                               "the transform does not represent a rotation plus translation.");

    // The third column of the basis completes the two that span the range. Its sense is arbitrary,
    // and the angle is measured about it as found: a quarter turn about z may come out as -z with
    // 3 Pi / 2.
    const XYZ fixed(basis(0, 2), basis(1, 2), basis(2, 2));
    const Err err = findAngleAbout(fixed, *this, *angle);
    if (!failed(err)) fixed.copyTo(*axis);
    return err;
}

// The conversions are Shoemake's (Graphics Gems IV) for the rotating axes Z, Y, X. The rows of his matrix are
// the axes of the transform.
Err composeTrfFromEulerAngles(const double* angles, Trf& out) {
    const double cosZ = std::cos(angles[0]), sinZ = std::sin(angles[0]);
    const double cosY = std::cos(angles[1]), sinY = std::sin(angles[1]);
    const double cosX = std::cos(angles[2]), sinX = std::sin(angles[2]);
    const double cc = cosX * cosZ, cs = cosX * sinZ, sc = sinX * cosZ, ss = sinX * sinZ;
    out.setVectors(XYZ(cosY * cosZ, sinY * sc - cs, sinY * cc + ss),
                   XYZ(cosY * sinZ, sinY * ss + cc, sinY * cs - sc), XYZ(-sinY, cosY * sinX, cosY * cosX),
                   XYZ::zero());
    if (failsConformalCheck(out)) reportNonConformalTrf();
    return Err::Success;
}

Err decomposeTrfToEulerAngles(const Trf& trf, double* angles) {
    const XYZ x = trf.getAxis(0), y = trf.getAxis(1), z = trf.getAxis(2);
    // The root is never negative, so the middle angle comes out in [-Pi/2, Pi/2]. Angles composed
    // with a middle value outside that range return as an equivalent triple: (0, 3 Pi / 4, 0) gets
    // the middle angle Pi / 4 and half turns in the other two.
    const double cosY = safeSqrt(x[0] * x[0] + y[0] * y[0]);
    // With cosY zero, the first and last angles turn about the same line and only their
    // combination is determined. The first is set to 0, which reduces the y axis to (0, cosX,
    // -sinX), and the last is read from that.
    const bool isGimbalLock = cosY <= Tolerance::Length;
    angles[0] = isGimbalLock ? 0 : std::atan2(y[0], x[0]);
    angles[1] = std::atan2(-z[0], cosY);
    angles[2] = isGimbalLock ? std::atan2(-y[2], y[1]) : std::atan2(z[1], z[2]);
    return Err::Success;
}

void dumpTrf(ADumpContext& dc, const Trf& trf, bool compact, bool asAngles) {
    if (!compact && !asAngles) return dumpInFull(dc, trf);
    // "%2f" prints six decimals; existing dumps have them.
    const auto text = [](const double* v) { return AString().format("<%.2f %.2f %2f>", v[0], v[1], v[2]); };
    if (asAngles) {
        XYZ degrees;
        // A uniform scale cancels in the atan2 ratios, so the printed angles do not show it.
        decomposeTrfToEulerAngles(trf, degrees);
        degrees *= 180;
        degrees /= Pi;
        dc.printf("o=%s angles=%s\n", text(trf.getOrigin()), text(degrees));
    } else {
        dc.printf("o=%s x=%s y=%s z=%s\n", text(trf.getOrigin()), text(trf.getAxis(0)), text(trf.getAxis(1)),
                  text(trf.getAxis(2)));
    }
}
