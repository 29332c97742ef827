/*
 * Adds up weighted float samples, either along a row by a table of taps or down a stack of rows.
 * Both entry points choose the loop by the type of sum: float and double sums run through vector
 * loops, while half and bounded sums are computed one sample at a time because each tap needs a
 * rounding or a test. The vector and scalar loops form every product as a float before widening it
 * to the type of the sum; changing that would change the result bits.
 */
#include "Pictor/Pipeline/WeightedSums.h"

#include "Pictor/Pixels/RowLoops.h"

#include <Imath/half.h>
#include <limits>

namespace Pictor {

namespace {

// A vector of `count` numbers, by the compiler's vector extension. Arithmetic on it works lane by
// lane.
template <class Number, std::size_t count> struct Lanes {
    typedef Number Type __attribute__((vector_size(count * sizeof(Number))));
};

// For one channel. `Sum` is the type of the running sum; a contribution without taps yields
// `start`.
template <class Sum>
void addGraysAcross(std::span<const ResampleContribution> contributions, float start,
                    const float* __restrict samples, float* __restrict sums) {
    for (const ResampleContribution& taps : contributions) {
        Sum sum = start;
        for (const ResampleWeight& tap : taps) sum += samples[tap.index] * tap.weight;
        *sums++ = float(sum);
    }
}

// The four channels are the lanes of one vector.
template <class Sum>
PICTOR_VECTORISED void addColorsAcross(std::span<const ResampleContribution> contributions, float start,
                                       const float* __restrict samples, float* __restrict sums) {
    constexpr std::size_t channels = 4;
    using Floats = typename Lanes<float, channels>::Type;
    using Sums = typename Lanes<Sum, channels>::Type;
    // Spreads `start` over all lanes. Subtracting zero keeps even a negative zero, which adding
    // zero would turn positive.
    const Sums first = Sum(start) - Sums{};
    for (const ResampleContribution& taps : contributions) {
        Sums sum = first;
#pragma GCC unroll 4
        for (const ResampleWeight& tap : taps) {
            Floats pixel;
            // Copied rather than cast, as the samples need not have a vector's alignment.
            // `tap.index` counts pixels, so it is scaled by the four channels.
            std::memcpy(&pixel, samples + channels * std::size_t(tap.index), sizeof pixel);
            sum += __builtin_convertvector(pixel * tap.weight, Sums);
        }
        const Floats result = __builtin_convertvector(sum, Floats);
        std::memcpy(sums, &result, sizeof result);
        sums += channels;
    }
}

// The sums of a block stay in registers while the rows pass.
template <class Sum>
PICTOR_VECTORISED void addDown(std::span<const WeightedRow> rows, float start, float* __restrict sums,
                               std::size_t count) {
    // Vectors of 32 bytes: 8 floats or 4 doubles. A block of 16 sums thus takes 2 or 4 of them.
    constexpr std::size_t lanes = 32 / sizeof(Sum);
    using Floats = typename Lanes<float, lanes>::Type;
    using Sums = typename Lanes<Sum, lanes>::Type;
    const Sums first = Sum(start) - Sums{};
    // Always handles whole blocks: for a `count` of 20 it reads and writes 32 floats, so `sums`
    // and every row need that room.
    for (std::size_t at = 0; at < count; at += sumBlock) {
        Sums block[sumBlock / lanes];
        for (Sums& sum : block) sum = first;
        for (const WeightedRow& row : rows)
            for (std::size_t i = 0; i < std::size(block); ++i) {
                Floats samples;
                std::memcpy(&samples, row.samples + at + i * lanes, sizeof samples);
                block[i] += __builtin_convertvector(samples * row.weight, Sums);
            }
        for (std::size_t i = 0; i < std::size(block); ++i) {
            const Floats result = __builtin_convertvector(block[i], Floats);
            std::memcpy(sums + at + i * lanes, &result, sizeof result);
        }
    }
}

// In the two sums below, `sampleOf` returns the sample of a tap.
template <class Taps, class SampleOf> float halfSum(const Taps& taps, float start, SampleOf sampleOf) {
    float sum = start;
    // The assignment converts the half back to a float without loss, so the next tap starts from
    // the rounded sum. Without taps, `start` comes back unrounded.
    for (const auto& tap : taps) sum = Imath::half(sampleOf(tap) * tap.weight + sum);
    return sum;
}

template <class Taps, class SampleOf>
float boundedSum(const Taps& taps, const std::optional<float>& noData, SampleOf sampleOf) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    double sum = 0, weight = 0, missingWeight = 0;
    // Start the wrong way round, so that `low <= high` holds only once a sample has been counted.
    float low = infinity, high = -infinity;
    float heaviestWeight = -infinity, heaviestSample = 0;
    for (const auto& tap : taps) {
        const float sample = sampleOf(tap);
        weight += tap.weight;
        // With an empty `noData` no sample compares equal, and none is missing.
        if (sample == noData) {
            missingWeight += tap.weight;
            continue;
        }
        sum += sample * tap.weight;
        low = std::min(low, sample);
        high = std::max(high, sample);
        // Of equally heavy taps the first one wins.
        if (tap.weight > heaviestWeight) {
            heaviestWeight = tap.weight;
            heaviestSample = sample;
        }
    }
    // Exactly half of the weight missing is still summed: with 0.5 of 1 missing, 2 * 0.5 > 1 is
    // false. The first test covers taps that are all missing, and no taps at all.
    if (noData && (heaviestWeight == -infinity || 2 * missingWeight > weight)) return *noData;
    // For 10 and 20 with weights 0.5 and 0.25 and a missing 0.25, the sum is 5 + 5 + 0.25 * 10 =
    // 12.5.
    if (missingWeight != 0) sum += missingWeight * heaviestSample;
    // Negative weights can overshoot: 0 and 100 with weights -0.1 and 1.1 give about 110, which
    // becomes 100. The test keeps inverted bounds from `std::clamp`, which does not allow them;
    // they remain when no sample was counted or each was a NaN.
    return float(low <= high ? std::clamp<double>(sum, low, high) : sum);
}

template <class Taps, class SampleOf>
float singleSum(const Summation& summation, const Taps& taps, SampleOf sampleOf) {
    // Treats whatever is not `Half` as bounded, so callers must have dealt with float and double
    // sums before.
    return summation.type == SumType::Half ? halfSum(taps, summation.start, sampleOf)
                                           : boundedSum(taps, summation.noData, sampleOf);
}

} // namespace

