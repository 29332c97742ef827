/*
 * Turns rows of 16-bit and 32-bit gray samples, integer or float, into other pixel types, and
 * colour rows into such gray. Each function reads what it needs from the input's model, then moves
 * the input into a new provider together with a row function that holds those facts by value. Gray
 * sources whose target has no branch of its own end as 8-bit gray or opaque RGB. Where a row needs
 * a buffer between two steps it is worked through in pieces, so that the buffer can have a fixed
 * size on the stack.
 */
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/Conversions.h"

namespace Pictor {

namespace {

// An opaque pixel of three equal samples.
constexpr auto spread = [](std::uint8_t level) { return grayPixel(level) | opaque; };

// To 8-bit gray or to opaque 8-bit RGB; `toByte` makes a level of a sample.
template <class Source, class ToByte>
RowProviderPtr toBytes(RowProviderPtr input, const DataModel& to, PixelTypes accepted, ToByte toByte) {
    // Each target kind other than Gray ends as RGB here, so callers must have dealt with their
    // remaining targets first. Although the RGB model is one of 24 bits, a pixel is written as 32,
    // with the opacity set.
    if (to.kind() == ModelKind::Gray)
        return convertRows(std::move(input), RgbGrayModel(), accepted,
                           eachPixel<Source, std::uint8_t>(toByte));
    return convertRows(
        std::move(input), RgbModel(24), accepted,
        eachPixel<Source, std::uint32_t>([toByte](Source gray) { return spread(toByte(gray)); }));
}

} // namespace

// Numbers stay as they are where the target holds them; only bytes are scaled by the bits used.
RowProviderPtr convertGray16iTo(RowProviderPtr input, const DataModel&, const DataModel& to) {
    // Bits and sign are read from the input's model below, so an input of another kind is first
    // put under an unsigned 16-bit gray one.
    if (input->dataModel()->kind() != ModelKind::Gray16i)
        input = withModel(std::move(input), RgbGrayModel16i(SampleFormat::Unsigned, 16));
    const DataModel& model = *input->dataModel();
    const std::uint32_t bits = model.bitsUsed();
    const PixelTypes accepted{PixelType::Gray16i};
    const bool isSigned = Pictor::isSigned(model.sampleFormat());
    const int signBit = isSigned ? 0x8000 : 0;
    // Flipping the sign bit and subtracting it extends a signed 16-bit sample to an int: 0xFFFF
    // becomes 0x7FFF - 0x8000 = -1, and 5 becomes 0x8005 - 0x8000 = 5. For unsigned samples
    // signBit is 0 and the number passes unchanged.
    const auto valueOf = [signBit](int gray) { return (gray ^ signBit) - signBit; };
    switch (to.kind()) {
    case ModelKind::Rgb16i:
        return convertRows(std::move(input), RgbModel16i(48), accepted,
                           eachPixel<std::uint16_t, std::uint64_t>([](std::uint64_t gray) {
                               // The product repeats the sample in the three lower words and the
                               // OR fills the top one with full opacity: 0x1234 gives
                               // 0xFFFF123412341234. A sample has at most 16 bits, so no word
                               // carries into the next.
                               return gray * 0x000100010001 | 0xFFFF000000000000;
                           }));
    case ModelKind::Gray16f:
        return convertRows(std::move(input), RgbGrayModel16f(), accepted,
                           [valueOf](const std::byte* source, std::byte* target, int width) {
                               // Halves are made from floats, so the samples become floats first.
                               // The buffer holds one piece, and count must stay within
                               // pieceLength. Source and target both take 2 bytes per pixel, hence
                               // the equal offsets.
                               std::byte floats[sizeof(float) * pieceLength];
                               inPieces(width, [&](int start, int count) {
                                   convertPixels<std::uint16_t, float>(
                                       source + 2 * start, floats, count,
                                       [valueOf](int gray) { return float(valueOf(gray)); });
                                   floatsToHalves(floats, target + 2 * start, count);
                               });
                           });
    case ModelKind::Gray32f:
        return convertRows(
            std::move(input), RgbGrayModel32f(), accepted,
            eachPixel<std::uint16_t, float>([valueOf](int gray) { return float(valueOf(gray)); }));
    case ModelKind::Gray32i: {
        // Sign and used bits carry over because the numbers are not scaled: a signed -1 is stored
        // as 0xFFFFFFFF.
        const RgbGrayModel32i output(isSigned ? SampleFormat::Signed : SampleFormat::Unsigned, bits);
        return convertRows(std::move(input), output, accepted,
                           eachPixel<std::uint16_t, std::uint32_t>(valueOf));
    }
    default: {
        // Some scenes have samples beyond the bits that they claim to use.
        const std::uint32_t largest = isSigned ? 0xFFFF : (1U << bits) - 1;
        return toBytes<std::uint16_t>(std::move(input), to, accepted,
                                      [bits, largest](std::uint32_t gray) -> std::uint8_t {
                                          // With 12 bits, 5000 is held at 4095 and gives 4095 *
                                          // 255 >> 12 = 254. Without the limit it would give 311,
                                          // which wraps to 55 in a byte and turns a highlight
                                          // dark. The product stays below 2^24, well inside 32
                                          // bits.
                                          return std::min(gray, largest) * 255 >> bits;
                                      });
    }
    }
}

RowProviderPtr convertGray32iTo(RowProviderPtr input, const DataModel&, const DataModel& to) {
    if (input->dataModel()->kind() != ModelKind::Gray32i)
        input = withModel(std::move(input), RgbGrayModel32i(SampleFormat::Unsigned, 32));
    const std::uint32_t bits = input->dataModel()->bitsUsed();
    const PixelTypes accepted{PixelType::Gray32i};
    // All 32 bits are divided by 2^32 - 1, so that white stays white; fewer by a power of two.
    if (bits == 32)
        return toBytes<std::uint32_t>(std::move(input), to, accepted, [](std::uint64_t gray) -> std::uint8_t {
            // The product needs up to 40 bits, hence the 64-bit parameter. Adding its upper half
            // and 1 before the shift gives the exact quotient by 2^32 - 1 without a division. For
            // 0xFFFFFFFF the product is 255 * 2^32 - 255 and its upper half 254, so the sum is 255
            // * 2^32 and the result 255; a bare shift would give 254.
            const std::uint64_t product = gray * 255;
            return (product + (product >> 32) + 1) >> 32;
        });
    // Above 24 used bits the product no longer fits into 32, so it is formed in 64. A 24-bit
    // 0x800000 gives 127.
    return toBytes<std::uint32_t>(std::move(input), to, accepted,
                                  [bits](std::uint64_t gray) -> std::uint8_t { return gray * 255 >> bits; });
}

RowProviderPtr convertGray16fTo(RowProviderPtr input, const DataModel&, const DataModel& to) {
    input = withModel(std::move(input), RgbGrayModel16f());
    const PixelTypes accepted{PixelType::Gray16f};
    // Halves are copied as bit patterns into the three colour words, so no precision is lost; the
    // top word gets halfOne as the opacity.
    if (to.kind() == ModelKind::Rgb16f)
        return convertRows(std::move(input), RgbModel16f(48), accepted,
                           eachPixel<std::uint16_t, std::uint64_t>(
                               [](std::uint64_t gray) { return gray * 0x000100010001 | halfOne << 48; }));
    // The buffer holds pieceLength floats, so a caller may pass at most that many samples; both
    // users below therefore go through inPieces.
    const auto toLevels = [](const std::byte* source, std::byte* levels, int count) {
        std::byte floats[sizeof(float) * pieceLength];
        halvesToFloats(source, floats, count);
        convertPixels<float, std::uint8_t>(floats, levels, count, wrappedByte);
    };
    // The levels are already the finished gray pixels and go straight to the target, one byte for
    // every two of the source.
    if (to.kind() == ModelKind::Gray)
        return convertRows(std::move(input), RgbGrayModel(), accepted,
                           [toLevels](const std::byte* source, std::byte* target, int width) {
                               inPieces(width, [&](int start, int count) {
                                   toLevels(source + 2 * start, target + start, count);
                               });
                           });
    return convertRows(std::move(input), RgbModel(24), accepted,
                       [toLevels](const std::byte* source, std::byte* target, int width) {
                           // RGB needs the levels in between, since each grows to 4 bytes. The
                           // buffer is refilled for each piece, so spread has to use it up before
                           // the next piece starts.
                           std::byte levels[pieceLength];
                           inPieces(width, [&](int start, int count) {
                               toLevels(source + 2 * start, levels, count);
                               convertPixels<std::uint8_t, std::uint32_t>(levels, target + 4 * start, count,
                                                                          spread);
                           });
                       });
}

RowProviderPtr convertGray32fTo(RowProviderPtr input, const DataModel&, const DataModel& to) {
    input = withModel(std::move(input), RgbGrayModel32f());
    const PixelTypes accepted{PixelType::Gray32f};
    if (to.kind() == ModelKind::Rgb32f)
        return convertRows(
            std::move(input), RgbModel32f(96), accepted,
            eachPixel<float, Quad<float>>([](float gray) { return Quad<float>{gray, gray, gray, 1.0F}; }));
    return toBytes<float>(std::move(input), to, accepted, wrappedByte);
}

RowProviderPtr convertToGray16i(RowProviderPtr input, const DataModel&, const DataModel&) {
    // The channel order has to be asked for before the move, which leaves input empty. The row
    // function then reads four 16-bit words per pixel and writes one.
    const bool blueFirst = isBlueFirst(*input);
    return convertRows(std::move(input), RgbGrayModel16i(SampleFormat::Unsigned, 16),
                       PixelTypes::allBut({PixelType::Gray16i}),
                       eachPixelInOrder<std::uint64_t, std::uint16_t>(blueFirst, grayOfWords));
}

RowProviderPtr convertToGray16f(RowProviderPtr input, const DataModel&, const DataModel&) {
    const bool blueFirst = isBlueFirst(*input);
    return convertRows(std::move(input), RgbGrayModel16f(), PixelTypes::allBut({PixelType::Gray16f}),
                       [blueFirst](const std::byte* source, std::byte* target, int width) {
                           inPieces(width, [&](int start, int count) {
                               // A pixel of four halves takes 8 bytes and its gray 2, so source
                               // and target advance by different steps from piece to piece.
                               graysOfHalves(source + 8 * start, target + 2 * start, count, blueFirst);
                           });
                       });
}

RowProviderPtr convertToGray32f(RowProviderPtr input, const DataModel&, const DataModel&) {
    const bool blueFirst = isBlueFirst(*input);
    return convertRows(std::move(input), RgbGrayModel32f(), PixelTypes::allBut({PixelType::Gray32f}),
                       [blueFirst](const std::byte* source, std::byte* target, int width) {
                           graysOfFloats(source, target, width, blueFirst);
                       });
}

// The levels stay bytes under a model of 32 bits, and a single pixel is labelled as one of 8.
RowProviderPtr convertToGray32i(RowProviderPtr input, const DataModel&, const DataModel&) {
    const bool blueFirst = isBlueFirst(*input);
    return convertRows(
        std::move(input), RgbGrayModel32i(SampleFormat::Unsigned, 32), PixelTypes::allBut({PixelType::Gray}),
        eachPixelInOrder<std::uint32_t, std::uint32_t>(blueFirst,
                                                       [](std::uint32_t pixel, bool order) -> std::uint32_t {
                                                           // Blue-first pixels get their outer channels
                                                           // exchanged, so that grayOf meets the same order for
                                                           // each source; otherwise red would be weighted as
                                                           // blue.
                                                           return grayOf(order ? exchangeOuter(pixel)
                                                                               : pixel);
                                                       }),
        PixelType::Gray);
}

} // namespace Pictor
