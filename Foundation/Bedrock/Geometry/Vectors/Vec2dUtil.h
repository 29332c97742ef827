// Functions of plain vectors in a plane: arrays of two doubles (a UV converts to one). An output may be one
// of the inputs. A function that returns a pointer returns its output.
#pragma once

#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

// The 2 x 2 matrix G under which the dot product is a^T G b, for measuring in the parameter space of a
// surface. Null is the Euclidean metric.
using Metric2d = const double (*)[2];

// s a + t b
inline double* vecLinCom2d(double s, const double* a, double t, const double* b, double* out) {
    for (int i = 0; i < 2; ++i) out[i] = s * a[i] + t * b[i];
    return out;
}
inline double* vecScale2d(double s, const double* a, double* out) {
    for (int i = 0; i < 2; ++i) out[i] = s * a[i];
    return out;
}
inline double* vecZero2d(double* out) {
    out[0] = out[1] = 0;
    return out;
}
inline double* vecAdd2d(const double* a, const double* b, double* out) {
    return vecLinCom2d(1, a, 1, b, out);
}
inline double* vecSub2d(const double* a, const double* b, double* out) {
    return vecLinCom2d(1, a, -1, b, out);
}
inline bool vecIsNull2d(const double* a, double eps) {
    return std::fabs(a[0]) < eps && std::fabs(a[1]) < eps;
}
// Compares each coordinate by itself.
inline bool vecAlmostEqual2d(const double* a, const double* b) {
    return almostEqual(a[0], b[0]) && almostEqual(a[1], b[1]);
}

double vecDot2d(const double* a, const double* b, Metric2d metric = nullptr);
// Returns 0 under a metric whose determinant is below 1e-9.
double vecCross2d(const double* a, const double* b, Metric2d metric = nullptr);
double vecLength2dSqr(const double* a, Metric2d metric = nullptr);
double vecLength2d(const double* a, Metric2d metric = nullptr);
double vecDist2dSqr(const double* a, const double* b, Metric2d metric = nullptr);
double vecDist2d(const double* a, const double* b, Metric2d metric = nullptr);
// A vector shorter than 1e-9 gives zero and ZeroVector.
Err vecUnit2d(const double* a, double* out, Metric2d metric = nullptr);

// Returns 1 for the same sense and -1 for opposite senses within a tenth of a degree; else, and for a zero
// vector, 0.
int vecsAreParallel2d(const double* a, const double* b, Metric2d metric = nullptr);
// Returns the counter-clockwise angle from `a` to `b` in [0, TwoPi).
double vecAngle2d(const double* a, const double* b);

enum VecBetweenType : int { VBT_BETWEEN, VBT_NOT_BETWEEN, VBT_EQUALS_FIRST, VBT_EQUALS_SECOND };
// Locates `v` against the counter-clockwise sweep from `first` to `second`. Equal means at most `tolerance`
// apart.
VecBetweenType vecBetween2d(const double* first, const double* second, const double* v, double tolerance,
                            Metric2d metric = nullptr);

// `param` receives the foot of `p` in units of `dir`, `dist` the distance from the line; each may be null. A
// direction shorter than 1e-9 makes the line a point.
void projectPointToLine2d(const double* p, const double* origin, const double* dir, double* param,
                          double* dist);
// Returns whether any point of the segment a-b, or with `wholeSegment` every point, is nearer than
// `tolerance`.
bool isSegmentNearPoint2d(const double* a, const double* b, const double* p, double tolerance,
                          bool wholeSegment);
