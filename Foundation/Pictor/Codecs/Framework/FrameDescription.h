// What the headers of a file say about one frame, in the terms of ReadImageFileFrameInterface. A format's
// header class derives from it, or fills one.
#pragma once

#include "Pictor/Codecs/Georeference/SideCars.h"
#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Pixels/Orientation.h"

#include <optional>
#include <vector>

namespace Pictor {

// What a pixel of that kind occupies in a row; 1 bit for ModelKind::Plain, which may have any size.
PixelSize pixelSizeOf(ModelKind kind);

struct FrameDescription {
    static FrameDescription of(ModelKind kind, int width, int height);

    // Sets the kind, and the pixel size, bits, sample format and layout that it usually has: color without
    // alpha, integers unsigned, Rgb5 as 5-5-5. Change those that differ afterwards.
    void setModel(ModelKind kind);

    // Whether both sides lie between 1 and maxImageSide.
    bool hasValidSize() const;
    // Whether that much data can stand for the image. `pixelsPerByte` is the most that the format's coding
    // makes of a stored byte. A file may be cut off, but when more than a gigabyte of pixels is missing for
    // certain, it is taken for a trap. Ask after `setModel`, and before memory is taken for the pixels.
    bool isPlausibleFor(std::uint64_t dataBytes, double pixelsPerByte) const;
    // Bytes of that many delivered pixels.
    int rowBytes(int pixels) const {
        return int((std::int64_t(pixels) * pixelSizeToBits(pixelSizeCode) + 7) / 8);
    }

    // A set bit of a delivered row is the darker color. When the palette has it the other way round, this
    // exchanges its two colors and returns true: the bits must be complemented then. Missing colors are
    // black; of two black ones the first counts as the darker.
    bool putDarkerSecond();

    int width = 0, height = 0; // as delivered
    ModelKind modelKind = ModelKind::Plain;
    PixelSize pixelSizeCode = PixelSize::Bits1;
    std::uint32_t bitsPerPixel = 0;
    SampleFormat dataType = SampleFormat::Unsigned;
    PackedLayout modelVariant = PackedLayout::None;
    Orientation orientation = Orientation::TopLeft;
    std::vector<std::uint8_t> palette = {}; // red, green and blue of each entry
    int index = 0;                          // the `frameIndex`
    // Stands for the pixels that a damaged file lacks: zeros, which is white in a row of bits. Elevations set
    // their no-data value: fillValue.set(PixelType::Gray32f, noData).
    ImagePixel fillValue = ImagePixel();
    // Nothing for a format whose frames list no side-cars.
    std::optional<SideCarDefaults> sideCars = SideCarDefaults();
};

} // namespace Pictor
