/*
 * Converts rows between bits or gray bytes and pixels of four 16-bit or 32-bit elements, and from
 * one wide format to another. A conversion wraps the provider it gets in the one that convertRows
 * builds from an output model, a set of accepted pixel types and a function for the pixels.
 * Widening goes through one template, which works out the possible pixels beforehand from a level
 * and an opacity. Conversions with several steps per pixel run in pieces through small stack
 * buffers. Where an input gets a new model, that comes first, because later steps may depend on
 * it.
 */
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/Conversions.h"

namespace Pictor {

namespace {

// These sets name both channel orders of a format. Conversions to gray, to 8 bits and between the
// float widths pass them on as accepted types; the widening ones pass the complement of their own
// result types.
constexpr PixelTypes rgb16iTypes{PixelType::Rgba16i, PixelType::Rgba16iSwapped};
constexpr PixelTypes rgb16fTypes{PixelType::Rgba16f, PixelType::Rgba16fSwapped};
constexpr PixelTypes rgb32fTypes{PixelType::Rgba32f, PixelType::Rgba32fSwapped};

// Four halves of two bytes fill the 64-bit result exactly, so it needs no initial value.
std::uint64_t toHalves(const Quad<float>& pixel) {
    std::uint64_t halves;
    floatsToHalves(reinterpret_cast<const std::byte*>(&pixel), reinterpret_cast<std::byte*>(&halves), 4);
    return halves;
}

// From gray or from bits to a wide pixel; `pixelOf` makes one of a level and an opacity.
template <class Pixel, class PixelOf>
RowProviderPtr widen(RowProviderPtr input, const DataModel& from, const DataModel& output,
                     PixelTypes accepted, PixelOf pixelOf) {
    if (from.kind() == ModelKind::Bitonal) {
        // The palette comes from the model of `input`, not from `from`. Both pixels have to be
        // finished before `input` is moved away below.
        const auto& bitonal = modelOf<BitonalModel>(*input);
        const auto levels = levelsOf(bitonal);
        const Pixel clear = pixelOf(levels[0], bitonal.tableEntry(0));
        const Pixel set = pixelOf(levels[1], bitonal.tableEntry(1));
        return convertRows(std::move(input), output, accepted, eachBit(clear, set));
    }
    // A gray pixel is opaque, so the level alone decides the result, and 256 entries cover every
    // value of a byte.
    std::array<Pixel, 256> table;
    for (int level = 0; level < 256; ++level) table[level] = pixelOf(level, 255);
    return convertRows(std::move(input), output, accepted, lookUp(table));
}

Quad<float> floatPixel(int level, int opacity) {
    // Level 51 becomes 0.2 and 255 becomes 1.0; opacity is scaled the same way.
    const float gray = level / 255.0F;
    return {gray, gray, gray, opacity / 255.0F};
}

} // namespace

RowProviderPtr convertToRgb16i(RowProviderPtr input, const DataModel& from, const DataModel&) {
    return widen<std::uint64_t>(std::move(input), from, RgbModel16i(),
                                PixelTypes::allBut({PixelType::Rgba16i, PixelType::Rgba16iSwapped}),
                                [](std::uint64_t level, std::uint64_t opacity) {
                                    // Multiplying by 257 repeats a byte in both halves of a word:
                                    // 128 becomes 0x8080 and 255 becomes 0xFFFF. The second factor
                                    // copies that word into the three lower elements, and the
                                    // opacity goes into the top one. The parameters are 64 bits
                                    // wide because the product would not fit an int.
                                    return level * 257 * 0x000100010001 | opacity * 257 << 48;
                                });
}

RowProviderPtr convertToRgb16f(RowProviderPtr input, const DataModel& from, const DataModel&) {
    return widen<std::uint64_t>(std::move(input), from, RgbModel16f(),
                                PixelTypes::allBut({PixelType::Rgba16f, PixelType::Rgba16fSwapped}),
                                [](int level, int opacity) { return toHalves(floatPixel(level, opacity)); });
}

RowProviderPtr convertToRgb32f(RowProviderPtr input, const DataModel& from, const DataModel&) {
    return widen<Quad<float>>(std::move(input), from, RgbModel32f(),
                              PixelTypes::allBut({PixelType::Rgba32f, PixelType::Rgba32fSwapped}),
                              floatPixel);
}

RowProviderPtr rgb16iToGray(RowProviderPtr input, const DataModel&, const DataModel&) {
    // Has to be read before the call, since an argument could be evaluated after `input` has been
    // moved from.
    const bool blueFirst = isBlueFirst(*input);
    return convertRows(
        std::move(input), RgbGrayModel(), rgb16iTypes,
        eachPixelInOrder<std::uint64_t, std::uint8_t>(
            blueFirst, [](std::uint64_t pixel, bool order) { return grayOfWords(pixel, order) / 257; }));
}

// The elements keep their places whatever the channel order.
RowProviderPtr rgb16iToRgb8(RowProviderPtr input, const DataModel&, const DataModel&) {
    // Division by 257 undoes the widening and cuts off the fraction: 51400 gives 200, but 51399
    // gives 199.
    return convertRows(
        std::move(input), RgbModel(), rgb16iTypes,
        eachSample<std::uint16_t, std::uint8_t>([](std::uint32_t sample) { return sample / 257; }));
}

RowProviderPtr swabRgb16x(RowProviderPtr input, const DataModel& from, const DataModel& to) {
    // With equal orders the provider goes back untouched. Otherwise `from` and `to` have no
    // further say: format, alpha and order come from the model of the input itself.
    if (from.channelOrder() == to.channelOrder()) return input;
    const DataModel& model = *input->dataModel();
    const PixelTypes accepted{model.dataType()};
    // All 64 bits in use means that the fourth element is alpha. The new label keeps this and
    // names the opposite order, in step with the exchange of the elements.
    const bool alpha = model.bitsUsed() == 64;
    const ChannelOrder order = otherOrder(model.channelOrder());
    const auto exchange =
        eachPixel<std::uint64_t, std::uint64_t>([](std::uint64_t pixel) { return exchangeOuter(pixel); });
    if (model.kind() == ModelKind::Rgb16i)
        return convertRows(std::move(input), RgbModel16i(alpha, order), accepted, exchange);
    return convertRows(std::move(input), RgbModel16f(alpha, order), accepted, exchange);
}

// The sum is rounded to a half before it becomes a byte.
RowProviderPtr rgb16fToGray(RowProviderPtr input, const DataModel&, const DataModel&) {
    // Whatever order the old label gave, the halves are read in one fixed order: graysOfHalves
    // gets `false` below.
    input = withModel(std::move(input), RgbModel16f());
    return convertRows(std::move(input), RgbGrayModel(), rgb16fTypes,
                       [](const std::byte* source, std::byte* target, int width) {
                           // Room for one piece: a gray takes two bytes as a half and four as a
                           // float. Source offsets count 8 bytes a pixel, target offsets one.
                           std::byte grays[sizeof(float) * pieceLength];
                           std::byte halves[2 * pieceLength];
                           inPieces(width, [&](int start, int count) {
                               graysOfHalves(source + 8 * start, halves, count, false);
                               halvesToFloats(halves, grays, count);
                               convertPixels<float, std::uint8_t>(grays, target + start, count, wrappedByte);
                           });
                       });
}

// The first and third elements change places under a label that stays.
RowProviderPtr rgb16fToRgb32f(RowProviderPtr input, const DataModel&, const DataModel&) {
    input = withModel(std::move(input), RgbModel16f());
    return convertRows(std::move(input), RgbModel32f(), rgb16fTypes,
                       [](const std::byte* source, std::byte* target, int width) {
                           // The exchange happens while a pixel still fits one 64-bit word. It
                           // goes to a buffer, so the source row is not changed.
                           std::byte pixels[8 * pieceLength];
                           inPieces(width, [&](int start, int count) {
                               convertPixels<std::uint64_t, std::uint64_t>(
                                   source + 8 * start, pixels, count,
                                   [](std::uint64_t pixel) { return exchangeOuter(pixel); });
                               // The count is in elements, four to a pixel, and the target takes
                               // 16 bytes a pixel.
                               halvesToFloats(pixels, target + 16 * start, 4 * count);
                           });
                       });
}

RowProviderPtr rgb32fToGray(RowProviderPtr input, const DataModel&, const DataModel&) {
    // The relabelling must come before isBlueFirst, which then sees the order set here.
    if (input->dataModel()->kind() != ModelKind::Rgb32f)
        input = withModel(std::move(input), RgbModel32f(0, ChannelOrder::BlueFirst));
    const bool blueFirst = isBlueFirst(*input);
    return convertRows(std::move(input), RgbGrayModel(), rgb32fTypes,
                       [blueFirst](const std::byte* source, std::byte* target, int width) {
                           std::byte grays[sizeof(float) * pieceLength];
                           inPieces(width, [&](int start, int count) {
                               graysOfFloats(source + 16 * start, grays, count, blueFirst);
                               convertPixels<float, std::uint8_t>(grays, target + start, count, wrappedByte);
                           });
                       });
}

// Red comes first in the output whatever the input's order, though the label says otherwise.
RowProviderPtr rgb32fToRgb16f(RowProviderPtr input, const DataModel&, const DataModel&) {
    if (input->dataModel()->kind() != ModelKind::Rgb32f)
        input = withModel(std::move(input), RgbModel32f(0, ChannelOrder::RedFirst));
    const bool alpha = modelOf<RgbModel32f>(*input).hasAlpha();
    // The exchange leaves the fourth element in place, so masking can follow it. Without alpha,
    // `kept` clears the top 16 bits and `opacity` puts halfOne there; with alpha, the mask keeps
    // all bits and zero is added.
    const auto finish = eachPixelInOrder<std::uint64_t, std::uint64_t>(
        isBlueFirst(*input), [opacity = alpha ? 0 : halfOne << 48,
                              kept = alpha ? ~0ULL : 0xFFFFFFFFFFFFULL](std::uint64_t pixel, bool blueFirst) {
            return ((blueFirst ? exchangeOuter(pixel) : pixel) & kept) | opacity;
        });
    return convertRows(std::move(input), RgbModel16f(alpha, ChannelOrder::BlueFirst), rgb32fTypes,
                       [=](const std::byte* source, std::byte* target, int width) {
                           std::byte pixels[8 * pieceLength];
                           inPieces(width, [&](int start, int count) {
                               floatsToHalves(source + 16 * start, pixels, 4 * count);
                               finish(pixels, target + 8 * start, count);
                           });
                       });
}

} // namespace Pictor
