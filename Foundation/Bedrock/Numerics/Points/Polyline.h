// The parameter of a polyline runs from 0 to 1 uniformly by vertex, not by length. That of a segment runs
// from 0 to 1 too.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"

// Both allow 1e-9 beyond the range, and otherwise return false and write nothing. An inner vertex belongs to
// the segment that starts there. The end may also be given as the start of the segment numPoints - 1.
bool convertPolyLineToSegmentParam(int numPoints, double t, int* segment, double* segmentParam);
bool convertSegmentToPolyLineParam(int numPoints, int segment, double segmentParam, double* t);

// Returns whether the polyline's squared distance from the whole line through `origin` along the unit
// `direction` is below the tolerance. The outputs, which may be null, describe a hit: at an end of the
// polyline if one is near, otherwise the nearest point of the first near segment. Fewer than two points are a
// fatal diagnostic.
bool isPolylineNearRay(const Arr<double[3]>& polyline, const double origin[3], const double direction[3],
                       double distSqTolerance, double* polylineParam, double (*nearPoint)[3],
                       double (*segmentDirection)[3]);
