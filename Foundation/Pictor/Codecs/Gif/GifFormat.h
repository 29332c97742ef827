// The layout of a GIF file up to its first image, which is little-endian:
//
//     6 bytes   "GIF87a" or "GIF89a"
//     7         the screen: width, height (2 each), flags, background index, aspect ratio
//               the global color table, if the flags say so: red, green and blue of each entry
//               extensions: '!', a label, sub-blocks
//     10        the image: ',', left, top, width, height (2 each), flags
//               the local color table, if these flags say so
//     1         the bits of an LZW root code
//               the LZW codes, lowest bit first, in sub-blocks
//
// A sub-block is a byte that counts the bytes after it; one of size 0 ends the series.
#pragma once

#include <cstdint>

namespace Pictor::Gif {

inline constexpr int extensionIntroducer = '!';
inline constexpr int imageSeparator = ',';

// Of the screen and of the image.
namespace Flag {
enum : int { TableBitsMask = 7 /* less one */, Interlaced = 0x40, HasColorTable = 0x80 };
}

// The first sub-block of this extension: flags, delay (2 bytes), transparent index.
inline constexpr int graphicControlLabel = 0xF9;
inline constexpr int graphicControlBytes = 4;
inline constexpr int hasTransparentIndex = 1; // in its flags

inline constexpr int mostCodeBits = 12;
// The code for the longest row of pixels was made in as many steps as there are codes, each a pixel longer.
inline constexpr double mostPixelsPerByte = (1 << mostCodeBits) * 8.0 / mostCodeBits;

// An interlaced image stores its rows in these passes.
struct Pass {
    int firstRow, step;
};
inline constexpr Pass passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};

} // namespace Pictor::Gif
