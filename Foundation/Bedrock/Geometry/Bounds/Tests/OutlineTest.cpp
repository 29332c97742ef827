/*
 * Checks the box types, the corner lists, the region of change and the envelope against results
 * worked out by hand or by a plain scan. The tests with many random boxes seed their generator
 * with 1, so a failure can be repeated. They compare the region with a simple list or a look at
 * each box, since its index may change the speed but not the answer.
 */
#include "Bedrock/Geometry/Bounds/Outline.h"

#include "Bedrock/Geometry/Bounds/BoundedSpace.h"
#include "Bedrock/Geometry/Bounds/Envelope.h"
#include "Bedrock/Geometry/Bounds/Outline2d.h"
#include "Bedrock/Geometry/Bounds/OutlineCorners.h"
#include "Bedrock/Geometry/Bounds/RegionOfChange.h"
#include "Bedrock/Geometry/Transforms/Tests/Transforms.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

#include <algorithm>
#include <random>

namespace {

Outline cube(double min, double max) { return {XYZ(min, min, min), XYZ(max, max, max)}; }

MATCHER_P(IsBox, expected, "") {
    return almostEqual(arg.getMinimumPoint(), expected.getMinimumPoint()) &&
           almostEqual(arg.getMaximumPoint(), expected.getMaximumPoint());
}

TEST(Outline, TheEmptyBoxIsNeutral) {
    Outline box;
    const Trf turn = rotation(XYZ::basisZ(), Pi / 4);
    // A turn must not make a real box out of the inverted coordinates.
    box.transform(&turn);
    EXPECT_TRUE(box.isEmpty());
    EXPECT_EQ(box.getDiagonalLength(), 0);
    // With so large a tolerance a mere comparison of coordinates could succeed, yet an empty box
    // must contain no real one.
    EXPECT_FALSE(box.containsOtherOutline(cube(0, 1), 1e31));
    EXPECT_FALSE(box.intersects(cube(0, 1), 0));
    box.add(cube(0, 1));
    box.add(Outline());
    EXPECT_THAT(box, IsBox(cube(0, 1)));
    EXPECT_TRUE(box.containsOtherOutline(Outline(), 0));
    box.transform(&turn);
    // The unit square turned by 45 degrees has corners at x = -sqrt(0.5) and sqrt(0.5), and its
    // far corner at y = sqrt(2).
    EXPECT_THAT(box, IsBox(Outline({-std::sqrt(0.5), 0, 0}, {std::sqrt(0.5), std::sqrt(2), 1})));
}

TEST(Outline, GrowsAndScales) {
    Outline box = cube(0, 2);
    box.inflate(2);
    // Doubling about the centre (1, 1, 1) has given -1 to 3 on each axis. The point extends x to 5
    // and y to -5, while its z is left out.
    box.addPointExcludingDirection({5, -5, 5}, ExcludedDirection::Z);
    EXPECT_THAT(box, IsBox(Outline({-1, -5, -1}, {5, 3, 3})));
    // The farthest corner is 4, 7 and 4 away along the axes, and the root of 16 + 49 + 16 is 9.
    EXPECT_DOUBLE_EQ(box.maximumDistanceFromPoint({3, -4, 3}), 9);
}

TEST(Outline, IntersectsOnlyTheAxesAskedFor) {
    const Outline apartInZ({0.5, 0.5, 2}, {2, 2, 3});
    // With two axes z is neither compared nor clipped and keeps its 0 to 1, and nine axes count as
    // three. An overlap of 0.5 passes a tolerance of 0.1 but not one of 0.6. A failure leaves the
    // zero box here, whereas Outline2d below becomes empty.
    const struct {
        Outline other;
        int numAxes;
        double tolerance;
        bool succeeds;
        Outline expected;
    } cases[] = {{apartInZ, 0, 0, true, cube(0, 1)},
                 {apartInZ, 2, 0, true, {{0.5, 0.5, 0}, {1, 1, 1}}},
                 {apartInZ, 3, 0, false, cube(0, 0)},
                 {cube(0.5, 2), 9, 0.1, true, cube(0.5, 1)},
                 {cube(0.5, 2), 3, 0.6, false, cube(0, 0)}};
    for (const auto& c : cases) {
        Outline box = cube(0, 1);
        EXPECT_EQ(box.setToIntersection(&c.other, c.numAxes, c.tolerance), c.succeeds);
        EXPECT_THAT(box, IsBox(c.expected)) << c.numAxes;
    }
    Outline2d flat(cube(0, 1));
    const Outline2d apart(cube(2, 3));
    bool isInside = false;
    // The two boxes share their minimum corner, so a corner on the border counts as inside.
    EXPECT_TRUE(flat.intersects(Outline2d(cube(0, 3)), &isInside) && isInside);
    EXPECT_FALSE(flat.setToIntersection(&apart, 0));
    EXPECT_TRUE(flat.isEmpty());
}

TEST(Outline, WrongCallsAreRefusedAndChangeNothing) {
    Outline box = cube(0, 1);
    // NaN is listed because a check such as `scale <= 0` would miss it. Outline::inflate refuses
    // zero as well, unlike Outline2d::inflate.
    for (const double scale : {0.0, -1.0, double(NAN)}) {
        EXPECT_EQ(refusalOf([&] { box.scale(scale); }).summary,
                  u"ArgumentException(scale): The scale is invalid.");
        EXPECT_EQ(refusalOf([&] { box.inflate(scale); }).id.getFunction(),
                  u"void __cdecl Outline::inflate(double)");
    }
    EXPECT_EQ(refusalOf([&] { box.getCorner(CornerIndex::Enum(8)); }).summary,
              u"ArgumentOutOfRangeException(index): Please refer to CornerIndex.");
    EXPECT_EQ(
        refusalOf([&] { box.addPointExcludingDirection({5, 5, 5}, ExcludedDirection::Enum(3)); }).summary,
        u"ArgumentOutOfRangeException(exclude): Please refer to ExcludedDirection.");
    EXPECT_EQ(refusalOf([&] { box.setToIntersection(nullptr, 3, 0); }).summary,
              u"ArgumentNullException(outline): Null argument");
    EXPECT_EQ(refusalOf([&] { box.transform(nullptr); }).summary,
              u"ArgumentNullException(trf): Null argument");
    // This holds only if each refused call checks its arguments before it writes to the box.
    EXPECT_THAT(box, IsBox(cube(0, 1)));
    EXPECT_NO_THROW(box.dbgDraw()) << "there is no graphics library";
}

// One word a corner: 1 for each coordinate that is a maximum.
std::string orderOf(const OutlineCorners& corners) {
    std::string order;
    for (int i = 0; i < corners.getNumCorners(); ++i) {
        if (i > 0) order += ' ';
        // The sign tells a maximum from a minimum, so the box must have zero strictly between its
        // bounds on each axis.
        for (int axis = 0; axis < 3; ++axis) order += corners.getCorner(i)[axis] > 0 ? '1' : '0';
    }
    return order;
}

TEST(OutlineCorners, EachSourceHasItsOrder) {
    const Outline box = cube(-1, 1);
    OutlineCorners corners(box);
    // This order goes round the lower face and then round the upper one, while the order from a
    // raw array below counts in binary.
    EXPECT_EQ(orderOf(corners), "000 100 110 010 001 101 111 011");
    corners.setToCornersOf(box.minMax());
    EXPECT_EQ(orderOf(corners), "000 001 010 011 100 101 110 111");
    // Local coordinates start at the centre of the box, so 500 to 600 becomes -50 to 50 and the
    // signs can be read.
    EXPECT_EQ(orderOf(OutlineCorners(BoundedSpace(cube(500, 600)))), orderOf(corners));
    // The last entry is empty because axis 3 does not exist and gives no corners.
    const char* const faces[] = {"100 101 110 111", "010 011 110 111", "001 011 101 111", ""};
    for (int axis = 0; axis < 4; ++axis) {
        corners.setToCornersOfFace(box, axis, /*maxSide=*/true);
        EXPECT_EQ(orderOf(corners), faces[axis]);
    }
    EXPECT_EQ(OutlineCorners(Outline()).getNumCorners(), 0);
}

TEST(RegionOfChange, LargerBoxesAbsorbSmallerOnes) {
    RegionOfChange region;
    // The third box absorbs the first and then keeps out the fourth. The last has no thickness and
    // is ignored.
    for (const Outline& box : {cube(1, 2), cube(20, 21), cube(0, 10), cube(3, 4), cube(50, 50)})
        region.addOutline(box);
    // Copying a region onto itself must not lose its boxes.
    region.copyOf(region);
    EXPECT_THAT(region.getOutlines(), testing::ElementsAre(IsBox(cube(20, 21)), IsBox(cube(0, 10))));
    bool isTouched = true;
    // The gaps are 10 to 11 and 19 to 20, so a tolerance of 0.5 falls short and one of exactly 1
    // touches.
    region.intersectsOutline(cube(11, 19), &isTouched, 0.5);
    EXPECT_FALSE(isTouched);
    region.intersectsOutline(cube(11, 19), &isTouched, 1);
    EXPECT_TRUE(isTouched);
}

TEST(RegionOfChange, KeepsTheSameBoxesWhenTheyAreMany) {
    std::mt19937 random(1);
    const auto number = [&](int limit) { return double(random() % limit); };
    RegionOfChange region;
    std::vector<Outline> expected;
    for (int i = 0; i < 3000; ++i) {
        const XYZ corner(number(40) - 20, number(40) - 20, number(9));
        // The coordinates are whole numbers and the heights powers of two from 1/8 to 4, so they
        // are exact. The list can therefore compare with tolerance 0 and still agree with the
        // tolerance inside the region.
        const Outline box(corner, corner + XYZ(1 + number(4), 1 + number(4), std::exp2(number(6) - 3)));
        // Every tenth box enters through append, which does not look for containment, so the list
        // takes it unconditionally too.
        if (i % 10 == 0) {
            RegionOfChange other;
            other.addOutline(box);
            region.append(other);
            expected.push_back(box);
            continue;
        }
        region.addOutline(box);
        if (std::ranges::any_of(expected, [&](const Outline& b) { return b.containsOtherOutline(box, 0); }))
            continue;
        std::erase_if(expected, [&](const Outline& b) { return box.containsOtherOutline(b, 0); });
        expected.push_back(box);
    }
    ASSERT_EQ(region.getOutlines().size(), int(expected.size()));
    // The order has to match as well, so removals must keep the sequence of the remaining boxes.
    for (int i = 0; i < int(expected.size()); ++i) EXPECT_THAT(region.getOutlines()[i], IsBox(expected[i]));
}

TEST(RegionOfChange, FindsWhatALookAtEachOfManyBoxesFinds) {
    std::mt19937 random(1);
    const auto number = [&](int limit) { return double(random() % limit); };
    for (const double origin : {0.0, -0x1p30}) { // there, subtracting the tolerance rounds
        RegionOfChange region;
        for (int i = 0; i < 4000; ++i) {
            // The wide range of y lets few boxes contain each other. The list thus stays above the
            // 2000 boxes from which a query may use the index.
            const XYZ min(origin + number(40), number(40000), number(40));
            // Every hundredth box has NaN as its maximum y. Such boxes are stored too, and the
            // index must treat them as the plain scan does.
            region.addOutline({min, min + XYZ(1 + number(2), i % 100 == 0 ? NAN : 1, 1)});
        }
        int numHits = 0;
        for (const Outline& touched : region.getOutlines()) {
            const double tolerance = number(30) / 10;
            // The gap equals the tolerance or exceeds it by 0.001, which puts the query at the
            // border, where rounding could tip the answer.
            const double distance = tolerance + number(2) / 1000;
            const XYZ max = touched.getMinimumPoint() - XYZ(distance, distance, distance);
            const Outline box(max - XYZ(0.1, 0.1, 0.1), max);
            const bool expected = std::ranges::any_of(
                region.getOutlines(), [&](const Outline& b) { return b.intersects(box, tolerance); });
            // Starting from the wrong answer exposes a call that writes nothing.
            bool isTouched = !expected;
            region.intersectsOutline(box, &isTouched, tolerance);
            ASSERT_EQ(isTouched, expected) << box[1][0] << ' ' << box[1][1] << ' ' << box[1][2];
            numHits += expected;
        }
        // Hits and misses must both be frequent, or the agreement would show little.
        EXPECT_THAT(numHits, testing::AllOf(testing::Gt(1000), testing::Lt(3000)));
    }
}

TEST(RegionOfChange, TakesABoxAfterItWasMoved) {
    RegionOfChange region;
    // The boxes are disjoint, so all 1000 stay, enough for the index to have been built.
    for (int i = 0; i < 1000; ++i) region.addOutline(cube(2 * i, 2 * i + 1));
    Arr<RegionOfChange> regions;
    regions.appendOne(std::move(region));
    regions.resize(100); // which moves the first one as bytes
    // The source of the move must work as an empty region and end with one box, while the moved
    // region, index included, goes from 1000 to 1001.
    for (RegionOfChange* const moved : {&region, &regions[0]}) moved->addOutline(cube(-2, -1));
    EXPECT_EQ(region.getOutlines().size(), 1);
    EXPECT_EQ(regions[0].getOutlines().size(), 1001);
}

TEST(RegionOfChange, AnInfiniteRegionStaysInfinite) {
    RegionOfChange finite, everything;
    finite.addOutline(cube(0, 1));
    everything.addOutline(cube(-2e30, 2e30));
    everything.append(finite);
    // This box reaches beyond the infinite one but does not cover it, and must be ignored all the
    // same.
    everything.addOutline(cube(0, 1e31));
    EXPECT_TRUE(everything.isInfinite());
    finite.append(everything);
    EXPECT_TRUE(finite.isInfinite());
}

TEST(Envelope, GrowsFromUnsetAndIgnoresUnsetCorners) {
    Envelope envelope;
    EXPECT_TRUE(envelope.updateEnvelopeForPnts({{5, 6}, {7, 5}}));
    // False means that the envelope did not grow: the point lies within 5 to 7 and 5 to 6.
    EXPECT_FALSE(envelope.updateEnvelopeForPnt(UV(6, 5.5)));
    double unset[2][2];
    Envelope::unsetCorners(unset);
    EXPECT_FALSE(envelope.updateEnvelopeForEnv(unset));
    EXPECT_THAT(envelope.getCorner(3), IsNear(UV(5, 6)));
    EXPECT_TRUE(envelope.inflate(2, 0));
    const ReportRecorder reports;
    // Moving both ends inwards by 0.5 would leave nothing of the second range, 5 to 6.
    EXPECT_FALSE(envelope.offset(-0.5));
    EXPECT_TRUE(envelope.offset(1));
    // Corner 1 has the maximum u and the minimum v. The inflation has taken that u from 7 to 8,
    // and the offset of 1 moves the corner to (9, 4).
    EXPECT_THAT(envelope.getCorner(1), IsNear(UV(9, 4)));
}

TEST(Envelope, MeasuresNearnessUnderAMetric) {
    const Envelope square(UV(0, 0), UV(1, 1));
    for (const double scale : {0.1, 1.0, 10.0}) {
        const double metric[2][2] = {{scale * scale, 0}, {0, scale * scale}};
        // The point is 0.3 and 0.4 outside, thus 0.5 away, and the metric multiplies lengths by
        // `scale`. The two tolerances lie just above and just below that distance.
        EXPECT_TRUE(square.pntInside(UV(1.3, -0.4), 0.501 * scale, metric));
        EXPECT_FALSE(square.pntInside(UV(1.3, -0.4), 0.499 * scale, metric));
    }
    EXPECT_TRUE(square.pntInside(UV(1.5, 0.5), 0.5));
    // Each coordinate is only 0.4 outside, but the distance to the corner is about 0.57, so
    // testing the axes one by one would be wrong.
    EXPECT_FALSE(square.pntInside(UV(1.4, 1.4), 0.5));
}

} // namespace
