// The part of space that a change has touched, as a list of boxes. The infinite region means that everything
// has changed; it stays infinite until it is cleared or replaced.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/Bounds/BoxIndex.h"

class RegionOfChange {
public:
    // Keeps only boxes that no other contains. IGNORES a box that is thinner than 1e-9 on any axis: add a
    // margin first.
    Err addOutline(const Outline& box);
    // Appends the other's boxes without looking for containment.
    void append(const RegionOfChange& other);
    void copyOf(const RegionOfChange& other);
    void clear() { *this = {}; }
    void makeInfinite();

    bool isEmpty() const { return m_boxes.empty(); }
    bool isInfinite() const;
    Err intersectsOutline(const Outline& box, bool* result, double tolerance) const;
    const Arr<Outline>& getOutlines() const { return m_boxes; }

    void dbgDraw() const;

private:
    Arr<Outline> m_boxes;
    BoxIndex m_index; // of all boxes, once there are many
};
