// Resampling as plain loops, one sample at a time: what the fast filters must equal bit for bit, and what
// their speed is measured against.
#pragma once

#include "Pictor/Pipeline/Resampler.h"

namespace Pictor {

// Samples row by row, the channels of a pixel side by side.
template <class Sample> struct Samples {
    int width;
    int height;
    int channels;
    std::vector<Sample> values = std::vector<Sample>(std::size_t(width) * std::size_t(height * channels));

    std::size_t indexOf(int x, int y, int channel) const {
        return (std::size_t(y) * width + x) * channels + channel;
    }
};

// `combine(taps, sampleOf)` returns one output sample; `sampleOf(index)` returns a source sample.
template <class Sample, class Combine>
Samples<Sample> plainXPass(const Samples<Sample>& source, int width, ResampleKernel kernel, Combine combine) {
    const ResampleTable table = createResampler(kernel)->buildWeights(source.width, width);
    Samples<Sample> result{width, source.height, source.channels};
    for (int y = 0; y < result.height; ++y)
        for (int x = 0; x < width; ++x)
            for (int channel = 0; channel < result.channels; ++channel)
                result.values[result.indexOf(x, y, channel)] =
                    combine(table.contributions[x],
                            [&](int index) { return source.values[source.indexOf(index, y, channel)]; });
    return result;
}

template <class Sample, class Combine>
Samples<Sample> plainYPass(const Samples<Sample>& source, int height, ResampleKernel kernel,
                           Combine combine) {
    const auto resampler = createResampler(kernel);
    std::vector<ResampleWeight> weights(resampler->windowLength(source.height, height));
    Samples<Sample> result{source.width, height, source.channels};
    for (int y = 0; y < height; ++y) {
        const ResampleContribution taps = resampler->buildWeightsAt(source.height, height, y, weights.data());
        for (int x = 0; x < result.width; ++x)
            for (int channel = 0; channel < result.channels; ++channel)
                result.values[result.indexOf(x, y, channel)] = combine(
                    taps, [&](int index) { return source.values[source.indexOf(x, index, channel)]; });
    }
    return result;
}

// Sums float products in a `Sum` from `start` on, then truncates into 0 to `largest`.
template <class Sample, class Sum> auto integerSum(Sum start, double largest) {
    return [=](const ResampleContribution& taps, auto sampleOf) {
        Sum sum = start;
        for (const ResampleWeight& tap : taps) sum += float(sampleOf(tap.index)) * tap.weight;
        const double value = float(sum);
        return Sample(value < 0 ? 0 : value > largest ? largest : value);
    };
}

} // namespace Pictor
