// The layout of a bitmap file, which is little-endian: file header, bitmap header, palette, rows.
//
// Rows are padded to a multiple of 4 bytes and stored from the bottom up. Pixels of 1, 4 or 8 bits are
// palette indexes, the first in the highest bits; those of 24 bits are blue, green, red; those of 16 or 32
// bits are numbers whose channels the masks name. The size fields have 32 bits, so a file ends below 4 GB.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace Pictor::Bmp {

inline constexpr std::uint16_t signature = 0x4D42; // "BM"

namespace FileField {
enum : std::size_t {
    Signature = 0,   // 2 bytes
    FileSize = 2,    // 4; not read
    DataOffset = 10, // 4; where the rows begin
};
}
inline constexpr std::size_t fileHeaderBytes = 14;

// The old bitmap header. Palette entries after it are blue, green, red.
namespace CoreField {
enum : std::size_t {
    HeaderSize = 0, // 4 bytes; 12
    Width = 4,      // 2
    Height = 6,     // 2
    Planes = 8,     // 2; 1
    BitCount = 10,  // 2; 1, 4, 8 or 24
};
}
inline constexpr std::size_t coreHeaderBytes = 12;

// The usual bitmap header; later versions append fields to it. Palette entries after it have a fourth byte.
namespace InfoField {
enum : std::size_t {
    HeaderSize = 0,   // 4 bytes; 40 or more
    Width = 4,        // 4
    Height = 8,       // 4; negative: rows run top-down
    Planes = 12,      // 2; 1
    BitCount = 14,    // 2
    Compression = 16, // 4; a Compression
    ImageSize = 20,   // 4; not read
    PerMetreX = 24,   // 4; pixels, 0 when not known
    PerMetreY = 28,   // 4
    ColorsUsed = 32,  // 4; entries of the palette, 0 for all
    Masks = 40,       // 3 * 4; with BitFields, whether or not the header counts them as its own
};
}
inline constexpr std::size_t infoHeaderBytes = 40;

enum class Compression : std::uint32_t { None = 0, Rle8 = 1, Rle4 = 2, BitFields = 3 };

// Run-length data are pairs of a count and a value. Count 0 makes the value one of these or, above them, the
// number of literal pixels that follow, padded to an even number of bytes.
inline constexpr int longestRun = 255;
namespace Escape {
enum : int { EndOfLine = 0, EndOfBitmap = 1, Delta = 2 /* two bytes follow: right, up */ };
}

using Masks = std::array<std::uint32_t, 3>; // red, green, blue
inline constexpr Masks masks555 = {0x7C00, 0x3E0, 0x1F};
inline constexpr Masks masks565 = {0xF800, 0x7E0, 0x1F};
inline constexpr Masks masks888 = {0xFF0000, 0xFF00, 0xFF};

// Bytes of a stored row.
constexpr std::uint64_t stride(int width, int bitCount) {
    return (std::uint64_t(width) * std::uint64_t(bitCount) + 31) / 32 * 4;
}

} // namespace Pictor::Bmp
