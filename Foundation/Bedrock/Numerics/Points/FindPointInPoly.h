// A point inside a polygon.
#pragma once

#include "Bedrock/Geometry/Vectors/UV.h"

// Finds the point halfway between the middle of the first edge and the nearest boundary across the interior.
// The polygon is closed implicitly, and may have any orientation. `interiorIsLeftOfFirstEdge`, which may be
// null, receives whether a simple polygon runs counter-clockwise. If all corners lie on one line, so does
// the point. Returns InvalidInput for a degenerate first edge, and Failure if coordinates are not finite or
// too large to compute with; the point is then unchanged.
Err findPointInPoly(int numPts, const UV* pts, UV* pointInPoly, bool* interiorIsLeftOfFirstEdge);
