/*
 * Collects up to eight points from a box, from one of its faces or from a bounded space, so that a
 * transform can move them and computeOutline can bound them again. Their order depends on the
 * setter that filled them. Entries from m_count on may be left over from an earlier use, so the
 * loops stop at the count.
 */
#include "Bedrock/Geometry/Bounds/OutlineCorners.h"

#include "Bedrock/Geometry/Bounds/BoundedSpace.h"
#include "Bedrock/Geometry/Transforms/Trf.h"

void OutlineCorners::setToCornersOf(const Outline& box) {
    m_count = box.isEmpty() ? 0 : 8;
    for (int i = 0; i < m_count; ++i) box.getCorner(i, m_corners[i]);
}

void OutlineCorners::setToCombinationsOf(const Outline& box) {
    m_count = 8;
    // The index serves as three bits with x the highest: 5 selects rows 1, 0 and 1, thus maximum
    // x, minimum y and maximum z.
    for (int i = 0; i < m_count; ++i) m_corners[i] = {box[i / 4][0], box[i / 2 % 2][1], box[i % 2][2]};
}

void OutlineCorners::setToCornersOf(const double box[2][3]) {
    m_count = 0;
    if (box && Outline(box).isNonEmpty()) setToCombinationsOf(Outline(box));
}

void OutlineCorners::setToCornersOf(const BoundedSpace& space) {
    Outline local;
    space.getOutline(/*global=*/false, &local, /*infiniteIfOff=*/false);
    setToCombinationsOf(local);
}

void OutlineCorners::setToCornersOfFace(const Outline& box, int axis, bool maxSide) {
    m_count = box.isEmpty() || axis < 0 || axis > 2 ? 0 : 4;
    // These are the two axes other than `axis`, in ascending order: 1 and 2 for 0, 0 and 2 for 1,
    // 0 and 1 for 2.
    const int slow = axis == 0 ? 1 : 0;
    const int fast = axis == 2 ? 1 : 2;
    for (int i = 0; i < m_count; ++i) {
        m_corners[i][axis] = box[maxSide ? 1 : 0][axis];
        m_corners[i][slow] = box[i / 2][slow];
        m_corners[i][fast] = box[i % 2][fast];
    }
}

void OutlineCorners::transform(const Trf& trf) {
    for (int i = 0; i < m_count; ++i) trf.transformPoint(m_corners[i], m_corners[i]);
}

Outline OutlineCorners::computeOutline() const {
    Outline box;
    for (int i = 0; i < m_count; ++i) box.addPoint(m_corners[i]);
    return box;
}
