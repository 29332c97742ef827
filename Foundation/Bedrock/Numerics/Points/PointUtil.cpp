/*
 * Checks point sequences for duplicates, collinearity and a constant coordinate. The duplicate
 * searches for 2D and 3D points share one template, which sorts the points by a scalar key,
 * compares neighbours in that order, and joins matches into clusters. The isoparametric test
 * measures the spread of u and v separately and then picks one. Points that are not finite never
 * count as coincident or constant.
 */
#include "Bedrock/Numerics/Points/PointUtil.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"
#include "Bedrock/Geometry/Vectors/Vec2dUtil.h"
#include "Bedrock/Numerics/Graphs/DisjointSets.h"

#include <algorithm>
#include <numeric>
#include <vector>

namespace {

// Skew to every axis and diagonal, so that the points of a regular grid get different keys.
constexpr double sortDirection[3] = {3.142515598403, 1.590091370105, 2.659044169524};

// Both outputs are cleared first, so they hold nothing old even if the input is rejected.
template <int dimension, class Point>
Err findDuplicatePointsInternal(const Arr<Point>& points, vmk::Set<int>* duplicates,
                                Arr<vmk::Set<int>>* clusters) {
    if (duplicates) duplicates->clear();
    if (clusters) clusters->clear();
    if (!duplicates && !clusters)
        return warnAndReturn(Err::InvalidInput, "Invalid input for findDuplicatePointsInternal.");

    Arr<double> keys(points.size());
    for (int k = 0; k < dimension && !points.empty(); ++k) {
        // Measuring from the first point keeps the keys small, and so precise, for points far from
        // the origin.
        const double origin = std::isfinite(points[0][k]) ? points[0][k] : 0; // NaN would spoil every key
        for (int i = 0; i < points.size(); ++i) keys[i] += (points[i][k] - origin) * sortDirection[k];
    }
    std::vector<int> order(std::size_t(points.size()));
    std::iota(order.begin(), order.end(), 0);
    // NaN keys need a defined place, since plain `<` would give the sort no consistent order.
    // Stability keeps equal keys in index order.
    std::ranges::stable_sort(order, isLessWithNanLast, [&](int i) { return keys[i]; });

    DisjointIntSets sets(clusters ? points.size() : 0);
    for (std::size_t rank = 1; rank < order.size(); ++rank) {
        const int a = order[rank - 1], b = order[rank];
        // Keys can agree for distant points, so each coordinate is compared. A NaN difference
        // fails the test.
        bool coincide = true;
        for (int k = 0; k < dimension; ++k)
            coincide &= std::fabs(points[b][k] - points[a][k]) <= Tolerance::Length;
        if (coincide && duplicates) duplicates->insert({a, b});
        // Unions chain: if a matches b and b matches c, all three form one cluster, even if a and
        // c are more than 1e-9 apart.
        if (coincide && clusters) sets.makeUnion(a, b);
    }
    if (clusters) *clusters = sets.getAllSets(DisjointIntSets::UnitedClasses);
    return Err::Success;
}

bool isConstant(const VecAccessorByValue<UV>& uvs, int coordinate, double tolerance) {
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (int i = 0; i < uvs.size(); ++i) {
        const double value = uvs[i][coordinate];
        low = std::min(low, value);
        high = std::max(high, value);
        if (!std::isfinite(value) || high - low > tolerance) return false;
    }
    return true;
}

} // namespace

Err findDuplicate2DPoints(const Arr<double[2]>& points, vmk::Set<int>* duplicates,
                          Arr<vmk::Set<int>>* clusters) {
    return findDuplicatePointsInternal<2>(points, duplicates, clusters);
}

Err findDuplicate2DPoints(const Arr<UV>& points, vmk::Set<int>* duplicates, Arr<vmk::Set<int>>* clusters) {
    return findDuplicatePointsInternal<2>(points, duplicates, clusters);
}

Err findDuplicate3DPoints(const Arr<XYZ>& points, vmk::Set<int>* duplicates, Arr<vmk::Set<int>>* clusters) {
    return findDuplicatePointsInternal<3>(points, duplicates, clusters);
}

bool areUVPointsCollinear(const Arr<double[2]>& points) {
    if (points.size() < 3) return true;
    if (!std::ranges::all_of(points, [](const double* point) { return UV(point).isFinite(); })) return false;
    UV direction;
    // Points behind `far` coincide with the first one and need no check. For (0, 0), (1, 1), (-2,
    // -2), (0, 0) the last is skipped, and the line runs through (-2, -2). If `far` drops to 1, no
    // point is left to test.
    int far = points.size() - 1;
    while (far >= 2 && failed(vecUnit2d(UV(points[far]) - UV(points[0]), direction))) --far;
    for (int i = 1; i < far; ++i) {
        double distance = 0;
        projectPointToLine2d(points[i], points[0], direction, nullptr, &distance);
        if (distance > Tolerance::Length) return false;
    }
    return true;
}

bool uvPntSequenceIsIsoparametric(const VecAccessorByValue<UV>& uvs, int* isoDirection, double* isoValue,
                                  bool* degenerate, double tolerance) {
    // Defaults are written before any check, so each return of false leaves 0, 0 and false.
    if (isoDirection) *isoDirection = 0;
    if (isoValue) *isoValue = 0;
    if (degenerate) *degenerate = false;
    // The negated comparison also rejects a NaN tolerance.
    if (!(tolerance >= 0)) return warnAndReturn(false, "Bad input to uvPntSequenceIsIsoparametric.");
    if (uvs.size() < 2)
        return warnAndReturn(false, "Invalid number of points in uvPntSequenceIsIsoparametric.");

    const bool isUConstant = isConstant(uvs, 0, tolerance), isVConstant = isConstant(uvs, 1, tolerance);
    if (!isUConstant && !isVConstant) return false;
    if (isUConstant && isVConstant)
        dbgWarn("uvPntSequenceIsIsoparametric: the uv sequence is degenerate (isoparametric in both "
                "coordinates).");
    // If both coordinates are constant, u wins.
    const int direction = isUConstant ? 0 : 1;
    if (isoDirection) *isoDirection = direction;
    if (isoValue) *isoValue = uvs[0][direction];
    if (degenerate) *degenerate = isUConstant && isVConstant;
    return true;
}
