/*
 * Checks BoundedSpace by changing it and comparing planes, points and offsets with values found
 * independently, and checks the ray parameters of SimplePlane. Several tests start from brick(),
 * whose sides of 15, 2 and 4 differ, so that mixed-up axes show.
 */
#include "Bedrock/Geometry/Bounds/BoundedSpace.h"

#include "Bedrock/Geometry/Bounds/Outline.h"
#include "Bedrock/Geometry/Bounds/SimplePlane.h"
#include "Bedrock/Geometry/Transforms/Tests/Transforms.h"
#include "Testing/ReportRecorder.h"

namespace {

constexpr int Upper = BoundedSpace::Upper, Lower = BoundedSpace::Lower;

BoundedSpace brick() { return BoundedSpace(Outline({-5, 1, 2}, {10, 3, 6})); }

// Changes the space at random, and returns how that moves its contents.
Trf changeAtRandom(BoundedSpace& space, RandomValues& random) {
    const XYZ point = random.point(), direction = random.direction();
    // It stays the identity for the last two cases: they change basis and bounds together, which
    // leaves the contents in place.
    Trf motion(IdentityTrf);
    switch (random.integer(0, 4)) {
    case 0:
        space.move(point);
        motion.setOrigin(point);
        break;
    case 1:
        space.rotate(point, direction, 1);
        motion.setToRotationAtPoint(point, direction, 1);
        break;
    case 2:
        space.mirror(point, direction);
        motion.setMirrorTrf(point, direction);
        EXPECT_FALSE(space.isRightHanded());
        break;
    case 3:
        space.invertBasisAndBounds(random.integer(0, 2));
        break;
    default:
        space.swapBasisAndBounds(random.integer(0, 2), random.integer(0, 2));
    }
    return motion;
}

TEST(BoundedSpace, TheActivePlaneFollowsEveryChangeWhileTheBoxIsOnOrOff) {
    RandomValues random;
    BoundedSpace space = brick();
    space.deactivateAllBounds();
    space.setBoundActive(0, Upper, /*on=*/true);
    // The origin is the centre of the face at x = 10, with y = (1 + 3) / 2 and z = (2 + 6) / 2.
    // The normal points into the box.
    SimplePlane expected({10, 2, 4}, {-1, 0, 0});
    // The outer point fails only because its y of 0.9 is below the minimum of 1. That bound is
    // switched off, so the point test has to use the bounds whatever their switches say.
    XYZ inside(9.9, 1.1, 5.9), outside(9.9, 0.9, 5.9);
    for (int step = 0; step < 300; ++step) {
        // The space is off in odd steps, so neither the changes nor the point test may depend on
        // that switch.
        space.setOn(step % 2 == 0);
        const Trf motion = changeAtRandom(space, random);
        expected = expected.transform(motion);
        inside = imageOf(inside, motion);
        outside = imageOf(outside, motion);
        ASSERT_TRUE(space.pointInsideBoundedSpace(inside) && !space.pointInsideBoundedSpace(outside)) << step;
        space.setOn(true);
        Arr<double[3]> planes;
        space.getPlanes(planes, 0, 2);
        // One active bound gives two entries, its point and then its normal.
        ASSERT_EQ(planes.size(), 2);
        ASSERT_THAT(XYZ(planes[0]), IsNear(expected.origin())) << step;
        ASSERT_THAT(XYZ(planes[1]), IsNear(expected.norm())) << step;
    }
}

TEST(BoundedSpace, AScaleGoesIntoTheBoundsButFlatteningIsRefused) {
    BoundedSpace space = brick();
    const ReportRecorder reports;
    // The zero factor would flatten the space. This call accounts for the single warning counted
    // below.
    space.transform(scaling(2, 2, 0));
    EXPECT_TRUE(space.isAlmostEqual(brick()));
    space.transform(scaling(2, 2, 2));
    EXPECT_TRUE(space.isAlmostEqual(BoundedSpace(Outline({-10, 2, 4}, {20, 6, 12}))));
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(BoundedSpace, CornersAndOutlinesRespectTheSwitches) {
    BoundedSpace space = brick();
    XYZ corner;
    // Corner 1 lies at minimum x, maximum y and maximum z, so these bounds become -6, 4 and 7.
    // Corner 2 shares its x and z but has the minimum y, still 1.
    EXPECT_TRUE(space.setCorner(1, XYZ(-6, 4, 7)));
    EXPECT_TRUE(space.getCorner(2, corner));
    EXPECT_THAT(corner, IsNear(XYZ(-6, 1, 7)));
    space.setBoundActive(2, Lower, /*on=*/false);
    // Corner 7 lies on the lower z bound, which is now off. The call reports that with false but
    // still delivers the point.
    EXPECT_FALSE(space.getCorner(7, corner));
    EXPECT_THAT(corner, IsNear(XYZ(10, 1, 2)));
    space.normalize(3);
    EXPECT_EQ(space.getBoundOffset(2, Lower), -1e6);
    space.setOn(false);
    Outline box;
    EXPECT_FALSE(space.getOutline(/*global=*/true, &box, /*infiniteIfOff=*/true));
    EXPECT_EQ(box[1][0], 1e30);
    const BoundedSpace empty{Outline()};
    EXPECT_FALSE(BoundedSpaceValidation::isBoundedSpaceNotEmpty(&empty));
}

TEST(BoundedSpace, ClampingKeepsTheMinimumGap) {
    BoundedSpace space(/*on=*/true);
    XYZ push(400, 400, 0);
    // With x bounds at -100 and 100 and a gap of 0.02, the lower one can move by 199.98 at most.
    // The vector is shortened as a whole, so y shrinks with x.
    space.trimMoveBoundVec(0, Lower, push);
    EXPECT_THAT(push, IsNear(XYZ(199.98, 199.98, 0)));
    space.moveBound(0, Upper, XYZ(-400, 0, 0), /*clamp=*/true);
    EXPECT_DOUBLE_EQ(space.getBoundOffset(0, Upper), -99.98);
    space.setBoundOffset(1, Lower, 5, /*clamp=*/true);
    space.zero();
    space.includePointInBounds(XYZ(3, 3, 3), 2, 1);
    // Only axis 2 takes in the point: with the margin of 1 its range is -0.02 to 4, which has its
    // centre at 1.99. The other axes keep their zeroed range.
    EXPECT_THAT(space.getCenterPoint(), IsNear(XYZ(-0.01, -0.01, 1.99)));
}

TEST(BoundedSpace, FindsItsPlanesInAnotherSpace) {
    const BoundedSpace space = brick();
    BoundedSpace turned(/*on=*/true);
    // After the quarter turn the x axis of `turned` is world y and its y axis is world -x, so the
    // upper x side of the brick is a lower y side there.
    turned.rotate(XYZ(), XYZ::basisZ(), Pi / 2);
    int axis = 0, side = Upper;
    ASSERT_TRUE(space.mapDimAndIdxToOther(turned, &axis, &side));
    EXPECT_EQ(std::pair(axis, side), std::pair(1, Lower));
    Trf toTurned;
    space.constructTransformToOther(turned, &toTurned);
    // The local origin of the brick is its centre (2.5, 2, 4). In the turned axes world y comes
    // first and the negated world x second.
    EXPECT_THAT(imageOf({}, toTurned), IsNear(XYZ(2, -2.5, 4)));
    turned.rotate(XYZ(), XYZ::basisZ(), 0.1);
    EXPECT_FALSE(space.isOrthogonal(turned));
}

TEST(SimplePlane, AParallelRayReportsItsOffset) {
    const SimplePlane ground({}, XYZ::basisZ());
    double t = 0;
    EXPECT_EQ(ground.intersectWithRay({0, 0, -5}, {0, 0, 2}, &t, 1e-9), 1);
    EXPECT_EQ(t, 2.5);
    EXPECT_EQ(ground.intersectWithSegment({0, 0, -5}, {1, 0, -5}, &t, 1e-9), 0);
    EXPECT_EQ(t, -5);
}

} // namespace
