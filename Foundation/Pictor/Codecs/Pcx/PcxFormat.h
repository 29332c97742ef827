// The layout of a PCX file, which is little-endian: the header, the rows from the top and, in version 5 with
// 8 bits a pixel, a marker byte and 256 colors of red, green and blue.
//
// A row is one line for each plane: red, green and blue, or the bits of an index from the lowest on. Within a
// byte the first pixel is the highest. In run-length data a byte from `runMark` on counts, in its low 6 bits,
// how often the next byte is repeated; any other byte stands for itself.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Pictor::Pcx {

namespace Field {
enum : std::size_t {
    Manufacturer = 0, // 1 byte; `manufacturer`
    Version = 1,      // 1; 0, 2, 3 or 5
    Encoding = 2,     // 1; an Encoding
    PlaneBits = 3,    // 1; of one pixel in one plane
    MinX = 4,         // 2
    MinY = 6,         // 2
    MaxX = 8,         // 2; the last column
    MaxY = 10,        // 2
    DpiX = 12,        // 2; 0 when not known
    DpiY = 14,        // 2
    Colors = 16,      // 16 * 3
    Planes = 65,      // 1
    LineBytes = 66,   // 2; of one plane before encoding, with padding
    PaletteKind = 68, // 2; `grayPalette`, or anything else
};
}
inline constexpr std::size_t headerBytes = 128;
inline constexpr std::size_t headerColorBytes = 16 * 3;

inline constexpr std::uint8_t manufacturer = 10;
inline constexpr std::uint8_t versionWithTrailer = 5;
inline constexpr std::uint16_t grayPalette = 2;
enum class Encoding : std::uint8_t { None = 0, RunLength = 1 };

inline constexpr int runMark = 0xC0;
inline constexpr int longestRun = 63;

inline constexpr std::uint8_t trailerMarker = 12; // not checked
inline constexpr std::size_t trailerColorBytes = 256 * 3;

inline constexpr int longestWrittenSide = 65535; // LineBytes holds no more

} // namespace Pictor::Pcx
