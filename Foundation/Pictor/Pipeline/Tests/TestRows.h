// Short ways to make the rows that the tests of the pipeline start from.
#pragma once

#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"

#include <random>

namespace Pictor {

// A width of 0 is derived from the first row, which must then exist: 8 bytes of 32-bit pixels make
// 2. Where pixels are smaller than a byte, pass the width, or padding bits count as pixels.
inline RowProviderPtr providerOf(const DataModel& model, const Rows& rows, int width = 0) {
    if (width == 0) width = int(rows[0].size()) * 8 / model.bitsPerPixel();
    return std::make_unique<RowsInMemory>(model, width, rows);
}

inline RowProviderPtr grays(const Rows& rows) { return providerOf(RgbGrayModel(), rows); }

// Random bytes below 0x40, which are finite numbers in every sample format.
inline Rows noise(const DataModel& model, const Size2i& size) {
    // The fixed seed makes equal arguments give equal rows, which tests that build a source twice
    // depend on.
    std::mt19937 random(7);
    // Rounds up to whole bytes: 11 one-bit pixels take 2.
    Rows rows(size.height, Bytes((size.width * model.bitsPerPixel() + 7) / 8));
    for (Bytes& row : rows) {
        for (std::uint8_t& byte : row) byte = std::uint8_t(random() % 0x40);
        // Clears the bits behind the last pixel, as rows are compared by bytes. For a width of 11
        // the shift is -11 & 7 = 5, and the mask 0xE0 keeps 3 bits; for a multiple of 8 it keeps
        // all.
        if (model.bitsPerPixel() == 1) row.back() &= std::uint8_t(0xFF << (-size.width & 7));
    }
    return rows;
}

inline RowProviderPtr noisyRows(const DataModel& model, const Size2i& size) {
    return providerOf(model, noise(model, size), size.width);
}

inline ImagePixel grayLevel(std::uint8_t level) {
    ImagePixel pixel;
    pixel.set(PixelType::Gray, level);
    return pixel;
}

// A bitonal model as files have it.
inline BitonalModel blackOnWhite() {
    // Entry 0 is white and entry 1 is opaque black.
    const std::uint32_t colors[] = {0xFFFFFFFF, 0xFF000000};
    return BitonalModel(2, colors);
}

inline std::vector<std::unique_ptr<DataModel>> everyModel() {
    std::vector<std::unique_ptr<DataModel>> models;
    // Stores clones, since the models passed in are temporaries that end with the call. The fold
    // keeps their order.
    const auto add = [&](const auto&... model) { (models.push_back(model.clone()), ...); };
    add(RgbModel(), RgbModel(24), RgbPaletteModel(256), RgbGrayModel(), BitonalModel(), blackOnWhite(),
        RgbModel5b(1, ChannelOrder::RedFirst, PackedLayout::Rgb555),
        RgbModel5b(0, ChannelOrder::BlueFirst, PackedLayout::Rgb565), RgbModel10(1, ChannelOrder::RedFirst),
        RgbModel16i(), RgbModel16f(), RgbModel32f(), RgbGrayModel16i(SampleFormat::Unsigned16, 16),
        RgbGrayModel16f(), RgbGrayModel32f(), RgbGrayModel32i(SampleFormat::Unsigned, 32),
        DataModel(SampleFormat::Unsigned, PixelSize::Bits1, 1),
        DataModel(SampleFormat::Unsigned, PixelSize::Bits8, 8),
        DataModel(SampleFormat::Unsigned, PixelSize::Bits16, 16),
        DataModel(SampleFormat::Signed, PixelSize::Bits16, 16),
        DataModel(SampleFormat::Signed, PixelSize::Bits32, 32),
        DataModel(SampleFormat::Float, PixelSize::Bits32, 32),
        DataModel(SampleFormat::Float, PixelSize::Bits64, 64));
    return models;
}

// Labels a model in a failure message; kind and format appear as the numbers of their enumerators.
inline std::string describe(const DataModel& model) {
    return "kind " + std::to_string(int(model.kind())) + ", " + std::to_string(model.bitsUsed()) +
           " bits, format " + std::to_string(int(model.sampleFormat()));
}

} // namespace Pictor
