/*
 * Derives a frame's pixel layout from its model kind, so that size code, bit count, sample format
 * and packing agree. It also judges whether a claimed size fits the data at hand, and brings
 * two-color palettes into the order that rows of bits expect.
 */
#include "Pictor/Codecs/Framework/FrameDescription.h"

#include "Pictor/Codecs/Streams/BoundedReader.h"

namespace Pictor {

namespace {

struct ModelFacts {
    PixelSize pixelSize;
    std::uint32_t bits;
    SampleFormat format;
};

// Indexed by the value of `ModelKind`, so the rows must keep the order of that enum. `bits` counts
// only the bits that carry data: Rgb5 fills 16 and uses 15.
constexpr ModelFacts modelFacts[] = {
    {PixelSize::Bits1, 1, SampleFormat::Unsigned},   // Plain
    {PixelSize::Bits32, 24, SampleFormat::Unsigned}, // Rgb
    {PixelSize::Bits8, 8, SampleFormat::Unsigned},   // Palette
    {PixelSize::Bits8, 8, SampleFormat::Unsigned},   // Gray
    {PixelSize::Bits1, 1, SampleFormat::Unsigned},   // Bitonal
    {PixelSize::Bits16, 15, SampleFormat::Packed},   // Rgb5
    {PixelSize::Bits32, 30, SampleFormat::Packed},   // Rgb10
    {PixelSize::Bits64, 48, SampleFormat::Unsigned}, // Rgb16i
    {PixelSize::Bits64, 48, SampleFormat::Half},     // Rgb16f
    {PixelSize::Bits128, 96, SampleFormat::Float},   // Rgb32f
    {PixelSize::Bits16, 16, SampleFormat::Unsigned}, // Gray16i
    {PixelSize::Bits16, 16, SampleFormat::Half},     // Gray16f
    {PixelSize::Bits32, 32, SampleFormat::Float},    // Gray32f
    {PixelSize::Bits32, 32, SampleFormat::Unsigned}, // Gray32i
};

const ModelFacts& factsOf(ModelKind kind) {
    // A negative kind turns into a huge index and, like one past the end, gets row 0.
    return modelFacts[std::size_t(kind) < std::size(modelFacts) ? std::size_t(kind) : 0];
}

} // namespace

PixelSize pixelSizeOf(ModelKind kind) { return factsOf(kind).pixelSize; }

FrameDescription FrameDescription::of(ModelKind kind, int width, int height) {
    FrameDescription description{.width = width, .height = height};
    description.setModel(kind);
    return description;
}

void FrameDescription::setModel(ModelKind kind) {
    const ModelFacts& facts = factsOf(kind);
    modelKind = kind;
    pixelSizeCode = facts.pixelSize;
    bitsPerPixel = facts.bits;
    dataType = facts.format;
    modelVariant = kind == ModelKind::Rgb5 ? PackedLayout::Rgb555 : PackedLayout::None;
}

bool FrameDescription::hasValidSize() const { return imageBytes(width, height, 1) > 0; }

bool FrameDescription::isPlausibleFor(std::uint64_t dataBytes, double pixelsPerByte) const {
    constexpr double mostMissingBytes = 1 << 30;
    // Doubles keep huge sizes from overflowing. At 8 bits and one pixel per byte, 20000 x 20000
    // passes even without data, being 400 million bytes; 100000 x 100000 with a million bytes
    // lacks nearly 10 billion and fails. Surplus data gives a negative number, which passes.
    const double missingPixels = double(width) * double(height) - double(dataBytes) * pixelsPerByte;
    return missingPixels * pixelSizeToBits(pixelSizeCode) / 8 <= mostMissingBytes;
}

bool FrameDescription::putDarkerSecond() {
    // Missing entries are filled with zeros and those after the second color are cut off, so the
    // accesses below stay inside.
    palette.resize(2 * 3);
    const auto colorAt = [this](std::size_t at) {
        return std::uint32_t(palette[at] | palette[at + 1] << 8 | palette[at + 2] << 16);
    };
    const std::uint32_t first = colorAt(0), second = colorAt(3);
    const bool isMissing = first == 0 && second == 0;
    // Equal brightness keeps the order, except that two black entries count as no palette and
    // yield true. Black then white is swapped to white then black; the result says so, since pixel
    // bits still refer to the old order.
    if (brightnessOf(first) >= brightnessOf(second) && !isMissing) return false;
    std::swap_ranges(&palette[0], &palette[3], &palette[3]);
    return true;
}

} // namespace Pictor
