/*
 * Applies, composes and differentiates projective transforms held as 4 x 4 matrices. Points and
 * vectors share one product with the first three columns; a point then adds the last column and is
 * divided by W, while a vector gets neither step. Affine operands are first embedded with the last
 * row (0, 0, 0, 1), so one multiplication serves the three compositions. The free functions build
 * an eye's projection and its inverse, and measure magnification from the derivatives along the
 * axes.
 */
#include "Bedrock/Geometry/Transforms/Trf4.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Numerics/Fitting/EigenFit.h"

#include <algorithm>

BEDROCK_DEFINE_PERSISTENT(Trf4) { DD_ENTRY(m_4x4); }

namespace {

// The negated comparison makes a NaN W count as infinity too.
bool isAtInfinity(const ProjPt& point) { return !(std::fabs(point[3]) > Tolerance::Length); }

XYZ divided(const ProjPt& point) {
    XYZ result(point.data());
    if (!isAtInfinity(point)) result /= point[3];
    return result;
}

// A negative length is also below the tolerance, so it becomes 1 as well.
double usableFocalLength(double length) {
    return length < Tolerance::Length ? warnAndReturn(1.0, "Focal length too small.") : length;
}

} // namespace

Trf4::Trf4(const Trf& affine) {
    for (int row = 0; row < 3; ++row) {
        vecCopy(affine.linearPart()[row], &(*this)(row, 0));
        (*this)(row, 3) = affine.getOrigin()[row];
    }
    (*this)(3, 3) = 1;
}

void Trf4::getMatrix(double* out) const { std::ranges::copy(m_4x4, out); }
void Trf4::setMatrix(const double* in) { std::copy_n(in, std::size(m_4x4), m_4x4); }

Trf4* Trf4::concatTrf(const Trf4* a, const Trf4* b, Trf4* out) {
    // The sums start from the zeros of a default Trf4, and the separate product lets `out` be `a`
    // or `b`.
    Trf4 product;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            for (int k = 0; k < 4; ++k) product(row, column) += (*a)(row, k) * (*b)(k, column);
    *out = product;
    return out;
}

Trf4* Trf4::concatTrf(const Trf4* a, const Trf* b, Trf4* out) {
    const Trf4 embedded(b);
    return concatTrf(a, &embedded, out);
}

Trf4* Trf4::concatTrf(const Trf* a, const Trf4* b, Trf4* out) {
    const Trf4 embedded(a);
    return concatTrf(&embedded, b, out);
}

// Leaves the last row alone, because a factor on W as well would cancel in the division.
Trf4* Trf4::scaleLeft(double factor) {
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 4; ++column) (*this)(row, column) *= factor;
    return this;
}

// Includes the last row, because W depends on the scaled x, y and z too.
Trf4* Trf4::scaleRight(double factor) {
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 3; ++column) (*this)(row, column) *= factor;
    return this;
}

bool Trf4::isPerspective(const Trf4& trf) {
    return trf(3, 0) != 0 || trf(3, 1) != 0 || trf(3, 2) != 0 || trf(3, 3) != 1;
}

ProjPt Trf4::internalTrfVec(const double* in) const {
    return {vecDot(m_4x4, in), vecDot(m_4x4 + 4, in), vecDot(m_4x4 + 8, in), vecDot(m_4x4 + 12, in)};
}

void Trf4::transformIntoProjectivePoint(const double* in, ProjPt& out) const {
    out = internalTrfVec(in);
    for (int row = 0; row < 4; ++row) out[row] += (*this)(row, 3);
}

double* Trf4::transformPoint(const double* in, double* out) const {
    ProjPt image;
    transformIntoProjectivePoint(in, image);
    return vecCopy(divided(image), out);
}

double* Trf4::transformVector(const double* in, double* out) const {
    if (isPerspective(*this)) dbgWarn("Nonsense attempt to perform perspective transform of vector.");
    return vecCopy(internalTrfVec(in).data(), out);
}

Err Trf4::transformPointAndAttachedVector(const double* p, const double* v, double* pOut,
                                          double* vOut) const {
    if (!p || !v || !pOut || !vOut) return assertAndReturn(Err::InvalidInput);
    ProjPt image;
    transformIntoProjectivePoint(p, image);
    const ProjPt change = internalTrfVec(v);
    const XYZ point = divided(image);
    point.copyTo(pOut);
    vecZero(vOut);
    if (isAtInfinity(image)) return Err::Failure;
    // The quotient rule: (X / W)' = X' / W - (X / W) W' / W. For the projection with f = 1, p =
    // (1, 0, -2) and v = (0, 0, 1), X / W is 1 / 2, X' is 0 and W' is -1, so vOut[0] is 0.25.
    for (int i = 0; i < 3; ++i) vOut[i] = change[i] / image[3] - point[i] * change[3] / image[3];
    return XYZ(vOut).isFinite() ? Err::Success : Err::Failure;
}

// The last row makes W = -z. Points on the plane z = -f keep x and y and get depth 0; with f = 2,
// (3, 0, -4) maps to (1.5, 0, -1).
void generatePerspectiveMatrix(double focalLength, Trf4& out) {
    const double f = usableFocalLength(focalLength);
    out.null();
    out(0, 0) = out(1, 1) = out(2, 2) = f;
    out(2, 3) = f * f;
    out(3, 2) = -1;
}

void generatePerspectiveMatrixInverse(double focalLength, Trf4& out) {
    const double g = 1 / usableFocalLength(focalLength);
    out.null();
    out(0, 0) = out(1, 1) = out(3, 3) = g;
    out(2, 3) = -1;
    out(3, 2) = g * g;
}

Err computeMaxScaleAtPoint(const double* point, const Trf4& trf, double* maxScale) {
    if (maxScale) *maxScale = 1;
    if (!point || !maxScale)
        return informAndReturn(Err::InvalidInput, "Invalid input for computeLocalToPageScaleAtPoint.");
    XYZ derivatives[3];
    for (int axis = 0; axis < 3; ++axis) {
        XYZ image;
        if (failed(trf.transformPointAndAttachedVector(point, vecGetBasis(axis), image, derivatives[axis])))
            return informAndReturn(
                Err::Failure, "transformPointAndAttachedVector failed in computeLocalToPageScaleAtPoint.");
    }
    // With the derivatives as columns of J, this is J^T J. Its eigenvalues, read from the diagonal
    // after the Jacobi sweeps, are the squared stretches along the principal directions. A stretch
    // by 3 along x alone gives 9, 1, 1 and so the scale 3.
    Matrix metric(3, 3);
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k) metric(i, k) = vecDot(derivatives[i], derivatives[k]);
    Matrix directions(3, 3);
    if (cyclicJacobi(metric, directions, 3, /*maxSweeps=*/40) != 0)
        return informAndReturn(Err::Failure, "cyclicJacobi failed in computeLocalToPageScaleAtPoint.");
    const double largest = std::max({metric(0, 0), metric(1, 1), metric(2, 2)});
    if (largest <= Tolerance::Length || largest >= 1 / Tolerance::Length)
        return informAndReturn(Err::Failure, "Singular transform in computeLocalToPageScaleAtPoint.");
    *maxScale = std::sqrt(largest);
    return Err::Success;
}
