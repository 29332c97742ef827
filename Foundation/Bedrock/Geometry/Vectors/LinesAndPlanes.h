// Points against lines, planes, triangles and axis-aligned boxes in space, with the conventions of VecUtil.h.
// A box is its minimum corner followed by its maximum corner.
#pragma once

#include "Bedrock/Core/Values/Err.h"

// The foot of `p`. A direction or normal with a squared length up to 1e-9 warns as in vecDecompose.
double* projectOnLine(const double* origin, const double* dir, const double* p, double* out);
double* projectOnPlane(const double* origin, const double* normal, const double* p, double* out);

double linePntDist(const double* origin, const double* unitDir, const double* p);
double linePntDistSqr(const double* origin, const double* unitDir, const double* p);
// The distance from the segment a-b. Warns and returns InvalidInput if that is shorter than 1e-9.
Err boundedLinePntDist(const double* a, const double* b, const double* p, double& dist);
double planePntDist(const double* origin, const double* unitNormal, const double* p);
// Returns 0 unless the planes are parallel within a tenth of a degree.
double planePlaneDist(const double* originA, const double* unitNormalA, const double* originB,
                      const double* normalB);
// Returns false if a point lies within 1e-9 of the plane, in units of the normal's length.
bool pntsOnSameSideOfPlane(const double* p1, const double* p2, const double* origin, const double* normal);

// Rotates in the LEFT-hand sense, unlike Trf::setToRotation: seen from the tip of the axis, a positive angle
// turns clockwise.
double* rotatePtAboutAxis(const double* p, const double* unitAxis, const double* axisPoint, double angle,
                          double* out);

// The unit normal of a counter-clockwise triangle. A degenerate one gives zero and ZeroVector.
Err computeNormalToTriangle(const double triangle[3][3], double* out);

// Boxes with a gap of exactly `tolerance` overlap.
bool bboxesOverlap(const double boxA[2][3], const double boxB[2][3], double tolerance);
// Returns 1 if the box lies on the side that the normal points to, -1 on the other side, 0 if it touches.
int bboxPositionWithRespectToPlane(const double box[2][3], const double* origin, const double* normal);
// Intersects a line with the box enlarged by `eps`. The outputs, which may be null, receive the parameters of
// exit and entry, or -1 and 0 if the line misses.
bool lineIntersectBox(const double* origin, const double* unitDir, double eps, const double* min,
                      const double* max, double* tFar, double* tNear);
bool rayIntersectBox(const double* origin, const double* unitDir, double eps, const double* min,
                     const double* max);
