// Polygons and polylines in a plane, as lists of points. A polygon closes by itself: its first point is not
// repeated at the end. A counter-clockwise polygon has a positive area.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/Err.h"

double signedAreaOfPolygon(const Arr<double[2]>& polygon);
// A polygon without area counts as clockwise. `degenerate` receives whether the area is below 1e-9.
bool isPolygonClockwise(const Arr<double[2]>& polygon, bool* degenerate = nullptr);
bool isPolygonDegenerate(const Arr<double[2]>& polygon, double areaTolerance);

// By the even-odd rule; a point on an edge may fall either way. The second form ignores z.
bool pntInsidePolygon(int numPoints, const double (*polygon)[2], const double* p);
bool pntInsidePolygon3d(int numPoints, const double (*polygon)[3], const double* p);
// `tolerance` bounds the distance from an edge's line, and also, in units of the edge, the overshoot of its
// ends.
bool pntOnPolygon(int numPoints, const double (*polygon)[2], const double* p, double tolerance);
// Collinear edges never count, even if they overlap.
bool polygonSelfIntersects(const Arr<double[2]>& polygon);

// Finds the point at `distance` from the leftmost corner, on its bisector. Warns and gives the corner if it
// lacks two distinct neighbors. Fewer than three points are a fatal diagnostic.
void findPointInAndNearPoly(const Arr<double[2]>& polygon, double* out, double distance);

// Moves each edge to its left, which is inwards for a counter-clockwise polygon, by `distance` or by its
// entry in `edgeDistances`. `out` may be `polygon`. Warns and returns Failure, with `out` unchanged, for
// fewer than three points, an edge without length, or a list of the wrong size.
Err offsetPolygon(const Arr<double[2]>& polygon, double distance, Arr<double[2]>& out,
                  const Arr<double>* edgeDistances = nullptr);

// Drops each point that is nearer than `minLength` to the last one kept; that may be the end of an open
// polyline. A polyline whose last point repeats its first stays closed.
Arr<double[2]> removeShortSegments(const Arr<double[2]>& polyline, double minLength);

void makeVec2dPolyFromInt(const Arr<int[2]>& points, Arr<double[2]>& out);

// An algebraic least-squares fit. `radius` and `maxDeviation` may be null. Returns InvalidInput for fewer
// than three points, Degenerate for coincident or collinear ones, and Failure for NaN or infinity.
Err fitCircleToPoints2d(const Arr<double[2]>& points, double* center, double* radius, double* maxDeviation);
