/*
 * Intersects lines, segments, polylines, circles, ellipses and planes, mostly by comparing cross
 * and dot products with tolerances. Two segments are first sorted into crossing or parallel;
 * crossing ones are solved for a parameter on each and pulled back to the nearest ends, parallel
 * ones are projected onto the first. The polyline test runs this on pairs of edges after a cheap
 * check of distance. Near-parallel directions are judged by the rounding error of the coordinates
 * as well as by a fixed tolerance. The one shared state is a switch for the order of the circle's
 * results.
 */
#include "Bedrock/Geometry/Planar/Intersections2d.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Bedrock/Numerics/Equations/Equations.h"

#include <algorithm>
#include <atomic>
#include <limits>

namespace {

constinit std::atomic<bool> g_useOldCircleOrdering = false;

double largestCoordinate(const UV& point) { return std::max(std::fabs(point[0]), std::fabs(point[1])); }

// The rounding error that the cross product of two directions may have if they were computed from points with
// coordinates up to `extent`. It passes 1e-9 when the coordinates reach thousands.
double crossRoundingError(double extent, const UV& d, const UV& e) {
    const double lengths = std::fabs(d[0]) + std::fabs(d[1]) + std::fabs(e[0]) + std::fabs(e[1]);
    // An extent of 1000 and a component sum of 2000 give 4 * 2.2e-16 * 1000 * 2000, about 1.8e-9.
    return 4 * std::numeric_limits<double>::epsilon() * extent * lengths;
}

struct Line {
    Line(const double* start, const double* dir) : start(start), dir(dir) {}

    double extent() const { return std::max(largestCoordinate(start), largestCoordinate(start + dir)); }

    UV start, dir;
};

// Finds where `line` meets the other one.
bool findParameterOn(const Line& line, const Line& other, double& parameter) {
    // Crossing both sides of line.start + t * line.dir = other.start + u * other.dir with
    // other.dir removes u. From (0,0) along (2,0) to the line through (1,-1) along (0,2) this
    // gives 2 / 4, so t is 0.5.
    const double numerator = vecCross2d(other.start - line.start, other.dir);
    const double denominator = vecCross2d(line.dir, other.dir);
    // Keeps the parameter below 1e9 in size; nearly parallel lines and NaN fail here.
    if (!(std::max(std::fabs(numerator), 1.0) * Tolerance::Length < std::fabs(denominator))) return false;
    const double extent = std::max(line.extent(), other.extent());
    if (std::fabs(denominator) <= crossRoundingError(extent, line.dir, other.dir)) return false;
    parameter = numerator / denominator;
    return true;
}

struct Segment {
    Segment(const double* from, const double* to)
        : start(from), end(to), dir(end - start), lengthSquared(vecLength2dSqr(dir)) {}

    // The negation refuses NaN, and the second test an overflow; project divides by lengthSquared
    // and needs it finite and above zero.
    bool isDegenerate() const {
        return !(lengthSquared > Tolerance::LengthSquared) || std::isinf(lengthSquared);
    }
    UV at(double t) const { return start + t * dir; }
    const UV& endAt(double t) const { return t == 0 ? start : end; }
    double project(const UV& point) const { return vecDot2d(point - start, dir) / lengthSquared; }
    double extent() const { return std::max(largestCoordinate(start), largestCoordinate(end)); }

