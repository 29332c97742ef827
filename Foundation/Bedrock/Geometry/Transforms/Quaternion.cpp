/*
 * Turns rotation matrices, or an axis and an angle, into the four numbers of a quaternion and
 * back, with the arithmetic on them. The constructors from a transform or from three columns
 * delegate to the one from a matrix, which has Trf find the axis and angle and then takes sine and
 * cosine of half the angle. The way back runs through getTrf, from which getVectors and then
 * column read. A construction that fails leaves the zero that m_q starts with, so isZero tells it
 * apart.
 */
#include "Bedrock/Geometry/Transforms/Quaternion.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Numerics/Matrices/MatrixProducts.h"

#include <algorithm>

BEDROCK_DEFINE_PERSISTENT(Quaternion) { DD_ENTRY(m_q); }

namespace {

// The axis must have length 1, or the result is no unit quaternion. A half turn about Z gives (cos
// 90°, 0, 0, sin 90°) = (0, 0, 0, 1).
void setRotation(double angle, const double* unitAxis, double* q) {
    q[0] = std::cos(angle / 2);
    vecScale(std::sin(angle / 2), unitAxis, q + 1);
}

} // namespace

Err convertMatrix3x3ToQuaternion(const double (*m)[3], double* q) {
    // Comes before the checks, so that q holds zero after a failure, also when m is null.
    if (q) std::fill_n(q, 4, 0.0);
    if (!m || !q) return warnAndReturn(Err::InvalidInput, "Invalid input for convertMatrix3x3ToQuaternion.");
    Trf trf;
    for (int row = 0; row < 3; ++row) vecCopy(m[row], trf.linearPart()[row]);
    double axis[3];
    double angle = 0;
    if (failed(trf.extractRotationAxisAndAngle(&axis, &angle))) return Err::Failure;
    setRotation(angle, axis, q);
    return Err::Success;
}

Err convertQuaternionToMatrix3x3(const double* q, double (*m)[3], bool checkUnit) {
    // Negating the <= also refuses NaN components, for which the comparison is false.
    if (checkUnit && !(std::fabs(1 - dotProduct(q, q, 4)) <= Tolerance::Relative))
        return informAndReturn(Err::InvalidInput, "convertQuaternionToMatrix3x3: non-unit quaternion.");
    const double w = q[0], x = q[1], y = q[2], z = q[3];
    // Nothing is divided by the squared norm, so it stays in the matrix as a factor: (2, 0, 0, 0)
    // gives 4 times the identity.
    XYZ(w * w + x * x - y * y - z * z, 2 * (x * y - w * z), 2 * (x * z + w * y)).copyTo(m[0]);
    XYZ(2 * (x * y + w * z), w * w + y * y - x * x - z * z, 2 * (y * z - w * x)).copyTo(m[1]);
    XYZ(2 * (x * z - w * y), 2 * (y * z + w * x), w * w + z * z - x * x - y * y).copyTo(m[2]);
    return Err::Success;
}

Quaternion::Quaternion(double angle, const XYZ& axis) {
    XYZ unitAxis = axis;
    if (failed(unitAxis.unit()))
        dbgWarn("'XYZ::unit' failed in 'Quaternion::rotationAroundAxis'");
    else
        setRotation(angle, unitAxis, m_q);
}

Quaternion::Quaternion(const Trf& trf) : Quaternion(trf.linearPart()) {}

Quaternion::Quaternion(const XYZ& x, const XYZ& y, const XYZ& z) : Quaternion(Trf(x, y, z, nullptr)) {}

Quaternion::Quaternion(const double (*m)[3]) {
    if (failed(convertMatrix3x3ToQuaternion(m, m_q))) dbgWarn("'convertMatrix3x3ToQuaternion' failed");
}

Quaternion& Quaternion::operator*=(double factor) {
    for (double& component : m_q) component *= factor;
    return *this;
}

Quaternion& Quaternion::operator+=(const Quaternion& other) {
    for (int i = 0; i < 4; ++i) m_q[i] += other.m_q[i];
    return *this;
}

double Quaternion::dot(const Quaternion& other) const { return dotProduct(m_q, other.m_q, 4); }

Quaternion Quaternion::getInverse() const {
    const double scale = getScale();
    // Compares the squared norm, hence the squared length tolerance; this keeps the divisions
    // below away from zero.
    if (scale < Tolerance::LengthSquared) return warnAndReturn(zero(), "Attempt to invert zero Quaternion");
    return {m_q[0] / scale, -m_q[1] / scale, -m_q[2] / scale, -m_q[3] / scale};
}

Err Quaternion::getTrf(Trf* out, bool checkUnit) const {
    if (!out) return warnAndReturn(Err::InvalidInput, "Invalid arguments");
    const Err err = getMatrix3x3(out->linearPart(), checkUnit);
    // A refused quaternion has written nothing to the linear part either, so out is then wholly
    // unchanged.
    if (!failed(err)) out->setOrigin(XYZ::zero());
    return err;
}

void Quaternion::getVectors(double* x, double* y, double* z) const {
    Trf trf;
    // Without the unit check and with a valid target the conversion cannot fail, so its result is
    // not needed.
    getTrf(&trf, /*checkUnit=*/false);
    trf.getVectors(x, y, z, nullptr);
}

XYZ Quaternion::column(int index) const {
    XYZ columns[3];
    getVectors(columns[0], columns[1], columns[2]);
    return columns[index];
}

bool Quaternion::isFinite() const { return std::isfinite(m_q[0]) && XYZ(m_q + 1).isFinite(); }

bool Quaternion::almostEqualTo(const Quaternion& other) const {
    // The strict comparison is false for NaN, so a quaternion with a NaN component does not even
    // equal itself.
    return std::ranges::equal(m_q, other.m_q,
                              [](double a, double b) { return std::fabs(a - b) < Tolerance::Length; });
}

void Quaternion::dump(ADumpContext& dc) const {
    dc.printf("Quaternion: (%.12lf, %.12lf, %.12lf, %.12lf)", m_q[0], m_q[1], m_q[2], m_q[3]);
}
