// LU, Cholesky and the normal equations. The orthogonal decomposition is in CompleteQR.cpp.
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"
#include "Bedrock/Numerics/Matrices/MatrixProducts.h"

#include <algorithm>

namespace {

// The substitutions run on through overflow or a division by 0; the infinity or NaN that results
// is caught here at the end.
Err resultFor(const Arr<double>& solution) { return allFinite(solution) ? Err::Success : Err::InvalidInput; }

// Computes column j of L. Returns the first row with the largest magnitude; NaN counts as largest.
int reduceColumn(Matrix& a, int j, double* scratch) {
    // The part of column j above the diagonal belongs to U. The copy lays it out contiguously, so
    // that dotProduct can multiply it with the start of each row, which holds L.
    for (int k = 0; k < j; ++k) scratch[k] = a(k, j);
    int pivotRow = j;
    for (int i = j; i < a.numRows(); ++i) {
        a(i, j) -= dotProduct(a[i], scratch, j);
        // Both elements compared are already reduced, since pivotRow never exceeds i. A NaN wins,
        // so that LUDecomp sees it as the pivot.
        if (isLessWithNanLast(std::fabs(a(pivotRow, j)), std::fabs(a(i, j)))) pivotRow = i;
    }
    return pivotRow;
}

// Computes row j of U. The sums of all columns advance together, so that memory is read by rows.
void reduceRow(Matrix& a, int j, double* sums) {
    const int n = a.numCols();
    double* const row = a[j];
    std::fill(sums + j + 1, sums + n, 0.0);
    for (int k = 0; k < j; ++k) {
        const double* const above = a[k];
        const double factor = row[k];
        for (int c = j + 1; c < n; ++c) sums[c] += factor * above[c];
    }
    // row[j] is the pivot, so the rows must be exchanged before this call. LUDecomp has already
    // refused one too close to 0.
    const double inverse = 1 / row[j];
    for (int c = j + 1; c < n; ++c) row[c] = (row[c] - sums[c]) * inverse;
}

// Solves lower * y = x in place, reading only the lower triangle and the diagonal. It serves the L
// of both LUDecomp and Cholesky.
void substituteForward(const Matrix& lower, Arr<double>& x) {
    for (int i = 0; i < x.size(); ++i) x[i] = (x[i] - dotProduct(lower[i], x.data(), i)) / lower(i, i);
}

// Solves normal * x = x in place; only the lower triangle of `normal` counts.
Err solveByCholesky(Matrix& normal, Arr<double>& x, const CheckPoint* checkPoint) {
    if (const Err err = Cholesky(&normal, checkPoint); failed(err)) return err;
    substituteForward(normal, x);
    // Solves with the transpose of L. As the upper triangle does not hold it, column i is read
    // downwards instead.
    for (int i = x.size() - 1; i >= 0; --i) {
        double sum = 0;
        for (int k = i + 1; k < x.size(); ++k) sum += normal(k, i) * x[k];
        x[i] = (x[i] - sum) / normal(i, i);
    }
    return resultFor(x);
}

Err solveByShape(const Matrix& a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint) {
    // `a` is a constant reference, so this picks the solveLU that copies. solveOrLsq needs the
    // matrix unchanged for its fallback.
    if (a.numRows() == a.numCols()) return solveLU(a, b, x, checkPoint);
    return a.numRows() < a.numCols() ? solveNormalEqs(a, b, x, checkPoint)
                                     : lsqNormalEqs(a, b, x, checkPoint);
}

} // namespace

