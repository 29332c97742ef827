// A closed interval of numbers.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"

class Interval {
public:
    BEDROCK_PERSISTENT_VALUE(Interval)

    // The default is invalid: from +infinity to -infinity.
    constexpr Interval() = default;
    constexpr Interval(double low, double high) : m_values{low, high} {}

    // 0 is the lower end, 1 the upper; the index is not checked.
    double& operator[](int end) { return m_values[end]; }
    double operator[](int end) const { return m_values[end]; }
    double low() const { return m_values[0]; }
    double high() const { return m_values[1]; }

    // Compares the lower ends only.
    bool operator<(const Interval& other) const { return low() < other.low(); }
    // A point is valid, and so is an interval that is reversed by less than 1e-9.
    bool isValid() const { return high() + Tolerance::Length > low() || high() == low(); }

private:
    double m_values[2] = {HUGE_VAL, -HUGE_VAL};
};

// Returns whether the intersection is longer than `tolerance`. `out`, if given, receives it even if it is
// reversed, and the default interval if an input is invalid.
bool intersectTwoIntervals(const Interval& a, const Interval& b, double tolerance, Interval* out);
