/*
 * Measures, tests and reshapes polygons given as lists of corners, where corner i starts edge i
 * and the last edge leads back to corner 0. The inside and on-edge tests walk the edges in turn,
 * while the self-intersection test first sorts boxes around the edges, so that it solves only for
 * pairs whose boxes meet. Offsetting moves the edges apart from each other and then joins
 * neighbors again at new corners. Circle fitting centers and scales the points, solves a small
 * linear system and converts the answer back.
 */
#include "Bedrock/Geometry/Planar/Polygon2d.h"

#include "Bedrock/Geometry/Planar/Intersections2d.h"
#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Numerics/Matrices/LinearSolvers.h"

#include <algorithm>
#include <vector>

namespace {

using Points = Arr<double[2]>;

// The modulo closes the polygon: with 4 corners, edge 3 runs from corner 3 to corner 0.
UV edgeOf(const Points& polygon, int i) { return UV(polygon[(i + 1) % polygon.size()]) - UV(polygon[i]); }

// Holds every crossing that findCrossingParameters2d may find on an edge. Between long edges that are nearly
// parallel, rounding moves the parameter by up to 3/4, so the box reaches two lengths from the start.
struct EdgeBox {
    EdgeBox(const Points& polygon, int edge) : edge(edge) {
        const UV start(polygon[edge]);
        const UV dir = edgeOf(polygon, edge);
        for (int axis = 0; axis < 2; ++axis) {
            low[axis] = start[axis] - 2 * std::fabs(dir[axis]);
            high[axis] = start[axis] + 2 * std::fabs(dir[axis]);
        }
    }

    double low[2], high[2];
    int edge;
};

// Crosses the endless lines through both edges, then checks that the parameters s on edge i and t
// on edge j lie within the edges. Parallel edges have no such crossing and give false.
bool doEdgesCross(const Points& polygon, int i, int j) {
    double s = 0;
    double t = 0;
    if (!findCrossingParameters2d(polygon[i], edgeOf(polygon, i), polygon[j], edgeOf(polygon, j), s, t))
        return false;
    const bool shareACorner = (i + 1) % polygon.size() == j || (j + 1) % polygon.size() == i;
    // Neighbors meet at their common corner, at 1 on one edge and 0 on the other, so for them the
    // range shrinks at both ends and that contact is ignored. For other pairs it widens slightly,
    // so that a corner which just touches another edge counts.
    const double margin = shareACorner ? Tolerance::Length : -Tolerance::Length;
    return std::min(s, t) >= margin && std::max(s, t) <= 1 - margin;
}

// Counts the edges that a ray from `p` towards smaller x crosses; an odd count means inside. In
// the triangle (0,0), (4,0), (0,4), the point (1,1) has the edge x = 0 on its left and meets the
// slanted one at x = 3 on its right, so the flag flips once.
template <class Point> bool isInsideByEvenOdd(int numPoints, const Point* polygon, const double* p) {
    bool isInside = false;
    for (int i = 0; i < numPoints; ++i) {
        const double* const a = polygon[i];
        const double* const b = polygon[(i + 1) % numPoints];
        // An end exactly at the height of `p` counts as above it, so an outline that passes
        // through the ray at a corner is counted once. Level edges are skipped too, which keeps
        // the divisor below from being zero.
        if ((a[1] >= p[1]) == (b[1] >= p[1])) continue;
        if (p[0] > (p[1] - a[1]) * (a[0] - b[0]) / (a[1] - b[1]) + a[0]) isInside = !isInside;
    }
    return isInside;
}

bool isNearEdge(const double* a, const double* b, const double* p, double tolerance) {
    // This box limits the overshoot on long edges, where the parameter test is generous: with a
    // tolerance of 0.1 and a length of 100, the parameter alone would allow 10 units, the box
    // allows 0.1 along each axis.
    for (int i = 0; i < 2; ++i)
        if (std::min(a[i], b[i]) > p[i] + tolerance || std::max(a[i], b[i]) < p[i] - tolerance) return false;
    double param = 0;
    double distance = 0;
    projectPointToLine2d(p, a, UV(b) - UV(a), &param, &distance);
    return distance <= tolerance && param >= -tolerance && param <= 1 + tolerance;
}

// Walks in steps of 1 or -1. Returns `corner` if all points coincide with it.
int distinctNeighborOf(const Points& polygon, int corner, int step) {
    int i = corner;
    // Adding the size keeps the index from going negative on a step back from corner 0. The test
    // against `corner` ends the walk after one full round.
    do i = (i + step + polygon.size()) % polygon.size();
    while (i != corner && vecAlmostEqual2d(polygon[i], polygon[corner]));
    return i;
}

// Solves for D, E and F of x^2 + y^2 + D x + E y + F = 0, with the points moved by -mean and divided by
// `scale`.
Err fitCircleEquation(const Points& points, const UV& mean, double scale, Arr<double>& coefficients) {
    // Each point gives one equation with the factors (x, y, 1) and the right side -(x^2 + y^2).
    // Their products are summed into the 3 x 3 normal equations, which relies on both containers
    // starting at zero.
    Matrix normal(3, 3);
    Arr<double> rightSide(3);
    for (const double* const point : points) {
        const double terms[3] = {(point[0] - mean[0]) / scale, (point[1] - mean[1]) / scale, 1};
        for (int i = 0; i < 3; ++i) {
            for (int j = 0; j < 3; ++j) normal(i, j) += terms[i] * terms[j];
            rightSide[i] -= vecDot2d(terms, terms) * terms[i];
        }
    }
    return solveLU(&normal, rightSide, &coefficients);
}

} // namespace

