// Romberg integration.
#pragma once

#include "Bedrock/Core/Containers/Closure.h"

// Integrates the `n` components of `f` over [a, b] into `result`. `f(x, values)` writes the components and
// returns 0, or a code of its own that ends the integration. It is called between 17 and 2^19 + 1 times.
// Components whose integral is at most 1e-6 are not held to the tolerance.
//
// Returns 0 or the integrand's code. Returns -1, with a warning, for a tolerance that is not above 1e-18, a
// value that is not finite, or no convergence; in the last case `result` holds the best estimate.
int integrate(const vmk::Closure2<double, double*, int>& f, unsigned n, double a, double b, double result[],
              double relativeTolerance);
