/*
 * Finds the common part of two intervals as the larger lower end to the smaller upper end, and
 * names the ends as persistent data.
 */
#include "Bedrock/Geometry/Intervals/Interval.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

#include <algorithm>

BEDROCK_DEFINE_PERSISTENT(Interval) { DD_ENTRY(m_values); }

bool intersectTwoIntervals(const Interval& a, const Interval& b, double tolerance, Interval* out) {
    Interval common;
    if (a.isValid() && b.isValid()) common = {std::max(a.low(), b.low()), std::min(a.high(), b.high())};
    if (out) *out = common;
    return common.high() - tolerance > common.low();
}
