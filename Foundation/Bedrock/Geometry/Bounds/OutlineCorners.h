// The corners of a box or of one of its faces, to be transformed and bounded again. An empty box has none.
#pragma once

#include "Bedrock/Geometry/Bounds/Outline.h"

class BoundedSpace;

class OutlineCorners {
public:
    OutlineCorners() = default;
    explicit OutlineCorners(const Outline& box) { setToCornersOf(box); }
    explicit OutlineCorners(const BoundedSpace& space) { setToCornersOf(space); }

    int getNumCorners() const { return m_count; }
    // The index is not checked.
    XYZ& getCorner(int index) { return m_corners[index]; }
    const XYZ& getCorner(int index) const { return m_corners[index]; }

    // In the order of CornerIndex.
    void setToCornersOf(const Outline& box);
    // In these two z varies fastest and x slowest, the minimum first. The corners of a space are LOCAL
    // coordinates, and come from its bounds whatever its switches say.
    void setToCornersOf(const double box[2][3]);
    void setToCornersOf(const BoundedSpace& space);
    // Four corners; z varies faster than y, and y faster than x. An axis outside 0 to 2 gives none.
    void setToCornersOfFace(const Outline& box, int axis, bool maxSide);

    void transform(const Trf& trf);
    Outline computeOutline() const;

private:
    void setToCombinationsOf(const Outline& box);

    int m_count = 0;
    XYZ m_corners[8];
};
