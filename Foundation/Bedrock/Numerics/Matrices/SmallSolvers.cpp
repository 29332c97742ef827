/*
 * Solves two small problems in closed form or by direct elimination, without a Matrix. The metric
 * function takes the eigenvalues of a 2 x 2 array from its trace and determinant. The tridiagonal
 * solver eliminates downwards in the caller's arrays, then substitutes upwards, and reuses entries
 * that have become zero to hold the fill of a cyclic system.
 */
#include "Bedrock/Numerics/Matrices/SmallSolvers.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

#include <algorithm>

namespace {

// The limit is absolute, so a system scaled down far enough is refused. The second test is for
// infinity; NaN already fails the first.
bool isUsablePivot(double pivot) { return std::fabs(pivot) >= 1e-13 && std::isfinite(pivot); }

void subtractMultiple(double* target, double factor, const double* source) {
    vecLinCom(1, target, -factor, source, target);
}

} // namespace

Err getMinMaxSurfScaleAtPoint(const double metric[2][2], double* minScale, double* maxScale) {
    if (minScale) *minScale = 0;
    if (maxScale) *maxScale = 0;
    if (!metric || (!minScale && !maxScale))
        return warnAndReturn(Err::InvalidInput, "Invalid input for getMinMaxSurfScaleAtPoint.");

    // For the metric {{4, 0}, {0, 9}} the trace is 13, the determinant 36 and the discriminant 25.
    // The larger eigenvalue is (5 + 13) / 2 = 9, which gives the scales 2 and 3.
    double trace = metric[0][0] + metric[1][1];
    if (trace <= -Tolerance::Length)
        return warnAndReturn(Err::InvalidInput,
                             "getMinMaxSurfScaleAtPoint: trace of input metric is negative.");
    if (trace < Tolerance::Length) trace = 0;

    double determinant = metric[0][0] * metric[1][1] - metric[1][0] * metric[0][1];
    if (!std::isfinite(determinant) || determinant <= -Tolerance::Length)
        return warnAndReturn(Err::InvalidInput,
                             "getMinMaxSurfScaleAtPoint: determinant of input metric is invalid.");
    determinant = std::max(determinant, 0.0);

    const double discriminant = trace * trace - 4 * determinant;
    // A symmetric metric has no negative discriminant except by rounding, which grows with the
    // squared trace, and so does the tolerance.
    if (!std::isfinite(discriminant) || discriminant <= -Tolerance::Length * std::max(trace * trace, 1.0))
        return warnAndReturn(Err::InvalidInput,
                             "getMinMaxSurfScaleAtPoint: discriminant of input metric is invalid.");

    const double largest = (std::sqrt(std::max(discriminant, 0.0)) + trace) * 0.5;
    // The eigenvalues multiply to the determinant. Dividing avoids subtracting two nearly equal
    // numbers, which would lose digits of a small one.
    if (minScale && largest > Tolerance::Length) *minScale = std::sqrt(determinant / largest);
    if (maxScale) *maxScale = std::sqrt(largest);
    return Err::Success;
}

// In a cyclic system the elimination fills the last column and the last row. lower[i] then holds row i's
// entry in the last column, and upper[last] the last row's entry in column i, until they merge with the band.
bool solve3DiagoLin(Arr<double>& diagonal, Arr<double>& upper, Arr<double>& lower, bool isOpen,
                    Arr<double[3]>& r) {
    const int n = diagonal.size();
    // With two cyclic rows the wrapped entries would fall on the band itself, and hasFill would
    // skip them.
    if (n < (isOpen ? 1 : 3) || upper.size() < n || lower.size() < n || r.size() < n) return false;
    const int last = n - 1;
    const auto hasFill = [&](int row) { return !isOpen && row < last - 1; };

    for (int i = 0; i < last; ++i) {
        if (!isUsablePivot(diagonal[i])) return false;
        const double inverse = 1 / diagonal[i];
        upper[i] *= inverse;
        vecScale(inverse, r[i], r[i]);
        subtractMultiple(r[i + 1], lower[i + 1], r[i]);
        diagonal[i + 1] -= upper[i] * lower[i + 1];
        if (!hasFill(i)) continue;

        lower[i] *= inverse;
        // The entry below the pivot has served as multiplier and is now eliminated, so its place
        // takes row i + 1's fill. Hence this must follow the two updates above.
        lower[i + 1] *= -lower[i];
        diagonal[last] -= upper[last] * lower[i];
        subtractMultiple(r[last], upper[last], r[i]);
        upper[last] *= -upper[i];
        if (hasFill(i + 1)) continue;
        // In the row before the last, the last column is the upper band, so the fill joins it. For
        // 2 on the diagonal and 1 elsewhere, n = 3, upper[1] and lower[2] both become 1 - 0.5 =
        // 0.5.
        upper[i + 1] += lower[i + 1];
        lower[last] += upper[last];
    }
    if (!isUsablePivot(diagonal[last])) return false;
    vecScale(1 / diagonal[last], r[last], r[last]);
    for (int i = last - 1; i >= 0; --i) {
        subtractMultiple(r[i], upper[i], r[i + 1]);
        // The row next to the last has no separate fill: its entry was merged into upper[i].
        if (hasFill(i)) subtractMultiple(r[i], lower[i], r[last]);
    }
    return std::all_of(r.begin(), r.begin() + n, [](const double* x) { return XYZ(x).isFinite(); });
}
