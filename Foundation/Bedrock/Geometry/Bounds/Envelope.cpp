/*
 * Implements a planar box whose two corners are its whole state: being unset is encoded in them as
 * a maximum below a minimum, without a separate flag. Most operations therefore test for that
 * first and warn or return a failure before they write anything. The arithmetic on single axes is
 * shared with the box in space. Growth by points and by boxes ends in one method, which also
 * handles the first input to an unset envelope.
 */
#include "Bedrock/Geometry/Bounds/Envelope.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Geometry/Bounds/BoxAlgebra.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"

BEDROCK_DEFINE_PERSISTENT(Envelope) { DD_ENTRY(m_corners); }

namespace {
constexpr const char* UnsetWarning = "Attempt to use an unset Envelope";
}

void Envelope::unsetCorners(double corners[2][2]) {
    if (!corners) return dbgWarn("Invalid input for Envelope::unsetCorners.");
    // Writes (1, 1) and (0, 0). The Failure that getCorners returns for an unset envelope is
    // expected here and ignored.
    Envelope().getCorners(corners);
}

bool Envelope::isAlmostZero() const {
    return almostEqual(m_corners[0][0], m_corners[1][0]) || almostEqual(m_corners[0][1], m_corners[1][1]);
}

const UV::Array& Envelope::operator[](int index) const {
    if (index != 0 && index != 1) return m_corners[assertAndReturn(0)];
    if (!isSet()) dbgWarn(UnsetWarning);
    return m_corners[index];
}

UV Envelope::getCorner(int index) const {
    if (index < 0 || index > 3) return assertAndReturn(UV());
    // Index 1 takes the maximum u and minimum v, 2 both maxima, 3 the minimum u and maximum v.
    return {m_corners[BoxAlgebra::rowOfCorner(index, 0)][0], m_corners[BoxAlgebra::rowOfCorner(index, 1)][1]};
}

Err Envelope::getCorners(double out[2][2]) const {
    getMinCoordCorner().copyTo(out[0]);
    getMaxCoordCorner().copyTo(out[1]);
    return isSet() ? Err::Success : Err::Failure;
}

Err Envelope::getCenter(double* out) const {
    if (!out || !isSet()) return informAndReturn(Err::InvalidInput, "Invalid input for Envelope::getCenter.");
    vecLinCom2d(0.5, m_corners[0], 0.5, m_corners[1], out);
    return Err::Success;
}

Err Envelope::getDimensions(double* out) const {
    if (!out || !isSet())
        return informAndReturn(Err::InvalidInput, "Invalid input for Envelope::getDimensions.");
    vecSub2d(m_corners[1], m_corners[0], out);
    return Err::Success;
}

bool Envelope::inflate(double factor, int direction) {
    // The negated comparison also rejects a NaN factor, which `factor < Tolerance::Length` would
    // let through.
    if (!(factor >= Tolerance::Length) || !isSet())
        return warnAndReturn(false, "invalid args in Envelope::inflate");
    // A side from 2 to 6 with factor 1.5 gets a margin of 4 * 0.5 * 0.5 = 1 and becomes 1 to 7.
    if (direction != 1) BoxAlgebra::scaleAboutCenter(m_corners, 0, factor);
    if (direction != 0) BoxAlgebra::scaleAboutCenter(m_corners, 1, factor);
    return true;
}

bool Envelope::offset(double distance) {
    const UV size = getMaxCoordCorner() - getMinCoordCorner();
    // Both ends of a side move, hence twice the distance. A 4 by 2 envelope accepts -0.9, which
    // leaves a height of 0.2, but rejects -1, which would leave none.
    if (!isSet() || !(std::min(size[0], size[1]) + 2 * distance >= Tolerance::Length))
        return warnAndReturn(false, "invalid args in Envelope::offset");
    for (int axis = 0; axis < 2; ++axis) BoxAlgebra::addMargin(m_corners, axis, distance);
    return true;
}

bool Envelope::translateBy(const UV& delta) {
    if (!isSet()) return warnAndReturn(false, UnsetWarning);
    set(getMinCoordCorner() + delta, getMaxCoordCorner() + delta);
    return true;
}

bool Envelope::intersect(const Envelope* other, double tolerance, bool checkSet) const {
    // Without this test, the default unset corners (1, 1) and (0, 0) would count as intersecting a
    // box from (0, 0) to (2, 2).
    if (checkSet && (!isSet() || !other->isSet())) return false;
    if (checkSet && tolerance < 0) return assertAndReturn(false);
    return intersectForFastRejects(other, tolerance);
}

bool Envelope::intersectForFastRejects(const Envelope* other, double tolerance) const {
    return BoxAlgebra::intersects(m_corners, other->m_corners, tolerance);
}

bool Envelope::pntInside(const double* p, double tolerance, Metric2d metric) const {
    if (!isSet()) return warnAndReturn(false, "Envelope::pntInside called on an unset envelope.");
    if (BoxAlgebra::contains(m_corners, p, Tolerance::Length)) return true;
    // Under a metric, a large difference of coordinates may be a short distance.
    if (!metric && !BoxAlgebra::contains(m_corners, p, tolerance + Tolerance::Length)) return false;
    UV step;
    for (int i = 0; i < 2; ++i) {
        // This is zero between the sides and the signed distance to the nearer side elsewhere: for
        // a box from (0, 0) to (4, 2), the point (7, 6) gives (3, 4). The clamp needs ordered
        // corners, which the isSet test above ensures.
        step[i] = p[i] - std::clamp(p[i], m_corners[0][i], m_corners[1][i]);
        if (std::fabs(step[i]) <= Tolerance::Length) step[i] = 0;
    }
    // A NaN or infinite coordinate gives a step that is not finite and so counts as outside, even
    // with an infinite tolerance.
    return step.isFinite() && tolerance >= vecLength2d(step, metric);
}

bool Envelope::updateEnvelopeForPnts(const Arr<double[2]>& points) {
    if (isAnyNull(points)) return warnAndReturn(false, "Invalid input for Envelope::updateEnvelopeForPnts.");
    bool hasChanged = false;
    // The update must run for every point; writing `hasChanged || update` would stop growing after
    // the first change.
    for (const double* const point : points)
        if (updateEnvelopeForPnt(point)) hasChanged = true;
    return hasChanged;
}

bool Envelope::updateEnvelopeForEnv(const Envelope& other) {
    if (!other.isSet()) return false;
    // Only a set envelope may grow. Growing the default corners by a first point (5, 5) would give
    // (1, 1) to (5, 5) instead of the point alone, so an unset one is replaced below.
    if (isSet()) return BoxAlgebra::grow(m_corners, other.m_corners[0], other.m_corners[1]);
    *this = other;
    return true;
}

void Envelope::dump(ADumpContext& dc) const {
    dc.printf("Envelope (%f, %f) - (%f, %f)\n", m_corners[0][0], m_corners[0][1], m_corners[1][0],
              m_corners[1][1]);
}
