// Functions of plain vectors in space: arrays of three doubles (an XYZ converts to one) or three floats.
//
// An output may be one of the inputs. A function that returns a pointer returns its output. A vector need not
// have unit length unless its parameter is called unit. Tolerances are those of Scalars.h.
#pragma once

#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

// The arithmetic that both precisions share. Call the functions below it.
namespace vec3 {

template <class T> constexpr T* set(T x, T y, T z, T* out) {
    out[0] = x;
    out[1] = y;
    out[2] = z;
    return out;
}
template <class T> constexpr T* linCom(T s, const T* a, T t, const T* b, T* out) {
    return set(s * a[0] + t * b[0], s * a[1] + t * b[1], s * a[2] + t * b[2], out);
}
template <class T> constexpr T* scale(T s, const T* a, T* out) {
    return set(s * a[0], s * a[1], s * a[2], out);
}
template <class T> constexpr T dot(const T* a, const T* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
template <class T> constexpr T* cross(const T* a, const T* b, T* out) {
    return set(a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0], out);
}
template <class T> constexpr T volume(const T* a, const T* b, const T* c) {
    T normal[3];
    return dot(a, cross(b, c, normal));
}
template <class T> constexpr T distSqr(const T* a, const T* b) {
    T difference[3];
    linCom<T>(1, a, -1, b, difference);
    return dot(difference, difference);
}
template <class T> bool isNull(const T* a, T eps) {
    return std::fabs(a[0]) < eps && std::fabs(a[1]) < eps && std::fabs(a[2]) < eps;
}

} // namespace vec3

// Constants and arithmetic.

const double* vecGetZero();
// Returns the unit vector of an axis. An axis outside 0 to 2 is a fatal diagnostic.
const double* vecGetBasis(int axis);
const float* vecGetBasis3f(int axis);
inline double* vecSetBasis(int axis, double* out) { return vec3::scale(1.0, vecGetBasis(axis), out); }
inline float* vecSetBasis3f(int axis, float* out) { return vec3::scale(1.0f, vecGetBasis3f(axis), out); }

inline double* vecZero(double* out) { return vec3::set(0.0, 0.0, 0.0, out); }
inline double* vecCopy(const double* a, double* out) { return vec3::set(a[0], a[1], a[2], out); }
inline double* vecAdd(const double* a, const double* b, double* out) {
    return vec3::linCom(1.0, a, 1.0, b, out);
}
inline double* vecSub(const double* a, const double* b, double* out) {
    return vec3::linCom(1.0, a, -1.0, b, out);
}
inline double* vecScale(double s, const double* a, double* out) { return vec3::scale(s, a, out); }
// s a + t b
inline double* vecLinCom(double s, const double* a, double t, const double* b, double* out) {
    return vec3::linCom(s, a, t, b, out);
}
inline double vecDot(const double* a, const double* b) { return vec3::dot(a, b); }
inline double* vecCross(const double* a, const double* b, double* out) { return vec3::cross(a, b, out); }
// a . (b x c)
inline double vecVolume(const double* a, const double* b, const double* c) { return vec3::volume(a, b, c); }
inline double vecDistSqr(const double* a, const double* b) { return vec3::distSqr(a, b); }
inline bool vecIsNull(const double* a, double eps) { return vec3::isNull(a, eps); }

// Does not overflow or underflow on the way. Warns and returns 0 for NaN or infinity.
double vecLength(const double* a);
double vecDist(const double* a, const double* b);
// A vector shorter than 1e-9 gives zero and ZeroVector.
Err vecUnit(const double* a, double* out, double* length = nullptr);
// The unit vector along a x b, and the sine of their angle. Gives zeros and ZeroVector if an input is shorter
// than 1e-9 or the sine is below it.
Err vecCrossUnit(const double* a, const double* b, double* out, double* sine = nullptr);

// Returns whether |a - b| <= 1e-9 * sqrt(|a|^2 + |b|^2), or that root itself is below 1e-9.
bool vecAlmostEqual(const double* a, const double* b);
// Returns the first axis with the largest magnitude.
int vecMaxCompIdx(const double* a);
// Sets each coordinate whose magnitude is at most `tolerance` to 0.
double* snapVecComponentsToZero(const double* a, double* out, double tolerance);