    UV start, end, dir;
    double lengthSquared;
};

// Moves a parameter that lies more than 1e-9 outside its segment to the nearer end. Returns whether it did.
bool clampToSegment(double& t) {
    // A parameter just outside stays as it is, so results can lie up to 1e-9 beyond 0 or 1.
    if (t >= -Tolerance::Length && t <= 1 + Tolerance::Length) return false;
    t = t < 0 ? 0 : 1;
    return true;
}

CurveIntersectionType intersectCrossing(const Segment& p, const Segment& q, double tolerance, Metric2d metric,
                                        double* t1, double* t2) {
    const double cross = vecCross2d(p.dir, q.dir);
    double s = vecCross2d(q.start - p.start, q.dir) / cross;
    double t = vecCross2d(q.start - p.start, p.dir) / cross;
    const bool missesP = clampToSegment(s);
    const bool missesQ = clampToSegment(t);
    // The lines cross outside a segment, so the nearest ends are compared instead. For (0,0)-(2,0)
    // and (1,0.5)-(1,2), t is -1/3 and becomes 0; the start of the second projects to s = 0.5, at
    // a distance of 0.5, which the tolerance must allow.
    if (missesP || missesQ) {
        // Taken now, because the next line may change s.
        const UV& nearestEndOfP = p.endAt(s);
        if (missesQ) s = p.project(q.endAt(t));
        if (missesP) t = q.project(nearestEndOfP);
        clampToSegment(s);
        clampToSegment(t);
        if (vecDist2dSqr(p.at(s), q.at(t), metric) > tolerance * tolerance) return CIT_NO_INTERSECTION;
    }
    if (t1) *t1 = s;
    if (t2) *t2 = t;
    return CIT_INTERSECTION;
}

// Whether two parallel segments lie on lines that are farther apart than the tolerance.
bool areLinesApart(const Segment& p, const Segment& q, double tolerance) {
    const UV offset = q.start - p.start;
    const auto isApartFrom = [&](const Segment& line) {
        const double cross = vecCross2d(offset, line.dir);
        return cross * cross / line.lengthSquared > tolerance * tolerance;
    };
    if (!isApartFrom(p)) return false;
    // The direction of a short segment is rounded: far along its line a point on it seems to lie beside it.
    const double roundingError = crossRoundingError(std::max(p.extent(), q.extent()), offset, p.dir);
    // If rounding could explain the distance from the line of p, the line of q has to confirm it.
    return std::fabs(vecCross2d(offset, p.dir)) > roundingError || isApartFrom(q);
}

CurveIntersectionType intersectParallel(const Segment& p, const Segment& q, double tolerance, Metric2d metric,
                                        CurveOverlap* overlap) {
    if (areLinesApart(p, q, tolerance)) return CIT_NO_INTERSECTION;
    const double qStart = p.project(q.start);
    const double qEnd = p.project(q.end);
    const bool isReversed = qStart > qEnd;
    // If q misses p, low ends up above high, and the two then bound the gap.
    const double low = std::max(0.0, std::min(qStart, qEnd));
    const double high = std::min(1.0, std::max(qStart, qEnd));
    const double stretchSquared =
        vecLength2dSqr((low - high) * p.dir, metric); // of the overlap, or of the gap
    if (low > high && stretchSquared > tolerance * tolerance) return CIT_NO_INTERSECTION;
    if (!overlap) return CIT_OVERLAP;

    // A mere touch gets one parameter for each segment. If q lies before p and runs the same way,
    // its end meets the start of p: onP is 0 and onQ is 1.
    if (low > high || stretchSquared <= Tolerance::LengthSquared) {
        const bool touchesStartOfP = low == 0;
        const double onP = touchesStartOfP ? 0 : 1;
        const double onQ = touchesStartOfP != isReversed ? 1 : 0;
        *overlap = {onP, onP, onQ, onQ};
    } else {
        // Turns parameters on p into parameters on q. For (0,0)-(4,0) and (6,0)-(2,0), qStart is
        // 1.5, low 0.5, high 1 and the ratio -1, so the overlap is 0.5 to 1 on p and 1 to 0.5 on
        // q.
        const double ratio = (isReversed ? -1 : 1) * safeSqrt(p.lengthSquared / q.lengthSquared);
        *overlap = {low, high, ratio * (low - qStart), ratio * (high - qStart)};
    }
    return CIT_OVERLAP;
}

// How far an edge reaches from its start: boundLinesIntersect2d finds no contact, with a tolerance of 1e-9,
// if the starts of two edges are farther apart than both reach together. Twice the length is enough for that,
// rounding included. These reach everywhere: a degenerate edge, since it is an error beside any other; one
// whose direction is lost in the rounding of coordinates up to `extent`; and any whose products may overflow.
double reachOfEdge(const double* from, const double* to, double extent) {
    // The sum of both coordinate differences is never less than the edge's length: 7 for an edge
    // of (3,4), whose length is 5.
    const double length = std::fabs(to[0] - from[0]) + std::fabs(to[1] - from[1]);
    const double roundingError = 32 * std::numeric_limits<double>::epsilon() * extent;
    const bool isReliable = length > std::max(2 * Tolerance::Length, roundingError) && extent < 1e150;
    return isReliable ? 2 * length : HUGE_VAL;
}

} // namespace

bool findCrossingParameters2d(const double* p, const double* d, const double* q, const double* e, double& s,
                              double& t) {
    // `s` may have been set although the result is false, since the second call can still fail.
    return findParameterOn({p, d}, {q, e}, s) && findParameterOn({q, e}, {p, d}, t);
}

