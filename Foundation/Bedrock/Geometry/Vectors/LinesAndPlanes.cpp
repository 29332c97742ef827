/*
 * Measures, projects and intersects by means of signed heights over planes and by splitting
 * offsets into parts along and across a direction. Most tests allow a slack of 1e-9, which is a
 * true length only if the direction or normal passed in has length 1. The box queries work axis by
 * axis, and the ray test is the line test plus a condition on the exit parameter.
 */
#include "Bedrock/Geometry/Vectors/LinesAndPlanes.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

#include <algorithm>

namespace {

// Positive on the side the normal points to, and scaled by its length: 3 units above a plane with
// normal (0, 0, 2) gives 6.
double heightAbovePlane(const double* p, const double* origin, const double* normal) {
    return vecDot(XYZ(p) - XYZ(origin), normal);
}

} // namespace

double* projectOnLine(const double* origin, const double* dir, const double* p, double* out) {
    XYZ across;
    // Taking the part across the line away from `p` leaves the foot on the line.
    vecDecompose(XYZ(p) - XYZ(origin), dir, nullptr, across);
    return vecSub(p, across, out);
}

double* projectOnPlane(const double* origin, const double* normal, const double* p, double* out) {
    XYZ along;
    vecDecompose(XYZ(p) - XYZ(origin), normal, along, nullptr);
    return vecSub(p, along, out);
}

// The cross product has length |p - origin| times the sine of the angle to the line, which is the
// distance only for a unit direction.
double linePntDist(const double* origin, const double* unitDir, const double* p) {
    XYZ cross;
    return vecLength(vecCross(unitDir, XYZ(p) - XYZ(origin), cross));
}

double linePntDistSqr(const double* origin, const double* unitDir, const double* p) {
    XYZ cross;
    vecCross(unitDir, XYZ(p) - XYZ(origin), cross);
    return vecDot(cross, cross);
}

Err boundedLinePntDist(const double* a, const double* b, const double* p, double& dist) {
    dist = 0;
    if (!a || !b || !p)
        return warnAndReturn(Err::InvalidInput, "Abused by bad arguments - null input vectors");
    XYZ dir;
    if (failed(vecUnit(XYZ(b) - XYZ(a), dir)))
        return warnAndReturn(Err::InvalidInput, "Abused by bad arguments - too short segment");
    // A NaN would fail both comparisons below and come out as a NaN distance with Success.
    if (!XYZ(p).isFinite()) return Err::InvalidInput;
    // Beyond either end the nearest point is that end. For a segment from (0, 0, 0) to (10, 0, 0),
    // the point (13, 4, 0) is 3 past `b` and gets the distance 5, not the 4 to the endless line.
    if (heightAbovePlane(p, a, dir) < Tolerance::Length)
        dist = vecDist(p, a);
    else if (heightAbovePlane(p, b, dir) > -Tolerance::Length)
        dist = vecDist(p, b);
    else
        dist = linePntDist(a, dir, p);
    return Err::Success;
}

double planePntDist(const double* origin, const double* unitNormal, const double* p) {
    return std::fabs(heightAbovePlane(p, origin, unitNormal));
}

double planePlaneDist(const double* originA, const double* unitNormalA, const double* originB,
                      const double* normalB) {
    // Planes that are not parallel meet, hence the 0.
    return vecsAreParallel(unitNormalA, normalB) != 0 ? planePntDist(originA, unitNormalA, originB) : 0;
}

bool pntsOnSameSideOfPlane(const double* p1, const double* p2, const double* origin, const double* normal) {
    const double first = heightAbovePlane(p1, origin, normal);
    const double second = heightAbovePlane(p2, origin, normal);
    return (first > Tolerance::Length && second > Tolerance::Length) ||
           (first < -Tolerance::Length && second < -Tolerance::Length);
}

double* rotatePtAboutAxis(const double* p, const double* unitAxis, const double* axisPoint, double angle,
                          double* out) {
    XYZ radius;
    vecDecompose(XYZ(p) - XYZ(axisPoint), unitAxis, nullptr, radius);
    XYZ tangent;
    // The order of the factors sets the sense of rotation. About +z, the point (1, 0, 0) has the
    // tangent (0, -1, 0), and a quarter turn takes it there.
    vecCross(radius, unitAxis, tangent);
    return vecCopy(XYZ(p) - radius + std::cos(angle) * radius + std::sin(angle) * tangent, out);
}

