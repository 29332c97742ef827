// The tolerances of geometry, and functions of single numbers, angles and periodic parameters.
//
// Conventions of all geometry: coordinate systems are right-handed; angles are radians, counter-clockwise;
// a comparison with a tolerance is strict unless its comment says otherwise.
#pragma once

#include <cmath>

template <class T> class Arr;

// Both have 15 digits, not the full precision. Stored isometric transforms depend on these values.
inline constexpr double Pi = 3.14159265358979;
inline constexpr double TwoPi = 6.28318530717958;

namespace Tolerance {
inline constexpr double Length = 1e-9;         // a length or coordinate below it is zero
inline constexpr double LengthSquared = 1e-18; // the same for squared quantities
inline constexpr double Relative = 1e-9;       // of almostEqual, and of a unit vector's squared length
inline constexpr double Angle = 0.0017453292519943279;              // a tenth of a degree
inline constexpr double ParallelCosineSquared = 0.9999969538258021; // 1 - Angle^2
inline constexpr float FloatRelative = 3e-5f;
inline constexpr float FloatSquared = 9e-10f;
} // namespace Tolerance

// The coordinate that stands for "unbounded" in boxes and intervals.
inline constexpr double HugeCoordinate = 1e30;

// Returns true if |a| + |b| < 1e-9 or |a - b| <= 1e-9 (|a| + |b|). NaN and infinity equal nothing.
inline bool almostEqual(double a, double b) {
    const double sum = std::fabs(a) + std::fabs(b);
    const double difference = std::fabs(a - b);
    return sum < Tolerance::Length || (difference <= Tolerance::Relative * sum && std::isfinite(difference));
}
// The same with 3e-5.
bool falmostEqual(float a, float b);

// Returns the remainder of a / b with the sign of `a`; a quotient within 1e-9 of an integer counts as that
// integer. Returns `a` if |b| <= 1e-9.
double modDoubles(double a, double b);

// Warns that a safe function below was given an argument outside its domain.
void reportMathProblem();
// Returns 0 for a negative or non-finite argument, and reports it unless it is within 1e-9 of 0.
double safeSqrt(double x);
// Clamps the argument into [-1, 1], and reports it if it is more than 1e-9 outside. NaN counts as 1.
double safeAcos(double x);

// Moves `x` by whole periods into [center - period / 2, center + period / 2). `shifts` receives the number of
// periods added, `onBoundary` whether the result is almost equal to an end. Warns and returns `x` if the
// period is not above 1e-9, and `center` if `x` is too large to be moved accurately.
double putInRange(double x, double center, double period, int* shifts = nullptr, bool* onBoundary = nullptr);
// Returns the equivalent angle in [0, TwoPi).
inline double normalizedAngle(double angle) { return putInRange(angle, Pi, TwoPi); }

// Returns whether `angle` lies on the counter-clockwise arc from `start` to `end`, widened by `tolerance`.
// Only (0, TwoPi) is the full circle: (1, 1 + TwoPi) is a single angle.
bool angleBetween(double start, double end, double angle, double tolerance);

// Returns the index of the first element nearest to `param` modulo `period`, or -1 if there is none.
int findClosestCyclicParam(double param, const Arr<double>* params, double period);

// Ascending order with NaN last. Unlike `<`, it is safe for std::sort with any values.
inline bool isLessWithNanLast(double a, double b) { return a < b || (std::isnan(b) && !std::isnan(a)); }
void sortDoubleArr(Arr<double>* values);
