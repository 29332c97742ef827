/*
 * Converts between the pixel formats of a bitmap and 32-bit words, a horizontal stretch at a time.
 * Reading widens the fields of 16 bits and looks indexes up in the palette; writing cuts the
 * fields down or searches the palette for the nearest color. Neither checks its position, so
 * callers clip first.
 */
#include "Platform/Graphics/Surface.h"

#include <algorithm>
#include <cstring>

namespace platform {

namespace {

// The leftmost pixel of a byte lies in its highest bits.
struct IndexPlace {
    // Pixel 2 at 1 bit lies in byte 0 with shift 8 - 1 - 2 = 5; pixel 5 at 4 bits starts at bit
    // 20, so in byte 2 with shift 0.
    IndexPlace(std::size_t x, int bitCount)
        : byte(x * std::size_t(bitCount) / 8), shift(8 - bitCount - int(x * std::size_t(bitCount) % 8)),
          mask((1U << bitCount) - 1) {}

    std::size_t byte;
    int shift;
    unsigned mask;
};

// Repeats the top bits in the low ones, so that the full range is reached: 31 of 5 bits becomes
// 248 | 7 = 255, and 0 stays 0.
std::uint32_t widened(unsigned field, int bits) { return field << (8 - bits) | field >> (2 * bits - 8); }

// Compares by the sum of squared differences and ignores alpha. The first of equally near entries
// wins, and an empty palette gives 0.
unsigned nearestEntry(std::span<const std::uint32_t> palette, std::uint32_t color) {
    const auto distance = [color](std::uint32_t entry) {
        int sum = 0;
        for (const int shift : {0, 8, 16}) {
            const int difference = int(color >> shift & 255) - int(entry >> shift & 255);
            sum += difference * difference;
        }
        return sum;
    };
    return unsigned(std::ranges::min_element(palette, {}, distance) - palette.begin());
}

} // namespace

void Surface::read(int x, int y, std::span<std::uint32_t> pixels) const {
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(row(y));
    auto at = std::size_t(x);
    if (bitCount == 32) {
        if (!pixels.empty()) std::memcpy(pixels.data(), bytes + 4 * at, pixels.size_bytes());
        return;
    }
    const int greenBits = hasSixBitGreen ? 6 : 5;
    for (std::uint32_t& pixel : pixels) {
        if (bitCount == 24) {
            pixel = std::uint32_t(bytes[3 * at] | bytes[3 * at + 1] << 8 | bytes[3 * at + 2] << 16);
        } else if (bitCount == 16) {
            const auto word = unsigned(bytes[2 * at] | bytes[2 * at + 1] << 8);
            pixel = widened(word & 31, 5) | widened(word >> 5 & ((1U << greenBits) - 1), greenBits) << 8 |
                    widened(word >> (5 + greenBits) & 31, 5) << 16;
        } else {
            const IndexPlace place(at, bitCount);
            const unsigned index = bytes[place.byte] >> place.shift & place.mask;
            pixel = index < palette.size() ? palette[index] & 0xFFFFFF : 0;
        }
        ++at;
    }
}

void Surface::write(int x, int y, std::span<const std::uint32_t> pixels) const {
    if (pixels.empty()) return;
    auto* const bytes = reinterpret_cast<std::uint8_t*>(row(y));
    auto at = std::size_t(x);
    if (bitCount == 32) {
        std::memcpy(bytes + 4 * at, pixels.data(), pixels.size_bytes());
        return;
    }
    const int greenBits = hasSixBitGreen ? 6 : 5;
    // Differs from the first pixel for certain, so the first comparison below always searches.
    // After that, a run of one color costs a single search.
    std::uint32_t matchedColor = ~pixels.front();
    unsigned index = 0;
    for (const std::uint32_t pixel : pixels) {
        if (bitCount == 24) {
            // The low three bytes of the word are blue, green and red in memory order; alpha is
            // left behind.
            std::memcpy(bytes + 3 * at, &pixel, 3);
        } else if (bitCount == 16) {
            // The low bits are cut off, not rounded. A color that was widened by read returns to
            // the same field.
            const auto word = std::uint16_t((pixel & 255) >> 3 | (pixel >> 8 & 255) >> (8 - greenBits) << 5 |
                                            (pixel >> 16 & 255) >> 3 << (5 + greenBits));
            std::memcpy(bytes + 2 * at, &word, 2);
        } else {
            if (pixel != matchedColor) index = nearestEntry(palette, pixel);
            matchedColor = pixel;
            const IndexPlace place(at, bitCount);
            // Other pixels share this byte, so only the bits under the mask are replaced.
            bytes[place.byte] =
                std::uint8_t((bytes[place.byte] & ~(place.mask << place.shift)) | index << place.shift);
        }
        ++at;
    }
}

} // namespace platform
