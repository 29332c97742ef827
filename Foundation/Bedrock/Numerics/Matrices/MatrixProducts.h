// Products of matrices and vectors, and orthonormal bases. Sums run in index order.
#pragma once

#include "Bedrock/Numerics/Matrices/CheckPoint.h"
#include "Bedrock/Numerics/Matrices/Matrix.h"

inline double dotProduct(const double* a, const double* b, int n) {
    double sum = 0;
    for (int i = 0; i < n; ++i) sum += a[i] * b[i];
    return sum;
}
// out = x + s (x . y) y; `out` may be `x`. `dot`, if given, receives x . y.
void outerProduct(const double* x, const double* y, int n, double s, double* out, double* dot = nullptr);

bool allFinite(const Arr<double>& values);
// Returns NaN if an element is NaN, and 0 for an empty matrix.
double largestMagnitude(const Matrix& a);

// These return InvalidInput if the shapes do not match, or the output is null or one of the inputs.
Err matVecMult(const Matrix& a, const Arr<double>& v, Arr<double>* out);
Err vecMatMult(const Arr<double>& v, const Matrix& a, Arr<double>* out);
Err matrixMult(const Matrix& a, const Matrix& b, Matrix* c, const CheckPoint* checkPoint = nullptr);

// A basis is a matrix with orthonormal rows. Vectors, also `out`, must hold basis.numCols() values already;
// an Arr that does not is a fatal diagnostic.

// Removes from `v` its components along the basis. `out` may be `v`.
Err projectPerpToBasis(const Matrix& basis, const Arr<double>& v, Arr<double>* out);
Err projectPerpToBasis(const Matrix& basis, const double* v, double* out);
// Appends the normalized remainder of `v`. Returns Degenerate if there is none, InvalidInput if it is not
// finite.
Err addToBasis(const Arr<double>& v, Matrix* basis);
Err addToBasis(const double* v, Matrix* basis);
// Makes the rows orthonormal in their order (modified Gram-Schmidt). Deletes each row whose remainder is at
// most 1e-9 times the largest magnitude in the matrix. Returns InvalidInput for NaN or infinity.
Err orthogonalizeRows(Matrix* a, const CheckPoint* checkPoint = nullptr);
