// Construction, composition, the inverse and the predicates. The builders are in TrfBuilders.cpp.
#include "Bedrock/Geometry/Transforms/Trf.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Geometry/Transforms/ConformalCheck.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"

#include <algorithm>

BEDROCK_DEFINE_PERSISTENT(Trf) {
    DD_ENTRY(m_3x3);
    DD_ENTRY(m_or);
}

namespace {

constexpr const char* NullTransformWarning = "Null transform. Assign SPR to caller.";
constexpr const char* SingularWarning = "Cannot invert a singular transform; leaving transform unchanged.";

// Reads three numbers. NaN is never within eps, and with eps 0 only exact zeros pass.
bool areAllAtMost(const double* v, double eps) {
    return std::all_of(v, v + 3, [&](double x) { return std::fabs(x) <= eps; });
}

// Sets the linear part of `inverse`.
Err invertByLU(const Trf& trf, Trf& inverse) {
    Matrix lu(3, 3);
    for (int row = 0; row < 3; ++row) vecCopy(trf.linearPart()[row], lu[row]);
    Arr<int> pivots(3);
    const Err err = LUDecomp(&lu, &pivots);
    if (err == Err::Degenerate) return informAndReturn(err, SingularWarning);
    if (failed(err))
        return informAndReturn(
            Err::Failure, "Unexpected failure of LUDecomp failed Trf::invert; leaving transform unchanged.");
    // Solving for a basis vector gives the column of the inverse with the same number, so one
    // decomposition serves all three. The array axis goes in as the right-hand side and comes out
    // as the solution.
    for (int column = 0; column < 3; ++column) {
        Arr<double> axis(vecGetBasis(column), 3);
        if (failed(solveLUPredecomposed(lu, pivots, axis, &axis))) return Err::Failure;
        inverse.setAxis(column, axis.data());
    }
    return Err::Success;
}

} // namespace

void reportUnknownTrfType() { crashWithMessage("Not implemented"); }

Trf::Trf(const double* x, const double* y, const double* z, const double* origin) {
    setVectors(x, y, z, origin);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
}

Trf::Trf(const Trf& other) {
    copyNumbers(other);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
}

Trf::Trf(const Trf* other) {
    copyNumbers(*other);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
}

Trf& Trf::operator=(const Trf& other) {
    if (this == &other) return *this;
    copyNumbers(other);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
    return *this;
}

Owner<Trf> Trf::copy() const { return makeOwner<Trf>(*this); }

// Copies without the conformality check, so that intermediate results can be moved about
// unreported. Callers that hand out the result run the check themselves where they want it.
void Trf::copyNumbers(const Trf& other) {
    for (int row = 0; row < 3; ++row) vecCopy(other.m_3x3[row], m_3x3[row]);
    vecCopy(other.m_or, m_or);
}

void Trf::assign(const Trf& other) {
    copyNumbers(other);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
}

void Trf::assignLinearPart(const Trf& other) {
    if (isAnyNull(other)) return dbgWarn("Invalid input for Trf::assignLinearPart.");
    copyNumbers(other);
    // Must follow the copy, which brings the other transform's origin along.
    vecZero(m_or);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
}

Trf* Trf::identity() {
    if (isAnyNull(*this)) return warnAndReturn(nullptr, NullTransformWarning);
    copyNumbers(Trf(IdentityTrf));
    return this;
}

Trf* Trf::setToZero() {
    if (isAnyNull(*this)) return warnAndReturn(nullptr, NullTransformWarning);
    copyNumbers(Trf());
    return this;
}

void Trf::getVectors(double* x, double* y, double* z, double* origin) const {
    getAxis(0).copyTo(x);
    getAxis(1).copyTo(y);
    getAxis(2).copyTo(z);
    XYZ(m_or).copyTo(origin);
}

Trf* Trf::setVectors(const double* x, const double* y, const double* z, const double* origin) {
    Trf result; // an argument may be one of this transform's rows
    // Null arguments leave their column or origin as it is, so the result starts from the present
    // numbers.
    result.copyNumbers(*this);
    if (x) result.setAxis(0, x);
    if (y) result.setAxis(1, y);
    if (z) result.setAxis(2, z);
    if (origin) result.setOrigin(origin);
    copyNumbers(result);
    return this;
}

