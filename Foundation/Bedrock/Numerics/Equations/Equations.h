// Roots of polynomials and of a cos t + b sin t = c. Coefficients ascend: c[k] belongs to x^k.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/Err.h"

#include <complex>

// Returns the number of real roots written, the one of larger magnitude first. A double root counts once. A
// coefficient of at most 1e-9 times the largest is taken as zero. NaN or infinity gives none.
int quadraticEqnRoots(const double c[3], double roots[2]);

inline constexpr int MaxPolynomialDegree = 36;

enum class PolyRootStatus : int {
    Success = 0,
    InvalidDegree = 1, // outside 1 to MaxPolynomialDegree
    NotFound = 2,      // also for NaN or infinity
    Constant = 3,
};

// Finds all roots, by Laguerre's method with deflation and polishing. Leading coefficients of at most 1e-9
// are dropped, so `numRoots` may be below `degree`; it is 0 after a failure. `roots` must hold `degree`
// entries. A conjugate pair stands side by side.
PolyRootStatus polyEqnRoots(int degree, const double* c, std::complex<double>* roots,
                            int* numRoots = nullptr);

// Finds the one or two angles in [0, TwoPi). Returns InvalidInput, with `roots` empty, if there is none.
Err linearTrigonometricEqnRoots(double a, double b, double c, Arr<double>& roots);
