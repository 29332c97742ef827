/*
 * Converts between polyline and segment parameters, and finds where a polyline passes near a line.
 * For the search, points are reduced to their offsets perpendicular to the line, which turns it
 * into a search for the segment point nearest to zero. The resulting segment and parameter are
 * then turned into the requested outputs.
 */
#include "Bedrock/Numerics/Points/Polyline.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

#include <optional>

namespace {

constexpr double nearZero = 1e-9, belowOne = 0.999999999, aboveOne = 1.000000001;

struct Hit {
    int segment;
    double param;
};

// `a` and `b` are the offsets of a segment's ends from the line. Returns the parameter of its nearest point,
// if that is near.
std::optional<double> nearParam(const XYZ& a, const XYZ& b, double distSqTolerance) {
    const XYZ along = b - a;
    const double squareA = vecDot(a, a), squareB = vecDot(b, b), squareAlong = vecDot(along, along);
    const auto ifNear = [&](double square, double param) {
        return square < distSqTolerance ? std::optional(param) : std::nullopt;
    };
    // By the law of cosines, this means that the distance grows from `a` onwards, so the start is
    // nearest. The next line is the mirror case.
    if (squareB > squareA + squareAlong) return ifNear(squareA, 0);
    if (squareA > squareB + squareAlong) return ifNear(squareB, 1);
    // The left side is twice the dot product of `a` and `b`. With the nearest point between the
    // ends, its squared distance is at least that dot product, so nothing can be near.
    if (squareA + squareB - squareAlong > 2 * distSqTolerance) return std::nullopt;
    // A segment parallel to the line shrinks to a point here, and the division has to be avoided.
    const double param = squareAlong < Tolerance::LengthSquared ? 0 : -vecDot(along, a) / squareAlong;
    const XYZ nearest = a + param * along;
    return ifNear(vecDot(nearest, nearest), param);
}

std::optional<Hit> findHit(const Arr<double[3]>& polyline, const XYZ& origin, const XYZ& direction,
                           double distSqTolerance) {
    // Removing the part along the line is only right for a unit `direction`. It is linear, so a
    // parameter found on the offsets also holds for the original segment.
    const auto offsetOf = [&](int point) {
        const XYZ relative = XYZ(polyline[point]) - origin;
        return relative - vecDot(relative, direction) * direction;
    };
    const int last = polyline.size() - 1;
    XYZ start = offsetOf(0);
    if (vecDot(start, start) < distSqTolerance) return Hit{0, 0};
    // The last segment with parameter 1, not the last point with 0, because the caller reads the
    // point after `segment`.
    if (const XYZ end = offsetOf(last); vecDot(end, end) < distSqTolerance) return Hit{last - 1, 1};
    for (int segment = 0; segment < last; ++segment) {
        const XYZ end = offsetOf(segment + 1);
        if (const std::optional<double> param = nearParam(start, end, distSqTolerance))
            return Hit{segment, *param};
        start = end;
    }
    return std::nullopt;
}

} // namespace

bool convertPolyLineToSegmentParam(int numPoints, double t, int* segment, double* segmentParam) {
    if (numPoints < 2 || !segment || !segmentParam || !(t >= -nearZero && t <= aboveOne)) return false;
    // At t = 1 the cast below would give segment numPoints - 1, which has no end point.
    if (t > belowOne) {
        *segment = numPoints - 2;
        *segmentParam = 1;
        return true;
    }
    // With 5 points, t = 0.3 scales to 1.2: segment 1, parameter 0.2.
    const double scaled = t < nearZero ? 0 : (numPoints - 1) * t;
    *segment = int(scaled);
    *segmentParam = scaled - *segment;
    return true;
}

bool convertSegmentToPolyLineParam(int numPoints, int segment, double segmentParam, double* t) {
    if (numPoints < 2 || segment < 0 || segment >= numPoints || !t) return false;
    if (!(segmentParam > -nearZero && segmentParam < aboveOne)) return false;
    // Snapping has to precede the check of the last vertex, so that 5e-10 there still passes as 0.
    if (segmentParam < nearZero) segmentParam = 0;
    if (segmentParam > belowOne) segmentParam = 1;
    if (segment == numPoints - 1 && segmentParam != 0) return false;
    *t = (segment + segmentParam) / (numPoints - 1);
    if (*t <= nearZero) *t = 0;
    if (almostEqual(*t, 1.0)) *t = 1;
    return true;
}

bool isPolylineNearRay(const Arr<double[3]>& polyline, const double origin[3], const double direction[3],
                       double distSqTolerance, double* polylineParam, double (*nearPoint)[3],
                       double (*segmentDirection)[3]) {
    if (polyline.size() < 2) return assertAndReturn(false);
    const std::optional<Hit> hit = findHit(polyline, XYZ(origin), XYZ(direction), distSqTolerance);
    if (!hit) return false;

    const XYZ start(polyline[hit->segment]), end(polyline[hit->segment + 1]);
    // A null `polylineParam` makes this return false without writing; the result is not needed.
    convertSegmentToPolyLineParam(polyline.size(), hit->segment, hit->param, polylineParam);
    if (nearPoint) {
        XYZ point = start + hit->param * (end - start);
        // Near an end the vertex itself is returned, free of rounding from the interpolation.
        if (hit->param < nearZero) point = start;
        if (hit->param > belowOne) point = end;
        point.copyTo(*nearPoint);
    }
    if (segmentDirection) vecUnit(end - start, *segmentDirection);
    return true;
}