Err LUDecomp(Matrix* a, Arr<int>* pivots, const CheckPoint* checkPoint) {
    // Extra pivot entries are accepted here, but solveLUPredecomposed takes exactly as many as
    // there are rows.
    if (!a || !pivots || a->numRows() != a->numCols() || pivots->size() < a->numRows())
        return Err::InvalidInput;
    // Measured before the factors overwrite the matrix. If the largest element is 1000, a pivot of
    // 1e-6 or less counts as zero.
    const double zeroPivot = Tolerance::Relative * largestMagnitude(*a);
    if (!std::isfinite(zeroPivot)) return Err::InvalidInput;
    Arr<double> scratch(a->numRows());
    // For rows (2, 3) and (4, 8), step 0 picks row 1 and exchanges, then divides 8 by 4 to get 2
    // in U. Step 1 reduces 3 to 3 - 2 * 2 = -1. The matrix then holds (4, 2) and (2, -1), and
    // `pivots` 1 and 1.
    for (int j = 0; j < a->numRows(); ++j) {
        const int pivotRow = reduceColumn(*a, j, scratch.data());
        const double pivot = std::fabs((*a)(pivotRow, j));
        // Must come before the next test: a NaN compares false there and would pass as a good
        // pivot.
        if (!std::isfinite(pivot)) return Err::InvalidInput;
        if (pivot <= zeroPivot) return Err::Degenerate;
        // Whole rows are exchanged, including the finished part of L, so that the factors stay
        // consistent with `pivots`.
        a->swapRows(j, pivotRow);
        (*pivots)[j] = pivotRow;
        reduceRow(*a, j, scratch.data());
        if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
    }
    return Err::Success;
}

Err solveLUPredecomposed(const Matrix& lu, const Arr<int>& pivots, const Arr<double>& b, Arr<double>* x) {
    // A refused call thus leaves no old solution behind. If `x` is `b`, it holds the input and
    // must stay.
    if (x && !isAnyNull(b) && x != &b) x->clear();
    if (!x || isAnyNull(lu, pivots, b))
        return warnAndReturn(Err::InvalidInput, "Invalid input for solveLUPredecomposed.");
    const int n = lu.numRows();
    const bool arePivotsRows = std::ranges::all_of(pivots, [&](int row) { return row >= 0 && row < n; });
    if (b.size() != n || pivots.size() != n || lu.numCols() != n || !arePivotsRows)
        return warnAndReturn(Err::InvalidInput, "Invalid input for Matrix::invert.");

    if (x != &b) x->concat(b);
    double* const values = x->data();
    // Repeats the exchanges of LUDecomp in the same order, as each acts on the result of those
    // before. With the factors (4, 2), (2, -1) and pivots 1, 1, the right side (5, 12) becomes
    // (12, 5), forward substitution gives (3, 1), and the loop below (1, 1).
    for (int i = 0; i < n; ++i) std::swap(values[i], values[pivots[i]]);
    substituteForward(lu, *x);
    // Starts at n - 2 because the diagonal of U is an implied 1, which leaves the last value
    // solved already.
    for (int i = n - 2; i >= 0; --i) values[i] -= dotProduct(lu[i] + i + 1, values + i + 1, n - i - 1);
    return resultFor(*x);
}

Err solveLU(Matrix* a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint) {
    if (!a || !x || a->numRows() != a->numCols() || b.size() != a->numRows())
        return assertAndReturn(Err::InvalidInput);
    Arr<int> pivots(a->numRows());
    // If this fails, `x` has not been touched. So when `x` is `b`, solveOrLsq can still use the
    // right-hand side.
    const Err err = LUDecomp(a, &pivots, checkPoint);
    return failed(err) ? err : solveLUPredecomposed(*a, pivots, b, x);
}

Err solveLU(const Matrix& a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint) {
    Matrix copy = a;
    return solveLU(&copy, b, x, checkPoint);
}

