/*
 * Tests affine spans that grow point by point, are combined, or are fitted to a whole array of
 * points. The cases lie close to the tolerance, far from the origin, or contain NaN, where
 * rounding and input checks decide the result.
 */
#include "Bedrock/Numerics/Fitting/AffineSpan.h"

#include "Bedrock/Numerics/Fitting/PointView.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>
#include <random>

namespace {

AffineSpan spanOf(double tolerance, const Arr<XYZ>& points) {
    AffineSpan span;
    for (const XYZ& point : points) EXPECT_EQ(span.addPointToSpan(tolerance, point), Err::Success);
    return span;
}

TEST(AffineSpan, GrowsOnlyByWhatExceedsTheTolerance) {
    // The second point is exactly 0.5 away, which does not exceed the tolerance. The same holds
    // for the distance of (9, 0.5, 0) from the x axis below.
    EXPECT_EQ(spanOf(0.5, {{1, 0, 0}, {1.5, 0, 0}}).dimension(), 0);
    AffineSpan line = spanOf(0.5, {{1, 0, 0}, {3, 0, 0}, {9, 0.5, 0}});
    EXPECT_EQ(line.dimension(), 1);

    ASSERT_EQ(combineAffineSpans(0.5, spanOf(0.5, {{0, 0, 2}, {1, 0, 2}}), line, &line), Err::Success);
    EXPECT_EQ(line.dimension(), 2);
    XYZ point(7, 3, 5);
    double distance = 0;
    ASSERT_EQ(projectPointToAffineSpan(point, line, point, &distance), Err::Success);
    EXPECT_TRUE(almostEqual(point, XYZ(7, 0, 5)));
    EXPECT_DOUBLE_EQ(distance, 3);
}

TEST(AffineSpan, TheBasisOfNearlyFlatPointsIsOrthonormal) {
    std::mt19937 random(1);
    const auto any = [&] {
        std::uniform_real_distribution<double> coordinate(-1, 1);
        return XYZ(coordinate(random), coordinate(random), coordinate(random));
    };
    for (int trial = 0; trial < 2000; ++trial) {
        const XYZ along = 1000 * any();
        // The last two points leave the line by about 1e-8, on a length of up to about 1700, so
        // little precision is left for the directions they add.
        const AffineSpan span =
            spanOf(1e-9, {XYZ(), along, 0.7 * along + 1e-8 * any(), 0.3 * along + 1e-8 * any()});
        AffineSpan copy;
        // The test has no check of its own for the basis: it relies on set to refuse one that is
        // not orthonormal.
        ASSERT_EQ(copy.set(span.dimension(), span.origin(), span.basis()), Err::Success) << trial;
    }
}

TEST(AffineSpan, IsFittedToTheSpreadOfThePoints) {
    const ReportRecorder reports;
    const Arr<XYZ> strip = {{0, 0, 1}, {10, 0, 1}, {10, 1e-4, 1}, {0, 1e-4, 1}};
    AffineSpan span;
    double distance = 0;
    ASSERT_EQ(findAffineSpanOfPoints(PointView(strip), 1e-3, &span, &distance), Err::Success);
    EXPECT_EQ(span.dimension(), 1);
    // The best line runs through the centroid (5, 5e-5, 1), so each corner is 5e-5 away. That is
    // within 1e-3 but not within 1e-5, where the fit needs a plane.
    EXPECT_NEAR(distance, 5e-5, 1e-12);
    ASSERT_EQ(findAffineSpanOfPoints(PointView(strip), 1e-5, &span, &distance), Err::Success);
    EXPECT_EQ(span.dimension(), 2);
    EXPECT_NEAR(std::fabs(span[2][2]), 1, 1e-12);
    EXPECT_TRUE(span.frame().isRightHanded());

    // The points are 0, 1, 3 and 4 steps of (100.3, 1309.1, 10.1) from the first, so they are
    // collinear but for rounding.
    const Arr<XYZ> farLine = {
        {-9000, -8000, 0}, {-8899.7, -6690.9, 10.1}, {-8699.1, -4072.7, 30.3}, {-8598.8, -2763.6, 40.4}};
    ASSERT_EQ(findAffineSpanOfPoints(PointView(farLine), 1e-6, &span, &distance), Err::Success);
    EXPECT_EQ(span.dimension(), 1);

    const Arr<XYZ> broken = {{0, 0, 0}, {NAN, 0, 0}};
    EXPECT_EQ(findAffineSpanOfPoints(PointView(broken), 1e-5, &span, nullptr), Err::Failure);
    EXPECT_EQ(span.addPointToSpan(1e-5, broken[1]), Err::InvalidInput);
}

} // namespace
