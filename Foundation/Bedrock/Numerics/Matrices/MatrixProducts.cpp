/*
 * Multiplies matrices and vectors and builds orthonormal rows by modified Gram-Schmidt. Both
 * addToBasis and orthogonalizeRows hand one row at a time to orthonormalizeRow, which relies on
 * the rows above it being orthonormal already. That row either becomes a unit vector or is
 * deleted, so the rows above stay a valid basis. The products with a matrix on the right add up
 * its rows, which reads each row in memory order.
 */
#include "Bedrock/Numerics/Matrices/MatrixProducts.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <algorithm>

namespace {

// Each step works on what the former ones left in `v`, not on the original vector, which limits
// the build-up of rounding errors. With v = (3, 4) and the row (1, 0), the product is 3 and (0, 4)
// remains. The rows must have unit length for this to hold.
void removeComponents(const Matrix& basis, int numRows, double* v) {
    for (int k = 0; k < numRows; ++k) outerProduct(v, basis[k], basis.numCols(), -1, v);
}

// Makes a row orthonormal to those above it. Deletes it and returns Degenerate if its remainder is too short.
Err orthonormalizeRow(Matrix& a, int row, double zeroSquare) {
    double* const values = a[row];
    removeComponents(a, row, values);
    const double square = dotProduct(values, values, a.numCols());
    // NaN compares false with the limit, so finiteness is tested first. Finite values such as
    // 1e200 also end here, because their square overflows.
    if (!std::isfinite(square) || square <= zeroSquare) {
        // This invalidates `values`; the code after it uses only `square`.
        a.deleteRow(row);
        return std::isfinite(square) ? Err::Degenerate : Err::InvalidInput;
    }
    const double factor = 1 / std::sqrt(square);
    for (int j = 0; j < a.numCols(); ++j) values[j] *= factor;
    return Err::Success;
}

// out = v^T a
void combineRows(const double* v, const Matrix& a, double* out) {
    // The output is cleared before the inputs are read, so it must not overlap them.
    std::fill_n(out, a.numCols(), 0.0);
    for (int i = 0; i < a.numRows(); ++i) {
        const double* const row = a[i];
        for (int j = 0; j < a.numCols(); ++j) out[j] += v[i] * row[j];
    }
}

} // namespace

void outerProduct(const double* x, const double* y, int n, double s, double* out, double* dot) {
    // The whole product is needed before the first write, since `out` may be `x`.
    const double product = dotProduct(x, y, n);
    for (int i = 0; i < n; ++i) out[i] = x[i] + (s * product) * y[i];
    if (dot) *dot = product;
}

bool allFinite(const Arr<double>& values) {
    return std::ranges::all_of(values, [](double value) { return std::isfinite(value); });
}

double largestMagnitude(const Matrix& a) {
    double largest = 0;
    // The comparison ranks NaN highest. Plain std::max would keep the old value when it meets NaN
    // and so lose it.
    for (int i = 0; i < a.numRows(); ++i)
        for (int j = 0; j < a.numCols(); ++j)
            largest = std::max(largest, std::fabs(a(i, j)), isLessWithNanLast);
    return largest;
}

Err matVecMult(const Matrix& a, const Arr<double>& v, Arr<double>* out) {
    if (v.size() != a.numCols() || !out || out == &v) return Err::InvalidInput;
    out->resize(a.numRows());
    for (int i = 0; i < a.numRows(); ++i) (*out)[i] = dotProduct(a[i], v.data(), v.size());
    return Err::Success;
}

Err vecMatMult(const Arr<double>& v, const Matrix& a, Arr<double>* out) {
    if (v.size() != a.numRows() || !out || out == &v) return Err::InvalidInput;
    out->resize(a.numCols());
    combineRows(v.data(), a, out->data());
    return Err::Success;
}

Err matrixMult(const Matrix& a, const Matrix& b, Matrix* c, const CheckPoint* checkPoint) {
    if (!c || c == &a || c == &b || a.numCols() != b.numRows()) return Err::InvalidInput;
    Err err = c->resize(a.numRows(), b.numCols());
    // If the check point stops the loop, `c` has its new size but only the rows up to here; the
    // rest are zeros.
    for (int i = 0; i < a.numRows() && !failed(err); ++i) {
        combineRows(a[i], b, (*c)[i]);
        err = passCheckPoint(checkPoint);
    }
    return err;
}

Err projectPerpToBasis(const Matrix& basis, const Arr<double>& v, Arr<double>* out) {
    if (v.size() != basis.numCols() || !out || out->size() < v.size())
        return assertAndReturn(Err::InvalidInput);
    return projectPerpToBasis(basis, v.data(), out->data());
}

Err projectPerpToBasis(const Matrix& basis, const double* v, double* out) {
    if (out != v) std::copy_n(v, basis.numCols(), out);
    removeComponents(basis, basis.numRows(), out);
    return Err::Success;
}

Err addToBasis(const Arr<double>& v, Matrix* basis) {
    if (v.size() != basis->numCols()) return assertAndReturn(Err::InvalidInput);
    const int row = basis->numRows();
    if (const Err err = basis->insertRow(row); failed(err)) return err;
    std::ranges::copy(v, (*basis)[row]);
    // The vector is appended as it is and reduced in place. If too little is left, the row is
    // deleted again and the basis has its former rows.
    return orthonormalizeRow(*basis, row, v.size() * Tolerance::LengthSquared);
}

Err addToBasis(const double* v, Matrix* basis) {
    return addToBasis(Arr<double>(v, basis->numCols()), basis); // `v` may be a row that the insertion moves
}

Err orthogonalizeRows(Matrix* a, const CheckPoint* checkPoint) {
    // Measured once, before rows are scaled to unit length. A zero matrix gives the limit 0, which
    // a zero row still meets, so all its rows go.
    const double zeroLength = Tolerance::Relative * largestMagnitude(*a);
    if (!std::isfinite(zeroLength)) return Err::InvalidInput;
    for (int row = 0; row < a->numRows();) {
        const Err outcome = orthonormalizeRow(*a, row, zeroLength * zeroLength);
        if (outcome == Err::InvalidInput) return outcome;
        // After a deletion the next row has moved to this index, so it stays. Rows (2, 0) and (4,
        // 0) leave just (1, 0).
        if (outcome == Err::Success) ++row;
        if (const Err err = passCheckPoint(checkPoint); failed(err)) return err;
    }
    return Err::Success;
}
