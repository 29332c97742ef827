/*
 * Tests the point utilities with small inputs whose results can be worked out by hand, and the
 * search for an inner point also with random polygons. Many inputs sit just inside or just outside
 * a tolerance, so a changed threshold or comparison shows up here. The random generator has a
 * fixed seed, which makes failures repeatable.
 */
#include "Bedrock/Geometry/Planar/Polygon2d.h"
#include "Bedrock/Numerics/Points/FindPointInPoly.h"
#include "Bedrock/Numerics/Points/NumericalAccuracyUtil.h"
#include "Bedrock/Numerics/Points/PointUtil.h"
#include "Bedrock/Numerics/Points/Polyline.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace {

// Built-in arrays cannot be assigned, so the coordinates are copied into each new element.
template <int n> Arr<double[n]> arrayOf(std::initializer_list<std::array<double, n>> points) {
    Arr<double[n]> array;
    for (const auto& point : points) std::ranges::copy(point, *array.extend(1));
    return array;
}

TEST(PointUtil, FindsClustersOfCoincidentPoints) {
    // Points 0, 2 and 5 differ by at most 5e-10, while 1 and 3 are 2e-9 apart and stay single. The
    // NaN point matches nothing.
    const Arr<XYZ> points = {{1, 2, 3},   {0, 0, 0}, {1, 2, 3 + 5e-10}, {0, 2e-9, 0},
                             {NAN, 0, 0}, {1, 2, 3}, {7, 7, 7},         {7, 7, 7}};
    vmk::Set<int> duplicates;
    Arr<vmk::Set<int>> clusters;
    ASSERT_EQ(findDuplicate3DPoints(points, &duplicates, &clusters), Err::Success);
    EXPECT_EQ(duplicates, vmk::Set<int>({0, 2, 5, 6, 7}));
    EXPECT_EQ(clusters, Arr<vmk::Set<int>>({{0, 2, 5}, {6, 7}}));
}

TEST(PointUtil, RecognisesLinesAndIsoparametricSequences) {
    // The last point equals the first, so the line has to be taken through (-2, -2).
    EXPECT_TRUE(areUVPointsCollinear(arrayOf<2>({{0, 0}, {1, 1}, {-2, -2}, {0, 0}})));
    EXPECT_FALSE(areUVPointsCollinear(arrayOf<2>({{0, 0}, {1, 1}, {2, 2.00001}})));

    struct Row final : VecAccessorByValue<UV> {
        int size() const override { return 3; }
        // v spreads by 2e-7 over the three points, between the two tolerances used below.
        UV operator[](int i) const override { return {double(i), 0.5 + i * 1e-7}; }
    } const row;
    int direction = 0;
    double value = 0;
    EXPECT_FALSE(uvPntSequenceIsIsoparametric(row, &direction, &value, nullptr, 1e-7));
    EXPECT_TRUE(uvPntSequenceIsIsoparametric(row, &direction, &value, nullptr, 1e-6));
    EXPECT_EQ(std::pair(direction, value), std::pair(1, 0.5));
}

TEST(Polyline, ConvertsParametersOnlyWithinTheirRange) {
    int segment = 0;
    double param = 0;
    for (const double t : {0.0, 0.3, 0.5, 1.0}) {
        ASSERT_TRUE(convertPolyLineToSegmentParam(5, t, &segment, &param));
        ASSERT_TRUE(convertSegmentToPolyLineParam(5, segment, param, &param));
        EXPECT_DOUBLE_EQ(param, t);
    }
    // t = 1 belongs to the end of the last of four segments, not to a fifth one.
    EXPECT_EQ(segment, 3);
    EXPECT_FALSE(convertPolyLineToSegmentParam(5, NAN, &segment, &param));
    EXPECT_TRUE(convertSegmentToPolyLineParam(5, 4, 0, &param));
    EXPECT_FALSE(convertSegmentToPolyLineParam(5, 4, 1, &param));
}

