// Sets of numbers as lists of intervals. An output may be one of the inputs. A null output that is not
// optional, and a negative tolerance, return InvalidInput.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Geometry/Intervals/Interval.h"

// Sorts the intervals and joins those that are at most `tolerance` apart. With `keepBreaks`, the ends of an
// interval that is joined cut the latest piece again; ends that lie in earlier pieces are lost.
Err mergeIvls(Arr<Interval>* intervals, double tolerance, bool keepBreaks);

// Gives the merged parts, each longer than `tolerance`, that lie in both sets.
Err intersectIvlSets(const Arr<Interval>& a, const Arr<Interval>& b, Arr<Interval>* out, double tolerance);

// Moves each interval by whole periods, so that all lie in a `range` shorter than one period: where they are
// if they fit, else opposite their largest gap. `shifts` receives the periods added. All outputs are
// optional, and empty after a failure. Returns FillsPeriod if no gap exceeds 1e-9; InvalidInput for no
// intervals, or one of at most 1e-9.
Err normalizeIntervalsForPeriodicCoord(const Arr<Interval>& intervals, double period, Arr<int>* shifts,
                                       Interval* range, Arr<Interval>* normalized);
