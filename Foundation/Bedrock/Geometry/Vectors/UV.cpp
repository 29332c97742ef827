/*
 * Persists the coordinates of a UV under the name "m_uv", and compares two UVs in squared
 * quantities, so that no root is needed.
 */
#include "Bedrock/Geometry/Vectors/UV.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Geometry/Vectors/Vec2dUtil.h"

BEDROCK_DEFINE_PERSISTENT(UV) { DD_ENTRY_AS(m_coordinates, "m_uv"); }

bool almostEqual(const UV& a, const UV& b, double eps) {
    const double size = vecDot2d(a, a) + vecDot2d(b, b);
    const UV difference = a - b;
    return eps * eps > size ||
           (difference.isFinite() && vecDot2d(difference, difference) <= eps * eps * size);
}
