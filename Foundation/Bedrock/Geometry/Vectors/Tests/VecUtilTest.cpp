/*
 * Tests the vector functions in space and in the plane, together with those of lines, planes and
 * boxes. Many cases pass the same object as input and output, because callers may do so and a
 * function that writes too early would fail here. Random vectors check identities between
 * functions, while the tables fix conventions such as signs, senses of rotation and error codes.
 */
#include "Bedrock/Geometry/Vectors/VecUtil.h"

#include "Bedrock/Geometry/Vectors/LinesAndPlanes.h"
#include "Bedrock/Geometry/Vectors/Vec2dUtil.h"
#include "Testing/Geometry.h"
#include "Testing/ReportRecorder.h"

namespace {

constexpr XYZ X = XYZ::basisX(), Y = XYZ::basisY(), Z = XYZ::basisZ();

TEST(VecUtil, LengthsSurviveExtremeMagnitudes) {
    // At 1e-200 the squares underflow to 0 and at 1e200 they overflow, so a plain root of the dot
    // product fails at both ends.
    for (const double scale : {1e-200, 1.0, 1e200}) {
        EXPECT_DOUBLE_EQ(vecLength(scale * XYZ(3, 4, 12)), 13 * scale);
        EXPECT_DOUBLE_EQ(vecLength2d(scale * UV(3, -4)), 5 * scale);
    }
    float large[] = {3e30f, 4e30f, 0};
    EXPECT_FLOAT_EQ(vecLength(large), 5e30f);
    EXPECT_EQ(vecCrossUnit(large, vecGetBasis3f(2), large), Err::Success);
    // The unit vector (0.6, 0.8, 0) crossed with the z axis is (0.8, -0.6, 0).
    EXPECT_FLOAT_EQ(large[0], 0.8f);
    const ReportRecorder reports;
    XYZ invalid(0, NAN, 0);
    // `vecLength` turns the NaN length into 0 with one warning, and 0 is then too short to
    // normalize.
    EXPECT_EQ(vecUnit(invalid, invalid), Err::ZeroVector);
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(VecUtil, DecompositionsPutTheVectorBackTogether) {
    RandomValues random;
    for (int run = 0; run < 100; ++run) {
        const XYZ a = random.point(), b = random.point(), origin = random.point();
        double ca = 0, cb = 0;
        ASSERT_EQ(findVecComponents2(2 * a - 3 * b, a, b, &ca, &cb), Err::Success);
        EXPECT_THAT(UV(ca, cb), IsNear(UV(2, -3)));
        XYZ onLine, onPlane;
        projectOnLine(origin, a, b, onLine);
        projectOnPlane(origin, a, b, onPlane);
        // The offset of `b` from `origin` splits into a part along `a` and a part across it;
        // adding both feet counts `origin` twice.
        EXPECT_THAT(onLine + onPlane - origin, IsNear(b));
        // The distance functions get a unit vector here, whereas the projections above take `a` at
        // its own length.
        EXPECT_NEAR(linePntDist(origin, a.normalized(), b), vecDist(b, onLine), 1e-9);
        EXPECT_NEAR(planePntDist(origin, a.normalized(), b), vecDist(b, onPlane), 1e-9);
        XYZ stretched;
        // Random pairs that are nearly perpendicular have no usable inverse projection and are
        // skipped.
        if (failed(getInverseProjection(a, b, stretched, 0.01))) continue;
        // Projecting the stretched vector back onto `a` must give `a` itself; the part across is
        // not wanted.
        vecDecompose(stretched, a, stretched, nullptr);
        EXPECT_THAT(stretched, IsNear(a));
    }
    double unused = 0;
    EXPECT_EQ(findVecComponents2(Y, X, 2 * X, &unused, &unused), Err::Degenerate);
}

TEST(VecUtil, ThePerpendicularFollowsAFixedRuleAlsoInPlace) {
    // An exact axis gives the next axis in cyclic order, negated for an opposite normal. (1,
    // 0.001, 0) is still within a tenth of a degree of X, so Y is chosen and made orthogonal to
    // it. (1, 1, 0) is near no axis and gets the part of X perpendicular to it.
    const struct {
        XYZ normal, perpendicular;
    } cases[] = {{{0, 0, -2}, -X}, {Y, Z}, {{1, 0.001, 0}, {-0.001, 1, 0}}, {{1, 1, 0}, {1, -1, 0}}};
    // The copy is needed because the call overwrites `c.normal`.
    for (auto c : cases) {
        getOrientedOrthoVecFrom(c.normal, c.normal);
        EXPECT_THAT(c.normal, IsNear(c.perpendicular.normalized()));
    }
}

TEST(VecUtil, AnglesAreCounterClockwiseButPointsRotateClockwise) {
    // Seen against -Z the quarter turn from X to Y is three quarters. The exact literal includes
    // the shortened digits of TwoPi.
    EXPECT_EQ(vecAngle(X, Y, -Z), 4.7123889803846835);
    EXPECT_EQ(vecAngle2d(UV(1, 0), UV(0, -1)), 4.7123889803846835);
    XYZ point(2, 0, 5);
    // The axis passes through (1, 0, 0), so the offset (1, 0, 0) turns clockwise to (0, -1, 0),
    // while the height 5 stays.
    rotatePtAboutAxis(point, Z, X, Pi / 2, point);
    EXPECT_THAT(point, IsNear(XYZ(1, -1, 5)));
}

TEST(VecUtil, InterpolatesDirectionsInPlace) {
    // Between opposite directions only a whole `t` is defined: an even one gives the start, an odd
    // one the end. The failing cases also expect the output to be zeroed.
    const struct {
        XYZ to;
        double t;
        XYZ expected;
        Err err = Err::Success;
    } cases[] = {{Y, 0.5, XYZ(1, 1, 0).normalized()},
                 {Y, 2, -X},
                 {-X, 1e12, X},
                 {-X, -3, -X},
                 {-X, 0.5, {}, Err::Degenerate},
                 {2 * Y, 0.5, {}, Err::InvalidInput}};
    const ReportRecorder reports;
    for (const auto& c : cases) {
        XYZ direction = X;
        EXPECT_EQ(interpolateDirections(direction, c.to, c.t, direction), c.err);
        EXPECT_THAT(direction, IsNear(c.expected));
    }
}

TEST(LinesAndPlanes, SegmentDistanceUsesTheNearestEnd) {
    double distance = 0;
    // Both points lie beyond an end, 3 along and 4 across from it, hence 5.
    for (const double x : {-3.0, 4.0}) {
        EXPECT_EQ(boundedLinePntDist(XYZ(), X, XYZ(x, 4, 0), distance), Err::Success);
        EXPECT_EQ(distance, 5);
    }
    boundedLinePntDist(XYZ(), X, XYZ(0.5, 4, 0), distance);
    EXPECT_EQ(distance, 4);
}

TEST(LinesAndPlanes, LinesRaysAndPlanesAgainstABox) {
    const double box[2][3] = {{0, 0, 0}, {1, 1, 1}};
    double exit = 0, entry = 0;
    EXPECT_TRUE(lineIntersectBox(XYZ(0.5, 3, 0.5), -Y, 0.25, box[0], box[1], &exit, &entry));
    // The widened box spans y from -0.25 to 1.25; going down from y = 3 the line meets these after
    // 1.75 and 3.25.
    EXPECT_THAT(UV(entry, exit), IsNear(UV(1.75, 3.25)));
    EXPECT_FALSE(lineIntersectBox(XYZ(-1, 2, 0.5), X, 0, box[0], box[1], &exit, &entry));
    // The line leaves the x range of the box at y = 2, before it reaches the y range at y = 1.
    EXPECT_FALSE(
        lineIntersectBox(XYZ(0, 3, 0.5), XYZ(1, -1, 0).normalized(), 0, box[0], box[1], &exit, &entry));
    // The box lies behind the start of the ray.
    EXPECT_FALSE(rayIntersectBox(XYZ(3, 0.5, 0.5), X, 0, box[0], box[1]));
    EXPECT_TRUE(rayIntersectBox(XYZ(0.5, 0.5, 0.5), X, 0, box[0], box[1]));
    // The plane passes through (2, 0, 0); the corner nearest to it, (1, 0, 0), is still 1 on the
    // side of the normal.
    EXPECT_EQ(bboxPositionWithRespectToPlane(box, 2 * X, XYZ(-1, 0.5, 0)), 1);
    EXPECT_EQ(bboxPositionWithRespectToPlane(box, 2 * X, X), -1);
    // The plane contains a face of the box, which counts as neither side.
    EXPECT_EQ(bboxPositionWithRespectToPlane(box, X, X), 0);
}

TEST(Vec2dUtil, MeasuresUnderAMetric) {
    const double metric[2][2] = {{4, 1}, {1, 2.5}};
    // 4 * 1 - 2 - 2 + 2.5 * 4 = 10.
    EXPECT_DOUBLE_EQ(vecLength2dSqr(UV(1, -2), metric), 10);
    // The determinant is 4 * 2.5 - 1 = 9, and its root scales the Euclidean cross product 1.
    EXPECT_DOUBLE_EQ(vecCross2d(UV(1, 0), UV(0, 1), metric), 3);
    const UV first(1, 0), second(0, 1);
    EXPECT_EQ(vecBetween2d(first, second, UV(1, 1), 1e-9, metric), VBT_BETWEEN);
    // From `second` the sweep to `first` is 270 degrees, but (1, 1) comes only at 315.
    EXPECT_EQ(vecBetween2d(second, first, UV(1, 1), 1e-9, metric), VBT_NOT_BETWEEN);
    EXPECT_EQ(vecBetween2d(first, second, second, 1e-9), VBT_EQUALS_SECOND);
}

TEST(Vec2dUtil, NearnessToASegmentIsStrict) {
    const UV a(0, 0), b(4, 0);
    EXPECT_FALSE(isSegmentNearPoint2d(a, b, UV(2, 1), 1, /*wholeSegment=*/false));
    EXPECT_TRUE(isSegmentNearPoint2d(a, b, UV(2, 1), 1.1, /*wholeSegment=*/false));
    EXPECT_FALSE(isSegmentNearPoint2d(a, b, UV(6, 0), 1.1, /*wholeSegment=*/false));
    // The end `b` is 3 away, so the segment as a whole is not near.
    EXPECT_FALSE(isSegmentNearPoint2d(a, b, UV(1, 0), 2, /*wholeSegment=*/true));
}

} // namespace
