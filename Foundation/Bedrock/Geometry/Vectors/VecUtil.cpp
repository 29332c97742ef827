/*
 * Implements the vector operations in space on plain arrays of three coordinates. Templates in the
 * unnamed namespace hold the algorithms shared by double and float, and the public overloads
 * supply the tolerance for each type. Normalization, cross products and distances are built on
 * `vecLength`, which stays accurate where squares would overflow or underflow. Results are
 * gathered in locals or written last where an output may be one of the inputs.
 */
#include "Bedrock/Geometry/Vectors/VecUtil.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

#include <algorithm>
#include <limits>

namespace {

template <class T> const T* basisOf(int axis) {
    static constexpr T axes[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    if (axis >= 0 && axis < 3) return axes[axis];
    crashWithMessage("Invalid argument to vecGetBasis");
    return axes[0];
}

template <class T> T lengthOf(const T* a) {
    const T largest = std::max({std::fabs(a[0]), std::fabs(a[1]), std::fabs(a[2])});
    // Halving the upper limit leaves room for the sum: three squares of at most max / 4 each stay
    // below max. Under the lower limit, squares lose digits or vanish.
    const bool squareLeavesRange = largest > std::sqrt(std::numeric_limits<T>::max()) / 2 ||
                                   largest < std::sqrt(std::numeric_limits<T>::min());
    // Scaling would divide 0 by 0 or infinity by infinity; the direct root gives 0 or infinity as
    // it should.
    if (!squareLeavesRange || largest == 0 || std::isinf(largest)) return std::sqrt(vec3::dot(a, a));
    const T scaled[3] = {a[0] / largest, a[1] / largest, a[2] / largest};
    return largest * std::sqrt(vec3::dot(scaled, scaled));
}

template <class T> Err unitOf(const T* a, T* out, T* lengthOut) {
    const T length = vecLength(a);
    // Written before the check, so a caller also learns the length of a vector that was too short.
    if (lengthOut) *lengthOut = length;
    // The negation catches a NaN length, and the second test an infinite one, which would turn
    // finite coordinates into 0 and infinite ones into NaN.
    if (!(length >= Tolerance::Length) || std::isinf(length)) {
        vecZero(out);
        return Err::ZeroVector;
    }
    vec3::set(a[0] / length, a[1] / length, a[2] / length, out);
    return Err::Success;
}

template <class T> Err crossUnitOf(const T* a, const T* b, T* out, T* sineOut, T smallestSine) {
    // Normalizing copies leaves the inputs untouched until `out` is written, and makes the length
    // of the cross product the sine of the angle, whatever the magnitudes.
    T unitA[3];
    T unitB[3];
    vecUnit(a, unitA);
    vecUnit(b, unitB);
    T normal[3];
    // Clearing the normal makes the last `vecUnit` return ZeroVector and a sine of 0. A zero input
    // ends the same way, since its unit vector is zero.
    if (vecLength(vecCross(unitA, unitB, normal)) < smallestSine) vecZero(normal);
    return vecUnit(normal, out, sineOut);
}

template <class T> bool areAlmostEqual(const T* a, const T* b, T toleranceSquared) {
    const T size = vecDot(a, a) + vecDot(b, b);
    const T distance = vecDistSqr(a, b);
    // Squares are compared with a squared tolerance. Infinite coordinates would satisfy infinity
    // <= infinity without the last test.
    return size < toleranceSquared || (distance <= toleranceSquared * size && std::isfinite(distance));
}

template <class T> int parallelSense(const T* a, const T* b, T zeroSquare, bool* exactly) {
    if (exactly) *exactly = false;
    const T aa = vecDot(a, a);
    const T bb = vecDot(b, b);
    if (aa < zeroSquare || bb < zeroSquare) return 0;
    const T ab = vecDot(a, b);
    // Two ratios near 1 for parallel vectors stay in range where ab * ab or aa * bb would not.
    const T cosineSquared = (ab / aa) * (ab / bb);
    if (!(cosineSquared >= Tolerance::ParallelCosineSquared)) return 0;
    // Stricter than the test above: the squared cosine must round to at least 1.
    if (exactly) *exactly = cosineSquared >= 1;
    return ab > 0 ? 1 : -1;
}

bool areOrthogonalWithin(const double* a, const double* b, double cosine) {
    // A zero vector counts as orthogonal to every vector.
    if (vecIsNull(a, Tolerance::Length) || vecIsNull(b, Tolerance::Length)) return true;
    const double ab = vecDot(a, b);
    // Says |cos| < `cosine` without a division or root. With Tolerance::Angle, X and (0.001, 1, 0)
    // pass, as about 3.05e-6 > 1e-6; with 0.002 the right side is 4e-6 and they fail.
    return vecDot(a, a) * cosine * vecDot(b, b) * cosine > ab * ab;
}

bool hasUnitLength(const double* a) { return almostEqual(vecDot(a, a), 1); }

Err interpolateOnGreatCircle(const double* a, const double* b, double t, XYZ& out) {
    if (!a || !b || !hasUnitLength(a) || !hasUnitLength(b))
        return informAndReturn(Err::InvalidInput, "Invalid input for interpolateDirections.");
    // Rounding can push the product of two unit vectors slightly past 1, where `acos` gives NaN.
    const double angle = std::acos(std::clamp(vecDot(a, b), -1.0, 1.0));
    // The formula below divides by the sine, which vanishes for equal directions.
    if (angle < Tolerance::Length) {
        out = XYZ(a);
        return Err::Success;
    }
    // Infinitely many great circles join opposite directions, and they agree only after whole half
    // turns.
    if (angle > Pi - Tolerance::Length) {
        const double halfTurns = std::round(t);
        if (!(std::fabs(t - halfTurns) < Tolerance::Length))
            return informAndReturn(Err::Degenerate, "Interpolation of directions is ambiguous.");
        // `fmod` instead of a conversion to int, because `t` may be as large as 1e12.
        out = XYZ(std::fmod(halfTurns, 2) == 0 ? a : b);
        return Err::Success;
    }
    const double sine = std::sin(angle);
    if (sine <= Tolerance::Length)
        return informAndReturn(Err::InvalidInput, "Inconsistency in interpolateDirections.");
    // Weights that keep the result on the unit sphere: halfway from X to Y both are sin 45 / sin
    // 90 = 0.7071, which gives length 1.
    vecLinCom(std::sin((1 - t) * angle) / sine, a, std::sin(t * angle) / sine, b, out);
    // Checked because rounding in the two sines can spoil the length, for example for a huge `t`.
    if (hasUnitLength(out)) return Err::Success;
    return informAndReturn(Err::Failure, "Output direction vector does not have unit length.");
}

} // namespace

const double* vecGetZero() {
    // Static storage keeps the returned pointer valid after the call.
    static constexpr double zero[3] = {};
    return zero;
}

const double* vecGetBasis(int axis) { return basisOf<double>(axis); }
const float* vecGetBasis3f(int axis) { return basisOf<float>(axis); }

double vecLength(const double* a) {
    const double length = lengthOf(a);
    // Overflow, infinity and NaN become 0, so callers that test for a short vector treat them as
    // zero.
    return std::isfinite(length) ? length
                                 : warnAndReturn(0.0, "taking the sqrt of a number that is not finite");
}
// Unlike the overload for double, this one can return infinity or NaN, which `unitOf` therefore
// tests for.
float vecLength(const float* a) { return lengthOf(a); }

double vecDist(const double* a, const double* b) { return vecLength(XYZ(a) - XYZ(b)); }
float vecDist(const float* a, const float* b) {
    float difference[3];
    return vecLength(vecSub(a, b, difference));
}

Err vecUnit(const double* a, double* out, double* length) { return unitOf(a, out, length); }
Err vecUnit(const float* a, float* out, float* length) { return unitOf(a, out, length); }

Err vecCrossUnit(const double* a, const double* b, double* out, double* sine) {
    return crossUnitOf(a, b, out, sine, Tolerance::Length);
}
Err vecCrossUnit(const float* a, const float* b, float* out, float* sine) {
    return crossUnitOf(a, b, out, sine, Tolerance::FloatRelative);
}

bool vecAlmostEqual(const double* a, const double* b) {
    return areAlmostEqual(a, b, Tolerance::LengthSquared);
}
bool vecAlmostEqual(const float* a, const float* b) { return areAlmostEqual(a, b, Tolerance::FloatSquared); }

int vecMaxCompIdx(const double* a) {
    int largest = 0;
    for (int i = 1; i < 3; ++i)
        if (std::fabs(a[i]) > std::fabs(a[largest])) largest = i;
    return largest;
}

double* snapVecComponentsToZero(const double* a, double* out, double tolerance) {
    for (int i = 0; i < 3; ++i) out[i] = std::fabs(a[i]) <= tolerance ? 0 : a[i];
    return out;
}

int vecsAreParallel(const double* a, const double* b, bool* exactly) {
    return parallelSense(a, b, Tolerance::LengthSquared, exactly);
}
int vecsAreParallel(const float* a, const float* b) {
    return parallelSense(a, b, Tolerance::FloatSquared, nullptr);
}

int vecsAreParallelExact(const double* a, const double* b) {
    const double aa = vecDot(a, a);
    const double bb = vecDot(b, b);
    if (aa < Tolerance::LengthSquared || bb < Tolerance::LengthSquared) return 0;
    XYZ normal;
    vecCross(a, b, normal);
    // Measures the squared sine, because near 0 the cosine is blind: an angle of 1e-9 changes it
    // by less than double can resolve next to 1. X and (1, 2e-9, 0) give 4e-18, above the limit
    // 1e-18.
    if (!(vecDot(normal, normal) / aa / bb <= Tolerance::LengthSquared)) return 0;
    return vecDot(a, b) > 0 ? 1 : -1;
}

bool vecsAreOrthogonal(const double* a, const double* b) {
    return areOrthogonalWithin(a, b, Tolerance::Angle);
}
bool vecsAreOrthogonalExact(const double* a, const double* b) {
    return areOrthogonalWithin(a, b, Tolerance::Relative);
}

bool vecsAreDependent(const double* a, const double* b) {
    const double aa = vecDot(a, a);
    const double bb = vecDot(b, b);
    const double ab = vecDot(a, b);
    // The last term is the squared area of the parallelogram, an absolute measure: perpendicular
    // vectors of length 1e-5 have 1e-20 and count as dependent.
    return std::min({aa, bb, aa * bb - ab * ab}) < Tolerance::LengthSquared;
}

bool isOrthonormal(const double* a, const double* b, const double* c) {
    for (const double product : {vecDot(a, b), vecDot(c, a), vecDot(c, b)})
        if (!(std::fabs(product) <= Tolerance::Length)) return false;
    return hasUnitLength(a) && hasUnitLength(b) && hasUnitLength(c);
}

bool isRightHanded(const double* a, const double* b, const double* c) {
    return vecVolume(a, b, c) > Tolerance::Length;
}

int vecGetBaseIndex(const double* v, bool* opposite) {
    if (opposite) *opposite = false;
    for (int axis = 0; axis < 3; ++axis) {
        // At most one axis can be within a tenth of a degree of `v`, so the order of the loop does
        // not affect the result.
        const int sense = vecsAreParallel(v, vecGetBasis(axis));
        if (sense == 0) continue;
        if (opposite) *opposite = sense < 0;
        return axis;
    }
    return -1;
}

void vecDecompose(const double* v, const double* dir, double* along, double* across) {
    // Both parts are finished before either output is written, so `along` or `across` may be `v`
    // or `dir`.
    XYZ alongPart;
    XYZ acrossPart;
    if (!v || !dir) {
        dbgWarn("Invalid input for vecDecompose.");
    } else if (vecDot(dir, dir) <= Tolerance::Length) {
        // The limit applies to the squared length, so a `dir` shorter than about 3.2e-5 already
        // ends here.
        dbgWarn("Decomposing along a zero vector: putting all of input vector into \"across\"");
        acrossPart = XYZ(v);
    } else {
        vecScale(vecDot(v, dir) / vecDot(dir, dir), dir, alongPart);
        vecSub(v, alongPart, acrossPart);
    }
    alongPart.copyTo(along);
    acrossPart.copyTo(across);
}

Err findVecComponents2(const double* v, const double* a, const double* b, double* ca, double* cb) {
    if (vecsAreDependent(a, b)) return Err::Degenerate;
    const double aa = vecDot(a, a);
    const double ab = vecDot(a, b);
    const double bb = vecDot(b, b);
    const double determinant = aa * bb - ab * ab;
    // Solves the two equations that arise from dotting v = ca a + cb b with `a` and `b`. For a =
    // X, b = (1, 1, 0) and v = (3, 2, 0) the determinant is 1, ca = 3 * 2 - 5 * 1 = 1 and cb = 5 *
    // 1 - 3 * 1 = 2. A `v` outside the plane yields the coefficients of its projection.
    const double alongA = (vecDot(v, a) * bb - vecDot(v, b) * ab) / determinant;
    const double alongB = (vecDot(v, b) * aa - vecDot(v, a) * ab) / determinant;
    // Checked before the outputs are written, so on an error they keep their old values.
    if (!std::isfinite(alongA) || !std::isfinite(alongB)) return Err::InvalidInput;
    *ca = alongA;
    *cb = alongB;
    return Err::Success;
}

Err getInverseProjection(const double* n, const double* v, double* out, double tolerance) {
    const double vn = vecDot(v, n);
    const double nn = vecDot(n, n);
    if (!std::isfinite(vn)) return Err::InvalidInput;
    // Refuses if |cos| between the vectors is below `tolerance`. The added 1e-9 keeps `vn` away
    // from 0 even when `tolerance` is 0.
    if (vecDot(v, v) * tolerance * tolerance * nn + Tolerance::Length > vn * vn)
        return Err::NearlyPerpendicular;
    // Scales `v` until its projection on `n` is `n`: for n = (0, 0, 2) and v = (1, 0, 1) the
    // factor is 4 / 2, giving (2, 0, 2).
    vecScale(nn / vn, v, out);
    return Err::Success;
}

double* getOrientedOrthoVecFrom(const double* n, double* out) {
    XYZ result;
    bool isOpposite = false;
    if (const int axis = vecGetBaseIndex(n, &isOpposite); axis >= 0) {
        // Takes the next axis in cyclic order: X gives Y, Y gives Z and Z gives X.
        result[(axis + 1) % 3] = isOpposite ? -1 : 1;
        const double overlap = vecDot(result, n);
        // `n` may be up to a tenth of a degree off its axis; removing the overlap makes the result
        // perpendicular to `n` itself. For an exact axis the step is skipped and the result stays
        // exact.
        if (std::fabs(overlap) > Tolerance::Length)
            vecUnit(vecLinCom(1, result, -overlap / vecDot(n, n), n, result), result);
    } else {
        // (n x X) x n is the part of X perpendicular to `n`, times |n|^2. It vanishes only for a
        // zero `n` here, since a normal near X took the other branch.
        vecCross(vecCross(n, XYZ::basisX(), result), n, result);
        if (failed(vecUnit(result, result))) dbgWarn("vecUnit failed to normalize vector.");
    }
    return vecCopy(result, out);
}

double vecAngle(const double* a, const double* b, const double* unitNormal) {
    XYZ cross;
    vecCross(a, b, cross);
    // Without a normal there is no sense of rotation; the length is not negative, so the angle
    // lies in [0, Pi].
    if (!unitNormal) return std::atan2(vecLength(cross), vecDot(a, b));
    // Removes the parts along the normal, so the angle is that between the projections. For (1, 0,
    // 1) and (0, 1, 1) about Z this is 1 - 1 = 0 and the sine part is 1: a quarter turn, though
    // the vectors themselves enclose 60 degrees.
    const double cosinePart = vecDot(a, b) - vecDot(unitNormal, a) * vecDot(unitNormal, b);
    const double angle = std::atan2(vecDot(cross, unitNormal), cosinePart);
    return angle < 0 ? angle + TwoPi : angle;
}

Err interpolateDirections(const double* unitA, const double* unitB, double t, double* out) {
    XYZ result;
    const Err err = interpolateOnGreatCircle(unitA, unitB, t, result);
    // Copied on failure too: `out` is then zero, except that a result rejected for its length is
    // still passed on.
    result.copyTo(out);
    return err;
}
