/*
 * Keeps a box in a frame of its own: an origin, three basis vectors and, for each axis, an offset
 * and an active flag for the upper and lower side. Offsets are distances from the origin along the
 * basis vectors, which should therefore be unit. Global points are taken into the frame by the
 * inverse of localToGlobal, compared or stored there, and taken back for output. Moves and
 * rotations pass through transform to setInvertedTrf, which turns scaled axes into scaled offsets,
 * while mirror works out the offsets anew from the reflected planes. An inactive side keeps its
 * offset, so flags and offsets must be exchanged together.
 */
#include "Bedrock/Geometry/Bounds/BoundedSpace.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Geometry/Bounds/BoxAlgebra.h"
#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Geometry/Bounds/SimplePlane.h"
#include "Bedrock/Geometry/Transforms/Trf.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Interface/PublicFrame.h"

BEDROCK_DEFINE_PERSISTENT(BoundedSpace) {
    DD_ENTRY(m_orig);
    DD_ENTRY(m_basis);
    DD_ENTRY(m_boundOffset);
    DD_ENTRY(m_boundActive);
    DD_ENTRY(m_isOn);
}

namespace {

constexpr int Sides[] = {BoundedSpace::Upper, BoundedSpace::Lower};
constexpr double FarBound = 1e6;

bool isAxis(int axis) { return axis >= 0 && axis < 3; }
bool isCorner(int index) { return index >= 0 && index < 8; }
// The corners are those of an outline with minimum and maximum exchanged, and so are the sides.
int sideOfCorner(int index, int axis) { return BoxAlgebra::rowOfCorner(index, axis); }

// Accepts the bounds in either order and widens them by the length tolerance, so a point on a face
// counts as inside.
bool between(const double bounds[2], double x) {
    return x >= std::min(bounds[0], bounds[1]) - Tolerance::Length &&
           x <= std::max(bounds[0], bounds[1]) + Tolerance::Length;
}

// Widens one side at most, which is enough while Lower does not exceed Upper. A value already
// between the bounds changes nothing.
void includePoint(double bounds[2], double x) {
    if (x < bounds[BoundedSpace::Lower])
        bounds[BoundedSpace::Lower] = x;
    else if (x > bounds[BoundedSpace::Upper])
        bounds[BoundedSpace::Upper] = x;
}

} // namespace

BoundedSpace::BoundedSpace(const Outline& box) : BoundedSpace(/*on=*/true) {
    setOrig(box.getCenter());
    for (int axis = 0; axis < 3; ++axis) {
        // The origin is the center, so the bounds are half the size to each side: an extent from 2
        // to 6 gives origin 4 and offsets 2 and -2.
        m_boundOffset[axis][Upper] = (box[1][axis] - box[0][axis]) * 0.5;
        m_boundOffset[axis][Lower] = -m_boundOffset[axis][Upper];
    }
}

void BoundedSpace::setBasis(int axis, const double v[3]) {
    // The vector is stored even after the warning, so a caller that passes one of another length
    // gets offsets that no longer measure distance.
    if (!isUnitVec(v)) dbgWarn("A basis vector in BoundedSpace is not unit.");
    vecCopy(v, m_basis[axis]);
}

// Compares the squared length with 1, which needs no square root.
bool BoundedSpace::isUnitVec(const double v[3]) { return almostEqual(1, vecDot(v, v)); }

// The order 2, 0, 1 is a cyclic shift of 0, 1, 2 and leaves the sign of the triple product as it
// is.
bool BoundedSpace::isRightHanded() const { return vecVolume(m_basis[2], m_basis[0], m_basis[1]) > 0; }

Trf BoundedSpace::localToGlobal() const { return {m_basis[0], m_basis[1], m_basis[2], m_orig}; }

XYZ BoundedSpace::toGlobal(const XYZ& local) const {
    XYZ global;
    localToGlobal().transformPoint(local, global);
    return global;
}

void BoundedSpace::getInvertedTrf(Trf* out) const {
    // This is the transform from local to global, the counterpart of what setInvertedTrf takes. A
    // null pointer is ignored.
    if (out) *out = localToGlobal();
}

void BoundedSpace::getGlobalToLocalTrf(Trf* out) const {
    if (out) *out = localToGlobal().invert();
}

