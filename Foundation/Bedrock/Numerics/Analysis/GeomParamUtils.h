// Interpolation, and the parameters of curves.
#pragma once

#include "Bedrock/Core/Containers/VecAccessor.h"
#include "Bedrock/Core/Values/Err.h"

// Evaluates the parabola through (u0, f0), (u1, f1) and (u2, f2) at `t`. Each output may be null. Abscissae
// within 1e-9 of each other warn and give zeros.
void eval3PointsParabola(double u0, double u1, double u2, double f0, double f1, double f2, double t,
                         double* value, double* firstDerivative, double* secondDerivative);

// Evaluates the cubic Hermite basis and its derivatives at `t`, in the order: start value, end value, start
// tangent, end tangent. Each output may be null.
void evalHermitePolynomials(double t, double h[4], double d1[4], double d2[4], double d3[4]);

// Which span a parameter on a boundary belongs to: whichever the search finds, the one that ends there, or
// the one that starts there.
enum ParamSide : int { ParamSideAny = 0, ParamSideLeft = 1, ParamSideRight = 2 };

// Finds the span i, from params[i] to params[i + 1], of the ascending `params` that holds `t`. A parameter
// outside them gives the first or the last span. Returns Failure if there are fewer than two, InvalidInput
// for NaN.
Err findSpanForParameter(double t, ParamSide side, const ConstVecAccessor<double>& params, int* span);

// Returns whether it swapped the two values to make them ascending.
bool sortParams(double params[2]);
// Intervals that touch, within 1e-9 of the length of `a`, overlap. The ends may be in either order.
bool paramsOverlap(const double a[2], const double b[2]);
// The same for ascending intervals of a periodic parameter.
bool cyclicParamsOverlap(const double a[2], const double b[2], double period);
