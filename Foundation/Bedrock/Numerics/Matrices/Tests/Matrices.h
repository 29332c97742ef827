// Matrices for tests.
#pragma once

#include "Bedrock/Numerics/Matrices/MatrixProducts.h"
#include "Testing/Geometry.h"

using Table = std::vector<std::vector<double>>;

// The first row sets the column count, so the table needs at least one row, and no row may be
// longer than the first.
inline Matrix matrixOf(const Table& rows) {
    Matrix matrix(int(rows.size()), int(rows[0].size()));
    for (int i = 0; i < matrix.numRows(); ++i) std::ranges::copy(rows[i], matrix[i]);
    return matrix;
}

inline Matrix randomMatrix(RandomValues& random, int rows, int columns) {
    // The storage form is random too, so tests that use these matrices meet both forms.
    Matrix matrix(rows, columns, /*arrayPerRow=*/random.integer(0, 1) == 1);
    for (int i = 0; i < rows; ++i) std::generate_n(matrix[i], columns, [&] { return random.number(-1, 1); });
    return matrix;
}

inline Matrix operator*(const Matrix& a, const Matrix& b) {
    Matrix product;
    EXPECT_EQ(matrixMult(a, b, &product), Err::Success);
    return product;
}

inline Matrix transposed(const Matrix& a) {
    Matrix result(a.numCols(), a.numRows());
    for (int i = 0; i < a.numRows(); ++i)
        for (int j = 0; j < a.numCols(); ++j) result(j, i) = a(i, j);
    return result;
}

// Entry (i, j) of the product is row i times row j, so the identity means unit rows at right
// angles; the row {0.6, 0.8} gives 0.36 + 0.64 = 1.
inline bool hasOrthonormalRows(const Matrix& a) {
    Matrix identity(a.numRows(), a.numRows());
    identity.makeIdentity();
    return (a * transposed(a)).almostEqual(identity);
}
