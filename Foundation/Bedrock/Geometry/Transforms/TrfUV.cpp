/*
 * Builds, composes, inverts, classifies and applies affine maps of the plane. The matrix is held
 * by rows, whereas setVectors and getVectors speak in columns, the images of the axes. Points and
 * vectors of each element type run through one pair of templates, which differ only in adding the
 * origin; the public overloads just translate the error for their kind of argument.
 */
#include "Bedrock/Geometry/Transforms/TrfUV.h"

#include "Bedrock/Geometry/Transforms/TrfParam.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Vec2dUtil.h"

namespace {

// `value` is complete before the first write, so the output array may be the input array.
template <class T> Err store(const UV& value, T* out) {
    for (int i = 0; i < 2; ++i) out[i] = T(value[i]);
    return Err::Success;
}

// Folds InvalidInput from the templates into the Failure that the UV overloads promise.
Err asPlainFailure(Err err) { return failed(err) ? Err::Failure : err; }
// Passes a null point on as a null array, so that the null test in the templates catches it.
double* coordinatesOf(UV* point) { return point ? point->asVec2dPtr() : nullptr; }
bool areBothAtMost(double a, double b, double eps) { return std::fabs(a) <= eps && std::fabs(b) <= eps; }

} // namespace

TrfUV::TrfUV(TrfUVType kind) {
    if (kind == IdentityTrfUV)
        identity();
    else if (kind != ZeroTrfUV)
        crashWithMessage("Unexpected type for TrfUV.");
}

TrfUV::TrfUV(const TrfUV* other)
    : TrfUV(other ? *other : warnAndReturn(TrfUV(), "Null input to TrfUV copy constructor.")) {}

void TrfUV::getVectors(UV* x, UV* y, UV* origin) const {
    if (x) *x = {m_linear[0][0], m_linear[1][0]};
    if (y) *y = {m_linear[0][1], m_linear[1][1]};
    if (origin) *origin = m_origin;
}

Err TrfUV::setFromTrfParams(const TrfParam& u, const TrfParam& v, bool swap) {
    // Must come before the first member call on `u` or `v`.
    if (isAnyNull(u, v))
        return warnAndReturn(Err::InvalidInput, "Invalid input for TrfUV::setFromTrfParams.");
    // Negative scales are turned away here as well, since isSingular() counts them as singular.
    if (u.isSingular() || v.isSingular())
        return warnAndReturn(Err::InvalidInput,
                             "Invalid input for TrfUV::setFromTrfParams; singular input transform(s).");
    const UV origin(u.getTranslation(), v.getTranslation());
    setVectors({u.getScale(), 0}, {0, v.getScale()}, &origin);
    if (swap) {
        // Exchanging rows exchanges the results, not the inputs. With u as 2t + 1 and v as 3t + 5,
        // the point (1, 1) maps to (3, 8) and after the swap to (8, 3).
        std::swap(m_linear[0], m_linear[1]);
        std::swap(m_origin[0], m_origin[1]);
    }
    // Two scales can pass one by one and still have a tiny product: 1e-5 each gives 1e-10. The
    // transform is kept and the call succeeds, but invert() would return Degenerate for it.
    if (std::fabs(determinant()) <= Tolerance::Length)
        dbgWarn("TrfUV::setFromTrfParams: nearly singular TrfUV, possibly due to a surface with large "
                "parameter domain being converted to a surface with a small domain.",
                DbgWarnSeverity::Info);
    return Err::Success;
}

UV TrfUV::applyLinear(const UV& v) const { return {vecDot2d(m_linear[0], v), vecDot2d(m_linear[1], v)}; }

// The columns of the product are the columns of `b` mapped by the linear part of `a`, and its
// origin is the origin of `b` mapped by all of `a`. All three are finished before `out` is
// written, so it may be either input.
TrfUV& TrfUV::concatTrfUV(const TrfUV& a, const TrfUV& b, TrfUV& out) {
    UV x;
    UV y;
    b.getVectors(&x, &y, nullptr);
    const UV origin = a.applyLinear(b.m_origin) + a.m_origin;
    return *out.setVectors(a.applyLinear(x), a.applyLinear(y), &origin);
}

