// An axis-aligned box in space: the bounding box that all layers pass around.
//
//     Outline box; // empty
//     box.addPoint(XYZ(0, 0, 0));
//     box.addPoint(XYZ(4, 2, 3));
//     const bool isHit = box.contains(XYZ(1, 1, 1), 1e-9);
//
// A box is empty if a minimum exceeds its maximum; a single point is not empty. Tolerances are inclusive.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Bedrock/Interface/GeometryEnums.h"

class ADumpContext;
class Trf;

class Outline {
public:
    BEDROCK_PERSISTENT_VALUE(Outline)

    enum Enum : int { Dim = 3 };
    using MinMax = double[2][3];

    // The default is the empty box from 1e30 to -1e30, to which anything can be added.
    constexpr Outline() = default;
    // Corners are taken as given.
    constexpr Outline(const XYZ& min, const XYZ& max)
        : m_minmax{{min[0], min[1], min[2]}, {max[0], max[1], max[2]}} {}
    explicit constexpr Outline(const double box[2][3]) : Outline(XYZ(box[0]), XYZ(box[1])) {}
    // The box from -1e30 to 1e30.
    static constexpr Outline infinite() { return {Outline().getMaximumPoint(), Outline().getMinimumPoint()}; }
    void setOutline(const double box[2][3]) { *this = Outline(box); }
    void copyOf(const Outline& other) { *this = other; }
    Owner<Outline> copy() const { return makeOwner<Outline>(*this); }
    void makeEmpty() { *this = {}; }
    void makeZero() { *this = {XYZ(), XYZ()}; }

    // Row 0 is the minimum corner, row 1 the maximum; the index is not checked.
    const double* operator[](int row) const { return m_minmax[row]; }
    MinMax& minMax() { return m_minmax; }
    const MinMax& minMax() const { return m_minmax; }
    operator MinMax&() { return m_minmax; }
    operator const MinMax&() const { return m_minmax; }
    // Compare the corners with almostEqual. Without these, `==` and `<` would compare the addresses of the
    // arrays.
    friend bool operator==(const Outline&, const Outline&) = delete;
    friend bool operator==(const Outline&, const MinMax&) = delete;
    friend auto operator<=>(const Outline&, const Outline&) = delete;
    friend auto operator<=>(const Outline&, const MinMax&) = delete;
    constexpr XYZ getMinimumPoint() const { return XYZ(m_minmax[0]); }
    constexpr XYZ getMaximumPoint() const { return XYZ(m_minmax[1]); }
    void setMinimumPoint(const XYZ& point) { point.copyTo(m_minmax[0]); }
    void setMaximumPoint(const XYZ& point) { point.copyTo(m_minmax[1]); }

    bool isEmpty() const;
    bool isNonEmpty() const { return !isEmpty(); }
    XYZ getCenter() const { return 0.5 * (getMinimumPoint() + getMaximumPoint()); }
    // For an index outside 0 to 7, the first throws ArgumentOutOfRangeException and the second warns.
    const XYZ getCorner(CornerIndex::Enum index) const;
    void getCorner(int index, double out[3]) const;
    double getDiagonalLength() const; // 0 if empty
    double maximumDistanceFromPoint(const XYZ& point) const;

    void addPoint(const double point[3]) { addPointX(point, -1); }
    // Both leave one axis alone. For a value outside 0 to 2, the first throws ArgumentOutOfRangeException and
    // the second leaves none alone.
    void addPointExcludingDirection(XYZ point, ExcludedDirection::Enum exclude);
    void addPointX(const double point[3], int excludedAxis);
    // Takes the extremes axis by axis, also from a box that is empty on another axis.
    void add(const Outline& other);
    // A negative margin shrinks the box.
    void addMargin(double margin);
    void addMarginForCoord(int axis, double margin);
    // Both scale about the center, and throw ArgumentException unless isScaleValid.
    void inflate(double scale);
    void scale(double scale);
    bool isScaleValid(double scale) const { return scale > 0; }
    // Becomes the box around its transformed corners, unless it is empty. Throws ArgumentNullException for
    // null.
    void transform(const Trf* trf);
    // Clips the first `numAxes` axes. If one keeps less than `tolerance`, the box becomes the ZERO box, which
    // is not empty, and the result is false. Throws ArgumentNullException for null.
    bool setToIntersection(const Outline* outline, int numAxes, double tolerance);

    bool contains(const double point[3], double tolerance) const;
    // Every box contains an empty one.
    bool containsOtherOutline(const Outline& other, double tolerance) const;
    bool intersects(const Outline& other, double tolerance) const;

    // Prints each value whose magnitude is at most `*snapTolerance` as 0.
    void dump(ADumpContext& dc, const double* snapTolerance = nullptr) const;
    // Has the application's graphics library draw the box; does nothing without that library.
    void dbgDraw() const;

private:
    void inflate_(double scale);

    double m_minmax[2][3] = {{HugeCoordinate, HugeCoordinate, HugeCoordinate},
                             {-HugeCoordinate, -HugeCoordinate, -HugeCoordinate}};
};

#define OUTLINE_VALUES(VALUE) VALUE(Dim, 3)
PUBLIC_ENUM_NAMES(Outline, OUTLINE_VALUES)
#undef OUTLINE_VALUES
