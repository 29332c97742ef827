// For tests of geometry: a matcher for points, and reproducible random values.
#pragma once

#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

#include <gmock/gmock.h>

#include <random>

inline void PrintTo(const XYZ& p, std::ostream* out) {
    *out << '(' << p[0] << ", " << p[1] << ", " << p[2] << ')';
}
inline void PrintTo(const UV& p, std::ostream* out) { *out << '(' << p[0] << ", " << p[1] << ')'; }

// Matches an XYZ, a UV or a plain array whose coordinates are each within 1e-9 of the expected point's.
MATCHER_P(IsNear, expected, "is near " + testing::PrintToString(expected)) {
    for (int i = 0; i < int(sizeof(expected) / sizeof(double)); ++i)
        if (!(std::fabs(arg[i] - expected[i]) <= 1e-9)) return false;
    return true;
}

class RandomValues {
public:
    double number(double low = -10, double high = 10) {
        return std::uniform_real_distribution(low, high)(m_engine);
    }
    int integer(int low, int high) { return std::uniform_int_distribution(low, high)(m_engine); }
    UV planePoint() { return {number(), number()}; }
    XYZ point() { return {number(), number(), number()}; }
    XYZ direction() { return point().normalized(); }

private:
    std::mt19937 m_engine{1};
};
