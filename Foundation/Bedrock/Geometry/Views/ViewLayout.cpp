/*
 * Maps points between a whole view and its broken form. The mappings copy input to output before
 * their checks, so an early return leaves the point unmoved, and canMap rules out unbroken views
 * and bad axes before a BreakAxis is built. BreakAxis measures points and region ends as distances
 * along one projected direction, and the chosen region's scaled offset then moves the point along
 * it.
 */
#include "Bedrock/Geometry/Views/ViewLayout.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Geometry/Bounds/BoundedSpace.h"
#include "Bedrock/Geometry/Transforms/Trf4.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"

namespace {

constexpr const char* InvalidAxisWarning = "Invalid axis in ViewLayout.";
constexpr const char* NoRegionWarning = "ViewLayout found no region for a point.";

bool isAxis(int axis) { return axis >= 0 && axis < 3; }

// The axis of a layout in projected space. Positions on it count from the lower bounding plane.
class BreakAxis {
public:
    BreakAxis(int axis, double scale, const Trf4& projection, const BoundedSpace& space) : m_scale(scale) {
        XYZ end;
        space.getPlane(axis, BoundedSpace::Lower, m_start, nullptr);
        space.getPlane(axis, BoundedSpace::Upper, end, nullptr);
        projection.transformPoint(m_start, m_start);
        projection.transformPoint(end, end);
        // If the planes are closer than 1e-9 the direction is zero, so every position is 0 and
        // move changes nothing.
        vecUnit(end - m_start, m_direction, &m_length);
    }

    double positionOf(const double* point) const { return vecDot(XYZ(point) - m_start, m_direction); }
    void move(double* point, double distance) const { vecLinCom(1, point, distance, m_direction, point); }
    double startOf(const ViewRegion& region) const { return m_length * region.getMin(); }
    double endOf(const ViewRegion& region) const { return m_length * region.getMax(); }
    double shiftOf(const ViewRegion& region) const { return m_scale * region.getOffset(); }

private:
    XYZ m_start;
    XYZ m_direction;
    double m_length = 0;
    double m_scale;
};

} // namespace

BEDROCK_DEFINE_PERSISTENT(ViewRegion) {
    DD_ENTRY(m_dMin);
    DD_ENTRY(m_dMax);
    DD_ENTRY(m_dOffset);
}

BEDROCK_DEFINE_PERSISTENT(ViewLayout) {
    DD_ENTRY(m_arrViewRegions);
    DD_ENTRY(m_iDim);
    // Rejects a stored axis on loading, before it can be used to ask for a bounding plane.
    dd.afterLoad([](ViewLayout& layout, int) {
        if (!isAxis(layout.m_iDim)) Archive::raiseCorruptDataException(nullptr);
    });
}

void ViewRegion::dbgDump() const {
    dbgPrintf("min = %lf\n", m_dMin);
    dbgPrintf("max = %lf\n", m_dMax);
    dbgPrintf("off = %lf\n", m_dOffset);
}

void ViewLayout::setDim(int axis) {
    if (!isAxis(axis)) return dbgWarn(InvalidAxisWarning);
    m_iDim = axis;
}

void ViewLayout::removeRegion(int index) {
    if (index < 0 || index >= getNumRegions()) return dbgAssertionFailed();
    m_arrViewRegions.remove(index);
    // Clearing also sets the axis back to 0 and discards the offset of the last region.
    if (!isViewBroken()) clear();
}

// Tools that work through the dictionary can set any axis.
bool ViewLayout::canMap() const {
    // An unbroken view returns false without a warning, whatever its axis.
    return isViewBroken() && (isAxis(m_iDim) || warnAndReturn(false, InvalidAxisWarning));
}

