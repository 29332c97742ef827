/*
 * Measures vectors in a plane, either Euclidean or under a metric, and builds angles, projections
 * and nearness tests on these measures. Lengths go through `scaledSquareOf`, which divides by the
 * largest coordinate before squaring; dot and cross products work on the coordinates directly.
 * Angles combine cross and dot product in `atan2`, so the lengths of the vectors cancel.
 */
#include "Bedrock/Geometry/Vectors/Vec2dUtil.h"

#include "Bedrock/Geometry/Vectors/UV.h"

#include <algorithm>

namespace {

// The squared length is scale^2 * square; neither factor overflows.
struct ScaledSquare {
    // The largest absolute coordinate; both fields stay 0 for the zero vector.
    double scale = 0;
    double square = 0;
};

ScaledSquare scaledSquareOf(const double* a, Metric2d metric) {
    // A zero scale would divide 0 by 0.
    if (a[0] == 0 && a[1] == 0) return {};
    const double scale = std::max(std::fabs(a[0]), std::fabs(a[1]));
    const UV reduced(a[0] / scale, a[1] / scale);
    // (3, -4) has scale 4 and reduces to (0.75, -1) with square 1.5625; 16 * 1.5625 = 25.
    return {scale, vecDot2d(reduced, reduced, metric)};
}

} // namespace

double vecDot2d(const double* a, const double* b, Metric2d metric) {
    if (!metric) return a[0] * b[0] + a[1] * b[1];
    return a[0] * metric[0][0] * b[0] + a[0] * metric[0][1] * b[1] + a[1] * metric[1][0] * b[0] +
           a[1] * metric[1][1] * b[1];
}

double vecCross2d(const double* a, const double* b, Metric2d metric) {
    const double cross = a[0] * b[1] - a[1] * b[0];
    if (!metric) return cross;
    const double determinant = metric[0][0] * metric[1][1] - metric[1][0] * metric[0][1];
    // The root of the determinant is the factor by which the metric changes areas. A negative
    // determinant also ends in the 0.
    return determinant < Tolerance::Length ? 0 : cross * safeSqrt(determinant);
}

double vecLength2dSqr(const double* a, Metric2d metric) {
    const auto [scale, square] = scaledSquareOf(a, metric);
    return scale * scale * square;
}

double vecLength2d(const double* a, Metric2d metric) {
    const auto [scale, square] = scaledSquareOf(a, metric);
    // The root is taken before multiplying by `scale`, so scale^2, which could overflow, is never
    // formed.
    return scale * safeSqrt(square);
}

double vecDist2dSqr(const double* a, const double* b, Metric2d metric) {
    return vecLength2dSqr(UV(a) - UV(b), metric);
}

double vecDist2d(const double* a, const double* b, Metric2d metric) {
    return safeSqrt(vecDist2dSqr(a, b, metric));
}

Err vecUnit2d(const double* a, double* out, Metric2d metric) {
    const double length = vecLength2d(a, metric);
    // An infinite coordinate makes the length NaN, which the negated comparison also sends here.
    if (!(length >= Tolerance::Length)) {
        vecZero2d(out);
        return Err::ZeroVector;
    }
    for (int i = 0; i < 2; ++i) out[i] = a[i] / length;
    return Err::Success;
}

int vecsAreParallel2d(const double* a, const double* b, Metric2d metric) {
    const double aa = vecDot2d(a, a, metric);
    const double bb = vecDot2d(b, b, metric);
    if (aa < Tolerance::LengthSquared || bb < Tolerance::LengthSquared) return 0;
    const double ab = vecDot2d(a, b, metric);
    // This is the squared cosine. Multiplying two ratios avoids the products aa * bb and ab * ab,
    // which leave the range of double sooner.
    if (!((ab / bb) * (ab / aa) >= Tolerance::ParallelCosineSquared)) return 0;
    return ab > 0 ? 1 : -1;
}

double vecAngle2d(const double* a, const double* b) {
    const double angle = std::atan2(vecCross2d(a, b), vecDot2d(a, b));
    return angle < 0 ? angle + TwoPi : angle;
}

VecBetweenType vecBetween2d(const double* first, const double* second, const double* v, double tolerance,
                            Metric2d metric) {
    // Nearness is decided before any angle, since rounding could put a vector close to an end on
    // either side. `first` takes precedence if both ends are near.
    if (tolerance >= vecDist2d(v, first, metric)) return VBT_EQUALS_FIRST;
    if (tolerance >= vecDist2d(v, second, metric)) return VBT_EQUALS_SECOND;
    const auto angleFromFirst = [&](const double* to) {
        // Under a metric both products carry the same factor, the product of the two lengths, so
        // `atan2` yields the angle as the metric measures it.
        return normalizedAngle(std::atan2(vecCross2d(first, to, metric), vecDot2d(first, to, metric)));
    };
    return angleFromFirst(second) > angleFromFirst(v) ? VBT_BETWEEN : VBT_NOT_BETWEEN;
}

void projectPointToLine2d(const double* p, const double* origin, const double* dir, double* param,
                          double* dist) {
    const UV offset = UV(p) - UV(origin);
    const double length = vecLength2d(dir);
    if (length < Tolerance::Length) {
        if (param) *param = 0;
        if (dist) *dist = vecLength2d(offset);
        return;
    }
    const UV unit(dir[0] / length, dir[1] / length);
    // The first product is a length along the line; dividing by `length` gives units of `dir`. For
    // dir (2, 0) and offset (3, 1) the parameter is 3 / 2 = 1.5 and the distance 1.
    if (param) *param = vecDot2d(offset, unit) / length;
    if (dist) *dist = std::fabs(vecCross2d(offset, unit));
}

bool isSegmentNearPoint2d(const double* a, const double* b, const double* p, double tolerance,
                          bool wholeSegment) {
    const auto isNear = [&](const double* point) { return vecDist2dSqr(p, point) < tolerance * tolerance; };
    // A disc is convex: if it contains both ends, it contains the segment between them.
    if (wholeSegment) return isNear(a) && isNear(b);
    if (isNear(a) || isNear(b)) return true;
    const UV edge = UV(b) - UV(a);
    const double lengthSquared = vecDot2d(edge, edge);
    const double along = vecDot2d(edge, UV(p) - UV(a));
    // If the foot of `p` lies outside the segment, the nearest point is an end, and both ends have
    // already failed.
    if (lengthSquared < Tolerance::LengthSquared || along <= 0 || along >= lengthSquared) return false;
    return isNear(UV(a) + (along / lengthSquared) * edge);
}