// The columns of the product are the columns of b mapped by the linear part of a, and its origin
// is the origin of b mapped as a point. If a doubles and then shifts by (1, 0, 0), an origin (0,
// 1, 0) in b becomes (1, 2, 0). Collecting this in a local lets a or b be this transform.
void Trf::setToProduct(const Trf& a, const Trf& b) {
    Trf product;
    for (int column = 0; column < 3; ++column) {
        XYZ axis = b.getAxis(column);
        product.setAxis(column, a.transformVector(axis, axis));
    }
    // transformVector leaves the origin of a out, so it is added here.
    vecAdd(a.transformVector(b.m_or, product.m_or), a.m_or, product.m_or);
    copyNumbers(product);
}

Trf* Trf::concatTrf(const Trf* a, const Trf* b, Trf* out) {
    // Has to be found out before the product is written, as out may be a or b. Distorted inputs
    // may rightly give a distorted product, so only two conformal ones bind the result. With the
    // checking off, the two tests are skipped.
    const bool mustStayConformal = isCheckingConformality() && a->isConformal() && b->isConformal();
    out->setToProduct(*a, *b);
    if (mustStayConformal && failsConformalCheck(*out)) reportNonConformalTrf();
    return out;
}

Trf* Trf::concatLinearParts(const Trf& a, const Trf& b, Trf* out) {
    if (!out || isAnyNull(a, b)) return informAndReturn(nullptr, "Invalid input for Trf::concatLinearParts.");
    const bool mustStayConformal = isCheckingConformality() && a.isConformal() && b.isConformal();
    out->setToProduct(a, b);
    // The product also carried an origin, which is dropped here.
    vecZero(out->m_or);
    if (mustStayConformal && failsConformalCheck(*out)) reportNonConformalTrf();
    return out;
}

// No conformality check, since the sum of two conformal transforms need not be conformal. Each
// number depends only on its counterparts, so out may be a or b.
Trf* Trf::addTrf(const Trf& a, const Trf& b, Trf* out) {
    if (!out || isAnyNull(a, b)) return informAndReturn(nullptr, "Invalid input for Trf::addTrf.");
    for (int row = 0; row < 3; ++row) vecAdd(a.m_3x3[row], b.m_3x3[row], out->m_3x3[row]);
    vecAdd(a.m_or, b.m_or, out->m_or);
    return out;
}

// Scales after this transform, p to factor * (M p + o), so the origin grows too.
Trf* Trf::scaleLeft(double factor) {
    for (double* const row : m_3x3) vecScale(factor, row, row);
    vecScale(factor, m_or, m_or);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
    return this;
}

// Scales before this transform, p to M (factor * p) + o, so the origin stays.
Trf* Trf::scaleRight(double factor) {
    for (double* const row : m_3x3) vecScale(factor, row, row);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
    return this;
}

// For a conformal matrix of scale s, the matrix times its transpose is s * s times the identity,
// so the inverse is the transpose divided by s * s: for a rotation doubled in size, by 4. Other
// matrices go through the LU decomposition. After an error `inverse` may be partly filled, so it
// must be a scratch object, as in invert.
Err Trf::findInverse(Trf& inverse) const {
    if (double scale = 0; isConformal(nullptr, &scale)) {
        // The zero transform passes as conformal with scale 0 and has to stop here, before the
        // division.
        if (scale <= Tolerance::Length) return informAndReturn(Err::Degenerate, SingularWarning);
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                inverse.m_3x3[row][column] = m_3x3[column][row] / (scale * scale);
    } else if (const Err err = invertByLU(*this, inverse); failed(err)) {
        return err;
    }
    // Subtracting from zero avoids negative zeros, which would show in dumps and stored files.
    vecSub(vecGetZero(), inverse.transformVector(m_or, inverse.m_or), inverse.m_or);
    // Catches what the steps above let through, such as a NaN origin beside a good linear part.
    return inverse.isFinite() ? Err::Success : Err::Failure;
}

