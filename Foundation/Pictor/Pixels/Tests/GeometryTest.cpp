/*
 * Checks the plane geometry of vectors, pixel rectangles, polygon bounds and 3x3 matrices with
 * values that can be worked out by hand. The cases concentrate on borders: directions almost on an
 * axis, rectangles sharing one column, and results that must stay untouched when nothing is found.
 */
#include "Pictor/Pixels/Geometry.h"

#include <cmath>
#include <gmock/gmock.h>
#include <numbers>

namespace Pictor {
namespace {

using std::numbers::pi;

TEST(Vector2d, AngleIsMeasuredFromTheXAxisInOneTurn) {
    const struct {
        Vector2d vector;
        double angle;
    } cases[] = {{{0, 0}, pi / 2}, {{0, -1}, 3 * pi / 2}, {{-1, 0}, pi},
                 {{1, -1e-12}, 0}, {{1, -1}, 7 * pi / 4}, {{2, 2}, pi / 4}};
    for (const auto& [vector, angle] : cases)
        EXPECT_DOUBLE_EQ(vector.angle(), angle) << vector.x << ", " << vector.y;
    // The argument's angle 0 less the vector's own pi / 2 is negative, so a full turn is added: 3
    // pi / 2.
    EXPECT_DOUBLE_EQ(Vector2d(0, 1).angleFrom({1, 0}), 3 * pi / 2);
    EXPECT_DOUBLE_EQ(Vector2d(1, 0).angleTo({-1, 0}), pi);
    EXPECT_EQ(Vector2d(1, 0).angleTo({2, 0}), 0);
}

TEST(Vector2d, NearestAxisKeepsTheLength) {
    const struct {
        // On a tie the x axis wins; otherwise the longer component chooses the axis and its sign
        // the direction.
        Vector2d vector, axis;
    } cases[] = {{{3, 3}, {std::sqrt(18.0), 0}},
                 {{-3, 4}, {0, 5}},
                 {{-4, -3}, {-5, 0}},
                 {{3, -4}, {0, -5}},
                 {{0, 0}, {0, 0}}};
    for (const auto& [vector, axis] : cases)
        EXPECT_EQ(vector.nearestAxis(), axis) << vector.x << ", " << vector.y;
}

TEST(Vector2d, DirectionsNearAnAxisAreSnappedToIt) {
    Vector2d vector(5, 1e-11);
    vector.normalize();
    EXPECT_TRUE(vector.x == 1 && vector.y == 0);

    vector = {1, 0};
    vector.rotate(pi / 2);
    // The cosine of pi / 2 is not exactly zero in doubles, so this exact comparison holds only if
    // the result is snapped to the axis.
    EXPECT_TRUE(vector.x == 0 && vector.y == 1);

    // A vector this short is left as it is instead of being scaled to length 1.
    vector = {1e-12, 1e-12};
    vector.normalize();
    EXPECT_EQ(vector.x, 1e-12);

    EXPECT_TRUE(Vector2d(1, 0).isParallel({-3, 0}));
    EXPECT_FALSE(Vector2d(1, 0).isCodirectional({-3, 0}));
}

TEST(Rectangle2i, SidesAreInside) {
    const Rectangle2i rectangle(Size2i{2, 3}, Size2i{4, 5});
    // Both corners belong to the rectangle, so the far one is 2 + 4 - 1 = 5 and 3 + 5 - 1 = 7.
    EXPECT_EQ(rectangle, Rectangle2i(2, 3, 5, 7));
    EXPECT_EQ(rectangle.size(), (Size2i{4, 5}));

    Rectangle2i common;
    EXPECT_TRUE(Rectangle2i(0, 0, 9, 9).intersect({9, 0, 20, 9}, common));
    EXPECT_EQ(common, Rectangle2i(9, 0, 9, 9));
    // Column 10 lies just past the last column 9; the call fails and leaves the earlier result in
    // place.
    EXPECT_FALSE(Rectangle2i(0, 0, 9, 9).intersect({10, 0, 20, 9}, common));
    EXPECT_EQ(common, Rectangle2i(9, 0, 9, 9));
}

TEST(ClipPolygon, GivesThePixelsThatThePolygonTouchesInside) {
    Rectangle2i bounds;
    const Point2d square[] = {{-10, -10}, {50, -10}, {50, 50}, {-10, 50}, {-10, -10}};
    EXPECT_TRUE(clipPolygonBounds({0, 0, 99, 99}, square, bounds));
    EXPECT_EQ(bounds, Rectangle2i(0, 0, 50, 50));
    // Without the repeated first point the outline is closed implicitly and gives the same bounds.
    EXPECT_TRUE(clipPolygonBounds({0, 0, 99, 99}, std::span(square, 4), bounds));
    EXPECT_EQ(bounds, Rectangle2i(0, 0, 50, 50));

    const Point2d outside[] = {{-5, 2}, {-3, 2}, {-4, 4}};
    EXPECT_FALSE(clipPolygonBounds({0, 0, 10, 10}, outside, bounds));
    EXPECT_EQ(bounds, Rectangle2i(0, 0, 50, 50));

    // The low sides round down, 0.7 to 0, while the high sides go to the nearest pixel: 10.4 gives
    // 10 and 10.5 gives 11.
    const Point2d inside[] = {{0.7, 0.2}, {10.4, 0.2}, {10.4, 10.5}, {0.7, 10.5}};
    EXPECT_TRUE(clipPolygonBounds({0, 0, 99, 99}, inside, bounds));
    EXPECT_EQ(bounds, Rectangle2i(0, 0, 10, 11));
}

TEST(Matrix3x3, MapsPointsBetweenFrames) {
    Point2d point(2, 1);
    point.transform(Matrix3x3::rotationAbout(pi / 2, {1, 1}));
    EXPECT_EQ(point, Point2d(1, 2));

    const Matrix3x3::Frame from{{1, 2}, {3, 0}, {0, 4}};
    const Matrix3x3::Frame to{{10, 10}, {0, 2}, {-2, 1}};
    const Matrix3x3 matrix = Matrix3x3::fromFrames(from, to);
    // A point keeps its coordinates relative to the frame: half an x axis and two y axes lead from
    // (2.5, 10) to (6, 13).
    point = from.origin + from.xAxis * 0.5 + from.yAxis * 2;
    point.transform(matrix);
    EXPECT_EQ(point, to.origin + to.xAxis * 0.5 + to.yAxis * 2);

    const Matrix3x3 perspective{{2, 1, 3, 0, 1, 4, 0.5, 0, 1}};
    const Matrix3x3 identity = Matrix3x3::multiply(Matrix3x3::inverse(perspective), perspective);
    // Indices 0, 4 and 8 are the diagonal, where the identity has its ones.
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(identity.m[i], i % 4 == 0, 1e-12) << i;
    point = {3, 5};
    point.transform(perspective);
    // The last matrix row gives the divisor 0.5 * 3 + 1 = 2.5, and the other rows give 2 * 3 + 5 +
    // 3 = 14 and 5 + 4 = 9.
    EXPECT_EQ(point, Point2d(14 / 2.5, 9 / 2.5));
}

} // namespace
} // namespace Pictor
