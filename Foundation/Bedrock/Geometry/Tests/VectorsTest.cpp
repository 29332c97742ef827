/*
 * Checks UV and XYZ arithmetic and normalization with exact comparisons.
 */
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/UV.h"
#include "Bedrock/Geometry/XYZ.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

TEST(Vectors, AreCalculatedByCoordinate) {
    // The length is sqrt(9 + 16 + 144) = 13. The vector then becomes (4, 4, 12), (4, 0, 12), (12,
    // 0, 36) and (6, 0, 18).
    XYZ vector(3, 4, 12);
    EXPECT_EQ(vector.length(), 13);
    vector += XYZ::basisX();
    vector -= XYZ(0, 4, 0);
    vector *= 3;
    vector /= 2;
    EXPECT_THAT((-vector).asVec3d(), ElementsAre(-6, 0, -18));
    // Negation must turn 0 into -0, which subtracting from 0 would not.
    const UV negated = -UV();
    EXPECT_TRUE(std::signbit(negated[0]) && std::signbit(negated[1]));
}

TEST(Vectors, GetTheLengthOneUnlessTheyHaveNone) {
    UV vector(0, -5);
    EXPECT_EQ(vector.makeUnit(), Err::Success);
    EXPECT_THAT(vector.asVec2d(), ElementsAre(0, -1));
    UV nearlyOne(1 + 1e-10, 0);
    EXPECT_EQ(nearlyOne.unit(), Err::Success);
    EXPECT_EQ(nearlyOne[0], 1 + 1e-10) << "it is left alone";
    // Too short to have a direction, so it is cleared as well as refused.
    UV none(1e-10, 0);
    EXPECT_EQ(none.unit(), Err::ZeroVector);
    EXPECT_THAT(none.asVec2d(), ElementsAre(0, 0));
}

} // namespace
