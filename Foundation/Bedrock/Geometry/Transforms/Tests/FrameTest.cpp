/*
 * Checks the transforms between a Frame and canonical coordinates, and what a Frame does with
 * unusable input. Skewed axes must still give two transforms that cancel out, while dependent axes
 * must give an error and leave the output alone. Missing outputs are skipped, but a missing input
 * vector raises an exception.
 */
#include "Bedrock/Geometry/Transforms/Frame.h"

#include "Bedrock/Geometry/Transforms/Tests/Transforms.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

namespace {

constexpr XYZ X = XYZ::basisX(), Y = XYZ::basisY(), Z = XYZ::basisZ();

TEST(Frame, TransformsOfASkewedFrameCancelOut) {
    Frame skewed(XYZ(1, 2, 3), 2 * X, X + Y, Y - Z);
    Trf from, to;
    ASSERT_EQ(skewed.getTransformFromCanonical(from), Err::Success);
    ASSERT_EQ(skewed.getTransformToCanonical(to), Err::Success);
    // The origin plus one of each axis: (1, 2, 3) + (2, 0, 0) + (1, 1, 0) + (0, 1, -1) = (4, 4,
    // 2).
    EXPECT_THAT(imageOf(XYZ(1, 1, 1), from), IsNear(XYZ(4, 4, 2)));
    EXPECT_TRUE((to * from).isIdentity(1e-12));
    EXPECT_FALSE(skewed.isOrthogonal() || skewed.isRightHanded());
    skewed.transform(to);
    EXPECT_TRUE(Frame::canDefineOstinGeometry(skewed));
    // The axes stay as they were, so only the distant origin can cause the refusal.
    skewed.setOrigin(40000 * X);
    EXPECT_FALSE(Frame::canDefineOstinGeometry(skewed));
}

TEST(Frame, DependentAxesGiveNoTransform) {
    const ReportRecorder reports;
    Trf out(IdentityTrf);
    EXPECT_EQ(Frame(Z, X, X, Z).getTransformToCanonical(out), Err::Failure);
    EXPECT_EQ(computeTrfFromFrames(Frame(), Frame(), nullptr, nullptr, &out), Err::InvalidInput);
    EXPECT_TRUE(out.isIdentity(0));
}

TEST(Frame, SkipsMissingOutputsButRefusesMissingInputs) {
    XYZ x, z;
    Frame().getVecs(&x, nullptr, &z);
    EXPECT_THAT(x + z, IsNear(X + Z));
    const Refusal refusal = refusalOf([] { Frame(X, Y, nullptr, nullptr); });
    EXPECT_EQ(refusal.summary, u"ArgumentNullException(vec2): Null argument");
    EXPECT_EQ(refusalOf([] { Frame().set(nullptr, X, Y, Z); }).id.getFunction(),
              u"void __cdecl Frame::setOrigin(const double [])");
}

} // namespace
