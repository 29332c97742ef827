// What the axis-aligned boxes of two and three dimensions share. For their sources only. Row 0 of a box is
// its minimum corner, row 1 its maximum corner.
#pragma once

#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <algorithm>

namespace BoxAlgebra {

template <int N> using Box = double[2][N];

template <int N> void fill(Box<N>& box, double min, double max) {
    std::fill_n(box[0], N, min);
    std::fill_n(box[1], N, max);
}

template <int N> bool isEmpty(const Box<N>& box) {
    for (int i = 0; i < N; ++i)
        if (box[0][i] > box[1][i]) return true;
    return false;
}

// Lowers the minimum to `min` and raises the maximum to `max`. Returns whether a bound moved.
template <int N> bool grow(Box<N>& box, const double* min, const double* max, int skippedAxis = -1) {
    bool hasGrown = false;
    for (int i = 0; i < N; ++i) {
        if (i == skippedAxis) continue;
        if (min[i] < box[0][i] || max[i] > box[1][i]) hasGrown = true;
        box[0][i] = std::min(box[0][i], min[i]);
        box[1][i] = std::max(box[1][i], max[i]);
    }
    return hasGrown;
}

template <int N> void addMargin(Box<N>& box, int axis, double margin) {
    box[0][axis] -= margin;
    box[1][axis] += margin;
}

template <int N> void scaleAboutCenter(Box<N>& box, int axis, double factor) {
    addMargin(box, axis, (box[1][axis] - box[0][axis]) * (factor - 1) * 0.5);
}

template <int N> bool contains(const Box<N>& box, const double* p, double tolerance) {
    for (int i = 0; i < N; ++i)
        if (!(p[i] >= box[0][i] - tolerance && p[i] <= box[1][i] + tolerance)) return false;
    return true;
}

template <int N> bool containsBox(const Box<N>& box, const Box<N>& other, double tolerance) {
    if (isEmpty(other)) return true;
    return !isEmpty(box) && contains(box, other[0], tolerance) && contains(box, other[1], tolerance);
}

template <int N> bool intersects(const Box<N>& a, const Box<N>& b, double tolerance) {
    for (int i = 0; i < N; ++i)
        if (b[0][i] - tolerance > a[1][i] || a[0][i] - tolerance > b[1][i]) return false;
    return true;
}

// Clips the first `numAxes` axes. Returns false, with the box half clipped, if one keeps less than
// `minExtent`.
template <int N> bool clip(Box<N>& box, const Box<N>& other, int numAxes, double minExtent) {
    for (int i = 0; i < std::min(numAxes, N); ++i) {
        if (other[0][i] > box[1][i] || box[0][i] > other[1][i]) return false;
        box[0][i] = std::max(box[0][i], other[0][i]);
        box[1][i] = std::min(box[1][i], other[1][i]);
        if (box[1][i] - box[0][i] < minExtent) return false;
    }
    return true;
}

// Corners count counter-clockwise from the minimum in x and y; 4 to 7 repeat that at the maximum z. Returns
// the row from which a corner takes its coordinate.
constexpr int rowOfCorner(int corner, int axis) {
    return ((axis == 0 ? corner ^ (corner >> 1) : corner) >> axis) & 1;
}

} // namespace BoxAlgebra
