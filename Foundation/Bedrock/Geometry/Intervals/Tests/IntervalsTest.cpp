/*
 * Checks the interval lists, the common refinement and the interval tree, mostly by comparing them
 * with a slow but obvious answer on random data. Lists are compared by sampling points between
 * whole numbers, periodic windows by marking unit cells, and tree searches by a scan over all
 * objects. Fixed cases add NaN ends, tolerances and kept breaks.
 */
#include "Bedrock/Geometry/Intervals/IntervalLists.h"
#include "Bedrock/Geometry/Intervals/IntervalRefinement.h"
#include "Bedrock/Geometry/Intervals/IntervalTree.h"
#include "Testing/Geometry.h"
#include "Testing/ReportRecorder.h"

#include <set>

namespace {

std::string textOf(const Arr<Interval>& intervals) {
    std::ostringstream text;
    for (const Interval& interval : intervals) text << '[' << interval.low() << ',' << interval.high() << ']';
    return text.str();
}

// Strict on both sides; the samples lie between whole numbers and never hit an end.
bool covers(const Arr<Interval>& intervals, double x) {
    return std::ranges::any_of(intervals, [&](const Interval& i) { return i.low() < x && x < i.high(); });
}

// With whole ends, so that many coincide.
Arr<Interval> randomList(RandomValues& random) {
    Arr<Interval> list(random.integer(1, 4));
    for (Interval& interval : list) {
        // Ends run from -20 to 26, which the sampling loops enclose with -20.5 to 26.5.
        const int low = random.integer(-20, 20);
        interval = Interval(low, low + random.integer(1, 6));
    }
    return list;
}

TEST(IntervalLists, MergingJoinsNeighborsAndMayKeepBreaks) {
    const struct {
        Arr<Interval> intervals;
        double tolerance = 0;
        bool keepBreaks = false;
        const char* expected;
    } cases[] = {
        {.intervals = {{5, 6}, {0, 1}, {1, 2}, {2.05, 3}}, .tolerance = 0.1, .expected = "[0,3][5,6]"},
        {.intervals = {{0, 1}, {1, 2}, {2.05, 3}}, .expected = "[0,2][2.05,3]"},
        {.intervals = {{0, 5}, {1, 3}}, .keepBreaks = true, .expected = "[0,1][1,3][3,5]"},
        {.intervals = {{0, 3}, {0, 5}}, .keepBreaks = true, .expected = "[0,3][3,5]"},
        {.intervals = {{4, 5}, {NAN, 9}, {0, 1}}, .expected = "[0,1][4,5][nan,9]"},
    };
    for (auto c : cases) {
        EXPECT_EQ(mergeIvls(&c.intervals, c.tolerance, c.keepBreaks), Err::Success);
        EXPECT_EQ(textOf(c.intervals), c.expected);
    }
}

TEST(IntervalLists, IntersectionAndRefinementAgreeWithSampling) {
    RandomValues random;
    for (int run = 0; run < 500; ++run) {
        // The empty list checks that the indices of the lists after it do not move up.
        Arr<Arr<Interval>> lists = {randomList(random), randomList(random), {}, randomList(random)};
        Arr<Interval> common = lists[0];
        // The result goes into the first input on purpose, which the functions allow.
        ASSERT_EQ(intersectIvlSets(common, lists[1], &common, 0), Err::Success);
        for (double x = -20.5; x < 27; ++x)
            ASSERT_EQ(covers(common, x), covers(lists[0], x) && covers(lists[1], x));

        for (Arr<Interval>& list : lists) mergeIvls(&list, 0, /*keepBreaks=*/false);
        Arr<RefinedInterval> pieces;
        ASSERT_EQ(findCommonRefinementOfIvlLists(lists, 0, &pieces), Err::Success);
        for (double x = -20.5; x < 27; ++x) {
            Arr<int> expected, found;
            for (int k = 0; k < lists.size(); ++k)
                if (covers(lists[k], x)) expected.appendOne(k);
            // Two overlapping pieces would add an index twice and so fail the comparison below.
            for (const RefinedInterval& piece : pieces)
                if (covers({piece.getIvl()}, x)) found.concat(piece.getIndices());
            ASSERT_EQ(found, expected) << run << " at " << x;
        }
    }
}

// [0,NaN] sorts first and stays unjoined; a sweep that waited for its end would miss the rest.
// Both argument orders are tried, as the sweep treats its lists differently.
TEST(IntervalLists, AnIntervalThatEndsAtNanHidesNoOther) {
    const Arr<Interval> broken = {{0, NAN}, {1, 2}, {5, 6}}, whole = {{0, 9}};
    Arr<Interval> common;
    intersectIvlSets(broken, whole, &common, 0);
    EXPECT_EQ(textOf(common), "[1,2][5,6]");
    intersectIvlSets(whole, broken, &common, 0);
    EXPECT_EQ(textOf(common), "[1,2][5,6]");
}

TEST(IntervalRefinement, GroupsNearEndsAndRefusesNan) {
    Arr<RefinedInterval> pieces;
    // The ends 0 and 0.05 form one group and 1 and 1.02 the next; each group counts as its largest
    // end.
    ASSERT_EQ(findCommonRefinementOfIvlLists({{{0, 1}}, {{0.05, 1.02}}}, 0.1, &pieces), Err::Success);
    ASSERT_EQ(pieces.size(), 1);
    EXPECT_EQ(textOf({pieces[0].getIvl()}), "[0.05,1.02]");
    const ReportRecorder reports;
    // Four ends allow three pieces; the walk stops at NaN and still returns a piece in the fourth
    // step, which is the failure.
    EXPECT_EQ(findCommonRefinementOfIvlLists({{{0, 1}, {2, NAN}}}, 0, &pieces), Err::Failure);
    EXPECT_TRUE(pieces.empty());
}

TEST(IntervalLists, PeriodicIntervalsFitOneWindowExactlyIfACellIsFree) {
    // No interval is longer than 6, so a period of 8 is filled by several together or not at all.
    constexpr int Period = 8;
    RandomValues random;
    for (int run = 0; run < 2000; ++run) {
        const Arr<Interval> original = randomList(random);
        std::set<int> coveredCells;
        // Adding ten periods keeps the remainder from being negative: cell -20 becomes 60, and 60
        // % 8 is 4.
        for (const Interval& interval : original)
            for (int x = int(interval.low()); x < interval.high(); ++x)
                coveredCells.insert((x + 10 * Period) % Period);
        Arr<Interval> moved = original;
        Arr<int> shifts;
        Interval range;
        const Err err = normalizeIntervalsForPeriodicCoord(moved, Period, &shifts, &range, &moved);
        ASSERT_EQ(err, coveredCells.size() == Period ? Err::FillsPeriod : Err::Success) << textOf(original);
        if (failed(err)) continue;
        EXPECT_LT(range.high() - range.low(), Period);
        for (int i = 0; i < original.size(); ++i) {
            for (int end = 0; end < 2; ++end) EXPECT_EQ(moved[i][end], original[i][end] + shifts[i] * Period);
            EXPECT_TRUE(moved[i].low() >= range.low() && moved[i].high() <= range.high());
        }
    }
}

struct Extent final : IntervalObject {
    explicit Extent(Interval ends) : interval(ends) {}
    double getLow() const override { return interval.low(); }
    double getHigh() const override {
        ++s_reads;
        return interval.high();
    }
    Interval interval;
    static inline int s_reads = 0;
};

// Starts with a null entry, which the tree must leave out.
Arr<const IntervalObject*> pointersTo(const std::vector<Extent>& extents) {
    Arr<const IntervalObject*> pointers = {nullptr};
    for (const Extent& extent : extents) pointers.appendOne(&extent);
    return pointers;
}

TEST(IntervalTree, FindsWhatAScanFindsWhateverTheExtents) {
    RandomValues random;
    const auto anyEnd = [&] {
        // 1.7e308 and 1.6e308 overflow when added, and two opposite infinities add up to NaN,
        // which tests the choice of the split.
        const double odd[] = {NAN, HUGE_VAL, -HUGE_VAL, 1.7e308, 1.6e308, -1e12, -2e12, 5e-324};
        return random.integer(0, 3) == 0 ? odd[random.integer(0, 7)] : random.integer(-9, 9);
    };
    for (int run = 0; run < 1000; ++run) {
        std::vector<Extent> extents;
        // Sizes from 0 to 39, the empty tree included; an extent may be reversed, as its ends are
        // drawn separately.
        for (int i = run % 40; i > 0; --i) extents.emplace_back(Interval{anyEnd(), anyEnd()});
        const IntervalTree tree(pointersTo(extents));
        for (int query = 0; query < 20; ++query) {
            const double low = anyEnd(), high = query % 2 ? low : anyEnd();
            Arr<const IntervalObject*> expected, found;
            for (const Extent& e : extents)
                if (e.getLow() <= high && e.getHigh() >= low) expected.appendOne(&e);
            tree.searchByInterval({low, high}, found);
            // The expected objects ascend by address, as they lie in one vector, while the tree
            // promises no order.
            std::ranges::sort(found);
            ASSERT_EQ(found, expected) << run << ": " << low << " to " << high;
        }
    }
}

TEST(IntervalTree, StaysBalanced) {
    RandomValues random;
    std::vector<Extent> extents;
    for (int i = 0; i < 4096; ++i) {
        const double low = random.number(0, 4096);
        extents.emplace_back(Interval(low, low + std::pow(10, random.number(-2, 1))));
    }
    const IntervalTree tree(pointersTo(extents));
    // 4096 objects halve to one in 12 levels, and the limit allows four reads for each object at
    // each level.
    EXPECT_LT(Extent::s_reads, 4096 * 12 * 4) << "each level reads each object twice";
}

} // namespace
