/*
 * Turns one row of stored pixels into bytes R, G, B, A, either by decoding a line of 4 x 4 blocks
 * or by picking channels out with masks. Both ways widen narrow channels with `fieldOf`. For
 * blocks, the color part is decoded first with its own alpha, and formats with a separate alpha
 * part then overwrite that. The functions keep no state, so the caller chooses the row, the line
 * and the buffers.
 */
#include "Pictor/Codecs/Dds/DdsDecoding.h"

#include "Pictor/Codecs/Streams/ByteOrder.h"

namespace Pictor::Dds {

namespace {

using Rgba = std::array<std::uint8_t, 4>;
using BlockLine = std::array<Rgba, 4>;

// Repeats the bits of the field until they fill a byte.
std::uint8_t fieldOf(std::uint32_t pixel, std::uint32_t mask) {
    // The mask must be one unbroken run of at most 8 bits. A 3-bit field 101 is moved up to
    // 10100000, then becomes 10110100 and 10110110, that is 182; a full field thus becomes 255 and
    // an empty one 0.
    if (mask == 0) return 255;
    const int shift = std::countr_zero(mask);
    const int bits = std::countr_one(mask >> shift);
    std::uint32_t value = (pixel & mask) >> shift << (8 - bits);
    for (int filled = bits; filled < 8; filled *= 2) value |= value >> filled;
    return std::uint8_t(value);
}

Rgba colorOf(std::uint16_t color) {
    return {fieldOf(color, 0xF800), fieldOf(color, 0x7E0), fieldOf(color, 0x1F), 255};
}

// Weighted mean with b counted once, rounded down: 255 and 0 give 170 with weight 2, and 127 with
// weight 1. Alpha is mixed as well and stays 255 between two opaque colors.
Rgba mixed(const Rgba& a, int weightOfA, const Rgba& b) {
    Rgba mix;
    for (std::size_t i = 0; i < mix.size(); ++i)
        mix[i] = std::uint8_t((weightOfA * a[i] + b[i]) / (weightOfA + 1));
    return mix;
}

// Two colors of 5-6-5, then a byte for each line with four indices of 2 bits.
BlockLine decodeColorBlock(Format format, const std::uint8_t* block, int line) {
    const auto first = littleEndian<std::uint16_t>(block);
    const auto second = littleEndian<std::uint16_t>(block + 2);
    Rgba colors[4] = {colorOf(first), colorOf(second)};
    // Only in DXT1 does the order of the two colors select the mode with three colors and a
    // transparent one; the other formats have four colors whatever the order.
    if (format == Format::Dxt1 && first <= second) {
        colors[2] = mixed(colors[0], 1, colors[1]); // and the last stays transparent
    } else {
        colors[2] = mixed(colors[0], 2, colors[1]);
        colors[3] = mixed(colors[1], 2, colors[0]);
    }
    // The lowest two bits belong to the leftmost pixel: 0xE4 selects colors 0, 1, 2, 3 from left
    // to right.
    const int indices = block[4 + line];
    return {colors[indices & 3], colors[indices >> 2 & 3], colors[indices >> 4 & 3], colors[indices >> 6]};
}

std::uint8_t interpolatedAlpha(int first, int second, int index) {
    if (index < 2) return std::uint8_t(index == 0 ? first : second);
    // With first > second, indices 2 to 7 are six values between the two, index 2 being 6/7 of the
    // first and 1/7 of the second. Otherwise 2 to 5 are four values in steps of 1/5, and 6 and 7
    // stand for 0 and 255.
    const int steps = first > second ? 7 : 5;
    if (index > steps) return index == 6 ? 0 : 255;
    const float step = 1.0f / float(steps);
    return std::uint8_t(float(first) * (float(steps + 1 - index) * step) +
                        float(second) * (float(index - 1) * step));
}

// Sixteen values of 4 bits; or two of 8 bits, and sixteen indices of 3 bits between them.
void decodeAlphaBlock(Format format, const std::uint8_t* block, int line, BlockLine& pixels) {
    const auto bits = littleEndian<std::uint64_t>(block);
    const bool isExplicit = format == Format::Dxt2 || format == Format::Dxt3;
    int position = 4 * line;
    for (Rgba& pixel : pixels) {
        // Multiplying by 17 spreads 0 to 15 over 0 to 255. The 3-bit indices start after the two
        // end values, at bit 16, and the one of pixel 15 takes bits 61 to 63.
        pixel[3] = isExplicit ? std::uint8_t((bits >> 4 * position & 15) * 17)
                              : interpolatedAlpha(block[0], block[1], int(bits >> (16 + 3 * position) & 7));
        ++position;
    }
}

} // namespace

void decodeBlocks(const FormatFacts& format, const std::uint8_t* blocks, int line, int width,
                  std::uint8_t* pixels) {
    constexpr std::uint32_t colorBytes = 8;
    for (int x = 0; x < width; x += 4, blocks += format.blockBytes()) {
        // Colors are the last 8 bytes of a block: at offset 0 in DXT1, whose blocks have 8 bytes,
        // and at 8 in the others, behind the alpha.
        BlockLine decoded =
            decodeColorBlock(format.format, blocks + (format.blockBytes() - colorBytes), line);
        if (format.format != Format::Dxt1) decodeAlphaBlock(format.format, blocks, line, decoded);
        // The last block may reach past the width: for 6 pixels it gives only 2, so the output
        // needs no spare room.
        std::memcpy(pixels + 4 * x, decoded.data(), sizeof(Rgba) * std::size_t(std::min(width - x, 4)));
    }
}

void convertToRgba(const FormatFacts& format, const std::uint8_t* stored, int width, std::uint8_t* pixels) {
    auto masks = format.stored.masks;
    // Gray goes to red, green and blue alike, as luminance formats fill only the first mask.
    if (format.stored.flags & PixelFlag::Luminance) masks = {masks[0], masks[0], masks[0], masks[3]};
    for (int x = 0; x < width; ++x) {
        std::uint32_t pixel = 0;
        // Built byte by byte, so 24-bit pixels take just 3 bytes and the last one does not read
        // past the row.
        for (std::uint32_t shift = 0; shift < format.bits; shift += 8)
            pixel |= std::uint32_t(*stored++) << shift;
        for (const std::uint32_t mask : masks) *pixels++ = fieldOf(pixel, mask);
    }
}

} // namespace Pictor::Dds
