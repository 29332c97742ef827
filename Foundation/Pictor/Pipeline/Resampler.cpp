/*
 * Evaluates the kernels and turns them into lists of taps along one axis. `Window` lays a kernel
 * over the source line, widens it when the line shrinks, and writes the taps whose weight is not
 * 0. `buildWeights` does this for a whole output line and packs the taps into one pool, while
 * `buildWeightsAt` fills a buffer of the caller for one output sample. `tapsWithin` bounds the
 * room for both, so a wider window needs a larger bound.
 */
#include "Pictor/Pipeline/Resampler.h"

#include "Pictor/Pipeline/Rounding.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Pictor {

namespace {

double sinc(double x) {
    // The limit at 0, where the quotient would be 0 / 0.
    if (x == 0) return 1;
    x *= std::numbers::pi;
    return std::sin(x) / x;
}

int tapsWithin(double halfWidth) { return truncateToInt(2 * std::trunc(halfWidth + 1.0) + 1); }

// A kernel laid over a source line: stretched when the line is reduced.
class Window {
public:
    Window(const Resampler& kernel, int inputLength, int outputLength)
        : m_kernel(kernel), m_length(inputLength), m_scale(double(outputLength) / inputLength),
          m_halfWidth(std::min<double>(kernel.support(), inputLength)) {
        if (isEnlarging()) return;
        // Reducing 400 samples to 100 stretches the kernel by 4, so a half-width of 3 becomes 12
        // and the bound 27 taps. `fill` divides the weights by the same 4, which keeps their sum
        // about the same.
        m_halfWidth /= m_scale;
        m_stretch = 1 / m_scale;
    }

    bool isEnlarging() const { return m_scale >= 1; }
    int length() const { return tapsWithin(m_halfWidth); }

    // `leftShift` moves the first position that is looked at.
    ResampleContribution fill(int index, double leftShift, ResampleWeight* taps) const {
        const double center = index / m_scale;
        const auto right = std::int64_t(center + m_halfWidth);
        int count = 0;
        // The cast truncates toward zero: a left edge of -2.5 begins at -2, or with a shift of 1
        // at -1, one tap fewer. From a left edge of 0 on, the shift skips only positions at or
        // beyond the half-width.
        for (auto at = std::int64_t(center - m_halfWidth + leftShift); at <= right; ++at) {
            const auto weight = float(m_kernel.weight((center - double(at)) / m_stretch) / m_stretch);
            if (weight != 0) taps[count++] = {weight, reflect(at)};
        }
        return {taps, count};
    }

private:
    // The left edge does not repeat its sample, the right one does. A window that is wider than the line
    // reaches beyond the reflection too.
    int reflect(std::int64_t at) const {
        // In a line of 10, positions 10 and 11 become 9 and 8, and -1 becomes 1.
        if (at >= m_length)
            at = 2 * m_length - at - 1;
        else if (at < 0)
            at = -at;
        // In a line of 2, position -3 is reflected to 3 and held at 1.
        return int(std::clamp<std::int64_t>(at, 0, m_length - 1));
    }

    const Resampler& m_kernel;
    const std::int64_t m_length;
    const double m_scale;
    double m_halfWidth;
    double m_stretch = 1;
};

} // namespace

double TriangleResampler::weight(double x) const {
    const double a = std::abs(x);
    return a < 1 ? 1 - a : 0;
}

double CubicResampler::weight(double x) const {
    const double a = std::abs(x);
    // Weights at distances a and 1 - a add up to 1, such as 0.84375 and 0.15625 for 0.25 and 0.75.
    return a < 1 ? 2 * a * a * a - 3 * a * a + 1 : 0;
}

double BellResampler::weight(double x) const {
    const double a = std::abs(x);
    // Both pieces give 0.5 at this distance, so the curve has no step.
    if (a < 0.5) return 0.75 - a * a;
    return a < 1.5 ? 0.5 * (a - 1.5) * (a - 1.5) : 0;
}

double BSplineResampler::weight(double x) const {
    const double a = std::abs(x);
    // A sample right at the center gets 2/3 and its neighbors 1/6 each, so even unmoved samples
    // are smoothed.
    if (a < 1) return 0.5 * a * a * a - a * a + 2.0 / 3;
    return a < 2 ? (2 - a) * (2 - a) * (2 - a) / 6 : 0;
}

double Lanczos3Resampler::weight(double x) const {
    const double a = std::abs(x);
    // Weights between distances 1 and 2 are negative, so a sum can leave the range of its sources.
    return a < 3 ? sinc(a) * sinc(a / 3) : 0;
}

// The Mitchell-Netravali cubic with B = C = 1/3.
double MitchellResampler::weight(double x) const {
    const double a = std::abs(x);
    const double square = x * x;
    if (a < 1) return (7 * a * square - 12 * square + 16.0 / 3) / 6;
    return a < 2 ? (12 * square - 7.0 / 3 * a * square - 20 * a + 32.0 / 3) / 6 : 0;
}

double FlatResampler::weight(double x) const {
    const double a = std::abs(x);
    return a < 1 ? 1.25 - a : 0;
}

int Resampler::windowLength(int inputLength, int outputLength) const {
    return Window(*this, inputLength, outputLength).length();
}

ResampleTable Resampler::buildWeights(int inputLength, int outputLength) const {
    const Window window(*this, inputLength, outputLength);
    ResampleTable table;
    // Allocated once for the largest possible count, since the contributions point into it.
    table.pool = std::make_unique<ResampleWeight[]>(std::size_t(outputLength) * std::size_t(window.length()));
    table.contributions.reserve(std::size_t(outputLength));
    ResampleWeight* next = table.pool.get();
    for (int i = 0; i < outputLength; ++i) {
        table.contributions.push_back(window.fill(i, window.isEnlarging() ? 1.0 : 0.0, next));
        next += table.contributions.back().count;
    }
    return table;
}

ResampleContribution Resampler::buildWeightsAt(int inputLength, int outputLength, int index,
                                               ResampleWeight* taps) const {
    return Window(*this, inputLength, outputLength).fill(index, 0.0, taps);
}

std::unique_ptr<Resampler> createResampler(ResampleKernel kernel) {
    switch (kernel) {
    case ResampleKernel::Triangle:
        return std::make_unique<TriangleResampler>();
    case ResampleKernel::Cubic:
        return std::make_unique<CubicResampler>();
    case ResampleKernel::Bell:
        return std::make_unique<BellResampler>();
    case ResampleKernel::BSpline:
        return std::make_unique<BSplineResampler>();
    case ResampleKernel::Lanczos3:
        return std::make_unique<Lanczos3Resampler>();
    case ResampleKernel::Mitchell:
        return std::make_unique<MitchellResampler>();
    case ResampleKernel::Flat:
        return std::make_unique<FlatResampler>();
    default:
        return nullptr;
    }
}

int resamplerTapCount(int inputLength, int outputLength, ResampleKernel kernel) {
    // Flat, Nearest and unknown kernels count with 3. Unlike in `Window`, the support is not
    // limited to the input length.
    const double support = isGeneralKernel(kernel) ? createResampler(kernel)->support() : 3.0;
    return tapsWithin(support / std::min(double(outputLength) / inputLength, 1.0));
}

} // namespace Pictor
