/*
 * Finds minima from function values alone. Minimizer::minimize() narrows an interval by golden
 * sections, at one evaluation a step. NelderMeadSimplexMethod() moves a simplex of n + 1 points
 * downhill: each iteration ranks the vertices, tests for the end, and then replaces the worst
 * vertex or shrinks the simplex towards the best. The two share no state.
 */
#include "Bedrock/Numerics/Analysis/Minimizer.h"

#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <algorithm>
#include <numeric>
#include <utility>
#include <vector>

double Minimizer::minimize(double from, double to, double, int steps) {
    struct Sample {
        double x, f;
    };
    const auto at = [&](double x) { return Sample{x, evaluate(x)}; };
    // The golden section of the way between two points, nearer to the first.
    const auto near = [&](const Sample& first, const Sample& second) {
        return at(goldenRatioR * first.x + goldenRatioC * second.x);
    };

    Sample a = at(from);
    Sample b = at(to);
    // Starts nearer to the lower end: from -1 to 0 the inner point is about -0.618 if -1 is lower,
    // otherwise -0.382.
    Sample inner = b.f > a.f ? near(a, b) : near(b, a);
    for (int step = 0; step < steps; ++step) {
        // While an end is lower than the inner point, the interval shrinks towards that end, so a
        // minimum at an end can be found too.
        if (inner.f > b.f && a.f > b.f) {
            a = inner;
            inner = near(b, inner);
        } else if (inner.f > a.f) {
            b = inner;
            // Uses the old inner point, which is now `b`, as the far end; the assignment above
            // must not disturb it.
            inner = near(a, inner);
        } else if (b.x - inner.x > inner.x - a.x) {
            const Sample next = near(inner, b);
            if (inner.f > next.f)
                a = std::exchange(inner, next);
            else
                b = next;
        } else {
            const Sample next = near(inner, a);
            if (next.f > inner.f)
                a = next;
            else
                b = std::exchange(inner, next);
        }
    }
    // An end may still be the lowest point, so all three compete.
    if (inner.f > a.f && b.f > a.f) return a.x;
    return b.f > inner.f ? inner.x : b.x;
}

namespace {

using Point = std::vector<double>;

struct Vertex {
    Point x;
    double f = 0;
};

Point combination(double factorA, const Point& a, double factorB, const Point& b) {
    Point result(a.size());
    for (std::size_t j = 0; j < a.size(); ++j) result[j] = factorA * a[j] + factorB * b[j];
    return result;
}

// Compares the extent of the simplex in each coordinate with its tolerance. The negated test makes
// a NaN extent count as not small. Without coordinates the result is true.
bool isSmall(const std::vector<Vertex>& simplex, const double tolerance[]) {
    for (std::size_t j = 0; j < simplex[0].x.size(); ++j) {
        const auto [low, high] =
            std::ranges::minmax_element(simplex, isLessWithNanLast, [&](const Vertex& v) { return v.x[j]; });
        if (!(high->x[j] - low->x[j] <= tolerance[j])) return false;
    }
    return true;
}

Point centroidWithout(const std::vector<Vertex>& simplex, const Vertex& excluded) {
    Point centroid(excluded.x.size());
    // Excludes by address, so another vertex with equal coordinates still counts. That leaves as
    // many vertices as there are coordinates, hence the divisor.
    for (const Vertex& vertex : simplex)
        if (&vertex != &excluded) centroid = combination(1, centroid, 1, vertex.x);
    for (double& coordinate : centroid) coordinate /= double(centroid.size());
    return centroid;
}

} // namespace

Err NelderMeadSimplexMethod(int n, const double x0[], const double step[], const double xTolerance[],
                            double fTarget, int maxIterations, double xOut[], double* fOut,
                            double (*f)(int n, double* x, void* data), void* data) {
    if (n < 0 || !f) return Err::InvalidInput;
    const auto at = [&](Point x) {
        const double value = f(n, x.data(), data);
        return Vertex{std::move(x), std::isnan(value) ? HUGE_VAL : value}; // NaN is worse than any number
    };
    std::vector<Vertex> simplex;
    for (int i = 0; i <= n; ++i) {
        Point x(x0, x0 + n);
        if (i > 0) x[std::size_t(i - 1)] += step[i - 1];
        simplex.push_back(at(std::move(x)));
    }

    // Ranks pointers, so the vertices stay in place and can be overwritten through `worst` and
    // `ranked`.
    std::vector<Vertex*> ranked(simplex.size());
    for (int iteration = 0; iteration < maxIterations; ++iteration) {
        std::iota(ranked.begin(), ranked.end(), simplex.data());
        std::ranges::stable_sort(ranked, {}, &Vertex::f);
        const Vertex& best = *ranked.front();
        // With n = 0 isSmall() is true, so the single vertex never reaches the code below, which
        // needs a second-worst one.
        if (best.f < fTarget || isSmall(simplex, xTolerance)) {
            const auto isFinite = [](double value) { return std::isfinite(value); };
            if (!isFinite(best.f) || !std::ranges::all_of(best.x, isFinite)) return Err::Failure;
            std::ranges::copy(best.x, xOut);
            if (fOut) *fOut = best.f;
            return Err::Success;
        }

        Vertex& worst = *ranked.back();
        const Point centroid = centroidWithout(simplex, worst);
        // In one dimension, with the centroid at 1 and the worst vertex at 3, the reflected point
        // is -1, the expanded one -3, and the contracted one 2 on the inside or 0 on the outside.
        const Vertex reflected = at(combination(2, centroid, -1, worst.x));
        if (reflected.f < best.f) {
            const Vertex expanded = at(combination(3, centroid, -2, worst.x));
            worst = expanded.f < reflected.f ? expanded : reflected;
        } else if (reflected.f < ranked.end()[-2]->f) {
            worst = reflected;
        } else {
            const Vertex contracted = at(reflected.f >= worst.f ? combination(0.5, centroid, 0.5, worst.x)
                                                                : combination(1.5, centroid, -0.5, worst.x));
            if (contracted.f <= reflected.f)
                worst = contracted;
            else
                for (std::size_t rank = 1; rank < ranked.size(); ++rank)
                    *ranked[rank] = at(combination(0.5, ranked[rank]->x, 0.5, best.x));
        }
    }
    return Err::IterationLimit;
}
