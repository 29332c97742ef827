/*
 * Checks the linear solvers by their stored factors, by properties of the solution, and on fits
 * that are badly scaled. Random matrices of known rank cover the shapes up to 6 x 6, where
 * expectBestSolution judges the result without a reference solution. The fixed cases have answers
 * that can be worked out by hand. The last two tests run a shared table of solvers through the
 * same bad input and check points.
 */
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"

#include "Bedrock/Numerics/Matrices/Tests/Matrices.h"

#include <functional>

namespace {

using testing::DoubleNear;
using testing::Each;

TEST(LinearSolvers, LeaveTheirFactorsInTheMatrix) {
    Matrix lu = matrixOf({{1, 2}, {3, 4}});
    Arr<int> pivots(2);
    ASSERT_EQ(LUDecomp(&lu, &pivots), Err::Success);
    // The rows are exchanged first, as 3 is the larger pivot. The lower factor keeps the pivots
    // and the upper one has an implied unit diagonal: 1 * 4/3 + 2/3 gives back the 2.
    EXPECT_TRUE(lu.almostEqual(matrixOf({{3, 4.0 / 3}, {1, 2.0 / 3}})));
    EXPECT_THAT(pivots, testing::ElementsAre(1, 1));
    Matrix symmetric = matrixOf({{4, 2}, {2, 3}});
    ASSERT_EQ(Cholesky(&symmetric), Err::Success);
    // Only the lower triangle holds the factor; the 2 at the upper right is still the input.
    EXPECT_TRUE(symmetric.almostEqual(matrixOf({{2, 2}, {1, std::sqrt(2)}})));
    Matrix q;
    int rank = 0;
    ASSERT_EQ(rangeAndComplement(matrixOf({{0}, {0}, {2}}), &q, &rank), Err::Success);
    EXPECT_TRUE(q.almostEqual(matrixOf({{0, 0, 1}, {0, 1, 0}, {1, 0, 0}})));
}

// In the first matrix row 1 is three times row 0, so elimination leaves a pivot of about zero, of
// either sign, among negative entries. In the second the Cholesky pivot is 1 - 2 * 2 = -3, which
// has no real root.
TEST(LinearSolvers, SingularMatricesAreFoundWhateverTheirSign) {
    Arr<double> x;
    EXPECT_EQ(solveLU(matrixOf({{-0.1, -0.7}, {-0.3, -2.1}}), {1, 2}, &x), Err::Degenerate);
    Matrix indefinite = matrixOf({{1, 2}, {2, 1}});
    EXPECT_EQ(Cholesky(&indefinite), Err::Degenerate);
}

// The least-squares solution of least norm: the residual is normal to the columns, and x lies in the row
// space.
void expectBestSolution(const Matrix& a, const Arr<double>& b, const Arr<double>& x, int rank) {
    Arr<double> residual, gradient;
    ASSERT_EQ(matVecMult(a, x, &residual), Err::Success);
    for (int i = 0; i < b.size(); ++i) residual[i] -= b[i];
    vecMatMult(residual, a, &gradient);
    // The gradient is the residual times each column. It vanishes exactly where no change of x can
    // shorten the residual.
    EXPECT_THAT(gradient, Each(DoubleNear(0, 1e-7)));
    Matrix q;
    int foundRank = -1;
    // The columns of the transpose are the rows of `a`, so the first `rank` columns of q span the
    // row space. A part of x along the others would lengthen x without changing a x.
    ASSERT_EQ(rangeAndComplement(transposed(a), &q, &foundRank), Err::Success);
    EXPECT_EQ(foundRank, rank);
    EXPECT_TRUE(hasOrthonormalRows(q));
    const Matrix directions = transposed(q);
    for (int k = rank; k < x.size(); ++k) EXPECT_NEAR(dotProduct(directions[k], x.data(), x.size()), 0, 1e-7);
}

TEST(LinearSolvers, SolveEveryShapeAndRank) {
    RandomValues random;
    for (int rows = 1; rows <= 6; ++rows) {
        for (int columns = 1; columns <= 6; ++columns) {
            for (int rank = 0; rank <= std::min(rows, columns); ++rank) {
                SCOPED_TRACE(testing::Message() << rows << " x " << columns << ", rank " << rank);
                // A product through an inner dimension of `rank` cannot have a higher rank, and
                // random factors reach it. Rank 0 gives a zero matrix.
                const Matrix a = randomMatrix(random, rows, rank) * randomMatrix(random, rank, columns);
                const Arr<double> b(randomMatrix(random, 1, rows)[0], rows);
                Arr<double> x = b;
                int foundRank = -1;
                // `x` is right-hand side and output at once, and its length changes from `rows` to
                // `columns`.
                ASSERT_EQ(lsqCompleteQR(a, x, &x, nullptr, nullptr, &foundRank), Err::Success);
                EXPECT_EQ(foundRank, rank);
                expectBestSolution(a, b, x, rank);
                bool fellBack = false;
                ASSERT_EQ(solveOrLsq(a, b, &x, &fellBack), Err::Success);
                // A full-rank matrix that is not square does not count as a fallback.
                EXPECT_EQ(fellBack, rank < std::min(rows, columns));
                expectBestSolution(a, b, x, rank);
            }
        }
    }
}

TEST(LinearSolvers, FitALineThroughPointsFarFromTheOrigin) {
    Arr<double> x;
    ASSERT_EQ(lsqCompleteQR(matrixOf({{1000, 1}, {1001, 1}, {1002, 1}, {1003, 1}}), {7, 7.5, 8, 8.5}, &x),
              Err::Success);
    // The intercept is 7 - 0.5 * 1000 = -493. Its tolerance is 1000 times wider because an error
    // in the slope is multiplied by the distance.
    EXPECT_THAT(x, testing::ElementsAre(DoubleNear(0.5, 1e-9), DoubleNear(-493, 1e-6)));
}

TEST(LinearSolvers, FitALineThroughASite100KilometersAway) {
    Arr<double> x;
    ASSERT_EQ(lsqCompleteQR(matrixOf({{328000, 1}, {328050, 1}, {328100, 1}}), {7, 32, 57}, &x),
              Err::Success);
    EXPECT_THAT(x, testing::ElementsAre(DoubleNear(0.5, 1e-9), DoubleNear(7 - 164000, 1e-3)));
}

TEST(LinearSolvers, FitARoadProfileWithItsConstant) {
    Matrix a(50, 4);
    Arr<double> heights(50), x;
    for (int i = 0; i < 50; ++i) {
        const double station = 1000.0 * i;
        // The cubes reach 49000^3, about 1.2e14, beside a column of ones. A rank test against the
        // largest entry would drop the constant, which is the value checked below.
        for (int power = 0; power < 4; ++power) a(i, power) = std::pow(station, power);
        heights[i] = 300 + 0.03 * station;
    }
    ASSERT_EQ(lsqCompleteQR(a, heights, &x), Err::Success);
    EXPECT_NEAR(x[0], 300, 1e-6);
}

TEST(LinearSolvers, FitAPlaneThroughOneWallThatDoesNotTilt) {
    // The second column varies by about 1e-6 while the right side varies by 0.001, so a literal
    // fit could give a coefficient near 1000. The values of y take that column from tiny in itself
    // to nearly a multiple of the ones.
    for (const double y : {0.0, 1e-6, 1e-5, 1e-3}) {
        Arr<double> x;
        ASSERT_EQ(
            lsqCompleteQR(matrixOf({{0, y + 5e-7, 1}, {10, y - 5e-7, 1}, {20, y, 1}, {30, y + 1e-8, 1}}),
                          {9, 9.001, 9, 9.001}, &x),
            Err::Success);
        EXPECT_NEAR(x[1], 0, 0.01) << y;
    }
}

TEST(LinearSolvers, SolveASystemWhoseRowsDifferInMagnitude) {
    Arr<double> x;
    ASSERT_EQ(lsqCompleteQR(matrixOf({{0, 0, 1}, {0, 100, 200}, {20000, 20000, 10000}}), {3, 800, 90000}, &x),
              Err::Success);
    // From the top row down: z = 3, then 100 y + 600 = 800 gives y = 2, and 20000 x + 70000 =
    // 90000 gives x = 1.
    EXPECT_THAT(x, testing::ElementsAre(DoubleNear(1, 1e-9), DoubleNear(2, 1e-9), DoubleNear(3, 1e-9)));
}

using Solver = std::function<Err(const Matrix&, const Arr<double>&, Arr<double>*, const CheckPoint*)>;
// The lambda for lsqCompleteQR leaves its further outputs at their defaults, which a plain
// function pointer could not do.
const Solver solvers[] = {
    [](const Matrix& a, auto& b, auto x, auto checkPoint) { return solveLU(a, b, x, checkPoint); },
    lsqNormalEqs,
    solveNormalEqs,
    [](const Matrix& a, auto& b, auto x, auto checkPoint) { return lsqCompleteQR(a, b, x, checkPoint); },
};

TEST(LinearSolvers, NanAndInfinityAreNeverSuccess) {
    for (const Solver& solve : solvers) {
        for (const double bad : {NAN, INFINITY, -INFINITY}) {
            Arr<double> x;
            EXPECT_NE(solve(matrixOf({{2, 1}, {1, 3}}), {1, bad}, &x, nullptr), Err::Success);
            for (int place = 0; place < 4; ++place) {
                Matrix a = matrixOf({{2, 1}, {1, 3}});
                // Places 0 to 3 map to (0, 0), (0, 1), (1, 0) and (1, 1), so each element is bad
                // once.
                a(place / 2, place % 2) = bad;
                EXPECT_NE(solve(a, {1, 2}, &x, nullptr), Err::Success);
            }
        }
    }
}

TEST(LinearSolvers, ACheckPointMayStopThemOrSolveAnotherSystem) {
    const Matrix a = matrixOf({{1, 0, 5}, {0, 2, 0}, {1, 0, 0}});
    const auto stop = vmk::closure<CheckPoint>([] { return Err(12); });
    // This starts a solver while another is running, so work storage shared between calls would
    // spoil the outer result.
    const auto solveAnother = vmk::closure<CheckPoint>([] {
        Arr<double> x;
        return lsqCompleteQR(matrixOf({{7}}), {1}, &x);
    });
    for (const Solver& solve : solvers) {
        Arr<double> x;
        // The code must come back unchanged, which also shows that each solver does reach its
        // check point.
        EXPECT_EQ(solve(a, {16, 4, 1}, &x, &stop), Err(12));
        ASSERT_EQ(solve(a, {16, 4, 1}, &x, &solveAnother), Err::Success);
        EXPECT_THAT(x, IsNear(XYZ(1, 2, 3)));
    }
}

} // namespace