void sumAcross(const Summation& summation, int channels, const ResampleTable& table, const float* samples,
               float* sums) {
    const std::span contributions(table.contributions);
    if (summation.type == SumType::Float && channels == 4)
        return addColorsAcross<float>(contributions, summation.start, samples, sums);
    if (summation.type == SumType::Float)
        return addGraysAcross<float>(contributions, summation.start, samples, sums);
    if (summation.type == SumType::Double && channels == 4)
        return addColorsAcross<double>(contributions, summation.start, samples, sums);
    if (summation.type == SumType::Double)
        return addGraysAcross<double>(contributions, summation.start, samples, sums);
    // Half and bounded sums: the taps are walked once per channel, and the results are interleaved
    // like the samples.
    for (const ResampleContribution& taps : contributions)
        for (int channel = 0; channel < channels; ++channel)
            *sums++ = singleSum(summation, taps, [&](const ResampleWeight& tap) {
                return samples[std::ptrdiff_t(tap.index) * channels + channel];
            });
}

void sumDown(const Summation& summation, std::span<const WeightedRow> rows, float* sums, std::size_t count) {
    if (summation.type == SumType::Float) return addDown<float>(rows, summation.start, sums, count);
    if (summation.type == SumType::Double) return addDown<double>(rows, summation.start, sums, count);
    // Touches exactly `count` positions, unlike the block loops above.
    for (std::size_t at = 0; at < count; ++at)
        sums[at] = singleSum(summation, rows, [at](const WeightedRow& row) { return row.samples[at]; });
}

} // namespace Pictor
