#pragma once

#include "Pictor/Codecs/Gif/GifFormat.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

#include <array>

namespace Pictor {

// Expands the LZW code of one image into palette indexes.
class GifDecoder {
public:
    // `data` begins with the first sub-block. `rootBits` is below Gif::mostCodeBits.
    GifDecoder(BoundedReader data, int rootBits);

    // Goes to the first pixel.
    void startImage();
    // Writes the next pixels and returns their number: fewer than `count` at the end code, at the end of the
    // data, and at a code that stands for nothing.
    std::size_t decode(std::uint8_t* pixels, std::size_t count);

private:
    static constexpr int tableSize = 1 << Gif::mostCodeBits;
    static constexpr int noCode = -1;

    void clearTable();
    int nextCode();
    bool expandNextCode();

    ByteCursor m_input;
    int m_blockBytesLeft = 0;
    std::uint32_t m_bits = 0; // the next one lowest
    int m_bitsHeld = 0;

    const int m_rootBits;
    const int m_clearCode; // the end code follows it, and then the table's own codes
    int m_codeBits = 0;
    int m_freeCode = 0;
    int m_previousCode = noCode;
    std::uint8_t m_firstPixel = 0; // of the previous code

    // A code of the table stands for the pixels of an earlier code and one more.
    std::array<std::uint16_t, tableSize> m_prefixes = {};
    std::array<std::uint8_t, tableSize> m_suffixes = {};
    // The pixels of the last code that are still to be delivered, from `m_top` to the end.
    std::array<std::uint8_t, tableSize> m_stack = {};
    std::size_t m_top = tableSize;
};

} // namespace Pictor
