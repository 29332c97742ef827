// Validity checks for numbers and ids. Lengths are compared with a tolerance of 1e-9. Infinities and NaN fail
// every check, except that infinities pass `isNotNAN`.
#pragma once

#include "Bedrock/Core/Values/ElementId.h"

class IntegerValidation {
public:
    static constexpr bool isNegative(int x) { return x < 0; }
    static constexpr bool isNonNegative(int x) { return x >= 0; }
    static constexpr bool isNonPositive(int x) { return x <= 0; }
    static constexpr bool isNonZero(int x) { return x != 0; }
    static constexpr bool isPositive(int x) { return x > 0; }
    static constexpr bool isZero(int x) { return x == 0; }
    static constexpr bool isZeroOrOne(int x) { return x == 0 || x == 1; }
};

class DoubleValidation {
public:
    static constexpr double s_tolerance = 1e-9;
    static constexpr double s_lengthLimit = 30000.000000001; // of a model, in either direction

    static constexpr bool isFinite(double x) { return x - x == 0; }
    static constexpr bool isNotNAN(double x) { return x == x; }
    static constexpr bool isNonZero(double x) { return isPositive(x) || isPositive(-x); }
    static constexpr bool isNonnegative(double x) { return isFinite(x) && x >= -s_tolerance; }
    static constexpr bool isPositive(double x) { return isFinite(x) && x > s_tolerance; }
    static constexpr bool isLength(double x) { return x >= -s_lengthLimit && x <= s_lengthLimit; }
    static constexpr bool isNonnegativeLength(double x) { return isLength(x) && isNonnegative(x); }
    // Unlike `isPositive` it accepts the tolerance itself.
    static constexpr bool isPositiveLength(double x) { return isLength(x) && x >= s_tolerance; }
};

class ElementIdValidation {
public:
    static constexpr bool isValid(ElementId id) { return id.asInteger() >= 0; }
};
