/*
 * Keeps an axis-aligned rectangle as one row of minima and one row of maxima, and leaves nearly
 * all arithmetic on these rows to BoxAlgebra. The empty state is the inverted default from the
 * member initializer, with minima at HugeCoordinate and maxima at its negative. The constructors
 * start from that default and overwrite it only if their source has bounds.
 */
#include "Bedrock/Geometry/Bounds/Outline2d.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Geometry/Bounds/BoxAlgebra.h"
#include "Bedrock/Geometry/Bounds/Envelope.h"
#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"

BEDROCK_DEFINE_PERSISTENT(Outline2d) { DD_ENTRY(m_minmax); }

namespace {
constexpr const char* NullPointsWarning = "Invalid input for Outline2d::addPoints.";
}

Outline2d::Outline2d(const Envelope& envelope) {
    if (envelope.isSet()) envelope.getCorners(m_minmax);
}

Outline2d::Outline2d(const Outline& box) {
    // Returning early keeps the inverted default, whatever coordinates the empty source holds.
    if (box.isEmpty()) return;
    for (int row = 0; row < 2; ++row) std::copy_n(box[row], 2, m_minmax[row]);
}

void Outline2d::makeZero() { BoxAlgebra::fill(m_minmax, 0, 0); }
void Outline2d::makeInfinite() { BoxAlgebra::fill(m_minmax, -HugeCoordinate, HugeCoordinate); }

void Outline2d::normalize() {
    // The axes are independent: <5 0>-<2 3> becomes <2 0>-<5 3>.
    for (int axis = 0; axis < 2; ++axis)
        if (m_minmax[0][axis] > m_minmax[1][axis]) std::swap(m_minmax[0][axis], m_minmax[1][axis]);
}

bool Outline2d::isEmpty() const { return BoxAlgebra::isEmpty(m_minmax); }

void Outline2d::addPoint(const double point[2]) { BoxAlgebra::grow(m_minmax, point, point); }

void Outline2d::addPoints(const Arr<double[2]>& points) {
    // The check comes before the loop, so a refused list leaves the box as it was.
    if (isAnyNull(points)) return dbgWarn(NullPointsWarning);
    for (const double* const point : points) addPoint(point);
}

void Outline2d::addPoints(const Arr<Arr<double[2]>>& lists) {
    if (isAnyNull(lists)) return dbgWarn(NullPointsWarning);
    for (const Arr<double[2]>& points : lists) addPoints(points);
}

void Outline2d::add(const Outline2d& other) { BoxAlgebra::grow(m_minmax, other[0], other[1]); }

void Outline2d::addMargin(double margin) {
    for (int axis = 0; axis < 2; ++axis) BoxAlgebra::addMargin(m_minmax, axis, margin);
}

void Outline2d::inflate(double factor) {
    // The negated comparison refuses NaN too, which `factor < 0` would let through. Zero is
    // accepted.
    if (!(factor >= 0)) return dbgAssertionFailed();
    for (int axis = 0; axis < 2; ++axis) BoxAlgebra::scaleAboutCenter(m_minmax, axis, factor);
}

bool Outline2d::setToIntersection(const Outline2d* other, double tolerance) {
    // The 2 is the number of axes to clip. `other` must not be null.
    if (BoxAlgebra::clip(m_minmax, other->m_minmax, 2, tolerance)) return true;
    makeEmpty();
    return false;
}

bool Outline2d::contains(const double point[2], double tolerance) const {
    return BoxAlgebra::contains(m_minmax, point, tolerance);
}

bool Outline2d::containsOtherOutline(const Outline2d& other, double tolerance) const {
    return BoxAlgebra::containsBox(m_minmax, other.m_minmax, tolerance);
}

bool Outline2d::intersects(const Outline2d& other, double tolerance) const {
    return BoxAlgebra::intersects(m_minmax, other.m_minmax, tolerance);
}

bool Outline2d::intersects(const Outline2d& other, bool* inside) const {
    const bool touches = intersects(other, 0.0);
    // Two opposite corners suffice because both boxes are axis-aligned. On a miss `inside` is
    // still written, as false.
    if (inside) *inside = touches && other.contains(m_minmax[0], 0) && other.contains(m_minmax[1], 0);
    return touches;
}

void Outline2d::dump(ADumpContext& dc) const {
    dc.printf("Outline2d : <%f %f>-<%f %f>\n", m_minmax[0][0], m_minmax[0][1], m_minmax[1][0],
              m_minmax[1][1]);
}