void ViewLayout::wholeToBroken(double scale, const Trf4& projection, const BoundedSpace& space,
                               const double in[3], double out[3]) const {
    vecCopy(in, out);
    if (!canMap()) return;
    const BreakAxis axis(m_iDim, scale, projection, space);
    const double position = axis.positionOf(in);

    // Each break has two edges: the positions that land on the middle of its gap. The nearest edge decides.
    const ViewRegion* region = nullptr;
    double toEdge = HUGE_VAL;
    bool isLeftOut = false;
    for (int k = 0; k + 1 < getNumRegions(); ++k) {
        const ViewRegion& below = getRegion(k);
        const ViewRegion& above = getRegion(k + 1);
        // Half the gap that remains after shifting. With a length of 200, kept parts 0 to 80 and
        // 120 to 200, and shifts 0 and -30, the gap runs from 80 to 90 and this is 5. The edges
        // are then 85 and 115, and both land on 85.
        const double halfGap =
            (axis.startOf(above) + axis.shiftOf(above) - axis.endOf(below) - axis.shiftOf(below)) * 0.5;
        const double toLowerEdge = axis.endOf(below) + halfGap - position;
        const double toUpperEdge = axis.startOf(above) - halfGap - position;
        const bool isUpperNearer = std::fabs(toLowerEdge) > std::fabs(toUpperEdge);
        const double distance = isUpperNearer ? toUpperEdge : toLowerEdge;
        // The negated comparison also skips NaN, so a break with a NaN offset never decides. On a
        // tie the earlier break stays.
        if (!(std::fabs(distance) < std::fabs(toEdge))) continue;
        region = isUpperNearer ? &above : &below;
        toEdge = distance;
        // A negative product means that the point lies strictly between the two edges. On an edge
        // the product is 0 and no extra move is needed.
        isLeftOut = toLowerEdge * toUpperEdge < 0;
    }
    if (!region) return dbgWarn(NoRegionWarning);
    // Moving to the edge first and then by the region's shift ends in the middle of the gap: from
    // 100 in the example above, -15 and then 0 give 85.
    if (isLeftOut) axis.move(out, toEdge);
    axis.move(out, axis.shiftOf(*region));
}

void ViewLayout::wholeToBrokenForExport(double scale, const Trf4& projection, const BoundedSpace& space,
                                        const double in[3], double out[3], int region) const {
    // AnyRegion is -1, so it has to be handled before the range check. That check itself is
    // reached only for a broken view.
    if (region == AnyRegion) return wholeToBroken(scale, projection, space, in, out);
    vecCopy(in, out);
    if (!canMap()) return;
    if (region < 0 || region >= getNumRegions()) return dbgAssertionFailed();
    const BreakAxis axis(m_iDim, scale, projection, space);
    axis.move(out, axis.shiftOf(getRegion(region)));
}

void ViewLayout::brokenToWhole(double scale, const Trf4& projection, const BoundedSpace& space,
                               const double in[3], double out[3]) const {
    vecCopy(in, out);
    if (!canMap()) return;
    const BreakAxis axis(m_iDim, scale, projection, space);
    const double position = axis.positionOf(in);
    const auto middleOfGap = [&](const ViewRegion& below, const ViewRegion& above) {
        // The same point on which wholeToBroken gathers a left-out stretch; here it divides the
        // broken axis between two neighbours.
        return (axis.endOf(below) + axis.shiftOf(below) + axis.startOf(above) + axis.shiftOf(above)) * 0.5;
    };
    // The outer limits are huge, so points before the first region or beyond the last take the
    // shift of that region.
    double start = -HugeCoordinate;
    for (int k = 0; k < getNumRegions(); ++k) {
        const double end =
            k + 1 < getNumRegions() ? middleOfGap(getRegion(k), getRegion(k + 1)) : HugeCoordinate;
        // Both ends count, so a point exactly on a middle goes to the lower region. A left-out
        // point therefore does not come back: in the example above 100 went to 85 and returns as
        // 85.
        if (position >= start && position <= end) return axis.move(out, -axis.shiftOf(getRegion(k)));
        // A NaN middle becomes the next start as well, which rules out the regions on both sides
        // of that break.
        start = end;
    }
    dbgWarn(NoRegionWarning);
}

void ViewLayout::dbgDump() const {
    dbgPrintf("dim = %d\n", m_iDim);
    for (int k = 0; k < getNumRegions(); ++k) {
        dbgPrintf("region = %d\n", k);
        getRegion(k).dbgDump();
    }
}
