/*
 * Finds an inner point by walking along the perpendicular bisector of the first edge. One pass
 * over the other edges collects the nearest crossing on either side and decides by parity which
 * side is the interior. A second pass over the corners shortens the way where a wall lies on the
 * bisector itself, and the point is set halfway along what remains.
 */
#include "Bedrock/Numerics/Points/FindPointInPoly.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>

Err findPointInPoly(int numPts, const UV* pts, UV* pointInPoly, bool* interiorIsLeftOfFirstEdge) {
    const auto dot = [](const UV& a, const UV& b) { return a.u() * b.u() + a.v() * b.v(); };
    // Bad arguments give a zero edge, so that the length test below rejects them together with
    // NaN.
    const UV edge = pts && pointInPoly && numPts >= 2 ? pts[1] - pts[0] : UV();
    const double length = std::sqrt(dot(edge, edge));
    if (!(length > Tolerance::Length))
        return informAndReturn(Err::InvalidInput, "Degenerate segment passed to findPointInPoly.");

    // Crossings of the first edge's perpendicular bisector, by their distance to its right.
    const UV middle = 0.5 * (pts[0] + pts[1]);
    const UV right(edge.v() / length, -edge.u() / length);
    bool isInteriorLeft = true;
    double nearestRight = HugeCoordinate, nearestLeft = -HugeCoordinate;
    for (int k = 1; k < numPts; ++k) {
        const UV &from = pts[k], &to = pts[(k + 1) % numPts];
        const double sideFrom = dot(from - middle, edge), sideTo = dot(to - middle, edge);
        // A corner exactly on the bisector counts with the negative side, so a boundary passing
        // through it is counted once. Edges along the bisector are skipped. Past this line the two
        // values differ, and the division is sound.
        if ((sideFrom > 0) == (sideTo > 0)) continue;
        const double t = std::fabs(sideFrom / (sideTo - sideFrom));
        const double distance = dot((1 - t) * from + t * to - middle, right);
        if (distance > 0) {
            // An odd number of crossings to the right means that the interior lies there.
            isInteriorLeft = !isInteriorLeft;
            nearestRight = std::min(nearestRight, distance);
        } else {
            nearestLeft = std::max(nearestLeft, distance);
        }
    }
    if (interiorIsLeftOfFirstEdge) *interiorIsLeftOfFirstEdge = isInteriorLeft;
    double across = isInteriorLeft ? nearestLeft : nearestRight;
    if (std::fabs(across) == HugeCoordinate ||
        !std::all_of(pts, pts + numPts, [](const UV& point) { return point.isFinite(); }))
        return informAndReturn(Err::Failure, "Bad values in findPointInPoly.");
    // An edge may run along the bisector: the point has to lie before its nearer corner. Corners of a distant
    // site are rounded to some 1e-8.
    for (int k = 2; k < numPts; ++k) {
        const UV corner = pts[k] - middle;
        const double distance = across > 0 ? dot(corner, right) : -dot(corner, right);
        if (std::fabs(dot(corner, edge)) <= 1e-6 * length && distance > Tolerance::Length &&
            distance < std::fabs(across))
            across = std::copysign(distance, across);
    }
    *pointInPoly = middle + across / 2 * right;
    return Err::Success;
}