bool linesIntersect2d(const double* p, const double* d, const double* q, const double* e, double* out) {
    double t = 0;
    // Solved on the second line, so `out` is q + t e; it is left alone if the lines count as
    // parallel.
    if (!findParameterOn({q, e}, {p, d}, t)) return false;
    vecLinCom2d(1, q, t, e, out);
    return true;
}

CurveIntersectionType boundLinesIntersect2d(const double* p0, const double* p1, const double* q0,
                                            const double* q1, double tolerance, Metric2d metric, double* t1,
                                            double* t2, CurveOverlap* overlap) {
    const Segment p(p0, p1);
    const Segment q(q0, q1);
    if (p.isDegenerate() || q.isDegenerate()) return CIT_ERROR;
    const double roundingError = crossRoundingError(std::max(p.extent(), q.extent()), p.dir, q.dir);
    // A crossing sets `t1` and `t2` but not `overlap`; parallel segments set `overlap` but neither
    // parameter.
    if (std::fabs(vecCross2d(p.dir, q.dir)) > std::max(Tolerance::Length, roundingError))
        return intersectCrossing(p, q, tolerance, metric, t1, t2);
    return intersectParallel(p, q, tolerance, metric, overlap);
}

CurveIntersectionType boundLinesIntersect2d(const double line1[2][2], const double line2[2][2],
                                            double tolerance, Metric2d metric, double* t1, double* t2,
                                            CurveOverlap* overlap) {
    return boundLinesIntersect2d(line1[0], line1[1], line2[0], line2[1], tolerance, metric, t1, t2, overlap);
}

bool boundLinesIntersect2dOLD(const double line1[2][2], const double line2[2][2], double paramTolerance,
                              double* t1, double* t2) {
    // `paramTolerance` counts in parameters, not lengths: 0.1 on a segment of length 20 allows 2.
    // `t1` may be written although the second test fails.
    const auto crossesWithin = [&](const Line& line, const Line& other, double* out) {
        double t = 0;
        if (!findParameterOn(line, other, t)) return false;
        if (t < -paramTolerance || t > 1 + paramTolerance) return false;
        if (out) *out = t;
        return true;
    };
    const Line p(line1[0], UV(line1[1]) - UV(line1[0]));
    const Line q(line2[0], UV(line2[1]) - UV(line2[0]));
    return crossesWithin(p, q, t1) && crossesWithin(q, p, t2);
}

bool doPolylinesIntersectOrOverlap(const Arr<double[2]>& a, const Arr<double[2]>& b) {
    double extent = 0;
    for (const Arr<double[2]>* const polyline : {&a, &b})
        for (const double* const point : *polyline) extent = std::max(extent, largestCoordinate(UV(point)));
    for (int i = 0; i + 1 < a.size(); ++i) {
        const double reach = reachOfEdge(a[i], a[i + 1], extent);
        for (int j = 0; j + 1 < b.size(); ++j) {
            const double bothReaches = reach + reachOfEdge(b[j], b[j + 1], extent);
            if (std::fabs(a[i][0] - b[j][0]) > bothReaches || std::fabs(a[i][1] - b[j][1]) > bothReaches)
                continue;
            const CurveIntersectionType type =
                boundLinesIntersect2d(&a[i], &b[j], Tolerance::Length, nullptr, nullptr, nullptr, nullptr);
            if (type == CIT_ERROR)
                dbgWarn("boundLinesIntersect2d returned 'CIT_ERROR'");
            else if (type != CIT_NO_INTERSECTION)
                return true;
        }
    }
    return false;
}

void useOldCircXLine2dOrdering(bool useOld) { g_useOldCircleOrdering = useOld; }