void BoundedSpace::setInvertedTrf(const Trf& trf) {
    // The work is done on a copy, so an axis refused halfway leaves this box as it was.
    BoundedSpace result = *this;
    result.setOrig(trf.getOrigin());
    for (int axis = 0; axis < 3; ++axis) {
        XYZ direction = trf.getAxis(axis);
        const double length = vecLength(direction);
        if (length < Tolerance::Length || !trf.isFinite())
            return dbgWarn("Invalid input for BoundedSpace::setInvertedTrf.");
        if (!almostEqual(length, 1)) {
            direction /= length;
            // Keeps the planes where they are in space: an axis of length 2 with the bound 3
            // becomes a unit axis with the bound 6.
            for (double& bound : result.m_boundOffset[axis]) bound *= length;
        }
        result.setBasis(axis, direction);
    }
    *this = result;
}

XYZ BoundedSpace::getLocalCoordinates(const XYZ& point) const {
    XYZ local;
    localToGlobal().invert().transformPoint(point, local);
    return local;
}

void BoundedSpace::setBoundActive(int axis, int side, bool on) {
    // Only a warning: the flag is still set.
    if (on && !m_isOn) dbgWarn("turning on bounding plane, but box is not on");
    m_boundActive[axis][side] = on;
}

void BoundedSpace::unifyAllBounds(bool on) {
    for (int axis = 0; axis < 3; ++axis)
        for (const int side : Sides) setBoundActive(axis, side, on);
}

void BoundedSpace::setBoundOffset(int axis, int side, double value, bool clamp) {
    double* const bounds = m_boundOffset[axis];
    // Clamping holds the side at least getMinWiggle away from the opposite one, so the box can't
    // collapse or turn inside out. Without it the value is taken as it is, and the bounds may
    // cross.
    if (clamp)
        value = side == Upper ? std::max(value, bounds[Lower] + getMinWiggle())
                              : std::min(value, bounds[Upper] - getMinWiggle());
    bounds[side] = value;
}

void BoundedSpace::moveBound(int axis, int side, const double v[3], bool clamp) {
    // Only the part of v along the axis counts; a sideways move leaves the bound alone.
    setBoundOffset(axis, side, m_boundOffset[axis][side] + vecDot(v, m_basis[axis]), clamp);
}

void BoundedSpace::trimMoveBoundVec(int axis, int side, double v[3]) const {
    const double delta = vecDot(v, m_basis[axis]);
    if (std::fabs(delta) <= Tolerance::Length) return;
    const double room = m_boundOffset[axis][Upper] - m_boundOffset[axis][Lower] - getMinWiggle();
    // Positive when the side moves towards the opposite one: down for the upper side, up for the
    // lower. A move outwards gives a negative value and is not trimmed.
    const double shrink = side == Upper ? -delta : delta;
    // Scales the whole vector, its sideways part too, to keep its direction. With bounds 0 and 10
    // and a smallest depth of 1, moving the upper side by -12 leaves room for 9, so v is
    // multiplied by 0.75.
    if (shrink > room) vecScale(room / shrink, v, v);
}

void BoundedSpace::includePointInBounds(const double point[3], int axis, double margin) {
    const XYZ local = getLocalCoordinates(XYZ(point));
    for (int i = 0; i < 3; ++i) {
        if (axis != AllAxes && axis != i) continue;
        // The margin is applied to both sides of the point. With bounds 0 and 10, a local value of
        // 12 and margin 1, the first call raises the upper bound to 13 and the second, with 11,
        // changes nothing.
        includePoint(m_boundOffset[i], local[i] + margin);
        includePoint(m_boundOffset[i], local[i] - margin);
    }
}

void BoundedSpace::zero() {
    for (double* const bounds : m_boundOffset) {
        bounds[Upper] = 0;
        // The depth is getMinWiggle rather than zero, the least that a clamped setBoundOffset
        // would allow too.
        bounds[Lower] = -getMinWiggle();
    }
    activateAllBounds();
}

// Replaces the inactive bounds of the first numAxes axes by active ones far away. Bounds that are
// already active keep their offsets.
void BoundedSpace::normalize(int numAxes) {
    if (numAxes > 3) return dbgAssertionFailed();
    for (int axis = 0; axis < numAxes; ++axis) {
        for (const int side : Sides) {
            if (getBoundActive(axis, side)) continue;
            m_boundOffset[axis][side] = side == Upper ? FarBound : -FarBound;
            setBoundActive(axis, side, /*on=*/true);
        }
    }
}

XYZ BoundedSpace::getCenterPoint() const {
    XYZ local;
    for (int axis = 0; axis < 3; ++axis)
        local[axis] = (m_boundOffset[axis][Upper] + m_boundOffset[axis][Lower]) * 0.5;
    return toGlobal(local);
}

