// Finds, among a fixed set of objects, those whose extent contains a value or overlaps a range.
//
//     const IntervalTree tree(walls); // an Arr<const IntervalObject*>
//     Arr<const IntervalObject*> cut;
//     tree.searchByPoint(height, cut);
//
// A search takes logarithmic time plus that of its results. The objects must outlive the tree and keep their
// extents. Several threads may search at once.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/Intervals/Interval.h"

#include <memory>

class IntervalObject {
public:
    // The ends of the extent, both included.
    virtual double getLow() const = 0;
    virtual double getHigh() const = 0;

protected:
    IntervalObject() = default;
    IntervalObject(const IntervalObject&) = default;
    IntervalObject& operator=(const IntervalObject&) = default;
    ~IntervalObject() = default;
};

class IntervalTree {
public:
    // Leaves out null entries, and objects with an end that is not a number.
    explicit IntervalTree(const Arr<const IntervalObject*>& objects);

    // Both append each object with low <= range.high() and high >= range.low() once, in no particular order.
    void searchByPoint(double point, Arr<const IntervalObject*>& found) const {
        searchByInterval({point, point}, found);
    }
    void searchByInterval(const Interval& range, Arr<const IntervalObject*>& found) const;

private:
    double m_split = -HugeCoordinate;
    std::unique_ptr<IntervalTree> m_lower; // the objects wholly below the split value; may be null
    std::unique_ptr<IntervalTree> m_upper;
    // The objects that contain the split value, in two ascending orders.
    Arr<const IntervalObject*> m_byLow;
    Arr<const IntervalObject*> m_byHigh;
};