bool circXLine2d(double radius, const double* point, const double* dir, int* count, double params[2],
                 double tolerance) {
    if (count) *count = 0;
    if (params) vecZero2d(params);
    const double length = point && dir ? vecLength2d(dir) : 0;
    if (!(length > Tolerance::Length)) return warnAndReturn(false, "Invalid input for circXLine2d.");
    const UV unit(dir[0] / length, dir[1] / length);
    // The circle lies about the origin, so this is the origin's distance from the line. Radius 5,
    // point (-10,3) and direction (2,0) give distance 3, foot 10 and half chord 4, hence the
    // parameters 7 and 3.
    const double distance = std::fabs(vecCross2d(point, unit));
    const double gap = distance - radius;
    if (!(gap <= tolerance)) return false;

    const double foot = -vecDot2d(point, unit);
    const bool isTangent = gap >= -Tolerance::Length;
    if (count) *count = isTangent ? 1 : 2;
    if (!params) return true;
    double halfChord = 0;
    if (!isTangent) {
        // The product loses less to rounding than the difference of the squares when radius and
        // distance are close.
        halfChord = safeSqrt((radius + distance) * (radius - distance));
        if (halfChord <= 0)
            return warnAndReturn(false, "Inconsistency in circXLine2d: halfChord should be positive.");
        // By default the larger parameter comes first; the old order puts the smaller first if the
        // foot lies behind `point`.
        if (g_useOldCircleOrdering && foot < -1e-3 * Tolerance::Length) halfChord = -halfChord;
    }
    params[0] = (foot + halfChord) / length;
    params[1] = (foot - halfChord) / length;
    return true;
}

bool ellipseXLine2d(double a, double b, const double* point, const double* unitDir, int* count,
                    double params[2]) {
    if (!point || !unitDir || !count || !almostEqual(1, vecLength2d(unitDir)))
        return warnAndReturn(false, "Invalid input for ellipseXLine2d.");
    *count = 0;
    if (a <= Tolerance::Length || b <= Tolerance::Length)
        return warnAndReturn(false, "ellipseXLine2d does not handle singular ellipses.");
    const double ratio = a / b;
    // Scaled so that a point of the ellipse gives a * b: with a = 4 and b = 2, (4,0) gives 16 / 2
    // = 8.
    const auto product = [&](const double* u, const double* v) {
        return u[0] * v[0] / ratio + ratio * u[1] * v[1];
    };
    const double coefficients[3] = {product(point, point) - a * b, 2 * product(unitDir, point),
                                    product(unitDir, unitDir)};
    double unwanted[2];
    double* const roots = params ? params : unwanted;

    // From far away quadraticEqnRoots cannot tell the ends of the chord apart, or takes the last coefficient
    // as zero.
    constexpr double FarInRadii = 1000;
    const double middle = -coefficients[1] / (2 * coefficients[2]);
    const double radius = std::sqrt(a * b / coefficients[2]); // in the direction of the line
    const double largest = std::max(std::fabs(coefficients[0]), std::fabs(coefficients[1]));
    if (std::fabs(middle) <= FarInRadii * radius && coefficients[2] > 1e-9 * largest) {
        *count = quadraticEqnRoots(coefficients, roots);
        return *count > 0;
    }
    const UV foot = UV(point) + middle * UV(unitDir);
    // This is 1 for a chord through the center, 0 for a tangent and negative for a line outside.
    const double inside = 1 - product(foot, foot) / (a * b);
    if (inside < -Tolerance::Length) return false;
    *count = inside > Tolerance::Length ? 2 : 1;
    // With a = 4, b = 2 and the long axis seen from (-10000,0), middle is 10000 and radius 4, so
    // the roots are 10004 and 9996.
    const double halfChord = *count == 2 ? std::copysign(radius * std::sqrt(inside), middle) : 0;
    roots[0] = middle + halfChord;
    if (*count == 2) roots[1] = middle - halfChord;
    return true;
}

bool crossLineWithPlane(const double* origin, const double axes[3][3], const double* point, const double* dir,
                        double* uv) {
    const double approach = vecDot(dir, axes[2]);
    // Negated so that NaN counts as parallel too; a very short `dir` also does.
    if (!(std::fabs(approach) >= Tolerance::Length)) return false;
    XYZ offset = XYZ(point) - XYZ(origin);
    // Slides the point along `dir` into the plane: (1,2,6) along (0,1,-2) reaches z = 0 at
    // (1,5,0).
    offset -= (vecDot(offset, axes[2]) / approach) * XYZ(dir);
    UV(vecDot(offset, axes[0]), vecDot(offset, axes[1])).copyTo(uv);
    return true;
}

bool crossPolyCylWithPlane(const double* origin, const double axes[3][3], int numPoints,
                           const double (*points)[3], const double* dir, double (*uvs)[2]) {
    // Success depends on the direction and the plane, not on the point, so a failure comes at the
    // first point, before any output is written.
    for (int i = 0; i < numPoints; ++i)
        if (!crossLineWithPlane(origin, axes, points[i], dir, uvs[i])) return false;
    return true;
}
