/*
 * Finds the principal axes of points by diagonalizing their 3 x 3 scatter matrix with Jacobi
 * rotations. A fit takes the centroid, sums the products of the offsets from it, lets cyclicJacobi
 * turn that matrix into a diagonal of eigenvalues, and sorts these together with the columns of
 * the vectors. The line fit asks for descending order, so the first axis is the direction in which
 * the points spread most. Eigenvectors and eigenvalues get their defaults before the input is
 * checked, so they are defined after an early return too.
 */
#include "Bedrock/Numerics/Fitting/EigenFit.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Bedrock/Numerics/Matrices/MatrixProducts.h"

#include <algorithm>

namespace {

constexpr double NegligibleElement = 1e-13;
// Limits a sum of squares, so it corresponds to off-diagonal elements of about 1e-16. A sweep that
// meets only negligible elements sets them all to exact zeros and passes too.
constexpr double ConvergedSquareSum = 1e-32;
constexpr int MaxSweepsOfFit = 40;

// Makes a(p, q) zero.
void rotate(Matrix& a, Matrix& vectors, int n, int p, int q) {
    const double element = a(p, q);
    a(p, q) = a(q, p) = 0;
    // A negligible element is dropped without a rotation. NaN fails this comparison and so spreads
    // to the diagonal, where offDiagonalSquareSum detects it.
    if (std::fabs(element) <= NegligibleElement) return;
    const double theta = (a(q, q) - a(p, p)) / (2 * element);
    // The smaller root of t * t + 2 * theta * t - 1 = 0, which keeps the angle within 45 degrees.
    // For the block {2, 1; 1, 2} theta is 0 and the tangent -1, so the diagonal becomes 3 and 1.
    const double tangent = (theta > 0 ? 1 : -1) / (std::fabs(theta) + std::sqrt(theta * theta + 1));
    const double cosine = 1 / std::sqrt(tangent * tangent + 1);
    const double sine = tangent * cosine;
    const auto turn = [&](double* row) {
        const double atP = row[p];
        row[p] = cosine * atP - sine * row[q];
        row[q] = cosine * row[q] + sine * atP;
    };

    a(p, p) -= tangent * element;
    a(q, q) += tangent * element;
    for (int r = 0; r < n; ++r) {
        turn(vectors[r]);
        if (r == p || r == q) continue;
        // Row r gets its new elements p and q here, and rows p and q take theirs from it by
        // symmetry. Rows p and q themselves are skipped, because the block they share is final by
        // now.
        turn(a[r]);
        a(p, r) = a(r, p);
        a(q, r) = a(r, q);
    }
}

// Returns NaN if the diagonal is not finite.
double offDiagonalSquareSum(const Matrix& a, int n) {
    double sum = 0;
    for (int i = 0; i < n; ++i) {
        if (!std::isfinite(a(i, i))) return NAN;
        for (int j = 0; j < n; ++j)
            if (j != i) sum += a(i, j) * a(i, j);
    }
    return sum;
}

Matrix scatterAbout(const XYZ& center, const ConstVecAccessor<double[3]>& points) {
    Matrix scatter(3, 3);
    for (int k = 0; k < points.size(); ++k) {
        // Offsets of (1, 0, 0) and (-1, 0, 0) add up to scatter(0, 0) = 2, the sum of the squared
        // distances along x.
        const XYZ offset = XYZ(points[k]) - center;
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j) scatter(i, j) += offset[i] * offset[j];
    }
    return scatter;
}

} // namespace

int cyclicJacobi(Matrix& a, Matrix& vectors, int n, int maxSweeps) {
    if (n > std::min({a.numRows(), a.numCols(), vectors.numRows(), vectors.numCols()}))
        return assertAndReturn(1);
    for (int i = 0; i < n; ++i)
        for (int j = 0; j < n; ++j) vectors(i, j) = i == j;
    for (int sweep = 1;; ++sweep) {
        for (int p = 0; p < n; ++p)
            for (int q = p + 1; q < n; ++q) rotate(a, vectors, n, p, q);
        const double remainder = offDiagonalSquareSum(a, n);
        // The limit is tested before convergence, so a matrix that converges only in sweep
        // maxSweeps still gives 1. With a limit of 40, sweep 39 is the last that can succeed.
        if (sweep >= maxSweeps || std::isnan(remainder)) return 1;
        if (remainder <= ConvergedSquareSum) return 0;
    }
}

