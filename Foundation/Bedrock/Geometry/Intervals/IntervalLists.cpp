/*
 * Treats lists of intervals as sets of numbers that can be joined, intersected or moved into one
 * period. The intersection depends on the merge: it merges copies of both inputs, so that its
 * sweep meets ascending, disjoint intervals, and merges the result again. The periodic function
 * instead looks for the widest uncovered stretch of the period and opens the circle there. Inputs
 * are copied before an output is cleared, since both may be the same list.
 */
#include "Bedrock/Geometry/Intervals/IntervalLists.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>
#include <vector>

namespace {

// By the lower end, and the longer first, so that the breaks kept do not depend on the order of the input.
bool comesBefore(const Interval& a, const Interval& b) {
    // Plain < on a NaN end would not give the consistent order that std::sort requires.
    if (isLessWithNanLast(a.low(), b.low())) return true;
    return !isLessWithNanLast(b.low(), a.low()) && isLessWithNanLast(-a.high(), -b.high());
}

void cutLastPiece(Arr<Interval>& pieces, double at, double tolerance) {
    // A copy, because the old upper end is still needed after the piece has been shortened.
    const Interval last = pieces.last();
    if (!(at > last.low() + tolerance && at < last.high() - tolerance)) return;
    pieces.last()[1] = at;
    pieces.appendOne({at, last.high()});
}

// Returns the longest stretch of the period that no interval covers, or a reversed interval if there is none.
Interval findLargestGap(const Arr<Interval>& intervals, double period) {
    std::vector<std::pair<double, int>> events; // position, and change of coverage; ends sort before starts
    int coverage = 0;                           // just before position 0
    for (const Interval& interval : intervals) {
        const double start = putInRange(interval.low(), period * 0.5, period);
        const double end = putInRange(interval.high(), period * 0.5, period);
        events.emplace_back(start, 1);
        events.emplace_back(end, -1);
        // An interval that wraps past position 0 already covers it: with period 8, [6,9] starts at
        // 6 and ends at 1.
        if (start > end) ++coverage;
    }
    std::ranges::sort(events);

    Interval largest(HugeCoordinate, -HugeCoordinate);
    // The last end, one period earlier, opens the gap that runs across position 0.
    double previous = events.back().first - period;
    for (const auto& [position, change] : events) {
        if (coverage == 0 && position - previous > largest.high() - largest.low())
            largest = {previous, position};
        coverage += change;
        previous = position;
    }
    return largest;
}

} // namespace

Err mergeIvls(Arr<Interval>* intervals, double tolerance, bool keepBreaks) {
    if (!intervals || !(tolerance >= 0)) return Err::InvalidInput;
    std::sort(intervals->begin(), intervals->end(), comesBefore);
    Arr<Interval> merged;
    for (const Interval& next : *intervals) {
        // The negated test makes a NaN end start a new piece instead of being joined.
        if (merged.empty() || !(next.low() <= merged.last().high() + tolerance)) {
            merged.appendOne(next);
            continue;
        }
        merged.last()[1] = std::max(merged.last().high(), next.high());
        if (!keepBreaks) continue;
        // The smaller end must cut first, since just the last piece can be cut: [0,5] with [1,3]
        // becomes [0,1][1,5] and then [0,1][1,3][3,5].
        cutLastPiece(merged, std::min(next.low(), next.high()), tolerance);
        cutLastPiece(merged, std::max(next.low(), next.high()), tolerance);
    }
    *intervals = merged;
    return Err::Success;
}

Err intersectIvlSets(const Arr<Interval>& a, const Arr<Interval>& b, Arr<Interval>* out, double tolerance) {
    if (!out || !(tolerance >= 0)) return Err::InvalidInput;
    Arr<Interval> mergedA = a;
    Arr<Interval> mergedB = b;
    mergeIvls(&mergedA, tolerance, /*keepBreaks=*/false);
    mergeIvls(&mergedB, tolerance, /*keepBreaks=*/false);
    out->clear();
    for (int i = 0, j = 0; i < mergedA.size() && j < mergedB.size();) {
        if (Interval common; intersectTwoIntervals(mergedA[i], mergedB[j], tolerance, &common))
            out->appendOne(common);
        // The one that ends first cannot meet what follows; one that ends at NaN meets nothing.
        ++(isLessWithNanLast(-mergedB[j].high(), -mergedA[i].high()) ? i : j);
    }
    return mergeIvls(out, tolerance, /*keepBreaks=*/false);
}

Err normalizeIntervalsForPeriodicCoord(const Arr<Interval>& input, double period, Arr<int>* shifts,
                                       Interval* range, Arr<Interval>* normalized) {
    Arr<Interval> intervals = input;
    if (shifts) shifts->clear();
    if (range) *range = {0, 0};
    if (normalized) normalized->clear();
    if (intervals.empty()) return warnAndReturn(Err::InvalidInput, "Empty interval array.");
    if (!(period > Tolerance::Length)) return warnAndReturn(Err::InvalidInput, "Invalid period.");

    const auto fitsInPeriod = [&](const Interval& interval) {
        return interval.high() < interval.low() + period - Tolerance::Length;
    };
    Interval window;
    for (const Interval& interval : intervals) {
        // Negated, so that a NaN end is refused too.
        if (!(interval.high() > interval.low() + Tolerance::Length))
            return warnAndReturn(Err::InvalidInput, "Interval too short");
        if (!(interval.high() <= interval.low() + period - Tolerance::Length)) return Err::FillsPeriod;
        window = {std::min(window.low(), interval.low()), std::max(window.high(), interval.high())};
    }

    Arr<int> periodsAdded(intervals.size());
    if (!fitsInPeriod(window)) {
        const Interval gap = findLargestGap(intervals, period);
        if (gap.high() <= gap.low() + Tolerance::Length) return Err::FillsPeriod;
        // The window runs from the end of the gap to its start one period later. For [2,3] and
        // [13,14] with period 8 the gap is [-2,2] and the window [2,6], so [13,14] moves to [5,6]
        // with a shift of -1.
        window = {gap.high(), gap.low() + period};
        const double center = (window.low() + window.high()) * 0.5;
        // An interval's two ends get the same shift, because both lie in a window shorter than the
        // period.
        for (int i = 0; i < intervals.size(); ++i)
            intervals[i] = {putInRange(intervals[i].low(), center, period, &periodsAdded[i]),
                            putInRange(intervals[i].high(), center, period)};
    }
    if (shifts) *shifts = periodsAdded;
    if (range) *range = window;
    if (normalized) *normalized = intervals;
    return Err::Success;
}
