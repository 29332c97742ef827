/*
 * Stores, checks and maps frames, each an origin with three axes as rows. Transforms between
 * frames go through Trf: trfOf() makes the map from a frame's own coordinates to the model's, and
 * computeTrfFromFrames() inverts one such map and follows it with another.
 * getTransformToCanonical() is the case where the target is the default frame.
 */
#include "Bedrock/Geometry/Transforms/Frame.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/XYZValidation.h"
#include "Bedrock/Interface/PublicFrame.h"

namespace {

// The axes are the images of the unit vectors. With the origin (10, 0, 0) and the model's Y as
// first axis, the local point (1, 0, 0) maps to (10, 1, 0).
Trf trfOf(const Frame& frame) { return {frame.vecX(), frame.vecY(), frame.vecZ(), frame.origin()}; }

} // namespace

// Checks all four pointers itself because set() would skip a null axis and silently leave the
// canonical one.
Frame::Frame(const double origin[], const double vec1[], const double vec2[], const double vec3[]) {
    PUBLIC_TEXT("__cdecl Frame::Frame(const double [],const double [],const double [],const double [])");
    CHECK_POINTER(origin);
    CHECK_POINTER(vec1);
    CHECK_POINTER(vec2);
    CHECK_POINTER(vec3);
    set(origin, vec1, vec2, vec3);
}

// Always yields an index within m_basis, so operator[] can return a reference even for bad input.
int Frame::checkedAxis(int axis) {
    return axis >= 0 && axis < 3 ? axis : warnAndReturn(0, "Invalid input for Frame::operator[].");
}

void Frame::getOrigin(XYZ* origin) const {
    CHECK_POINTER(origin);
    *origin = getOrigin();
}

void Frame::getVecs(double* x, double* y, double* z) const {
    getBasisX().copyTo(x);
    getBasisY().copyTo(y);
    getBasisZ().copyTo(z);
}

void Frame::getVecs(XYZ* x, XYZ* y, XYZ* z) const {
    if (x) *x = getBasisX();
    if (y) *y = getBasisY();
    if (z) *z = getBasisZ();
}

void Frame::setOrigin(const double origin[]) {
    PUBLIC_TEXT("void __cdecl Frame::setOrigin(const double [])");
    CHECK_POINTER(origin);
    vecCopy(origin, m_origin);
}

Err Frame::setVecs(const double* x, const double* y, const double* z) {
    Frame result = *this; // an argument may be one of this frame's axes
    // With setVecs(vecY(), vecX(), nullptr) the axes trade places. Writing straight into this
    // frame would overwrite X before it was read as the new Y.
    if (x) vecCopy(x, result.vecX());
    if (y) vecCopy(y, result.vecY());
    if (z) vecCopy(z, result.vecZ());
    *this = result;
    return Err::Success;
}

// A null origin throws in setOrigin(), before any axis has changed.
Err Frame::set(const double* origin, const double* x, const double* y, const double* z) {
    setOrigin(origin);
    return setVecs(x, y, z);
}

// Compares the pairs 0-1, 1-2 and 2-0. The negated comparison makes a NaN product count as not
// orthogonal.
bool Frame::isOrthogonal() const {
    for (int i = 0; i < 3; ++i)
        if (!(std::fabs(vecDot(m_basis[i], m_basis[(i + 1) % 3])) <= Tolerance::Length)) return false;
    return true;
}

bool Frame::canDefineOstinGeometry(const Frame& frame) {
    return frame.isOrthonormal() && XYZValidation::isWithinLengthLimits(frame.getOrigin());
}

Err Frame::getTransformFromCanonical(Trf& out) const {
    if (isAnyNull(out))
        return informAndReturn(Err::InvalidInput, "Invalid input for Frame::getTransformFromCanonical.");
    out.findTrf(Frame().m_basis, nullptr, m_basis, m_origin);
    return Err::Success;
}

Err Frame::getTransformToCanonical(Trf& out) const {
    if (isAnyNull(out))
        return informAndReturn(Err::InvalidInput, "Invalid input for Frame::getTransformToCanonical.");
    return computeTrfFromFrames(*this, Frame(), nullptr, &out, nullptr);
}

// The origin is mapped as a point and the axes as vectors, so a translation moves only the origin.
// The axes are not made unit again: a scaling by 2 doubles their lengths.
Err Frame::transform(const Trf& trf) {
    if (isAnyNull(trf)) return informAndReturn(Err::InvalidInput, "Invalid input for Frame::getTransform.");
    trf.transformPoint(m_origin, m_origin);
    for (double* const axis : m_basis) trf.transformVector(axis, axis);
    return Err::Success;
}

void Frame::dump(ADumpContext& dc) const {
    dc.printf("Frame: origin = (%.12lf, %.12lf, %.12lf)\n", m_origin[0], m_origin[1], m_origin[2]);
    for (int i = 0; i < 3; ++i)
        dc.printf("    basis[%d] = (%.12lf, %.12lf, %.12lf)\n", i, m_basis[i][0], m_basis[i][1],
                  m_basis[i][2]);
}

// The inversion comes before either output is written, which is why a failure leaves both as they
// were. The inverse is computed once and shared by both targets.
Err computeTrfFromFrames(const Frame& from, const Frame& to, const Frame* toSecond, Trf* out1, Trf* out2) {
    if ((!out1 && !out2) || (out2 && !toSecond))
        return informAndReturn(Err::InvalidInput, "Bad input for computeTrfFromFrames.");
    Trf toLocal = trfOf(from);
    Err err = Err::Success;
    toLocal.invert(&err);
    if (failed(err)) return Err::Failure;
    // Goes from the model into the coordinates of `from`, then out through `frame`. With canonical
    // axes and origins (1, 0, 0) and (5, 0, 0), the point (1, 0, 0) becomes (0, 0, 0) and then (5,
    // 0, 0).
    const auto mapOnto = [&](const Frame& frame, Trf* out) {
        const Trf fromLocal = trfOf(frame);
        Trf::concatTrf(&fromLocal, &toLocal, out);
    };
    if (out1) mapOnto(to, out1);
    if (out2) mapOnto(*toSecond, out2);
    return Err::Success;
}
