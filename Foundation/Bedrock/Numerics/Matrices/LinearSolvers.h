// Decompositions of a Matrix, and the solution of a x = b with them.
//
//     Matrix a(2, 2);
//     a.makeIdentity();
//     Arr<double> x;
//     if (solveLU(a, {3, 4}, &x) == Err::Degenerate) reportSingular();
//
// A form that takes a pointer to the matrix works in place and leaves the factors there; the one that takes a
// reference works on a copy. `x` may be `b` unless a comment says otherwise.
//
// Results: Degenerate if the matrix is singular within a relative 1e-9; InvalidInput for shapes that do not
// match, and for NaN or infinity in the input or the solution; or what the check point returned.
// Thread-safe for distinct matrices.
#pragma once

#include "Bedrock/Numerics/Matrices/CheckPoint.h"
#include "Bedrock/Numerics/Matrices/Matrix.h"

// P a = L U, by Crout's method with partial pivoting. L includes the diagonal; that of U is an implied 1.
// `pivots` must hold numRows() entries already; step j exchanged the rows j and pivots[j].
Err LUDecomp(Matrix* a, Arr<int>* pivots, const CheckPoint* checkPoint = nullptr);
Err solveLUPredecomposed(const Matrix& lu, const Arr<int>& pivots, const Arr<double>& b, Arr<double>* x);
// For square systems. Shapes that do not match are a fatal diagnostic.
Err solveLU(Matrix* a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint = nullptr);
Err solveLU(const Matrix& a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint = nullptr);

// a = L L^T, in the lower triangle; the upper one keeps its values. Degenerate means not positive definite.
Err Cholesky(Matrix* a, const CheckPoint* checkPoint = nullptr);
// Through the normal equations; `x` must not be `b`. The first finds the least-squares solution and needs at
// least as many rows as columns; the second finds the solution of least norm and needs at most as many.
Err lsqNormalEqs(const Matrix& a, const Arr<double>& b, Arr<double>* x,
                 const CheckPoint* checkPoint = nullptr);
Err solveNormalEqs(const Matrix& a, const Arr<double>& b, Arr<double>* x,
                   const CheckPoint* checkPoint = nullptr);

// A column counts as dependent on others if what is independent of them has less than 1e-9 of a squared norm:
// that of the largest column, or its own, whatever the units of the columns. ForPoints is like ByOwnColumn,
// but takes what is below 1e-6 for the inaccuracy of coordinates. So a plane through one wall does not tilt.
enum class RankTest { ByLargestColumn, ByOwnColumn, ForPoints };

// The next two use a complete orthogonal decomposition, and accept any shape and rank.

// Finds the least-squares solution of least norm. `pivots` (the column exchanges) and `rank` may be null. A
// `b` of the wrong length is a fatal diagnostic. The default rank test is for coordinates only: it may drop a
// column of which less than 1e-6 is independent. For other quantities, pass RankTest::ByOwnColumn.
Err lsqCompleteQR(Matrix* a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint = nullptr,
                  Arr<int>* pivots = nullptr, int* rank = nullptr, RankTest rankTest = RankTest::ForPoints);
Err lsqCompleteQR(const Matrix& a, const Arr<double>& b, Arr<double>* x,
                  const CheckPoint* checkPoint = nullptr, Arr<int>* pivots = nullptr, int* rank = nullptr,
                  RankTest rankTest = RankTest::ForPoints);
// Makes `q` orthogonal: its first `rank` columns span the columns of `a`, the others their complement. The
// rank is that by the largest column: diag(1, 2e-5) has rank 1.
Err rangeAndComplement(Matrix* a, Matrix* q, int* rank, const CheckPoint* checkPoint = nullptr);
Err rangeAndComplement(const Matrix& a, Matrix* q, int* rank, const CheckPoint* checkPoint = nullptr);

// Chooses LU or the normal equations by the shape, and falls back on lsqCompleteQR if the matrix is singular;
// `usedLeastSquares`, if given, receives whether it did. `x` may be `b` only for a square matrix. The
// fallback is for coordinates only: for other quantities, call lsqCompleteQR with RankTest::ByOwnColumn.
Err solveOrLsq(Matrix* a, const Arr<double>& b, Arr<double>* x, bool* usedLeastSquares = nullptr,
               const CheckPoint* checkPoint = nullptr);
Err solveOrLsq(const Matrix& a, const Arr<double>& b, Arr<double>* x, bool* usedLeastSquares = nullptr,
               const CheckPoint* checkPoint = nullptr);