// Sums signed trapezoids between the edges and the y axis. In the counter-clockwise unit square
// from (0,0), only the edge at x = 1 contributes, (1 + 1) * 1 = 2, and half of that is 1. An empty
// polygon gives 0.
double signedAreaOfPolygon(const Points& polygon) {
    double sum = 0;
    for (int i = 0, previous = polygon.size() - 1; i < polygon.size(); previous = i++)
        sum += (polygon[i][0] + polygon[previous][0]) * (polygon[i][1] - polygon[previous][1]);
    return 0.5 * sum;
}

bool isPolygonClockwise(const Points& polygon, bool* degenerate) {
    const double area = signedAreaOfPolygon(polygon);
    if (degenerate) *degenerate = std::fabs(area) < Tolerance::Length;
    return area <= 0;
}

bool isPolygonDegenerate(const Points& polygon, double areaTolerance) {
    return std::fabs(signedAreaOfPolygon(polygon)) < areaTolerance;
}

bool pntInsidePolygon(int numPoints, const double (*polygon)[2], const double* p) {
    return isInsideByEvenOdd(numPoints, polygon, p);
}
bool pntInsidePolygon3d(int numPoints, const double (*polygon)[3], const double* p) {
    return isInsideByEvenOdd(numPoints, polygon, p);
}

bool pntOnPolygon(int numPoints, const double (*polygon)[2], const double* p, double tolerance) {
    for (int i = 0; i < numPoints; ++i)
        if (isNearEdge(polygon[i], polygon[(i + 1) % numPoints], p, tolerance)) return true;
    return false;
}

bool polygonSelfIntersects(const Points& polygon) {
    const int n = polygon.size();
    if (n < 3) return false;
    std::vector<EdgeBox> boxes;
    boxes.reserve(n);
    for (int i = 0; i < n; ++i) boxes.emplace_back(polygon, i);
    // The order by left side lets the inner loop stop at the first box that starts beyond the
    // current one, since the later ones start no further left. NaN goes last because plain
    // comparisons with it would break the strict ordering that sorting requires.
    std::ranges::sort(boxes, isLessWithNanLast, [](const EdgeBox& box) { return box.low[0]; });
    for (auto box = boxes.begin(); box != boxes.end(); ++box)
        for (auto other = box + 1; other != boxes.end() && other->low[0] <= box->high[0]; ++other)
            if (other->low[1] <= box->high[1] && box->low[1] <= other->high[1] &&
                doEdgesCross(polygon, box->edge, other->edge))
                return true;
    return false;
}

void findPointInAndNearPoly(const Points& polygon, double* out, double distance) {
    if (polygon.size() < 3) return dbgAssertionFailed();
    int leftmost = 0;
    for (int i = 1; i < polygon.size(); ++i)
        if (polygon[i][0] < polygon[leftmost][0]) leftmost = i;
    // No corner lies further left, so the outline of a simple polygon cannot bend inwards here,
    // and the bisector between its neighbors points inside.
    const UV corner(polygon[leftmost]);
    const int next = distinctNeighborOf(polygon, leftmost, 1);
    const int previous = distinctNeighborOf(polygon, leftmost, -1);
    if (next == previous) {
        corner.copyTo(out);
        return dbgWarn("Invalid input for findPointInAndNearPoly: fewer than three distinct points.");
    }

    UV toNext;
    UV toPrevious;
    vecUnit2d(UV(polygon[next]) - corner, toNext);
    vecUnit2d(UV(polygon[previous]) - corner, toPrevious);
    // Unit vectors make this the true bisector whatever the edge lengths. For (0,0), (4,0), (0,3)
    // it is (0.5, 0.5) with length 0.707, so a distance of 1 gives about (0.707, 0.707).
    const UV bisector = 0.5 * toNext + 0.5 * toPrevious;
    const double length = vecLength2d(bisector);
    // The two directions cancel out if the corner lies within a straight vertical side. The inside
    // is then towards larger x.
    vecAdd2d(corner, length < Tolerance::Length ? UV(distance, 0) : (distance / length) * bisector, out);
}

