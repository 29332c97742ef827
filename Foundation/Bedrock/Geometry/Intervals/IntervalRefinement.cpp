/*
 * Sweeps all lists at once from the lowest end to the highest and cuts a piece between neighboring
 * groups of ends. One cursor per list counts the ends it has passed, and an odd count means that
 * the list covers the present position. Each advance finds the nearest end, and notes for each
 * list whether it covers the piece before moving that list's cursor.
 */
#include "Bedrock/Geometry/Intervals/IntervalRefinement.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace {

// Walks the ends of one list: lower, upper, lower, ...
class PositionInIvlList {
public:
    explicit PositionInIvlList(const Arr<Interval>& list) : m_list(&list) {}

    std::optional<double> nextEnd() const {
        if (m_endsPassed / 2 == m_list->size()) return std::nullopt;
        // After three ends the next is end 1 of interval 1, the upper end of the second interval.
        return (*m_list)[int(m_endsPassed / 2)][int(m_endsPassed % 2)];
    }
    void passEnd() { ++m_endsPassed; }
    bool isInsideInterval() const { return m_endsPassed % 2 == 1; }

private:
    const Arr<Interval>* m_list;
    Int64 m_endsPassed = 0;
};

// Walks the ends of all lists in ascending order.
class PositionList {
public:
    PositionList(const Arr<Arr<Interval>>& lists, double tolerance)
        : m_cursors(lists.begin(), lists.end()), m_tolerance(tolerance) {
        // Drops the piece before the first end, which has no lower bound.
        advance();
    }

    // Moves to the next group of ends and returns the piece before it, or nothing after the last.
    std::optional<RefinedInterval> advance() {
        std::optional<double> nearest;
        for (const PositionInIvlList& cursor : m_cursors)
            if (const auto end = cursor.nextEnd(); end && (!nearest || isLessWithNanLast(*end, *nearest)))
                nearest = end;
        if (!nearest) return std::nullopt;

        RefinedInterval piece;
        const double previous = m_current;
        for (int list = 0; list < int(m_cursors.size()); ++list) {
            PositionInIvlList& cursor = m_cursors[list];
            // Must come before passEnd, which would flip the answer.
            if (cursor.isInsideInterval()) piece.getIndices().appendOne(list);
            const auto end = cursor.nextEnd();
            // A cursor passes at most one end per step; a NaN end is never passed.
            if (!end || !(*end <= *nearest + m_tolerance)) continue;
            cursor.passEnd();
            m_current = std::max(m_current, *end);
        }
        piece.getIvl() = {previous, m_current};
        return piece;
    }

private:
    std::vector<PositionInIvlList> m_cursors;
    double m_tolerance;
    double m_current = -HugeCoordinate;
};

Err collectPieces(const Arr<Arr<Interval>>& lists, double tolerance, Arr<RefinedInterval>& pieces) {
    Int64 numEnds = 0;
    for (const Arr<Interval>& list : lists) numEnds += 2 * Int64(list.size());
    if (numEnds == 0) return warnAndReturn(Err::Failure, "All interval lists are empty.");
    if (!(tolerance >= 0))
        tolerance = warnAndReturn(0.0, "Negative tolerance passed to PositionList constructor.");

    PositionList positions(lists, tolerance);
    for (Int64 step = 1; std::optional<RefinedInterval> piece = positions.advance(); ++step) {
        // Each step passes at least one end unless the nearest is NaN, and the constructor has
        // passed the first, so numEnds pieces mean that the walk is stuck.
        if (step == numEnds) return warnAndReturn(Err::Failure, "Failed to reach the end of interval list.");
        const Interval interval = piece->getIvl();
        // The position has not left its initial value if the first ends were NaN or not above it.
        if (interval.low() == -HugeCoordinate)
            return warnAndReturn(Err::Failure, "Uninitialized value in PositionList::getCurrentIvl.");
        if (interval.high() > interval.low() + tolerance) pieces.appendOne(std::move(*piece));
    }
    return Err::Success;
}

} // namespace

Err findCommonRefinementOfIvlLists(const Arr<Arr<Interval>>& lists, double tolerance,
                                   Arr<RefinedInterval>* out) {
    if (!out) return Err::InvalidInput;
    out->clear();
    const Err err = collectPieces(lists, tolerance, *out);
    if (failed(err)) out->clear();
    return err;
}
