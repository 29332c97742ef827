// Tests over sequences of points.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VecAccessor.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Geometry/Vectors/UV.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"

// Finds the indices of the points that lie within 1e-9 of another in every coordinate, as one set and as one
// set for each cluster. One output may be null. It sorts along a fixed direction and compares only
// neighbours, so a pair is missed if an unrelated point lies between them in that order.
Err findDuplicate2DPoints(const Arr<double[2]>& points, vmk::Set<int>* duplicates,
                          Arr<vmk::Set<int>>* clusters);
Err findDuplicate2DPoints(const Arr<UV>& points, vmk::Set<int>* duplicates, Arr<vmk::Set<int>>* clusters);
Err findDuplicate3DPoints(const Arr<XYZ>& points, vmk::Set<int>* duplicates, Arr<vmk::Set<int>>* clusters);

// Returns whether all points lie within 1e-9 of the line from the first point to the last one that differs
// from it.
bool areUVPointsCollinear(const Arr<double[2]>& points);

// Returns whether u or v of at least two points varies by at most `tolerance`. `isoDirection` receives 0 for
// a constant u, otherwise 1, and `isoValue` that coordinate of the first point; `degenerate` whether both are
// constant, which also warns. Each output may be null.
bool uvPntSequenceIsIsoparametric(const VecAccessorByValue<UV>& uvs, int* isoDirection, double* isoValue,
                                  bool* degenerate, double tolerance);