// On failure the transform is returned unchanged, so only `err` tells a caller that nothing was
// inverted.
Trf& Trf::invert(Err* err) {
    Trf inverse;
    const Err result = findInverse(inverse);
    if (err) *err = result;
    if (failed(result)) return *this;
    copyNumbers(inverse);
    if (failsConformalCheck(*this)) reportNonConformalTrf();
    return *this;
}

// Expanded along the first row. Negative for a mirroring transform.
double Trf::det() const {
    const Matrix3x3& m = m_3x3;
    return (m[1][2] * m[2][0] - m[1][0] * m[2][2]) * m[0][1] +
           (m[1][1] * m[2][2] - m[2][1] * m[1][2]) * m[0][0] +
           (m[2][1] * m[1][0] - m[1][1] * m[2][0]) * m[0][2];
}

// Takes the cube root of the volume as the scale s, then requires rows of squared length s * s
// that are perpendicular to each other. scaling(1, 2, 1) has volume 2, so s * s is about 1.59, and
// its first row with squared length 1 fails.
bool Trf::isConformal(bool* isMirror, double* scaleOut) const {
    const double determinant = det();
    const double volume = std::fabs(determinant);
    // Volumes within 1e-9 of 1 give exactly 1, so rounding does not show in the scale of a rigid
    // transform.
    const double scale = volume > 0.999999999 && volume < 1.000000001 ? 1 : std::pow(volume, 1.0 / 3);
    // The outputs are set before the test, so they are filled even when the answer is false.
    if (isMirror) *isMirror = determinant < 0;
    if (scaleOut) *scaleOut = scale;

    // Relative to the squared scale, so small and large transforms are judged alike. For the zero
    // transform it is 0, and the products, all 0, still pass.
    const double tolerance = scale * scale * Tolerance::Relative;
    for (int row = 0; row < 3; ++row) {
        // The product of two rows is the same either way round, so pairs up to the diagonal are
        // enough.
        for (int other = 0; other <= row; ++other) {
            const double expected = other == row ? scale * scale : 0;
            const double product = vecDot(m_3x3[row], m_3x3[other]);
            // Written with a negation so that a NaN product fails.
            if (!(product >= expected - tolerance && product <= expected + tolerance)) return false;
        }
    }
    return true;
}

bool Trf::isRigidBodyTransformation(bool allowMirror) const {
    if (isAnyNull(*this)) return warnAndReturn(false, "Invalid input for Trf::isRigidBodyTransformation.");
    bool isMirror = false;
    double scale = 0;
    // isConformal must run first, as it fills the two values tested after it. Zero is conformal
    // but fails on its scale.
    return isConformal(&isMirror, &scale) && (allowMirror || !isMirror) && almostEqual(scale, 1);
}

bool Trf::isIdentity(double eps) const { return areAllAtMost(m_or, eps) && isTranslation(eps); }

// Looks at the linear part only, so the origin may be anything; isIdentity adds the test of the
// origin.
bool Trf::isTranslation(double eps) const {
    for (int row = 0; row < 3; ++row)
        if (!areAllAtMost(XYZ(m_3x3[row]) - XYZ(vecGetBasis(row)), eps)) return false;
    return true;
}

bool Trf::isNull(double eps) const {
    return areAllAtMost(m_or, eps) &&
           std::ranges::all_of(m_3x3, [&](const double* row) { return areAllAtMost(row, eps); });
}

bool Trf::isFinite() const {
    return XYZ(m_or).isFinite() &&
           std::ranges::all_of(m_3x3, [](const double* row) { return XYZ(row).isFinite(); });
}

// Compares number by number within a tolerance, so two transforms that both equal a third need not
// equal each other.
bool Trf::isEqual(const Trf& other) const {
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column)
            if (!almostEqual(m_3x3[row][column], other.m_3x3[row][column])) return false;
        if (!almostEqual(m_or[row], other.m_or[row])) return false;
    }
    return true;
}
