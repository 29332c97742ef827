/*
 * Checks 4x4 transforms against results found another way: a perspective matrix against its
 * inverse and hand-worked points, the mapping of an attached vector against a difference quotient,
 * and the largest magnification against known scale factors.
 */
#include "Bedrock/Geometry/Transforms/Trf4.h"

#include "Bedrock/Geometry/Transforms/Tests/Transforms.h"
#include "Testing/ReportRecorder.h"

namespace {

TEST(Trf4, PerspectiveProjectsAndIsUndoneByItsInverse) {
    Trf4 projection, product;
    generatePerspectiveMatrix(2, projection);
    XYZ image;
    // At depth 4 and with distance 2, x and y shrink by 2 / 4, so 1 becomes 0.5 and 3 becomes 1.5.
    EXPECT_THAT(projection.transformPoint(XYZ(1, 3, -4), image), IsNear(XYZ(0.5, 1.5, -1)));
    EXPECT_THAT(projection.transformPoint(XYZ(1, 0, 0), image), IsNear(XYZ(2, 0, 4))) << "at infinity";
    generatePerspectiveMatrixInverse(2, product);
    Trf4::concatTrf(&projection, &product, &product);
    EXPECT_TRUE(std::equal(product.getMatrix(), product.getMatrix() + 16, Trf4(IdentityTrf).getMatrix()));
}

TEST(Trf4, TheAttachedVectorIsTheDerivative) {
    Trf4 view;
    generatePerspectiveMatrix(3, view);
    const Trf camera = rotation(XYZ(1, 2, 3), 0.4, XYZ(1, 2, -20));
    Trf4::concatTrf(&view, &camera, &view);
    XYZ p(1, 2, 3), v(-2, 1, 4), before, after;
    // Both samples must be taken before p and v are overwritten below. They lie 2e-5 * v apart,
    // hence the factor 0.5e5.
    view.transformPoint(p - 1e-5 * v, before);
    view.transformPoint(p + 1e-5 * v, after);
    ASSERT_EQ(view.transformPointAndAttachedVector(p, v, p, v), Err::Success);
    EXPECT_THAT(v, IsNear(0.5e5 * (after - before)));
}

TEST(Trf4, FindsTheLargestMagnification) {
    Trf4 trf(rotation(XYZ(1, 1, 0), 1) * scaling(2, 5, 3) * rotation(XYZ(0, 1, 2), 2));
    double scale = 0;
    // Rotations do not stretch, so the largest factor is 5, doubled by scaleLeft.
    ASSERT_EQ(computeMaxScaleAtPoint(XYZ(1, 2, 3), *trf.scaleLeft(2), &scale), Err::Success);
    EXPECT_NEAR(scale, 10, 1e-12);
    const ReportRecorder reports;
    for (const Trf4& singular : {Trf4(), Trf4(Trf())})
        EXPECT_EQ(computeMaxScaleAtPoint(XYZ(), singular, &scale), Err::Failure);
    // The failed calls have replaced the 10.
    EXPECT_EQ(scale, 1);
}

} // namespace
