/*
 * Checks the scalar functions at the edges of their tolerances and ranges, where an off-by-one
 * period or a strict comparison would show. Where bad input matters, a ReportRecorder counts the
 * warnings, so both the fallback value and the report are pinned.
 */
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include "Bedrock/Core/Containers/Arr.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

namespace {

TEST(Scalars, AlmostEqualIsRelativeExceptNearZero) {
    EXPECT_TRUE(almostEqual(1e6, 1e6 + 1e-4));
    // The difference 3e-9 exceeds the allowed 1e-9 * 2.
    EXPECT_FALSE(almostEqual(1, 1.000000003));
    EXPECT_TRUE(almostEqual(0, 5e-10));
    EXPECT_FALSE(almostEqual(1, INFINITY));
    // The bound is 3e-5 * 2 = 6e-5, which lies between the two differences 5e-5 and 1e-4.
    EXPECT_TRUE(falmostEqual(1, 1.00005f));
    EXPECT_FALSE(falmostEqual(1, 1.0001f));
}

TEST(Scalars, ModDoublesTruncatesTowardsZero) {
    const struct {
        double a, b, remainder;
    } cases[] = {{7, 2, 1}, {-7, 2, -1}, {-6, 2, 0}, {0.3, 0.1, 0}, {1e10, 1, 0}, {5, 1e-10, 5}};
    for (const auto& c : cases) EXPECT_NEAR(modDoubles(c.a, c.b), c.remainder, 1e-12) << c.a;
}

TEST(Scalars, PutInRangeKeepsTheUpperEndOpen) {
    for (int periods = -3; periods <= 3; ++periods) {
        int shifts = 99;
        bool onBoundary = false;
        // Every multiple of 4 is an end of a range [0, 4) and must land on its lower end.
        EXPECT_EQ(putInRange(periods * 4.0, 2, 4, &shifts, &onBoundary), 0);
        EXPECT_EQ(shifts, -periods);
        EXPECT_TRUE(onBoundary);
    }
    EXPECT_EQ(normalizedAngle(-1e-17), 0);
    const ReportRecorder reports;
    int shifts = 99;
    // The value moves exactly, but 1e12 periods do not fit an int: one warning, and `shifts` stays
    // 0.
    EXPECT_EQ(putInRange(1e12 + 0.25, 0, 1, &shifts), 0.25);
    EXPECT_EQ(shifts, 0);
    EXPECT_EQ(putInRange(7, 0, 1e-9), 7);
    EXPECT_EQ(reports.warnings.size(), 2u);
}

TEST(Scalars, AnglesAndParametersWrapAround) {
    EXPECT_TRUE(angleBetween(0, TwoPi, -40, 0));
    // The span -TwoPi normalizes to 0, so this arc is a single angle.
    EXPECT_FALSE(angleBetween(TwoPi, 0, 3, 1e-6));
    EXPECT_TRUE(angleBetween(6, 1, 0.5, 0));
    EXPECT_TRUE(angleBetween(1, 2, 2.0000001, 1e-6));
    EXPECT_TRUE(angleBetween(1, 2, 0.9999995, 1e-6));
    EXPECT_FALSE(angleBetween(1, 2, 2.5, 1e-6));
    const Arr<double> params = {3, 9.5, 1.5};
    // 9.5 and 1.5 are both 1 away modulo 10; the lower index wins.
    EXPECT_EQ(findClosestCyclicParam(0.5, &params, 10), 1);
}

TEST(Scalars, SafeFunctionsReportOnlyWhatRoundingCannotExplain) {
    const ReportRecorder reports;
    EXPECT_EQ(safeSqrt(-1e-10), 0);
    EXPECT_EQ(safeAcos(1 + 1e-10), 0);
    EXPECT_TRUE(reports.warnings.empty());
    EXPECT_EQ(safeSqrt(NAN), 0);
    EXPECT_NEAR(safeAcos(-2), Pi, 1e-14);
    EXPECT_EQ(reports.warnings.size(), 2u);
}

TEST(Scalars, SortingPutsNanLast) {
    Arr<double> values = {3, NAN, 1, 2};
    sortDoubleArr(&values);
    EXPECT_THAT(values, testing::ElementsAre(1, 2, 3, testing::IsNan()));
}

} // namespace
