/*
 * Checks the transforms of one parameter and of a UV pair: building them, inverting, composing
 * into one of the inputs, and swapping the two parameters. Singular input must give an error.
 */
#include "Bedrock/Geometry/Transforms/TrfUV.h"

#include "Bedrock/Geometry/Transforms/TrfParam.h"
#include "Testing/Geometry.h"
#include "Testing/ReportRecorder.h"

namespace {

TEST(TrfParam, SpansTwoPointsAndInverts) {
    TrfParam trf;
    ASSERT_EQ(trf.setFromSpanningPoints(1, 3, 10, 6), Err::Success);
    // From 1 to 10 and from 3 to 6: the factor is (6 - 10) / (3 - 1) = -2 and the offset 10 + 2 =
    // 12.
    EXPECT_TRUE(trfParamsAreAlmostEqual(trf, {-2, 12}));
    EXPECT_TRUE(trf.isSingular());
    TrfParam inverse = trf;
    ASSERT_EQ(inverse.invert(), Err::Success);
    EXPECT_TRUE(TrfParam::concatTrfParam(&inverse, &trf, &trf)->isIdentity(1e-12));
    EXPECT_EQ(trf.setFromSpanningPoints(0, 1, 10, 10), Err::Degenerate);
    // trf was the identity before the degenerate call, so that call has stored its singular
    // result.
    EXPECT_EQ(trf.invert(), Err::Degenerate);
}

TEST(TrfUV, InvertsAndComposesInPlace) {
    const UV origin(5, -1);
    TrfUV trf({1, 2}, {-3, 4}, &origin), inverse = trf;
    ASSERT_EQ(inverse.invert(), Err::Success);
    EXPECT_FALSE(trf.isConformal());
    EXPECT_TRUE(TrfUV::concatTrfUV(trf, inverse, trf).isIdentity(1e-12));
    EXPECT_EQ(TrfUV().invert(), Err::Degenerate);
    // Here zero is not conformal, unlike for Trf.
    EXPECT_FALSE(TrfUV().isConformal());
}

TEST(TrfUV, SwapsParametersAfterMappingThem) {
    TrfUV trf;
    ASSERT_EQ(trf.setFromTrfParams({3, 1}, {3, 20}, /*swap=*/true), Err::Success);
    UV point(1, 2);
    // Mapping gives 3 * 1 + 1 = 4 and 3 * 2 + 20 = 26; the swap then puts 26 first.
    EXPECT_THAT(*trf.transformPoint(point, &point), IsNear(UV(26, 4)));
    bool isMirror = false;
    double scale = 0;
    EXPECT_TRUE(trf.isConformal(&isMirror, &scale));
    // Both factors are positive, so the mirror comes from the swap alone.
    EXPECT_TRUE(isMirror);
    EXPECT_EQ(scale, 3);
    const ReportRecorder reports;
    EXPECT_EQ(trf.setFromTrfParams({-1, 0}, {1, 0}, /*swap=*/false), Err::InvalidInput);
    EXPECT_EQ(trf.transformVector(point, static_cast<double*>(nullptr)), Err::Failure);
}

} // namespace
