/*
 * Implements the bounding box in space, mostly by passing its two corners to the algebra shared
 * with the planar box. Growing, scaling and clipping change the corners in place, while a
 * transform rebuilds the box from its eight corners. Emptiness is nothing but a minimum above a
 * maximum, so methods whose arithmetic would give a misleading result for such a box test for it
 * first. Drawing for debugging goes through a function looked up in a library at run time.
 */
#include "Bedrock/Geometry/Bounds/Outline.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Geometry/Bounds/BoxAlgebra.h"
#include "Bedrock/Geometry/Bounds/OutlineCorners.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"
#include "Platform/Base/IgnoreFailure.h"

#include <bit>

BEDROCK_DEFINE_PERSISTENT(Outline) { DD_ENTRY(m_minmax); }

namespace {

constexpr int NumCorners = 8;

using DrawOutline = void (*)(const Outline*);

DrawOutline findDrawFunction() {
    ADynamicLinkLibrary graphics; // stays loaded
    if (!graphics.loadLibrary("Graphics.dll", /*mayFail=*/true)) return nullptr;
    return std::bit_cast<DrawOutline>(graphics.getProcAddress("dbgDrawOutlineInternal", /*mayFail=*/false));
}

void callDbgDrawOutlineInternal(const Outline* outline) {
    // The lookup runs at the first call and its result is kept, null included, so a library that
    // appears later is not noticed.
    static const DrawOutline draw = findDrawFunction();
    // A drawing for the developer must not end the operation that is being debugged.
    if (draw) ignoreFailure([&] { draw(outline); });
}

} // namespace

bool Outline::isEmpty() const { return BoxAlgebra::isEmpty(m_minmax); }

const XYZ Outline::getCorner(CornerIndex::Enum index) const {
    CHECK_ENUM(index);
    XYZ corner;
    getCorner(index, corner);
    return corner;
}

void Outline::getCorner(int index, double out[3]) const {
    // On a bad index `out` keeps its old contents.
    if (index < 0 || index >= NumCorners) return dbgWarn("Index out of range");
    // Corner 7 takes row 0 for x and row 1 for y and z, which is (min, max, max).
    for (int axis = 0; axis < Dim; ++axis) out[axis] = m_minmax[BoxAlgebra::rowOfCorner(index, axis)][axis];
}

// The corners of an empty box are still apart, by 2e30 on each axis for the default one, so the
// distance alone would not give 0.
double Outline::getDiagonalLength() const { return isEmpty() ? 0 : vecDist(m_minmax[0], m_minmax[1]); }

double Outline::maximumDistanceFromPoint(const XYZ& point) const {
    XYZ farthest;
    // Choosing the farther face on each axis leads to the farthest corner. For a box from (0, 0,
    // 0) to (4, 4, 0) and the point (1, 0, 0), this gives (3, 4, 0) and a distance of 5.
    for (int i = 0; i < Dim; ++i)
        farthest[i] = std::max(std::fabs(m_minmax[0][i] - point[i]), std::fabs(m_minmax[1][i] - point[i]));
    return safeSqrt(vecDot(farthest, farthest));
}

void Outline::addPointExcludingDirection(XYZ point, ExcludedDirection::Enum exclude) {
    CHECK_ENUM(exclude);
    addPointX(point, exclude);
}

void Outline::addPointX(const double point[3], int excludedAxis) {
    // An excluded axis keeps its bounds, so a default box that receives points only with the same
    // axis excluded stays empty.
    BoxAlgebra::grow(m_minmax, point, point, excludedAxis);
}

void Outline::add(const Outline& other) {
    if (isAnyNull(other)) return dbgWarn("Invalid input for Outline::add.");
    BoxAlgebra::grow(m_minmax, other[0], other[1]);
}

void Outline::addMargin(double margin) {
    // Too negative a margin empties the box: -2 turns 0 to 3 into 2 to 1.
    for (int axis = 0; axis < Dim; ++axis) BoxAlgebra::addMargin(m_minmax, axis, margin);
}

void Outline::addMarginForCoord(int axis, double margin) {
    if (axis < 0 || axis >= Dim) return dbgWarn("Invalid input for Outlne: addMarginForCoord_().");
    BoxAlgebra::addMargin(m_minmax, axis, margin);
}

void Outline::inflate(double scale) {
    CHECK_ARGUMENT(isScaleValid(scale), scale, "The scale is invalid.");
    inflate_(scale);
}

void Outline::scale(double scale) {
    CHECK_ARGUMENT(isScaleValid(scale), scale, "The scale is invalid.");
    inflate_(scale);
}

void Outline::inflate_(double scale) {
    // Each length is multiplied by the scale, so 0 to 4 scaled by 3 becomes -4 to 8. As the scale
    // is positive, an inverted axis stays inverted.
    for (int axis = 0; axis < Dim; ++axis) BoxAlgebra::scaleAboutCenter(m_minmax, axis, scale);
}

void Outline::transform(const Trf* trf) {
    CHECK_POINTER(trf);
    // The box around the transformed corners has ordered bounds, so without this test an empty box
    // would turn into a non-empty one.
    if (isEmpty()) return;
    OutlineCorners corners(*this);
    corners.transform(*trf);
    *this = corners.computeOutline();
}

bool Outline::setToIntersection(const Outline* outline, int numAxes, double tolerance) {
    CHECK_POINTER(outline);
    // Clipping 0 to 4 by 3 to 9 leaves 3 to 4, which passes a tolerance of 1 but not 2. A failure
    // may come after some axes were already clipped, hence the reset below. Callers must go by the
    // result, as isEmpty is false for the zero box.
    if (BoxAlgebra::clip(m_minmax, outline->m_minmax, numAxes, tolerance)) return true;
    makeZero();
    return false;
}

bool Outline::contains(const double point[3], double tolerance) const {
    return BoxAlgebra::contains(m_minmax, point, tolerance);
}

bool Outline::containsOtherOutline(const Outline& other, double tolerance) const {
    return BoxAlgebra::containsBox(m_minmax, other.m_minmax, tolerance);
}

bool Outline::intersects(const Outline& other, double tolerance) const {
    // Emptiness is not tested here: an axis from 2 to 1 still meets one from 0 to 4.
    return BoxAlgebra::intersects(m_minmax, other.m_minmax, tolerance);
}

void Outline::dump(ADumpContext& dc, const double* snapTolerance) const {
    // Snapping works on these copies, so printing never alters the box.
    XYZ min = getMinimumPoint();
    XYZ max = getMaximumPoint();
    if (snapTolerance) {
        snapVecComponentsToZero(min, min, *snapTolerance);
        snapVecComponentsToZero(max, max, *snapTolerance);
    }
    dc.printf("Outline : <%f %f %f>-<%f %f %f>\n", min[0], min[1], min[2], max[0], max[1], max[2]);
}

void Outline::dbgDraw() const {
    if (!isAnyNull(*this)) callDbgDrawOutlineInternal(this);
}
