// The variants of CCITT fax code (ITU-T T.4 and T.6), as the decoder and the encoder are told them.
//
// On both sides a row of pixels has one bit a pixel, the first pixel in the highest bit of its first byte and
// a set bit black. It takes (width + 7) / 8 bytes, and the next row follows at once.
#pragma once

#include <cstdint>

namespace Pictor {

enum class CcittMode : std::int32_t {
    ModifiedHuffman = 0,      // rows of run lengths, with nothing between them
    Group3 = 1,               // the same, with an end-of-line code (EOL) before each row
    Group3TwoDimensional = 2, // a bit after each EOL tells whether the row is coded against the one above
    Group4 = 3,               // every row is coded against the one above; two EOLs end the image
};

// Where a coded byte has its first bit.
enum class CcittBitOrder : std::uint32_t { LowBitFirst = 0, HighBitFirst = 1 };

// Bits of the options. The decoder heeds only the two alignments, and only with ModifiedHuffman.
namespace CcittOption {
enum : std::uint32_t {
    None = 0,
    FillBeforeEol = 0x1, // zeros, so that each EOL ends with a byte
    AlignToByte = 0x10,  // after each row of run lengths
    AlignToWord = 0x100, // the same with 16 bits; the decoder lets AlignToByte win
    NoEol = 0x1000,
};
}

} // namespace Pictor
