// The inner loops of resampling. Every product is a float and the taps are added in their order, so the
// results are the same bits on every processor.
#pragma once

#include "Pictor/Pipeline/Resampler.h"

#include <optional>
#include <span>

namespace Pictor {

enum class SumType {
    Float,
    Double,
    Half,    // rounded to a half float after each tap
    Bounded, // a double, kept between the smallest and the largest sample; one channel only
};

struct Summation {
    SumType type = SumType::Float;
    float start = 0;
    // Of a bounded sum: the value that marks a missing sample. It is the result where it has more than half
    // of the weight; elsewhere the heaviest other sample stands in for it.
    std::optional<float> noData = {};
};

// A source row and its weight in an output row.
struct WeightedRow {
    const float* samples;
    float weight;
};

// `sumDown` works on blocks of this many floats: all of its rows have room up to the end of their last block.
inline constexpr std::size_t sumBlock = 16;
constexpr std::size_t paddedToBlocks(std::size_t count) {
    return (count + sumBlock - 1) / sumBlock * sumBlock;
}

// One output pixel of 1 or 4 channels for each contribution.
void sumAcross(const Summation& summation, int channels, const ResampleTable& table, const float* samples,
               float* sums);
// `count` sums, each of the samples at one position in all rows.
void sumDown(const Summation& summation, std::span<const WeightedRow> rows, float* sums, std::size_t count);

} // namespace Pictor