Err offsetPolygon(const Points& polygon, double distance, Points& out, const Arr<double>* edgeDistances) {
    const int n = polygon.size();
    if (n < 3 || (edgeDistances && edgeDistances->size() != n))
        return warnAndReturn(Err::Failure, "Abused by bad arguments");

    // Receives the moved start of each edge. `polygon` stays as it was, because the second loop
    // still takes the edge directions from it; a parallel move does not change them.
    Points edgeStarts = polygon;
    bool hasMoved = false;
    for (int i = 0; i < n; ++i) {
        const double shift = edgeDistances ? (*edgeDistances)[i] : distance;
        if (std::fabs(shift) < Tolerance::Length) continue;
        UV along;
        if (failed(vecUnit2d(edgeOf(polygon, i), along)))
            return warnAndReturn(Err::Failure, "Zero-length segment in the polygon");
        vecLinCom2d(1, polygon[i], shift, UV(-along[1], along[0]), edgeStarts[i]);
        hasMoved = true;
    }

    Points corners = edgeStarts;
    for (int i = 0; i < n && hasMoved; ++i) {
        const int next = (i + 1) % n;
        const UV before = edgeOf(polygon, i);
        const UV after = edgeOf(polygon, next);
        // Parallel neighbors have no single crossing, so the corner stays at the moved start of
        // the second edge.
        if (vecsAreParallel2d(before, after) != 0) continue;
        // In the counter-clockwise unit square with a distance of 0.1, edge 0 now starts at (0,
        // 0.1) and edge 1 at (0.9, 0). Their lines y = 0.1 and x = 0.9 meet in the new corner 1,
        // (0.9, 0.1).
        if (!linesIntersect2d(edgeStarts[i], before, edgeStarts[next], after, corners[next]))
            return warnAndReturn(
                Err::Failure,
                "These lines should intersect and they do not - time to make this implementation less dumb");
    }
    // `out` must not change earlier, since it may be the polygon that the loops above read.
    out = std::move(corners);
    return Err::Success;
}

Points removeShortSegments(const Points& polyline, double minLength) {
    if (polyline.size() < 2) return polyline;
    const auto isLongEnough = [&](const double* a, const double* b) {
        return vecDist2dSqr(a, b) >= minLength * minLength;
    };
    // The closing point of a closed polyline is left out of the loop and appended at the end, so
    // that it cannot be dropped for being close to the point before it.
    const bool isClosed = vecDist2dSqr(polyline[0], polyline.last()) < Tolerance::LengthSquared;
    Points kept(polyline.data(), 1);
    for (int i = 1; i < polyline.size() - (isClosed ? 1 : 0); ++i)
        if (isLongEnough(polyline[i], kept.last())) kept.appendOne(polyline[i]);
    // The last points kept may still be too close to the start. With a minimum of 1, (0,0), (5,0),
    // (5,5), (0,0.5), (0,0) loses (0,0.5) here. If just the start remains, it is returned alone.
    if (!isClosed) return kept;
    while (kept.size() >= 2 && !isLongEnough(kept.last(), polyline[0])) kept.shrink(kept.size() - 1);
    if (kept.size() >= 2) kept.appendOne(polyline[0]);
    return kept;
}

void makeVec2dPolyFromInt(const Arr<int[2]>& points, Points& out) {
    out.resize(points.size());
    for (int i = 0; i < points.size(); ++i) std::copy_n(points[i], 2, out[i]);
}

Err fitCircleToPoints2d(const Points& points, double* center, double* radius, double* maxDeviation) {
    UV::zero().copyTo(center);
    if (radius) *radius = 0;
    if (!center || points.size() < 3)
        return informAndReturn(Err::InvalidInput, "Invalid input for fitCircleToPoints2d.");

    UV mean;
    for (const double* const point : points) mean += UV(point);
    mean /= points.size();
    // A NaN or infinite coordinate carries over into the mean, so one test covers all points.
    if (!mean.isFinite()) return Err::Failure;
    double scale = 0;
    for (const double* const point : points)
        scale = std::max({scale, std::fabs(point[0] - mean[0]), std::fabs(point[1] - mean[1])});
    // Coincident points must leave here, because `scale` is a divisor in the fit.
    if (scale <= Tolerance::Length) return Err::Degenerate;

    Arr<double> coefficients;
    if (const Err err = fitCircleEquation(points, mean, scale, coefficients); failed(err))
        return err == Err::Degenerate ? err : Err::Failure;
    // The center is (-D/2, -E/2), and the squared radius is its squared length minus F. For (4,2),
    // (2,4), (0,2), (2,0) the mean is (2,2) and the scale 2, so D = E = 0 and F = -1; the scaled
    // radius 1 becomes 2.
    const UV scaledCenter = -0.5 * UV(coefficients.data());
    const double scaledRadiusSquared = vecDot2d(scaledCenter, scaledCenter) - coefficients[2];
    if (scaledRadiusSquared < -Tolerance::LengthSquared) return Err::Failure;

    const double foundRadius = scale * safeSqrt(scaledRadiusSquared);
    (mean + scale * scaledCenter).copyTo(center);
    if (radius) *radius = foundRadius;
    if (maxDeviation) {
        *maxDeviation = 0;
        // Compares in the original units with the center written above, so that step has to come
        // first.
        for (const double* const point : points)
            *maxDeviation = std::max(*maxDeviation, std::fabs(vecDist2d(point, center) - foundRadius));
    }
    return Err::Success;
}
