/*
 * Tests the arithmetic, normalization and tolerances of XYZ and UV, and the conversions between
 * arrays of XYZ and of plain coordinates. Pairs of values just inside and just outside a limit pin
 * the tolerances, so changing a constant or the strictness of a comparison shows up here.
 */
#include "Bedrock/Geometry/Vectors/XYZConversion.h"
#include "Bedrock/Geometry/Vectors/XYZValidation.h"
#include "Testing/Geometry.h"

namespace {

using testing::ElementsAre;

TEST(Vectors, AreCalculatedByCoordinate) {
    XYZ vector(3, 4, 12);
    EXPECT_EQ(vector.length(), 13);
    vector += XYZ::basisX();
    vector -= XYZ(0, 4, 0);
    vector *= 3;
    vector /= 2;
    // (3, 4, 12) becomes (4, 0, 12) after the sums, then (12, 0, 36) and (6, 0, 18).
    EXPECT_THAT((-vector).asVec3d(), ElementsAre(-6, 0, -18));
    const UV negated = -UV();
    // Checks the sign bit because -0 == 0; subtracting from zero would give +0.
    EXPECT_TRUE(std::signbit(negated[0]) && std::signbit(negated[1]));
}

TEST(Vectors, GetTheLengthOneUnlessTheyHaveNone) {
    UV vector(0, -5);
    EXPECT_EQ(vector.makeUnit(), Err::Success);
    EXPECT_THAT(vector.asVec2d(), ElementsAre(0, -1));
    // Its squared length, about 1 + 2e-10, is within 1e-9 of 1.
    UV nearlyOne(1 + 1e-10, 0);
    EXPECT_EQ(nearlyOne.unit(), Err::Success);
    EXPECT_EQ(nearlyOne[0], 1 + 1e-10) << "it is left alone";
    UV none(1e-10, 0);
    EXPECT_EQ(none.unit(), Err::ZeroVector);
    EXPECT_THAT(none.asVec2d(), ElementsAre(0, 0));
}

TEST(Vectors, NormalizingHandlesTinyHugeAndInvalidValues) {
    // The squared length 1e-10 is below the 1e-9 limit of UV, although the vector is far longer
    // than the XYZ in the next check.
    EXPECT_THAT(UV(1e-5, 0).normalized(), IsNear(UV::zero()));
    EXPECT_THAT(XYZ(2e-9, 0, 0).normalized(), IsNear(XYZ::basisX()));
    EXPECT_THAT(XYZ(3e300, 4e300, 0).normalized(), IsNear(XYZ(0.6, 0.8, 0)));
    EXPECT_EQ(XYZ(NAN, 0, 0).unit(), Err::InvalidInput);
}

TEST(Vectors, TolerancesHoldJustBelowAndFailJustAbove) {
    const XYZ x = XYZ::basisX();
    EXPECT_TRUE(almostEqual(x, XYZ(1 + 1e-10, 0, 0)));
    EXPECT_FALSE(almostEqual(x, XYZ(1 + 2e-9, 0, 0)));
    EXPECT_FALSE(almostEqual(x, XYZ(INFINITY, 0, 0)));
    EXPECT_TRUE(almostEqual(UV(), UV(0.5e-3, 0), 1e-3));
    EXPECT_FALSE(almostEqual(UV(), UV(2e-3, 0), 1e-3));
    // An angle of 0.001 is below the limit of about 0.001745 radians, and 0.002 is above it.
    EXPECT_EQ(vecsAreParallelApprox(x, XYZ(-1, 0.001, 0)), -1);
    EXPECT_EQ(vecsAreParallelApprox(x, XYZ(1, 0.002, 0)), 0);
    EXPECT_EQ(vecsAreParallelExact(x, XYZ(1, 1e-10, 0)), 1);
    EXPECT_EQ(vecsAreParallelExact(x, XYZ(1, 2e-9, 0)), 0);
    EXPECT_TRUE(XYZValidation::vecsAreOrthogonal(x, XYZ(0.001, 1, 0)));
    EXPECT_FALSE(XYZValidation::vecsAreOrthogonal(x, XYZ(0.002, 1, 0)));
    EXPECT_TRUE(XYZValidation::isNotZero(XYZ(1e-9, 0, 0)));
    EXPECT_FALSE(XYZValidation::isNotZero(XYZ(5e-10, 0, 0)));
    EXPECT_TRUE(XYZValidation::isWithinLengthLimits(XYZ(0, 0, -30000)));
    EXPECT_FALSE(XYZValidation::isWithinLengthLimits(XYZ(0, 0, 30000.00001)));
}

TEST(XYZConversion, ReplacesTheOutput) {
    const Arr<XYZ> points = {{1, 2, 3}, {4, 5, 6}};
    // The five old elements must disappear, not precede the converted ones.
    Arr<double[3]> plain(5);
    XYZConversion::convertXYZArrToVec3ds(points, plain);
    plain.appendOne(XYZ(7, 8, 9));
    Arr<XYZ> back;
    XYZConversion::converVec3dstoXYZArr(plain, back);
    EXPECT_THAT(back, ElementsAre(IsNear(points[0]), IsNear(points[1]), IsNear(XYZ(7, 8, 9))));
    Arr<double[2]> flat(1);
    XYZConversion::projectVec3dsToVec2ds(plain, flat);
    EXPECT_THAT(flat[2], ElementsAre(7, 8));
    XYZConversion::projectXYZArrToVec2ds(points, flat);
    // `flat` held three elements, so the conversion must also shrink its output.
    ASSERT_EQ(flat.size(), 2);
    EXPECT_THAT(flat[1], ElementsAre(4, 5));
}

} // namespace
