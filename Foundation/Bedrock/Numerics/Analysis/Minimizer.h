// Two minimizers that need no derivatives.
#pragma once

#include "Bedrock/Core/Values/Err.h"

inline constexpr double goldenRatioR = (2.23606797749978969641 - 1.0) * 0.5;
inline constexpr double goldenRatioC = 1 - goldenRatioR;

// Golden-section search for the minimum of a function of one variable.
class Minimizer {
public:
    virtual ~Minimizer() = default;
    virtual double evaluate(double x) = 0;

    // Returns the best point between `a` and `b` after exactly steps + 3 evaluations. The third argument is
    // ignored.
    double minimize(double a, double b, double, int steps);
};

// The downhill simplex method for a function of `n` variables, starting from `x0` and its `n` neighbours at
// the distances `step`. Succeeds once a value is below `fTarget` or the simplex is within `xTolerance` in
// every coordinate, and then writes the best point to `xOut` and its value to `fOut`, which may be null.
// Otherwise returns IterationLimit, or Failure if the best point or its value is not finite, and writes
// nothing.
Err NelderMeadSimplexMethod(int n, const double x0[], const double step[], const double xTolerance[],
                            double fTarget, int maxIterations, double xOut[], double* fOut,
                            double (*f)(int n, double* x, void* data), void* data);
