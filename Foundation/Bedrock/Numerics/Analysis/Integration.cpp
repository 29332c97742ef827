/*
 * Integrates a vector-valued function by refining trapezoid sums and extrapolating them to a step
 * of zero. Each stage halves the step and builds on the sums of the one before, so the stages must
 * run in order from 0 on the same sums. integrate() keeps the last five sums of each component;
 * from the fifth stage on, extrapolate() turns them into a value and an error estimate. The
 * components share their sample points, and all must pass at the same stage.
 */
#include "Bedrock/Numerics/Analysis/Integration.h"

#include "Bedrock/Geometry/Vectors/InputChecks.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace {

using Integrand = vmk::Closure2<double, double*, int>;
using Sums = std::vector<double>;

constexpr int maxStages = 20;
constexpr int extrapolatedStages = 5;

// Refines the trapezoid sums of the previous stage by halving its step.
int trapezoidStage(const Integrand& f, double a, double b, int stage, Sums& sums) {
    Sums values(sums.size()), total(sums.size());
    // Stage 0 takes the two ends, later ones only the new midpoints: over [0, 1], stage 3 adds
    // 0.125, 0.375, 0.625 and 0.875.
    const int points = stage == 0 ? 2 : 1 << (stage - 1);
    for (int j = 0; j < points; ++j) {
        const double end = j == 0 ? a : b;
        if (const int code = f(stage == 0 ? end : a + (j + 0.5) * (b - a) / points, values.data()))
            return code;
        for (std::size_t i = 0; i < sums.size(); ++i) total[i] += values[i];
    }
    // The mean of the old trapezoid sum and the midpoint sum is the trapezoid sum at half the
    // step.
    for (std::size_t i = 0; i < sums.size(); ++i)
        sums[i] = stage == 0 ? (b - a) / 2 * total[i] : (sums[i] + (b - a) * total[i] / points) / 2;
    return 0;
}

struct Estimate {
    double value, error;
};

// Neville's scheme at h = 0, for values whose h falls to a quarter from each to the next.
Estimate extrapolate(const std::array<double, extrapolatedStages>& values) {
    constexpr std::array<double, extrapolatedStages> h = {1, 1. / 4, 1. / 16, 1. / 64, 1. / 256};
    std::array<double, extrapolatedStages> up = values, down = values;
    Estimate estimate = {values.back(), 0};
    for (std::size_t order = 1; order < h.size(); ++order) {
        // Must ascend, since up[i + 1] is read before the next pass overwrites it. For x * x over
        // [0, 1], sums of 0.5 and 0.375 give a correction of -1/24, and so 1/3.
        for (std::size_t i = 0; i + order < h.size(); ++i) {
            const double ratio = (up[i + 1] - down[i]) / (h[i] - h[i + order]);
            down[i] = h[i + order] * ratio;
            up[i] = h[i] * ratio;
        }
        estimate.error = down[h.size() - 1 - order];
        estimate.value += estimate.error;
    }
    return estimate;
}

} // namespace

int integrate(const Integrand& f, unsigned n, double a, double b, double result[], double relativeTolerance) {
    if (!(relativeTolerance > 1e-18)) return warnAndReturn(-1, "relativeTolerance should be positive");
    Sums sums(n);
    std::vector<std::array<double, extrapolatedStages>> latest(n); // of each component
    for (int stage = 0; stage < maxStages; ++stage) {
        if (const int code = trapezoidStage(f, a, b, stage, sums)) return code;
        // Later stages build on these sums, so an infinity or NaN would persist.
        if (!std::ranges::all_of(sums, [](double sum) { return std::isfinite(sum); })) break;
        // Drops the oldest sum and puts the new one last, the order extrapolate() expects.
        for (unsigned i = 0; i < n; ++i) *std::shift_left(latest[i].begin(), latest[i].end(), 1) = sums[i];
        if (stage + 1 < extrapolatedStages) continue;

        bool hasConverged = true;
        double largestError = 0;
        for (unsigned i = 0; i < n; ++i) {
            const auto [value, error] = extrapolate(latest[i]);
            result[i] = value;
            largestError = std::max(largestError, std::fabs(error));
            hasConverged &=
                std::fabs(value) <= 1e-6 || std::fabs(error) <= relativeTolerance * std::fabs(value);
        }
        if (!hasConverged) continue;
        if (largestError <= 1e-9) return 0;
        return informAndReturn(0, "integrate() achieved an acceptable relative error, but the absolute error "
                                  "is unexpectedly large.");
    }
    return warnAndReturn(-1, "Integration doesn't converge");
}
