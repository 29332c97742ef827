/*
 * Tests the decomposition, the sorting and the line fit through properties that hold for any valid
 * result, since the sign of an eigenvector is not determined.
 */
#include "Bedrock/Numerics/Fitting/EigenFit.h"

#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Numerics/Fitting/PointView.h"
#include "Bedrock/Numerics/Matrices/Tests/Matrices.h"

namespace {

TEST(EigenFit, ValuesAndVectorsRebuildTheMatrix) {
    RandomValues random;
    for (int n = 1; n <= 6; ++n) {
        const Matrix factor = randomMatrix(random, n, n);
        // The product of a matrix and its transpose is symmetric, as cyclicJacobi requires.
        const Matrix original = factor * transposed(factor);
        Matrix diagonal = original, vectors(n, n);
        ASSERT_EQ(cyclicJacobi(diagonal, vectors, n, 40), 0);
        EXPECT_TRUE(hasOrthonormalRows(vectors));
        EXPECT_TRUE((vectors * diagonal * transposed(vectors)).almostEqual(original));
    }
}

TEST(EigenFit, TheLaterOfEqualValuesIsSortedFirst) {
    Arr<double> values = {2, 1, 1};
    Matrix vectors(3, 3);
    vectors.makeIdentity();
    // The first pass passes over index 1 for the equal value at index 2 and swaps columns 0 and 2,
    // which brings the 1 of the third column to (2, 0).
    ASSERT_EQ(eigenSort(values, vectors, 3, EigenSortAscending), Err::Success);
    EXPECT_THAT(values, testing::ElementsAre(1, 1, 2));
    EXPECT_EQ(vectors(2, 0), 1);
}

TEST(EigenFit, FindsTheLineThroughPoints) {
    const XYZ center(1, 2, 3), along = XYZ(1, -2, 2).normalized();
    Arr<XYZ> points = {center};
    XYZ origin, direction;
    ASSERT_EQ(findLeastSquaresLineOfPoints(PointView(points), origin, direction), Err::Success);
    // A single point has no spread, so the axes stay the identity and the first of them is the x
    // axis.
    EXPECT_THAT(direction, IsNear(XYZ::basisX()));

    points.concat({center + along, center - along});
    ASSERT_EQ(findLeastSquaresLineOfPoints(PointView(points), origin, direction), Err::Success);
    EXPECT_THAT(origin, IsNear(center));
    EXPECT_NE(vecsAreParallelExact(direction, along), 0);

    // The NaN passes through the centroid into the diagonal of the scatter matrix, where the
    // decomposition gives up.
    points[1].y() = NAN;
    EXPECT_EQ(findLeastSquaresLineOfPoints(PointView(points), origin, direction), Err::Failure);
}

} // namespace