Err Cholesky(Matrix* a, const CheckPoint* checkPoint) {
    if (!a || a->numRows() != a->numCols()) return Err::InvalidInput;
    const int n = a->numRows();
    // Signs need no care: the largest element of a positive definite matrix lies on its diagonal
    // and is positive.
    double largest = 0;
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) largest = std::max(largest, (*a)(i, j));

    for (int j = 0; j < n; ++j) {
        double* const row = (*a)[j];
        // What the earlier columns leave of the diagonal element. For rows (4, 2) and (2, 5), L
        // gets 2, then 2 / 2 = 1, and the remainder 5 - 1 = 4 gives 2. For (1, 2) and (2, 1) it is
        // 1 - 4 = -3, hence Degenerate.
        const double remainder = row[j] - dotProduct(row, row, j);
        // std::max passes over a NaN, which shows up only in the remainder. An infinite `largest`
        // must be caught here, or the next test would report Degenerate.
        if (!std::isfinite(remainder) || std::isinf(largest)) return Err::InvalidInput;
        if (remainder <= Tolerance::Relative * largest) return Err::Degenerate;
        row[j] = std::sqrt(remainder);
        for (int i = j + 1; i < n; ++i)
            (*a)(i, j) = ((*a)(i, j) - dotProduct((*a)[i], row, j)) * (1 / row[j]);
        if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
    }
    return Err::Success;
}

Err lsqNormalEqs(const Matrix& a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint) {
    // `x` receives the transpose of a times b, the right-hand side of the normal equations, and is
    // later solved in place.
    if (a.numRows() < a.numCols() || failed(vecMatMult(b, a, x))) return Err::InvalidInput;
    Matrix normal(a.numCols(), a.numCols());
    for (int i = 0; i < a.numCols(); ++i) {
        double* const sums = normal[i];
        // Adds up the lower triangle of the transpose of a times a, one row of `a` at a time; the
        // += needs a new Matrix to start at zero. Rows (1, 0), (1, 1), (1, 2) with b = (1, 3, 5)
        // give 3, 3, 5 and the right side (9, 13), so x = (1, 2).
        for (int k = 0; k < a.numRows(); ++k) {
            const double* const row = a[k];
            for (int j = 0; j <= i; ++j) sums[j] += row[j] * row[i];
        }
        if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
    }
    return solveByCholesky(normal, *x, checkPoint);
}

Err solveNormalEqs(const Matrix& a, const Arr<double>& b, Arr<double>* x, const CheckPoint* checkPoint) {
    // `x` is resized before `b` is read, which is why the two must differ.
    if (b.size() != a.numRows() || !x || x == &b || a.numRows() > a.numCols()) return Err::InvalidInput;
    x->resize(a.numCols());
    Matrix normal(a.numRows(), a.numRows());
    for (int i = 0; i < a.numRows(); ++i)
        for (int j = 0; j <= i; ++j) normal(i, j) = dotProduct(a[j], a[i], a.numCols());
    // The solution is a combination of the rows of `a`, which makes its norm the least; these are
    // the factors. For the single row (3, 4) and b = 50, the normal matrix is 25, the weight 2 and
    // x = (6, 8).
    Arr<double> weights = b;
    if (const Err err = solveByCholesky(normal, weights, checkPoint); failed(err)) return err;
    vecMatMult(weights, a, x);
    // Finite weights can still overflow in the product, so the result is checked once more.
    return resultFor(*x);
}

Err solveOrLsq(Matrix* a, const Arr<double>& b, Arr<double>* x, bool* usedLeastSquares,
               const CheckPoint* checkPoint) {
    if (!a || !x) return Err::InvalidInput;
    // Works on copies, so `a` keeps its values unless the fallback below decomposes it in place.
    const Err err = solveByShape(*a, b, x, checkPoint);
    // Tells that the fallback was tried, even if it then fails itself.
    if (usedLeastSquares) *usedLeastSquares = err == Err::Degenerate;
    return err == Err::Degenerate ? lsqCompleteQR(a, b, x, checkPoint) : err;
}

Err solveOrLsq(const Matrix& a, const Arr<double>& b, Arr<double>* x, bool* usedLeastSquares,
               const CheckPoint* checkPoint) {
    Matrix copy = a;
    return solveOrLsq(&copy, b, x, usedLeastSquares, checkPoint);
}
