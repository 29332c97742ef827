// Intersections of lines, segments, circles and ellipses in a plane. A segment's parameter runs from 0 at its
// start to 1 at its end; a line's parameter counts in units of its direction.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Geometry/Vectors/Vec2dUtil.h"

enum CurveIntersectionType : int {
    CIT_NO_INTERSECTION,
    CIT_INTERSECTION, // in one point
    CIT_OVERLAP,      // also for collinear segments that only touch end to end
    CIT_ERROR,        // degenerate input
};

// The two ends of a shared stretch, as parameters on each segment. They ascend on the first segment.
struct CurveOverlap {
    double start1 = 0;
    double end1 = 0;
    double start2 = 0;
    double end2 = 0;
};

// The first finds s and t with p + s d = q + t e; the second finds the point. Both return false if the lines
// are parallel, that is if |d x e| is at most 1e-9 or its own rounding error, or if the parameter would reach
// 1e9.
bool findCrossingParameters2d(const double* p, const double* d, const double* q, const double* e, double& s,
                              double& t);
bool linesIntersect2d(const double* p, const double* d, const double* q, const double* e, double* out);

// Intersects the segments p0-p1 and q0-q1; a gap of at most `tolerance` counts as contact. CIT_INTERSECTION
// sets `t1` and `t2`, CIT_OVERLAP sets `overlap`; each may be null. The segments are parallel if the cross
// product of their directions is at most 1e-9, whatever their lengths, or at most its own rounding error.
CurveIntersectionType boundLinesIntersect2d(const double* p0, const double* p1, const double* q0,
                                            const double* q1, double tolerance, Metric2d metric, double* t1,
                                            double* t2, CurveOverlap* overlap);
CurveIntersectionType boundLinesIntersect2d(const double line1[2][2], const double line2[2][2],
                                            double tolerance, Metric2d metric, double* t1, double* t2,
                                            CurveOverlap* overlap);
// Takes its tolerance in parameter units, and finds no overlaps. May set `t1` although it returns false.
bool boundLinesIntersect2dOLD(const double line1[2][2], const double line2[2][2], double paramTolerance,
                              double* t1, double* t2);

// Warns of segments without length and skips them.
bool doPolylinesIntersectOrOverlap(const Arr<double[2]>& a, const Arr<double[2]>& b);

// Intersects a line with a circle about the origin. `params` receives the larger parameter first, and a
// tangent's twice. A line that passes within `tolerance` is a tangent. The outputs may be null.
bool circXLine2d(double radius, const double* point, const double* dir, int* count, double params[2],
                 double tolerance);
// Old journals were recorded while circXLine2d put the smaller parameter first if the center lay behind
// `point`. Their directive calls this. Thread-safe.
void useOldCircXLine2dOrdering(bool useOld);

// Intersects a line with x^2 / a^2 + y^2 / b^2 = 1. `params`, which may be null, is ordered by
// quadraticEqnRoots.
bool ellipseXLine2d(double a, double b, const double* point, const double* unitDir, int* count,
                    double params[2]);

// Projects points in space along `dir` onto the plane with the given origin and axes (u, v, normal). Returns
// false if `dir` is parallel to the plane.
bool crossLineWithPlane(const double* origin, const double axes[3][3], const double* point, const double* dir,
                        double* uv);
bool crossPolyCylWithPlane(const double* origin, const double axes[3][3], int numPoints,
                           const double (*points)[3], const double* dir, double (*uvs)[2]);
