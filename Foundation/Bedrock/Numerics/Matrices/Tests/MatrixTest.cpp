/*
 * Checks matrix edits, basis building and the small solvers against answers that are reached
 * another way: a plain table that gets the same edits, a right-hand side built from a known
 * solution, or numbers that can be worked out by hand. Tests that provoke refusals first create a
 * ReportRecorder, and one of them also counts what it recorded.
 */
#include "Bedrock/Numerics/Matrices/SmallSolvers.h"
#include "Bedrock/Numerics/Matrices/Tests/Matrices.h"
#include "Testing/ReportRecorder.h"

namespace {

TEST(Matrix, RandomEditsMatchAPlainTableInBothStorageForms) {
    for (const bool arrayPerRow : {false, true}) {
        RandomValues random;
        Matrix matrix(arrayPerRow);
        Table table;
        for (int step = 0; step < 2000; ++step) {
            // The table cannot remember a width while it has no rows, so the width of a new row is
            // taken from the matrix.
            const int rows = matrix.numRows(), columns = matrix.numCols();
            // Both ranges include the count itself. That is a valid place to insert but not an
            // existing row or column, so the other branches check i and j first.
            const int i = random.integer(0, rows), j = random.integer(0, columns);
            // Edits 4 to 7, and any edit whose own condition fails, end in the last branch,
            // provided that element (i, j) exists.
            const int edit = random.integer(0, 7);
            if (edit == 0 && rows < 5) {
                ASSERT_EQ(matrix.insertRow(i), Err::Success);
                // This builds a row of zeros, so the comparison below also requires insertRow to
                // fill with zeros.
                table.emplace(table.begin() + i, columns);
            } else if (edit == 1 && columns < 5) {
                ASSERT_EQ(matrix.insertColumn(j), Err::Success);
                for (auto& row : table) row.insert(row.begin() + j, 0);
            } else if (edit == 2 && i < rows) {
                ASSERT_EQ(matrix.deleteRow(i), Err::Success);
                table.erase(table.begin() + i);
            } else if (edit == 3 && j < columns) {
                ASSERT_EQ(matrix.deleteColumn(j), Err::Success);
                for (auto& row : table) row.erase(row.begin() + j);
            } else if (i < rows && j < columns) {
                // The step number differs from all values written before, so an element that lands
                // in the wrong place shows up. With i or j at 0 the swaps also cover exchanging a
                // row or column with itself.
                matrix(i, j) = table[i][j] = step;
                matrix.swapRows(0, i);
                matrix.swapCols(0, j);
                std::swap(table[0], table[i]);
                for (auto& row : table) std::swap(row[0], row[j]);
            }
            // Comparing after each step makes the reported step the edit that broke the match.
            ASSERT_EQ(matrix.numRows(), int(table.size()));
            for (int row = 0; row < matrix.numRows(); ++row)
                ASSERT_EQ(std::vector(matrix[row], matrix[row] + matrix.numCols()), table[row]) << step;
        }
    }
}

TEST(Matrix, KeepsItsValuesWhenItOutgrowsOneArray) {
    Matrix matrix(4096, 4096);
    matrix(4095, 4095) = 7;
    // Rows exactly 4096 doubles apart lie in one array. After the insertion they must not, which
    // shows that the storage form changed.
    EXPECT_EQ(matrix[1], matrix[0] + 4096);
    ASSERT_EQ(matrix.insertRow(0), Err::Success);
    EXPECT_NE(matrix[1], matrix[0] + 4096);
    // The new row 0 pushes the old row 4095 down to 4096.
    EXPECT_EQ(matrix(4096, 4095), 7);
}

TEST(Matrix, RefusesIndicesOutOfRangeAndStaysUnchanged) {
    const ReportRecorder reports;
    Matrix matrix = matrixOf({{1, 2}});
    // With two columns, the insert positions are 0 to 2 and the existing columns 0 and 1, so 3 and
    // 2 are each just past the end.
    EXPECT_EQ(matrix.insertColumn(3), Err::InvalidInput);
    EXPECT_EQ(matrix.deleteColumn(2), Err::InvalidInput);
    EXPECT_THROW(matrix.deleteRow(1), DbgCrashException);
    EXPECT_EQ(matrix.resize(-1, 1), Err::InvalidInput);
    matrix.swapRows(0, 1);
    matrix.swapRows(2, 2);
    EXPECT_TRUE(matrix.almostEqual(matrixOf({{1, 2}})));
    // Six calls above are out of range, but four warnings and one crash make only five reports, so
    // at least one call must pass silently.
    EXPECT_EQ(reports.warnings.size(), 4u);
    EXPECT_EQ(reports.crashes.size(), 1u);
    // Even a resize to the current shape has to reset the values: this element was 2.
    matrix.resize(1, 2);
    EXPECT_EQ(matrix(0, 1), 0);
}

TEST(MatrixProducts, BasesDropDependentVectors) {
    // The second row is three times the first, though only up to rounding in binary, so two
    // independent rows remain.
    Matrix rows = matrixOf({{-0.1, -0.7, -0.3}, {-0.3, -2.1, -0.9}, {-3, -1, -1}});
    ASSERT_EQ(orthogonalizeRows(&rows), Err::Success);
    EXPECT_EQ(rows.numRows(), 2);
    // This is the sum of the first and third rows above, so it adds no direction and its
    // perpendicular part must vanish.
    Arr<double> inSpan = {-3.1, -1.7, -1.3};
    EXPECT_EQ(addToBasis(inSpan, &rows), Err::Degenerate);
    projectPerpToBasis(rows, inSpan, &inSpan);
    EXPECT_THAT(inSpan, IsNear(XYZ::zero()));
    EXPECT_EQ(addToBasis(XYZ(NAN, 0, 0), &rows), Err::InvalidInput);
    EXPECT_EQ(addToBasis(XYZ::basisZ(), &rows), Err::Success);
    EXPECT_EQ(rows.numRows(), 3);
    EXPECT_TRUE(hasOrthonormalRows(rows));
    EXPECT_EQ(matrixMult(rows, rows, &rows), Err::InvalidInput);
}

TEST(SmallSolvers, TridiagonalSolutionsSatisfyOpenAndCyclicSystems) {
    RandomValues random;
    for (int n = 3; n < 9; ++n) {
        for (const bool isOpen : {true, false}) {
            Arr<double> diagonal, upper, lower;
            Arr<XYZ> x;
            for (int i = 0; i < n; ++i) {
                // The diagonal is at least 3 and the two other entries of a row add up to at most
                // 2 in size, so each system has exactly one solution.
                diagonal.appendOne(random.number(3, 4));
                upper.appendOne(random.number(-1, 1));
                lower.appendOne(random.number(-1, 1));
                x.appendOne(random.point());
            }
            Arr<double[3]> r;
            // The right-hand side is computed from a known x, and the solver must turn r back into
            // that x in place.
            for (int i = 0; i < n; ++i) {
                XYZ sum = diagonal[i] * x[i];
                // An open system has no use for lower[0] and upper[n - 1]. They still hold random
                // numbers, so a solver that read them would miss x. In the cyclic case they link
                // the ends: for n = 3, row 0 takes x[2].
                if (!isOpen || i > 0) sum += lower[i] * x[(i + n - 1) % n];
                if (!isOpen || i < n - 1) sum += upper[i] * x[(i + 1) % n];
                r.appendOne(sum);
            }
            ASSERT_TRUE(solve3DiagoLin(diagonal, upper, lower, isOpen, r));
            for (int i = 0; i < n; ++i) EXPECT_THAT(r[i], IsNear(x[i])) << n << ' ' << isOpen;
            diagonal[0] = 0;
            EXPECT_FALSE(solve3DiagoLin(diagonal, upper, lower, isOpen, r));
        }
    }
}

TEST(SmallSolvers, SurfaceScalesAreTheRootsOfTheEigenvalues) {
    // The eigenvalues are 5 - 4 = 1 and 5 + 4 = 9, with roots 1 and 3.
    const double metric[2][2] = {{5, 4}, {4, 5}};
    UV scales;
    EXPECT_EQ(getMinMaxSurfScaleAtPoint(metric, &scales[0], &scales[1]), Err::Success);
    EXPECT_THAT(scales, IsNear(UV(1, 3)));
    const ReportRecorder reports;
    // In turn: both eigenvalues are -1, the eigenvalues are 3 and -1, the matrix is not symmetric,
    // and an entry is not a number.
    const double invalid[][2][2] = {
        {{-1, 0}, {0, -1}}, {{1, 2}, {2, 1}}, {{1, 2}, {-2, 1}}, {{NAN, 0}, {0, 1}}};
    for (const auto& each : invalid)
        EXPECT_EQ(getMinMaxSurfScaleAtPoint(each, &scales[0], nullptr), Err::InvalidInput);
}

} // namespace
