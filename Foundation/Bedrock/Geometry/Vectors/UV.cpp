#include "Bedrock/Geometry/Vectors/UV.h"

#include "Bedrock/Geometry/Vectors/Vec2dUtil.h"

bool almostEqual(const UV& a, const UV& b, double eps) {
    const double size = vecDot2d(a, a) + vecDot2d(b, b);
    const UV difference = a - b;
    return eps * eps > size ||
           (difference.isFinite() && vecDot2d(difference, difference) <= eps * eps * size);
}
