/*
 * Independent helpers for curves and their parameters: a parabola through three points, the cubic
 * Hermite basis, the search for a span, and tests of whether intervals overlap. They keep no
 * state. The output pointers of the two evaluators may be null, which skips that result.
 */
#include "Bedrock/Numerics/Analysis/GeomParamUtils.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <algorithm>

void eval3PointsParabola(double u0, double u1, double u2, double f0, double f1, double f2, double t,
                         double* value, double* firstDerivative, double* secondDerivative) {
    // Each denominator below is a product of two of these differences. A NaN among the parameters
    // fails the comparison as well.
    const auto areApart = [](double a, double b) { return std::fabs(a - b) > Tolerance::Length; };
    if (!areApart(u0, u1) || !areApart(u2, u1) || !areApart(u0, u2)) {
        for (double* const output : {value, firstDerivative, secondDerivative})
            if (output) *output = 0;
        return dbgWarn("Invalid input for eval3PointsParabola.");
    }
    // Lagrange's form. Through (0, 0), (1, 1) and (2, 4) the value at t = 3 is -3 + 12 = 9, and
    // the second derivative is -2 + 4 = 2 everywhere.
    const double d0 = (u0 - u2) * (u0 - u1), d1 = (u1 - u0) * (u1 - u2), d2 = (u2 - u0) * (u2 - u1);
    const double t0 = t - u0, t1 = t - u1, t2 = t - u2;
    if (value) *value = f0 * t1 * t2 / d0 + f1 * t0 * t2 / d1 + f2 * t0 * t1 / d2;
    if (firstDerivative) *firstDerivative = f0 * (t2 + t1) / d0 + f1 * (t2 + t0) / d1 + f2 * (t1 + t0) / d2;
    if (secondDerivative) *secondDerivative = 2 * f0 / d0 + 2 * f1 / d1 + 2 * f2 / d2;
}

void evalHermitePolynomials(double t, double h[4], double d1[4], double d2[4], double d3[4]) {
    const auto write = [](double* output, std::initializer_list<double> values) {
        if (output) std::ranges::copy(values, output);
    };
    const double s = 1 - t;
    const double startTangent = t * s * s;
    const double start = 2 * startTangent + s * s;
    write(h, {start, 1 - start, startTangent, -t * t * s});
    write(d1, {-6 * t * s, 6 * t * s, s - 3 * t * s, t - 3 * t * s});
    write(d2, {12 * t - 6, 6 - 12 * t, 6 * t - 4, 6 * t - 2});
    write(d3, {12, -12, 6, 6});
}

// The parameters must ascend. A `t` before the first or after the last of them gives the first or
// last span.
Err findSpanForParameter(double t, ParamSide side, const ConstVecAccessor<double>& params, int* span) {
    if (span) *span = 0;
    if (!span || std::isnan(t))
        return informAndReturn(Err::InvalidInput, "Invalid input for findSpanForParameter.");
    const int last = params.size() - 2;
    if (last < 0) return informAndReturn(Err::Failure, "GHermiteSpline::findSpanForParameter is confused.");

    int found = last / 2;
    // `high` can become -1 when the first span is passed; the division then rounds toward zero and
    // gives 0.
    for (int low = 0, high = last; low < high; found = int((Int64(low) + high) / 2)) {
        if (params[found] > t)
            high = found - 1;
        else if (t <= params[found + 1])
            break;
        else
            low = found + 1;
    }
    // On a shared parameter the loop may stop in either neighbour: for 0, 1, 2, 3 both t = 1 and t
    // = 2 give span 1. The side settles it, so t = 2 becomes 2 from the right and t = 1 becomes 0
    // from the left. This moves by one span at most.
    if (side == ParamSideRight && found < last && t > params[found + 1] - Tolerance::Length) ++found;
    if (side == ParamSideLeft && found > 0 && params[found] + Tolerance::Length > t) --found;
    *span = found;
    return Err::Success;
}

bool sortParams(double params[2]) {
    // Written so that a NaN leaves the pair as it is.
    if (!(params[0] > params[1])) return false;
    std::swap(params[0], params[1]);
    return true;
}

bool paramsOverlap(const double a[2], const double b[2]) {
    const auto [lowA, highA] = std::minmax(a[0], a[1]);
    const auto [lowB, highB] = std::minmax(b[0], b[1]);
    // Scales with the length of `a` alone, so swapping the arguments can change a borderline
    // answer. Intervals that just touch overlap.
    const double tolerance = (highA - lowA) * Tolerance::Relative;
    return highB >= lowA - tolerance && highA + tolerance >= lowB;
}

// Both intervals must ascend. The start of `b` is tried first and then its end, because `b` may
// reach into `a` from the previous period although its start lies beyond `a`. For a = [0, 1], b =
// [3, 6.5] and period 6, the start 3 is too high, but the end shifted to 0.5 lies inside.
bool cyclicParamsOverlap(const double a[2], const double b[2], double period) {
    const double tolerance = (a[1] - a[0]) * Tolerance::Relative;
    const double low = a[0] - tolerance, high = a[1] + tolerance, middle = (a[0] + a[1]) / 2;
    const double lengthB = b[1] - b[0];
    const double start = putInRange(b[0], middle, period);
    if (start <= high) return start + lengthB >= low;
    const double end = putInRange(b[1], middle, period);
    return end >= low && end - lengthB <= high;
}