// The normal points into the box, so the upper side gets the reversed basis vector. Both outputs
// are filled for an inactive side as well, and only the result tells the difference; mirror relies
// on that.
bool BoundedSpace::getPlane(int axis, int side, double origin[3], double normal[3]) const {
    (XYZ(m_orig) + m_boundOffset[axis][side] * basis(axis)).copyTo(origin);
    (side == Upper ? XYZ::zero() - basis(axis) : basis(axis)).copyTo(normal);
    return getBoundActive(axis, side);
}

// Inactive sides are left out, so the number of planes appended varies and a plane's place in the
// array doesn't tell its side.
void BoundedSpace::getPlanes(Arr<double[3]>& planes, int firstAxis, int lastAxis) const {
    if (!isAxis(firstAxis) || !isAxis(lastAxis) || firstAxis > lastAxis) return dbgAssertionFailed();
    for (int axis = firstAxis; axis <= lastAxis; ++axis)
        for (const int side : Sides)
            if (double plane[2][3]; getPlane(axis, side, plane)) planes.append(plane, 2);
}

bool BoundedSpace::isCornerActive(int index) const {
    for (int axis = 0; axis < 3; ++axis)
        if (!getBoundActive(axis, sideOfCorner(index, axis))) return false;
    return true;
}

// For a valid index the point is written even if the corner is inactive. False can therefore mean
// either no output or a corner with a side that is off.
bool BoundedSpace::getCorner(int index, double out[3]) const {
    if (!out || !isCorner(index)) return false;
    XYZ local;
    for (int axis = 0; axis < 3; ++axis) local[axis] = m_boundOffset[axis][sideOfCorner(index, axis)];
    toGlobal(local).copyTo(out);
    return isCornerActive(index);
}

bool BoundedSpace::setCorner(int index, const double point[3]) {
    if (!point) return false;
    if (!isCorner(index)) return warnAndReturn(false, "Index out of range !");
    if (!isCornerActive(index)) return false;
    const XYZ local = getLocalCoordinates(XYZ(point));
    // Moves the three sides that meet in the corner, so the opposite corner stays in place. The
    // offsets are not clamped or sorted.
    for (int axis = 0; axis < 3; ++axis) m_boundOffset[axis][sideOfCorner(index, axis)] = local[axis];
    return true;
}

// False means that the infinite outline was given because the box is off. In all other cases the
// outline comes from the offsets, whether or not their sides are active.
bool BoundedSpace::getOutline(bool global, Outline* out, bool infiniteIfOff) const {
    if (!m_isOn && infiniteIfOff) {
        *out = Outline::infinite();
        return false;
    }
    const auto corner = [&](Side side) {
        return XYZ(m_boundOffset[0][side], m_boundOffset[1][side], m_boundOffset[2][side]);
    };
    *out = {corner(Lower), corner(Upper)};
    if (global) {
        const Trf trf = localToGlobal();
        out->transform(&trf);
    }
    return true;
}

bool BoundedSpace::pointInsideBoundedSpace(const double point[3]) const {
    // The flags are not consulted: offsets of inactive sides limit the result too.
    const XYZ local = getLocalCoordinates(XYZ(point));
    return between(m_boundOffset[0], local[0]) && between(m_boundOffset[1], local[1]) &&
           between(m_boundOffset[2], local[2]);
}

void BoundedSpace::exchangeSides(int axis) {
    std::swap(m_boundOffset[axis][Upper], m_boundOffset[axis][Lower]);
    std::swap(m_boundActive[axis][Upper], m_boundActive[axis][Lower]);
}

void BoundedSpace::invertBasisAndBounds(int axis) {
    if (!isAxis(axis)) return dbgAssertionFailed();
    setBasis(axis, -basis(axis));
    // Turning the axis round negates the offsets and exchanges their roles: lower 2 and upper 5
    // become -2 and -5, and after the exchange lower -5 and upper -2. The region in space is the
    // same.
    for (double& bound : m_boundOffset[axis]) bound = -bound;
    exchangeSides(axis);
}

void BoundedSpace::swapBasisAndBounds(int axis1, int axis2) {
    if (!isAxis(axis1) || !isAxis(axis2)) return dbgAssertionFailed();
    // A copy is needed because the next line overwrites this basis vector.
    const XYZ first = basis(axis1);
    setBasis(axis1, basis(axis2));
    setBasis(axis2, first);
    std::swap(m_boundOffset[axis1], m_boundOffset[axis2]);
    std::swap(m_boundActive[axis1], m_boundActive[axis2]);
}

void BoundedSpace::transform(const Trf& trf) {
    Trf moved = localToGlobal();
    // The present frame is applied first and trf after it, so trf acts in global coordinates. If
    // the outcome has a degenerate axis, setInvertedTrf warns and the box stays as it was.
    setInvertedTrf(*Trf::concatTrf(&trf, &moved, &moved));
}