TEST(Polyline, FindsWhereItPassesALine) {
    // The tolerance is squared: 0.01 means a distance of 0.1, so 0.11 misses and 0.09 hits. The
    // line meets the second segment at x = 1, a quarter of its way, which gives (1 + 0.25) / 2 =
    // 0.625.
    const Arr<double[3]> polyline = arrayOf<3>({{0, 5, 0}, {0, 0, 0}, {4, 0, 8}});
    double param = 0, point[3], direction[3];
    EXPECT_FALSE(
        isPolylineNearRay(polyline, XYZ(1, 0.11, 0), XYZ::basisZ(), 0.01, &param, &point, &direction));
    ASSERT_TRUE(
        isPolylineNearRay(polyline, XYZ(1, 0.09, 0), XYZ::basisZ(), 0.01, &param, &point, &direction));
    EXPECT_DOUBLE_EQ(param, 0.625);
    EXPECT_TRUE(almostEqual(XYZ(point), XYZ(1, 0, 2)));
}

TEST(FindPointInPoly, FindsAnInnerPointOfRandomStarsOfBothOrientations) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> radius(0.1, 5);
    for (int trial = 0; trial < 500; ++trial) {
        const bool isCounterClockwise = trial % 2;
        Arr<UV> star;
        for (int i = 0; i < 12; ++i) {
            // Corners at steady 30 degree steps around the origin form a simple polygon whatever
            // their radii. Negating the angle reverses its orientation.
            const double angle = (isCounterClockwise ? i : -i) * TwoPi / 12;
            star.appendOne(radius(random) * UV(std::cos(angle), std::sin(angle)));
        }
        UV point;
        bool isLeft = false;
        ASSERT_EQ(findPointInPoly(star.size(), star.data(), &point, &isLeft), Err::Success);
        EXPECT_EQ(isLeft, isCounterClockwise);
        EXPECT_TRUE(pntInsidePolygon(star.size(), &star[0].asVec2d(), point));
    }
}

TEST(FindPointInPoly, AvoidsAWallThatRunsAlongTheBisector) {
    // The bisector of the first edge is u = 5, and the wall from (5, 6) to (5, 3) lies on it. The
    // crossing test alone finds only the far side at 9; the corner at 3 has to shorten that, which
    // gives v = 1.5.
    const Arr<UV> room = {UV(0, 0), UV(10, 0), UV(10, 9), UV(0, 9), UV(0, 6), UV(5, 6), UV(5, 3), UV(0, 3)};
    const UV along(std::cos(0.4), std::sin(0.4)), across(-along.v(), along.u());
    // Far from the origin, rounding moves the wall's corners slightly off the bisector. They must
    // still be recognised.
    for (const double distance : {0.0, 1e7, 3e7}) { // in feet
        const auto place = [&](const UV& point) {
            return UV(distance, distance) + point.u() * along + point.v() * across;
        };
        Arr<UV> placed;
        for (const UV& corner : room) placed.appendOne(place(corner));
        UV point;
        ASSERT_EQ(findPointInPoly(placed.size(), placed.data(), &point, nullptr), Err::Success);
        EXPECT_TRUE(almostEqual(point, place(UV(5, 1.5)), 1e-7)) << distance;
    }
}

TEST(NumericalAccuracyUtil, SnapsOnlyNearMisses) {
    const auto at = [](double degrees) {
        return XYZ(std::cos(degrees * Pi / 180), std::sin(degrees * Pi / 180), 0);
    };
    const struct {
        double given;
        bool isCoarse;
        // 30.1 degrees is near a multiple of 5 but not of 45, so only fine mode changes it. An
        // exact 0 must not be reported as a repair.
        double expected;
    } cases[] = {{0, true, 0},       {0.05, true, 0},   {45.1, true, 45},   {45.3, true, 45.3},
                 {30.1, true, 30.1}, {30.1, false, 30}, {224.9, false, 225}};
    for (const auto& each : cases) {
        XYZ fixed;
        EXPECT_EQ(NumericalAccuracyUtil::isDirectionInaccurate(at(each.given), each.isCoarse, fixed),
                  each.given != each.expected);
        EXPECT_TRUE(almostEqual(fixed, at(each.expected))) << each.given;
    }
}

TEST(PointUtil, AFirstPointWithNanHidesNoDuplicates) {
    // With NaN as the origin, every u difference and so every key would be NaN. The points would
    // then keep their input order, with (5, 5) between the two equal ones, and the pair would be
    // missed.
    const Arr<UV> points = {UV(NAN, 0), UV(7, 3), UV(5, 5), UV(7, 3)};
    vmk::Set<int> duplicates;
    ASSERT_EQ(findDuplicate2DPoints(points, &duplicates, nullptr), Err::Success);
    EXPECT_EQ(duplicates.size(), 2u);
}

} // namespace
