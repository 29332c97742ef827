// Eigenvalues of small symmetric matrices, and the principal axes of a set of points.
#pragma once

#include "Bedrock/Core/Containers/VecAccessor.h"
#include "Bedrock/Numerics/Matrices/Matrix.h"

enum EigenSortOrder : int { EigenSortNone, EigenSortAscending, EigenSortDescending };

// Diagonalizes the leading n x n block of the symmetric `a` in place. Column k of `vectors`, which must be as
// large, receives the unit eigenvector of a(k, k). Returns 0 if that took fewer than `maxSweeps` sweeps,
// else 1.
int cyclicJacobi(Matrix& a, Matrix& vectors, int n, int maxSweeps);

// Reorders n eigenvalues with their columns. Of equal values the later one comes first.
Err eigenSort(Arr<double>& values, Matrix& vectors, int n, EigenSortOrder order);

// Returns the mean squared distance of the points from the plane through their centroid that is normal to the
// eigenvalue's vector.
double approxDistSqToEigenPlane(double eigenvalue, int numPoints);

// Decomposes the scatter matrix of the points about their centroid; the eigenvalues are sums of squared
// distances. Each output may be null; `eigenvectors` must be 3 x 3, and receives them as rows unless
// `vectorsAsColumns`. Coincident points give zeros and the identity. Returns InvalidInput without points,
// Failure for NaN or infinity.
Err computeEigenMatrixForLeastSquaresFit(const ConstVecAccessor<double[3]>& points, EigenSortOrder order,
                                         bool vectorsAsColumns, double centroid[3], Matrix* eigenvectors,
                                         Arr<double>* eigenvalues);

// Finds the centroid and the unit direction of the best line. Each output may be null, and is zero after a
// failure.
Err findLeastSquaresLineOfPoints(const ConstVecAccessor<double[3]>& points, double origin[3],
                                 double direction[3]);
