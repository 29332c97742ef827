// Lines, segments and polygons against an axis-aligned box in a plane. A box is its minimum corner followed
// by its maximum corner; one that is at most 1e-9 wide or high is degenerate.
#pragma once

#include "Bedrock/Geometry/Planar/Intersections2d.h"

// Clips the line a x + b y + c = 0. `coordinate` (0 or 1) receives the axis along which the clipped part is
// longer, and `low` and `high` its range on that axis. CIT_INTERSECTION means that the line only touches a
// corner.
CurveIntersectionType lineOverlapsBoxIn2D(double a, double b, double c, const double box[2][2],
                                          int& coordinate, double& low, double& high);

// Clips the segment p-q. Only CIT_OVERLAP sets `start` and `end`; they ascend along the axis chosen above,
// whatever the direction of the segment. CIT_INTERSECTION speaks of the segment's whole line.
CurveIntersectionType lineSegmentOverlapsBoxIn2D(const double box[2][2], const double* p, const double* q,
                                                 double* start, double* end);

// Returns CIT_OVERLAP or CIT_NO_INTERSECTION.
CurveIntersectionType polygonOverlapsBoxIn2D(const double* boxMin, const double* boxMax, int numPoints,
                                             const double (*polygon)[2]);