Err eigenSort(Arr<double>& values, Matrix& vectors, int n, EigenSortOrder order) {
    if (order == EigenSortNone) return Err::Success;
    if (vectors.numRows() != n || vectors.numCols() != n || values.size() != n)
        return warnAndReturn(Err::InvalidInput, "Invalid input dimension for eigenSort.");
    for (int i = 0; i + 1 < n; ++i) {
        // Selection sort, which moves each value with its column. The comparisons include
        // equality, so best moves on to the last of equal values.
        int best = i;
        for (int j = i + 1; j < n; ++j)
            if (order == EigenSortAscending ? values[best] >= values[j] : values[j] >= values[best]) best = j;
        std::swap(values[i], values[best]);
        vectors.swapCols(i, best);
    }
    return Err::Success;
}

double approxDistSqToEigenPlane(double eigenvalue, int numPoints) {
    if (numPoints <= 0) return warnAndReturn(0.0, "Invalid input for approxDistSqToEigenPlane.");
    // Rounding can leave a slightly negative eigenvalue, hence the absolute value. A sum of 2 over
    // 4 points gives 0.5.
    return std::fabs(eigenvalue / numPoints);
}

Err computeEigenMatrixForLeastSquaresFit(const ConstVecAccessor<double[3]>& points, EigenSortOrder order,
                                         bool vectorsAsColumns, double centroid[3], Matrix* eigenvectors,
                                         Arr<double>* eigenvalues) {
    if (eigenvectors) eigenvectors->makeIdentity();
    if (eigenvalues) eigenvalues->clear();
    const int count = points.size();
    if (count < 1)
        return warnAndReturn(Err::InvalidInput, "No points for computeEigenMatrixForLeastSquaresFit.");
    if (eigenvectors && (eigenvectors->numRows() != 3 || eigenvectors->numCols() != 3))
        return warnAndReturn(Err::InvalidInput, "Invalid matrix dimensions.");

    XYZ center;
    for (int k = 0; k < count; ++k) center += XYZ(points[k]);
    center *= 1.0 / count;
    center.copyTo(centroid);

    Arr<double> ownValues;
    Arr<double>& values = eigenvalues ? *eigenvalues : ownValues;
    // Sized before the return for coincident points, so that the caller gets three values in that
    // case as well.
    values.resize(3);
    Matrix scatter = scatterAbout(center, points);
    if (largestMagnitude(scatter) < Tolerance::Length) return Err::Success;

    Matrix vectors(3, 3);
    if (cyclicJacobi(scatter, vectors, 3, MaxSweepsOfFit) != 0) return Err::Failure;
    for (int k = 0; k < 3; ++k) {
        values[k] = scatter(k, k);
        if (values[k] <= -Tolerance::Length &&
            approxDistSqToEigenPlane(values[k], count) <= Tolerance::LengthSquared)
            return warnAndReturn(Err::Failure, "Negative eigenvalue for least-squares fit!");
        // In exact arithmetic a scatter matrix has no negative eigenvalue, so callers may rely on
        // values of at least 0.
        values[k] = std::max(values[k], 0.0);
    }
    eigenSort(values, vectors, 3, order);
    // cyclicJacobi delivers the vectors as columns, so the row form is the transpose.
    for (int i = 0; eigenvectors && i < 3; ++i)
        for (int j = 0; j < 3; ++j) (*eigenvectors)(i, j) = vectorsAsColumns ? vectors(i, j) : vectors(j, i);
    return Err::Success;
}

Err findLeastSquaresLineOfPoints(const ConstVecAccessor<double[3]>& points, double origin[3],
                                 double direction[3]) {
    XYZ::zero().copyTo(origin);
    XYZ::zero().copyTo(direction);
    if (points.size() <= 0)
        return warnAndReturn(Err::InvalidInput, "Invalid input for findLeastSquaresLineOfPoints.");
    // The fit writes its centroid before it can fail in the decomposition. A local one keeps
    // origin at zero then.
    XYZ centroid;
    Matrix axes(3, 3);
    if (failed(computeEigenMatrixForLeastSquaresFit(points, EigenSortDescending, /*vectorsAsColumns=*/false,
                                                    centroid, &axes, nullptr)))
        return Err::Failure;
    centroid.copyTo(origin);
    XYZ(axes[0]).copyTo(direction);
    return Err::Success;
}
