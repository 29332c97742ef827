/*
 * Checks the plane polygon and polyline functions on small shapes whose results can be worked out
 * by hand. Points are bare pairs of doubles; expectPoints() compares two lists in order and within
 * a tolerance. Where a call is meant to be refused or to warn, a ReportRecorder is usually in
 * scope first, and one test counts the warnings it gathered.
 */
#include "Bedrock/Geometry/Planar/Polygon2d.h"

#include "Testing/Geometry.h"
#include "Testing/ReportRecorder.h"

namespace {

using Points = Arr<double[2]>;

// Counterclockwise, with its one reflex corner at (2, 2).
Points lShape() { return {{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, 4}, {0, 4}}; }

// A size mismatch leaves only this helper, not the calling test, and keeps the loop from indexing
// past the shorter list.
void expectPoints(const Points& actual, const Points& expected) {
    ASSERT_EQ(actual.size(), expected.size());
    for (int i = 0; i < actual.size(); ++i) EXPECT_THAT(UV(actual[i]), IsNear(UV(expected[i]))) << i;
}

TEST(Polygon2d, MeasuresAndLocatesInAConcavePolygon) {
    const Points shape = lShape();
    // A 4 by 4 square less a 2 by 2 notch: 16 - 4 = 12, positive because the corners run
    // counterclockwise.
    EXPECT_EQ(signedAreaOfPolygon(shape), 12);
    EXPECT_FALSE(isPolygonClockwise(shape));
    // The horizontal through (1, 2) runs along the whole edge from (4, 2) to (2, 2), so a count of
    // crossings has to treat that edge consistently.
    EXPECT_TRUE(pntInsidePolygon(6, shape.data(), UV(1, 2))) << "level with two corners";
    EXPECT_FALSE(pntInsidePolygon(6, shape.data(), UV(3, 3)));
    // The point lies 1e-4 outside the left edge, within the tolerance of 1e-3.
    EXPECT_TRUE(pntOnPolygon(6, shape.data(), UV(-1e-4, 3), 1e-3));
    EXPECT_FALSE(pntOnPolygon(6, shape.data(), UV(1, 2), 1e-3));
    EXPECT_FALSE(polygonSelfIntersects(shape));
    EXPECT_TRUE(polygonSelfIntersects({{0, 0}, {1, 1}, {1, 0}, {0, 1}}));
    // The fourth corner is 1e-9 above the bottom edge and counts as touching it; at 1e-8, in the
    // next check, it no longer does.
    EXPECT_TRUE(polygonSelfIntersects({{0, 0}, {4, 0}, {4, 4}, {2, 1e-9}, {0, 4}})) << "a corner on an edge";
    EXPECT_FALSE(polygonSelfIntersects({{0, 0}, {4, 0}, {4, 4}, {2, 1e-8}, {0, 4}}));
}

TEST(Polygon2d, AConvexPolygonCrossesItselfIfAnyTwoCornersAreExchanged) {
    Points polygon(50);
    for (int i = 0; i < polygon.size(); ++i)
        UV(std::cos(TwoPi * i / polygon.size()), std::sin(TwoPi * i / polygon.size())).copyTo(polygon[i]);
    EXPECT_FALSE(polygonSelfIntersects(polygon));
    for (int i = 0; i < polygon.size(); ++i)
        for (int j = 0; j < i; ++j) {
            // Neighbors count too: exchanging corners 1 and 2 gives the order 0, 2, 1, 3, where
            // edges 0-2 and 1-3 cross. The second swap restores the convex polygon for the next
            // pair.
            std::swap(polygon[i], polygon[j]);
            EXPECT_TRUE(polygonSelfIntersects(polygon)) << i << " and " << j;
            std::swap(polygon[i], polygon[j]);
        }
}

TEST(Polygon2d, OffsetsInPlaceAndEdgeByEdge) {
    Points shape = lShape();
    // Input and output are the same array. A positive distance moves the edges of a
    // counterclockwise polygon inward, so the reflex corner goes from (2, 2) to (1.5, 1.5).
    ASSERT_EQ(offsetPolygon(shape, 0.5, shape), Err::Success);
    expectPoints(shape, {{0.5, 0.5}, {3.5, 0.5}, {3.5, 1.5}, {1.5, 1.5}, {1.5, 3.5}, {0.5, 3.5}});
    ASSERT_EQ(offsetPolygon(shape, -0.5, shape), Err::Success);
    expectPoints(shape, lShape());
    // Entry i belongs to the edge that starts at corner i. Only the edge at x = 4 moves, outward
    // to x = 5, and the common distance of 9 is ignored.
    const Arr<double> distances = {0, -1, 0, 0, 0, 0};
    ASSERT_EQ(offsetPolygon(lShape(), 9, shape, &distances), Err::Success);
    expectPoints(shape, {{0, 0}, {5, 0}, {5, 2}, {2, 2}, {2, 4}, {0, 4}});
    const ReportRecorder reports;
    // A repeated corner gives an edge without direction. The failed call leaves the six points of
    // the previous result in place.
    EXPECT_EQ(offsetPolygon({{0, 0}, {0, 0}, {1, 0}, {1, 1}}, 0.1, shape), Err::Failure);
    EXPECT_EQ(shape.size(), 6);
}

TEST(Polygon2d, TheInnerPointSkipsRepeatedCorners) {
    UV point;
    // The distinct neighbors of the first corner are (1, 0) and (0, 1), so the point lies on the
    // diagonal: a distance of sqrt(0.02) gives 0.1 in each coordinate.
    findPointInAndNearPoly({{0, 0}, {0, 0}, {0, 0}, {1, 0}, {0, 1}, {0, 0}}, point, std::sqrt(0.02));
    EXPECT_THAT(point, IsNear(UV(0.1, 0.1)));
    const ReportRecorder reports;
    // Two distinct corners enclose nothing, so the first corner itself is returned, with one
    // warning.
    findPointInAndNearPoly({{1, 2}, {1, 2}, {3, 0}}, point, 0.1);
    EXPECT_THAT(point, IsNear(UV(1, 2)));
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(Polygon2d, AClosedPolylineStaysClosedWithoutItsShortSegments) {
    // The segments next to the start and the end are both 0.05 long. The inner point of each is
    // dropped, which keeps the closing (0, 0).
    expectPoints(removeShortSegments({{0, 0}, {0.05, 0}, {1, 0}, {1, 1}, {0, 0.05}, {0, 0}}, 0.1),
                 {{0, 0}, {1, 0}, {1, 1}, {0, 0}});
}

TEST(Polygon2d, FitsACircleUnlessThePointsDefineNone) {
    UV center;
    double radius = 0, deviation = 1;
    // Each point is 5 away from (1, 1), for example (4, 5) by 3 and 4. The deviation starts at 1
    // to show that the fit writes the zero.
    ASSERT_EQ(fitCircleToPoints2d({{6, 1}, {4, 5}, {1, 6}, {-2, 5}}, center, &radius, &deviation),
              Err::Success);
    EXPECT_THAT(center, IsNear(UV(1, 1)));
    EXPECT_THAT(UV(radius, deviation), IsNear(UV(5, 0)));
    EXPECT_EQ(fitCircleToPoints2d({{0, 0}, {1, 1}, {3, 3}}, center, nullptr, nullptr), Err::Degenerate);
    EXPECT_EQ(fitCircleToPoints2d({{0, 0}, {1, NAN}, {3, 0}}, center, nullptr, nullptr), Err::Failure);
}

} // namespace
