/*
 * Compares, wraps and clamps single numbers, so that rounding errors do not become wrong branches
 * or NaN. The angle and parameter functions rest on `putInRange`: `angleBetween` wraps its
 * differences through `normalizedAngle`, and `findClosestCyclicParam` uses the wrapped offset as a
 * cyclic distance. Arguments outside a domain lead to a warning and a usable fallback value
 * instead of an error code.
 */
#include "Bedrock/Geometry/Vectors/Scalars.h"

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>
#include <climits>

bool falmostEqual(float a, float b) {
    const float sum = std::fabs(a) + std::fabs(b);
    const float difference = std::fabs(a - b);
    // With an infinite argument both sides of `<=` are infinite and compare as true; only the
    // finiteness test rejects that.
    return sum < Tolerance::FloatRelative ||
           (difference <= Tolerance::FloatRelative * sum && std::isfinite(difference));
}

double modDoubles(double a, double b) {
    if (std::fabs(b) <= Tolerance::Length) return a;
    const double quotient = a / b;
    // 0.3 / 0.1 comes out just below 3; moved 1e-9 away from zero it truncates to 3, which leaves
    // about 0 instead of 0.1.
    return a - std::trunc(quotient + std::copysign(Tolerance::Relative, quotient)) * b;
}

void reportMathProblem() {
    dbgWarn("Invalid argument passed into 'safeSqrt', 'safeAcos', 'safeAsin' or 'safeLong'");
}

double safeSqrt(double x) {
    if (std::isfinite(x) && x >= 0) return std::sqrt(x);
    if (!std::isfinite(x) || x < -Tolerance::Length) reportMathProblem();
    return 0;
}

double safeAcos(double x) {
    // The negated comparison is also true for NaN, which is thereby reported.
    if (!(std::fabs(x) <= 1 + Tolerance::Relative)) reportMathProblem();
    return std::acos(x < 1 ? std::max(x, -1.0) : 1.0);
}

double putInRange(double x, double center, double period, int* shifts, bool* onBoundary) {
    if (shifts) *shifts = 0;
    if (onBoundary) *onBoundary = false;
    if (!(period > Tolerance::Length)) return warnAndReturn(x, "Invalid input for putInRange.");

    const double low = center - period / 2;
    const double high = center + period / 2;
    double periods = 0;
    if (x < low) periods = std::floor((low - x) / period) + 1;
    if (x >= high) periods = -(std::floor((x - high) / period) + 1);
    // For the range [0, 4), x = -4 gives floor(4 / 4) + 1 = 2 periods and lands on 4, the open
    // end; one period less gives 0.
    if (x + periods * period >= high) periods -= 1; // x lay whole periods below `low`
    const double shifted = x + periods * period;

    const bool fitsInt = periods >= INT_MIN && periods <= INT_MAX;
    if (shifts && !fitsInt) dbgWarn("Shift count exceeds limits of int type; result will be incorrect.");
    if (onBoundary) *onBoundary = almostEqual(shifted, low) || almostEqual(shifted, high);
    if (shifted > high + Tolerance::Length || shifted < low - Tolerance::Length)
        return warnAndReturn(center, "Failed to put number into range.\n");
    if (shifts && fitsInt) *shifts = int(periods);
    // Adding -1e-17 to TwoPi rounds to TwoPi, so the step back above leaves -1e-17; `max` lifts it
    // to `low`.
    return std::max(shifted, low);
}

bool angleBetween(double start, double end, double angle, double tolerance) {
    if (almostEqual(start, 0) && almostEqual(end, TwoPi)) return true;
    const double span = normalizedAngle(end - start);
    const double fromStart = normalizedAngle(angle - start);
    if (fromStart >= -tolerance && fromStart <= span + tolerance) return true;
    // For the arc 1 to 2, angle 0.9999995 and tolerance 1e-6, `fromStart` is 5e-7 below TwoPi;
    // adding the tolerance wraps it to 5e-7, which is inside.
    return normalizedAngle(fromStart + tolerance) <= span; // just before the start
}

int findClosestCyclicParam(double param, const Arr<double>* params, double period) {
    int closest = -1;
    double smallest = HUGE_VAL;
    for (int i = 0; params && i < params->size(); ++i) {
        const double distance = std::fabs(putInRange((*params)[i] - param, 0, period));
        // The strict comparison keeps the first of equally near elements, and its negation skips a
        // NaN distance.
        if (!(distance < smallest)) continue;
        smallest = distance;
        closest = i;
    }
    return closest;
}

void sortDoubleArr(Arr<double>* values) {
    if (values) std::sort(values->begin(), values->end(), isLessWithNanLast);
}
