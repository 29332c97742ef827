// A box in a frame of its own, bounded along each axis by two planes that can be switched off singly or all
// together.
//
//     BoundedSpace crop(/*on=*/true);
//     crop.setBoundOffset(2, BoundedSpace::Upper, 12, /*clamp=*/true);
//     crop.rotate(XYZ::zero(), XYZ::basisZ(), Pi / 4);
//     const bool isVisible = crop.pointInsideBoundedSpace(XYZ(5, 5, 3));
//
// Bounds are signed distances from the origin along the axes. Points and vectors are global unless a comment
// says local. `axis` is 0 to 2 and `side` is Upper or Lower; neither is checked unless a comment says so.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

class Outline;
class Trf;

class BoundedSpace {
public:
    BEDROCK_PERSISTENT_VALUE(BoundedSpace)

    enum Side : int { Upper = 0, Lower = 1 };
    static constexpr int AllAxes = -1;

    // From -100 to 100 in the global frame, with the box and all planes on or off.
    explicit constexpr BoundedSpace(bool on) : m_boundActive{{on, on}, {on, on}, {on, on}}, m_isOn(on) {}
    // About the outline's center, with everything on. An empty outline gives an empty space.
    explicit BoundedSpace(const Outline& box);
    void assign(const BoundedSpace& other) { *this = other; }

    // The frame.

    const XYZ::Array& getOrig() const { return m_orig; }
    XYZ origin() const { return XYZ(m_orig); }
    void setOrig(const double point[3]) { XYZ(point).copyTo(m_orig); }
    const XYZ::Array& getBasis(int axis) const { return m_basis[axis]; }
    XYZ basis(int axis) const { return XYZ(m_basis[axis]); }
    // Warns unless isUnitVec, but stores the vector.
    void setBasis(int axis, const double v[3]);
    static bool isUnitVec(const double v[3]);
    bool isRightHanded() const;

    // Local to global, and its inverse. Both ignore null.
    void getInvertedTrf(Trf* out) const;
    void getGlobalToLocalTrf(Trf* out) const;
    // Takes a local-to-global transform; its scale goes into the bounds. Warns and changes nothing if it
    // flattens an axis.
    void setInvertedTrf(const Trf& trf);
    XYZ getLocalCoordinates(const XYZ& point) const;

    // Switches. A plane is active only while the box is on; its own flag survives meanwhile. Turning a plane
    // on while the box is off warns.

    bool isOn() const { return m_isOn; }
    void setOn(bool on) { m_isOn = on; }
    bool getBoundActive(int axis, int side) const { return m_isOn && m_boundActive[axis][side]; }
    void setBoundActive(int axis, int side, bool on);
    void unifyAllBounds(bool on);
    void activateAllBounds() { unifyAllBounds(/*on=*/true); }
    void deactivateAllBounds() { unifyAllBounds(/*on=*/false); }

    // Bounds. With `clamp`, a bound stops at getMinWiggle() from the opposite one.

    static constexpr double getMinWiggle() { return 0.02; }
    double getBoundOffset(int axis, int side) const { return m_boundOffset[axis][side]; }
    void setBoundOffset(int axis, int side, double value, bool clamp);
    // Moves a bound by the component of `v` along its axis.
    void moveBound(int axis, int side, const double v[3], bool clamp);
    // Shortens `v` to what moveBound can follow without clamping.
    void trimMoveBoundVec(int axis, int side, double v[3]) const;
    // Widens one axis, or AllAxes.
    void includePointInBounds(const double point[3], int axis, double margin);
    // Shrinks every axis to [-getMinWiggle(), 0] and turns all planes on.
    void zero();
    // Moves each inactive plane of the first `numAxes` axes to 1e6 or -1e6 and turns it on. More than 3 is a
    // fatal diagnostic.
    void normalize(int numAxes);

    // Geometry.

    XYZ getCenterPoint() const;
    void getCenterPoint(double out[3]) const { getCenterPoint().copyTo(out); }
    // The normal points into the box; null outputs are skipped. Both return whether the plane is active.
    bool getPlane(int axis, int side, double origin[3], double normal[3]) const;
    bool getPlane(int axis, int side, double plane[2][3]) const {
        return getPlane(axis, side, plane[0], plane[1]);
    }
    // Appends origin and normal of each active plane, the upper first. Invalid axes are a fatal diagnostic.
    void getPlanes(Arr<double[3]>& planes, int firstAxis, int lastAxis) const;
    // Corners 0 to 3 run counter-clockwise from (upper, upper, upper); 4 to 7 lie below them. Both return
    // false for another index, and unless the corner's three planes are active; getCorner still gives the
    // point then.
    bool getCorner(int index, double out[3]) const;
    bool setCorner(int index, const double point[3]);
    // Gives the bounds, or with `global` the box around them. Returns false, and gives the infinite box, only
    // if the space is off and `infiniteIfOff`.
    bool getOutline(bool global, Outline* out, bool infiniteIfOff) const;
    // Tests all six bounds within 1e-9, whatever the switches say.
    bool pointInsideBoundedSpace(const double point[3]) const;

    // These two relabel axes and leave every plane where it is. Invalid axes are a fatal diagnostic.
    void invertBasisAndBounds(int axis);
    void swapBasisAndBounds(int axis1, int axis2);

    // Motions. Only mirror changes the handedness by itself: its result is always left-handed.
    void transform(const Trf& trf);
    void move(const double v[3]);
    void rotate(const double point[3], const double axis[3], double angle); // a zero axis changes nothing
    void mirror(const double point[3], const double unitNormal[3]);

    // Comparisons. Axes are parallel within a tenth of a degree. A null pointer is a fatal diagnostic.

    // From this space's local coordinates to the other's.
    void constructTransformToOther(const BoundedSpace& other, Trf* out) const;
    // Replaces a plane's axis and side by those of the other's parallel plane. Returns false if there is
    // none.
    bool mapDimAndIdxToOther(const BoundedSpace& other, int* axis, int* side) const;
    // Returns whether the axes 0 and 1 are each parallel to one of the other's.
    bool isOrthogonal(const BoundedSpace& other) const;
    bool isAlmostEqual(const BoundedSpace& other) const;

private:
    constexpr BoundedSpace() : BoundedSpace(/*on=*/true) {}

    Trf localToGlobal() const;
    XYZ toGlobal(const XYZ& local) const;
    bool isCornerActive(int index) const;
    void exchangeSides(int axis);

    double m_orig[3] = {};
    double m_basis[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};             // one axis a row
    double m_boundOffset[3][2] = {{100, -100}, {100, -100}, {100, -100}}; // [axis][side]
    bool m_boundActive[3][2];
    bool m_isOn;
};

class BoundedSpaceValidation {
public:
    // Returns whether no lower bound exceeds its upper bound, whatever the switches say. Throws
    // ArgumentNullException for null.
    static bool isBoundedSpaceNotEmpty(const BoundedSpace* boundingBoxXYZ);
};
