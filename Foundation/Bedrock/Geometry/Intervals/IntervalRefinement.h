// Cuts several lists of intervals into common pieces.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Geometry/Intervals/Interval.h"

class RefinedInterval {
public:
    Interval& getIvl() { return m_interval; }
    const Interval& getIvl() const { return m_interval; }
    // The lists that cover the piece, ascending; none in a gap.
    Arr<int>& getIndices() { return m_indices; }
    const Arr<int>& getIndices() const { return m_indices; }

private:
    Interval m_interval;
    Arr<int> m_indices;
};

// Each list must be ascending and disjoint, as mergeIvls makes it. The pieces ascend from the first end to
// the last, gaps included. Ends within `tolerance` of each other count as the largest of them. Warns, empties
// `out` and returns Failure if there are no intervals, or an end is NaN or at most -1e30.
Err findCommonRefinementOfIvlLists(const Arr<Arr<Interval>>& lists, double tolerance,
                                   Arr<RefinedInterval>* out);
