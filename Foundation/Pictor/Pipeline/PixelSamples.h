// How the pixels of each family of data models are resampled. The passes see only floats: a row is unpacked
// into one or four floats a pixel, these are summed as the family says, and the sums are packed again.
#pragma once

#include "Pictor/Pipeline/WeightedSums.h"
#include "Pictor/Pixels/RowProvider.h"

namespace Pictor {

enum class SampleFamily {
    Gray,     // 8-bit gray, or plain data of 8 bits
    Data16,   // 16-bit integers; results stay within the bits that the model uses
    Data32,   // 32-bit integers, likewise; the sums keep 24 bits of precision
    Half,     // half-float gray; results are not negative
    Float32,  // floats; a result stays between the values that it is made of
    Rgb,      // 8 bits a channel
    Rgb5b,    // packed into 16 bits
    RgbInt16, // 16 bits a channel
    RgbHalf,
    RgbFloat, // results are not negative
};

class PixelSamples {
public:
    virtual ~PixelSamples() = default;

    // Each converts `count` pixels; `samples` has `channels` floats for each.
    virtual void unpack(const std::byte* pixels, float* samples, int count) const = 0;
    virtual void pack(const float* samples, std::byte* pixels, int count) const = 0;

    int channels = 1;
    Summation across; // in a horizontal pass
    Summation down;   // in a vertical pass
};

// Returns the input in a model of the family, converted if it has another one. Throws ImageFilterException*
// if there is no conversion.
RowProviderPtr convertedTo(SampleFamily family, RowProviderPtr input);

// `model` belongs to the family. Only Float32 looks at `noDataValue`, which may be null.
std::unique_ptr<PixelSamples> createPixelSamples(SampleFamily family, const DataModel& model,
                                                 const float* noDataValue);

// Packs fields of 5 bits (6 for the green of a layout without opacity) into a pixel of an RgbModel5b. Any
// `alpha` but 0 is opaque. An unknown layout leaves `result` unchanged.
void packRgb5b(std::uint16_t& result, std::uint8_t red, std::uint8_t green, std::uint8_t blue,
               std::uint8_t alpha, PackedLayout layout, ChannelOrder order);

} // namespace Pictor
