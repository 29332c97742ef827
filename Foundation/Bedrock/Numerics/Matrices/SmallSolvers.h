// Solvers for two special shapes: a 2 x 2 surface metric, and tridiagonal systems.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/Err.h"

// Finds the least and the greatest stretch under a metric: the roots of its eigenvalues. One output may be
// null. Warns, gives zeros and returns InvalidInput unless the metric is positive semi-definite within 1e-9.
Err getMinMaxSurfScaleAtPoint(const double metric[2][2], double* minScale, double* maxScale);

// Solves lower[i] x[i-1] + diagonal[i] x[i] + upper[i] x[i+1] = r[i] for three right-hand sides at once,
// without pivoting. `r` receives the solution; the other arrays are overwritten. If `isOpen`, lower[0] and
// upper[n-1] are ignored; otherwise the indices wrap around, which takes three rows or more. Returns false
// for a pivot below 1e-13, a solution that is not finite, and arrays that are too short.
bool solve3DiagoLin(Arr<double>& diagonal, Arr<double>& upper, Arr<double>& lower, bool isOpen,
                    Arr<double[3]>& r);