void BoundedSpace::move(const double v[3]) { transform({XYZ::basisX(), XYZ::basisY(), XYZ::basisZ(), v}); }

void BoundedSpace::rotate(const double point[3], const double axis[3], double angle) {
    // If no rotation can be made from the input, the box is left unchanged.
    if (Trf rotation; !failed(rotation.setToRotationAtPoint(point, axis, angle))) transform(rotation);
}

void BoundedSpace::mirror(const double point[3], const double unitNormal[3]) {
    Trf reflection;
    reflection.setMirrorTrf(point, unitNormal);
    // The old planes are needed after the origin and basis have been overwritten.
    const BoundedSpace before = *this;
    reflection.transformPoint(m_orig, m_orig);
    for (double* const axis : m_basis) reflection.transformVector(axis, axis);
    if (isRightHanded()) vecCross(m_basis[2], m_basis[1], m_basis[0]);

    for (int axis = 0; axis < 3; ++axis) {
        // The axis must be unit before the ray is cast, so that the distance found along it can
        // serve as an offset.
        vecUnit(m_basis[axis], m_basis[axis]);
        for (const int side : Sides) {
            SimplePlane plane;
            // The result is ignored, because inactive sides need their offsets mirrored as well.
            before.getPlane(axis, side, plane.origin(), plane.norm());
            plane.transform(reflection)
                .intersectWithRay(origin(), basis(axis), &m_boundOffset[axis][side], Tolerance::Length);
        }
        // An axis that now runs against the reflected old one gives its offsets in reverse order.
        // The exchange sorts them and takes the flags along.
        if (m_boundOffset[axis][Lower] > m_boundOffset[axis][Upper]) exchangeSides(axis);
    }
    if (!std::ranges::all_of(m_basis, isUnitVec)) dbgWarn("A basis vector in Viewer is not unit.");
}

void BoundedSpace::constructTransformToOther(const BoundedSpace& other, Trf* out) const {
    if (!out) return dbgAssertionFailed();
    const Trf toGlobal = localToGlobal();
    other.getGlobalToLocalTrf(out);
    // Reads from right to left: this box's local coordinates go to global ones, and those into the
    // frame of the other box.
    Trf::concatTrf(out, &toGlobal, out);
}

// Both arguments are input and output. If this axis 0 runs opposite to the other's axis 2, then
// axis 0 with Upper becomes axis 2 with Lower. Without a parallel axis both are left alone.
bool BoundedSpace::mapDimAndIdxToOther(const BoundedSpace& other, int* axis, int* side) const {
    if (!axis || !side) return assertAndReturn(false);
    for (int otherAxis = 0; otherAxis < 3; ++otherAxis) {
        const int sense = vecsAreParallel(m_basis[*axis], other.m_basis[otherAxis]);
        if (sense == 0) continue;
        *axis = otherAxis;
        // The sides are the indexes 0 and 1, so this exchanges them.
        if (sense < 0) *side = 1 - *side;
        return true;
    }
    return false;
}

bool BoundedSpace::isOrthogonal(const BoundedSpace& other) const {
    const auto hasParallel = [&](int axis) {
        int side = Upper;
        return mapDimAndIdxToOther(other, &axis, &side);
    };
    // Two axes are enough: with perpendicular basis vectors in both boxes, the third is then
    // parallel as well.
    return hasParallel(0) && hasParallel(1);
}

bool BoundedSpace::isAlmostEqual(const BoundedSpace& other) const {
    if (m_isOn != other.m_isOn || !vecAlmostEqual(m_orig, other.m_orig)) return false;
    for (int axis = 0; axis < 3; ++axis) {
        if (!vecAlmostEqual(m_basis[axis], other.m_basis[axis])) return false;
        // Offsets are compared even where both sides are inactive, so boxes that differ only in an
        // unused offset are not equal.
        for (const int side : Sides)
            if (m_boundActive[axis][side] != other.m_boundActive[axis][side] ||
                !almostEqual(m_boundOffset[axis][side], other.m_boundOffset[axis][side]))
                return false;
    }
    return true;
}

bool BoundedSpaceValidation::isBoundedSpaceNotEmpty(const BoundedSpace* boundingBoxXYZ) {
    CHECK_POINTER(boundingBoxXYZ);
    Outline box;
    // The actual offsets are wanted even if the box is off, since an infinite outline would say
    // nothing about them.
    boundingBoxXYZ->getOutline(/*global=*/true, &box, /*infiniteIfOff=*/false);
    return box.isNonEmpty();
}
