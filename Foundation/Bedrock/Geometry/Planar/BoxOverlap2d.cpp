/*
 * Clips a line to a box and builds the segment and polygon tests on that. A slanted line is
 * crossed with the lines through the four sides, and the crossings on the box give its range along
 * one axis. A segment narrows this range to its own extent, and a polygon tries its edges and then
 * a corner of the box.
 */
#include "Bedrock/Geometry/Planar/BoxOverlap2d.h"

#include "Bedrock/Geometry/Planar/Polygon2d.h"
#include "Bedrock/Geometry/Vectors/UV.h"

#include <algorithm>

namespace {

// normal . p + offset = 0
struct ImplicitLine {
    // Returns the line's point that has `value` on `axis`.
    UV pointAt(int axis, double value) const {
        // Divides by the other component of the normal, so the line must not run square to `axis`:
        // x + 2y - 4 = 0 has y = 1 at x = 2.
        UV point;
        point[axis] = value;
        point[1 - axis] = -(normal[axis] * value + offset) / normal[1 - axis];
        return point;
    }

    UV normal;
    double offset;
};

bool isWithin(const double box[2][2], int axis, double value) {
    return value >= box[0][axis] - Tolerance::Length && value <= box[1][axis] + Tolerance::Length;
}

} // namespace

CurveIntersectionType lineOverlapsBoxIn2D(double a, double b, double c, const double box[2][2],
                                          int& coordinate, double& low, double& high) {
    const ImplicitLine line{{a, b}, c};
    if (!box || box[0][0] + Tolerance::Length >= box[1][0] || box[0][1] + Tolerance::Length >= box[1][1] ||
        line.normal.isZero(Tolerance::Length))
        return CIT_ERROR;
    coordinate = 0;
    low = high = 0;

    for (int axis = 0; axis < 2; ++axis) {
        if (!(std::fabs(line.normal[axis]) < Tolerance::Length)) continue;
        // The line's coordinate across this axis is constant, and must lie within the box.
        if (!isWithin(box, 1 - axis, -c / line.normal[1 - axis])) return CIT_NO_INTERSECTION;
        coordinate = axis; // the line runs along it
        low = box[0][axis];
        high = box[1][axis];
        return CIT_OVERLAP;
    }

    UV lowest(HUGE_VAL, HUGE_VAL);
    UV highest = -lowest;
    // For y = x + 2 and the box from (0,0) to (4,4), sides x = 0 and y = 4 give (0,2) and (2,4),
    // the others miss, and the result is 0 to 2 on axis 0.
    for (int side = 0; side < 4; ++side) {
        const int axis = side % 2;
        const UV point = line.pointAt(axis, box[side / 2][axis]);
        if (!isWithin(box, 1 - axis, point[1 - axis])) continue;
        for (int i = 0; i < 2; ++i) {
            lowest[i] = std::min(lowest[i], point[i]);
            highest[i] = std::max(highest[i], point[i]);
        }
    }
    if (lowest[0] > highest[0]) return CIT_NO_INTERSECTION;
    coordinate = highest[1] - lowest[1] > highest[0] - lowest[0] ? 1 : 0;
    low = lowest[coordinate];
    high = highest[coordinate];
    return high - low < Tolerance::Length ? CIT_INTERSECTION : CIT_OVERLAP;
}

CurveIntersectionType lineSegmentOverlapsBoxIn2D(const double box[2][2], const double* p, const double* q,
                                                 double* start, double* end) {
    // The direction turned by a quarter: for (0,0) to (4,2) it is (-2,4).
    const UV normal(p[1] - q[1], q[0] - p[0]);
    const ImplicitLine line{normal, -vecDot2d(p, normal)};
    int axis = 0;
    double low = 0;
    double high = 0;
    const CurveIntersectionType type =
        lineOverlapsBoxIn2D(normal[0], normal[1], line.offset, box, axis, low, high);
    if (type != CIT_OVERLAP) return type;
    low = std::max(std::min(p[axis], q[axis]), low);
    high = std::min(std::max(p[axis], q[axis]), high);
    if (high - low < Tolerance::Length) return CIT_NO_INTERSECTION;
    line.pointAt(axis, low).copyTo(start);
    line.pointAt(axis, high).copyTo(end);
    return CIT_OVERLAP;
}

CurveIntersectionType polygonOverlapsBoxIn2D(const double* boxMin, const double* boxMax, int numPoints,
                                             const double (*polygon)[2]) {
    const double box[2][2] = {{boxMin[0], boxMin[1]}, {boxMax[0], boxMax[1]}};
    for (int i = 0; i < numPoints; ++i)
        if (lineSegmentOverlapsBoxIn2D(box, polygon[i], polygon[(i + 1) % numPoints], nullptr, nullptr) ==
            CIT_OVERLAP)
            return CIT_OVERLAP;
    // No edge runs through the box, so it lies wholly inside or outside the polygon, and one
    // corner decides for all of it.
    return pntInsidePolygon(numPoints, polygon, boxMin) ? CIT_OVERLAP : CIT_NO_INTERSECTION;
}