Err computeNormalToTriangle(const double triangle[3][3], double* out) {
    const XYZ corner(triangle[0]);
    // `out` first holds the raw cross product and is then normalized in place.
    return vecUnit(vecCross(XYZ(triangle[1]) - corner, XYZ(triangle[2]) - corner, out), out);
}

bool bboxesOverlap(const double boxA[2][3], const double boxB[2][3], double tolerance) {
    // One axis with a gap is enough to separate the boxes. With A ending at 1, B starting at 1.5
    // and tolerance 0.5, the test 1.5 > 1.5 fails and they overlap.
    for (int i = 0; i < 3; ++i)
        if (boxA[0][i] > tolerance + boxB[1][i] || boxB[0][i] > tolerance + boxA[1][i]) return false;
    return true;
}

int bboxPositionWithRespectToPlane(const double box[2][3], const double* origin, const double* normal) {
    XYZ lowest(box[0]);
    XYZ highest(box[1]);
    // Picks the corners with the least and greatest height over the plane. Where the normal is
    // negative, the larger coordinate lies lower, so the two are exchanged. If even the lowest
    // corner is above, the whole box is.
    for (int i = 0; i < 3; ++i)
        if (normal[i] < 0) std::swap(lowest[i], highest[i]);
    if (heightAbovePlane(lowest, origin, normal) > Tolerance::Length) return 1;
    return heightAbovePlane(highest, origin, normal) < -Tolerance::Length ? -1 : 0;
}

bool lineIntersectBox(const double* origin, const double* unitDir, double eps, const double* min,
                      const double* max, double* tFar, double* tNear) {
    if (!origin || !unitDir || !min || !max) return assertAndReturn(false);
    if (eps < 0) dbgWarn("Expected xyzEps to be positive");
    if (!almostEqual(vecDot(unitDir, unitDir), 1)) dbgWarn("UnitVec passed in has non unit length");
    // Set before the loop so that each early return from it reports a miss.
    if (tFar) *tFar = -1;
    if (tNear) *tNear = 0;

    // Starts with the whole line and cuts it down to the parameters that lie within the slab of
    // each axis in turn.
    double entry = -HUGE_VAL;
    double exit = HUGE_VAL;
    bool crossesASlab = false;
    for (int i = 0; i < 3; ++i) {
        // A line parallel to the slab would divide by almost 0. It stays inside for its whole
        // length or never enters, so it either leaves the interval alone or misses.
        if (std::fabs(unitDir[i]) <= Tolerance::Length) {
            const bool isInSlab =
                origin[i] > min[i] - eps - Tolerance::Length && origin[i] < max[i] + eps + Tolerance::Length;
            if (!isInSlab) return false;
            continue;
        }
        const double atMin = (min[i] - eps - origin[i]) / unitDir[i];
        const double atMax = (eps + max[i] - origin[i]) / unitDir[i];
        // The sign of the direction decides which face comes first. For a slab from 0 to 1, origin
        // -2 and direction 1 give 2 and 3, while origin 3 and direction -1 give 3 and 2; min and
        // max sort both cases.
        entry = std::max(entry, std::min(atMin, atMax));
        exit = std::min(exit, std::max(atMin, atMax));
        // The slack lets a line that grazes an edge count as a hit, so entry may exceed exit by up
        // to 1e-9. NaN needs its own test because it makes the comparison false.
        if (std::isunordered(atMin, atMax) || entry > exit + Tolerance::Length) return false;
        crossesASlab = true;
    }
    if (!crossesASlab)
        return warnAndReturn(false, "Hit unexpected branch.  \"unitVec\" passed is probably of 0 length");
    if (tFar) *tFar = exit;
    if (tNear) *tNear = entry;
    return true;
}

bool rayIntersectBox(const double* origin, const double* unitDir, double eps, const double* min,
                     const double* max) {
    double exit = 0;
    // A positive exit suffices: an origin inside the box has a negative entry and still hits,
    // while a box wholly behind the origin has a negative exit.
    return lineIntersectBox(origin, unitDir, eps, min, max, &exit, nullptr) && exit > Tolerance::Length;
}