// Relations. The plain forms allow a tenth of a degree, the exact forms 1e-9.

// Both return 1 for the same sense, -1 for opposite senses, and 0 if the vectors are not parallel or one is
// zero. `exactly` receives whether the squared cosine reaches 1.
int vecsAreParallel(const double* a, const double* b, bool* exactly = nullptr);
int vecsAreParallelExact(const double* a, const double* b);
// A zero vector is orthogonal to every vector.
bool vecsAreOrthogonal(const double* a, const double* b);
bool vecsAreOrthogonalExact(const double* a, const double* b);
// Returns whether a vector, or the area that the two span, is below 1e-9.
bool vecsAreDependent(const double* a, const double* b);
bool isOrthonormal(const double* a, const double* b, const double* c);
bool isRightHanded(const double* a, const double* b, const double* c);
// Returns the axis that `v` is parallel to, or -1.
int vecGetBaseIndex(const double* v, bool* opposite = nullptr);

// Decomposition and directions.

// Splits `v` into its parts along and across `dir`; each output may be null. If |dir|^2 <= 1e-9 it warns and
// puts all of `v` into `across`.
void vecDecompose(const double* v, const double* dir, double* along, double* across);
// Finds the least-squares coefficients of v = ca a + cb b. Returns Degenerate if `a` and `b` are dependent.
Err findVecComponents2(const double* v, const double* a, const double* b, double* ca, double* cb);
// Finds the multiple of `v` whose projection on `n` is `n`. Returns NearlyPerpendicular if the cosine of
// their angle is below `tolerance`.
Err getInverseProjection(const double* n, const double* v, double* out, double tolerance);
// A unit vector perpendicular to `n`: the projection of the x axis, or of the next axis (z: x, y: z, x: y)
// with the sign of `n` if `n` is parallel to an axis. Warns and gives zero for a zero vector.
double* getOrientedOrthoVecFrom(const double* n, double* out);
// Returns the angle in [0, Pi], or with a normal the counter-clockwise angle about it in [0, TwoPi).
double vecAngle(const double* a, const double* b, const double* unitNormal = nullptr);
// Interpolates along the great circle; `t` may lie outside [0, 1]. Returns InvalidInput unless both have unit
// length, and Degenerate if they are opposite and `t` is no integer; `out` is zero then.
Err interpolateDirections(const double* unitA, const double* unitB, double t, double* out);

// The same in single precision. Where a comparison above allows a relative 1e-9, these allow 3e-5.

inline float* vecZero(float* out) { return vec3::set(0.0f, 0.0f, 0.0f, out); }
inline float* vecAdd(const float* a, const float* b, float* out) {
    return vec3::linCom(1.0f, a, 1.0f, b, out);
}
inline float* vecSub(const float* a, const float* b, float* out) {
    return vec3::linCom(1.0f, a, -1.0f, b, out);
}
inline float* vecScale(float s, const float* a, float* out) { return vec3::scale(s, a, out); }
inline float* vecLinCom(float s, const float* a, float t, const float* b, float* out) {
    return vec3::linCom(s, a, t, b, out);
}
inline float vecDot(const float* a, const float* b) { return vec3::dot(a, b); }
inline float* vecCross(const float* a, const float* b, float* out) { return vec3::cross(a, b, out); }
inline float vecVolume(const float* a, const float* b, const float* c) { return vec3::volume(a, b, c); }
inline float vecDistSqr(const float* a, const float* b) { return vec3::distSqr(a, b); }
inline bool vecIsNull(const float* a, float eps) { return vec3::isNull(a, eps); }
float vecLength(const float* a); // NaN and infinity pass without a warning
float vecDist(const float* a, const float* b);
Err vecUnit(const float* a, float* out, float* length = nullptr);
Err vecCrossUnit(const float* a, const float* b, float* out, float* sine = nullptr);
bool vecAlmostEqual(const float* a, const float* b);
int vecsAreParallel(const float* a, const float* b);