Err TrfUV::invert() {
    const double d = determinant();
    // An infinite or NaN matrix entry makes the determinant non-finite too, so this covers all six
    // numbers. It must precede the next test, which a NaN would slip through.
    if (!std::isfinite(d) || !m_origin.isFinite()) return Err::Failure;
    if (std::fabs(d) <= Tolerance::Length) return Err::Degenerate;
    setVectors({m_linear[1][1] / d, -m_linear[1][0] / d}, {-m_linear[0][1] / d, m_linear[0][0] / d},
               &m_origin);
    // Needs the inverted matrix from the step before, while m_origin still holds the old origin.
    // Doubling with origin (4, 6) becomes halving with origin (-2, -3).
    m_origin = -applyLinear(m_origin);
    return Err::Success;
}

bool TrfUV::isConformal(bool* isMirror, double* scaleOut) const {
    const double area = std::fabs(determinant());
    // A conformal map multiplies areas by the square of its scale. Areas within 1e-9 of 1 give
    // exactly 1, so rounding does not leak into the reported scale.
    const double scale = area > 0.999999999 && area < 1.000000001 ? 1 : std::sqrt(area);
    if (isMirror) *isMirror = determinant() < 0;
    if (scaleOut) *scaleOut = scale;
    const double square = scale * scale;
    // Proportional to the squared scale, so the verdict does not depend on the size of the map.
    // Rows (3, -4) and (4, 3) have determinant 25 and scale 5; each row has square 25 and their
    // product is 0, so they pass.
    const double tolerance = square * Tolerance::Relative;
    const auto& [first, second] = m_linear;
    // The scale test is what excludes the zero transform, which would meet the other conditions as
    // 0 <= 0.
    return scale > Tolerance::Length &&
           areBothAtMost(vecDot2d(first, first) - square, vecDot2d(second, second) - square, tolerance) &&
           std::fabs(vecDot2d(first, second)) <= tolerance;
}

bool TrfUV::isIdentity(double eps) const {
    return areBothAtMost(m_origin[0], m_origin[1], eps) && isTranslation(eps);
}

// Looks at the matrix alone; the origin may be anything, even zero.
bool TrfUV::isTranslation(double eps) const {
    return areBothAtMost(m_linear[0][0] - 1, m_linear[0][1], eps) &&
           areBothAtMost(m_linear[1][0], m_linear[1][1] - 1, eps);
}

template <class T> Err TrfUV::mapPoint(const T* in, T* out) const {
    if (!in || !out)
        return informAndReturn(Err::InvalidInput, "Null input or output argument for TrfUV::transformPoint.");
    return store(applyLinear({in[0], in[1]}) + m_origin, out);
}

template <class T> Err TrfUV::mapVector(const T* in, T* out) const {
    if (!in || !out)
        return informAndReturn(Err::InvalidInput,
                               "Null input or output argument for TrfUV::transformVector.");
    return store(applyLinear({in[0], in[1]}), out);
}

Err TrfUV::transformPoint(const double* in, double* out) const { return mapPoint(in, out); }
Err TrfUV::transformPoint(const float* in, float* out) const { return mapPoint(in, out); }
Err TrfUV::transformPoint(const UV& in, double* out) const {
    return asPlainFailure(mapPoint(in.asVec2dPtr(), out));
}
UV* TrfUV::transformPoint(const UV& in, UV* out) const {
    return failed(transformPoint(in, coordinatesOf(out))) ? nullptr : out;
}

Err TrfUV::transformVector(const double* in, double* out) const { return mapVector(in, out); }
Err TrfUV::transformVector(const float* in, float* out) const { return mapVector(in, out); }
Err TrfUV::transformVector(const UV& in, double* out) const {
    return asPlainFailure(mapVector(in.asVec2dPtr(), out));
}
UV* TrfUV::transformVector(const UV& in, UV* out) const {
    return failed(transformVector(in, coordinatesOf(out))) ? nullptr : out;
}
