/*
 * Turns the sub-blocks of one image into palette indexes, a caller-sized piece at a time. decode()
 * empties the stack of pending pixels and refills it one code at a time, while nextCode() gathers
 * bits across sub-block borders. startImage() must come before the first decode(), since it sets
 * the code width and clears the table.
 */
#include "Pictor/Codecs/Gif/GifDecoder.h"

namespace Pictor {

GifDecoder::GifDecoder(BoundedReader data, int rootBits)
    : m_input(std::move(data)), m_rootBits(rootBits), m_clearCode(1 << rootBits) {}

void GifDecoder::startImage() {
    m_input.seek(0);
    m_blockBytesLeft = m_bitsHeld = 0;
    m_bits = 0;
    m_top = m_stack.size();
    clearTable(); // the data need not begin with a clear code
}

void GifDecoder::clearTable() {
    m_codeBits = m_rootBits + 1;
    // With 2 root bits, 4 is the clear code, 5 the end code and 6 the first free one, read 3 bits
    // wide.
    m_freeCode = m_clearCode + 2;
    m_previousCode = noCode;
}

std::size_t GifDecoder::decode(std::uint8_t* pixels, std::size_t count) {
    std::size_t done = 0;
    // Pixels that exceed the request stay on the stack for the next call, so a code may span two
    // rows.
    while (done < count && (m_top < m_stack.size() || expandNextCode())) {
        const std::size_t length = std::min(count - done, m_stack.size() - m_top);
        std::copy_n(&m_stack[m_top], length, pixels + done);
        m_top += length;
        done += length;
    }
    return done;
}

int GifDecoder::nextCode() {
    for (; m_bitsHeld < m_codeBits; m_bitsHeld += 8) {
        if (m_blockBytesLeft == 0) m_blockBytesLeft = m_input.nextByte();
        // A size of 0 ends the series, and no byte is taken after it.
        const int byte = m_blockBytesLeft > 0 ? m_input.nextByte() : -1;
        if (byte < 0) return noCode;
        --m_blockBytesLeft;
        m_bits |= std::uint32_t(byte) << m_bitsHeld;
    }
    const int code = int(m_bits & ((1u << m_codeBits) - 1));
    m_bits >>= m_codeBits;
    m_bitsHeld -= m_codeBits;
    return code;
}

// Every prefix is below its code, so the pixels of a code fit the stack.
bool GifDecoder::expandNextCode() {
    int code = nextCode();
    for (; code == m_clearCode; code = nextCode()) clearTable();
    const bool hasPrevious = m_previousCode != noCode;
    // After a clear there is no previous code to extend, so just a root color is valid. Otherwise
    // the limit includes the entry about to be made.
    const int highestCode = hasPrevious ? m_freeCode : m_clearCode - 1;
    if (code == noCode || code == m_clearCode + 1 || code > highestCode) return false;

    std::size_t top = m_stack.size();
    int rest = code;
    if (code == m_freeCode) { // the entry that this very code makes
        // m_firstPixel still belongs to the previous code here. If code 6 follows color 1 and is
        // the free one, it stands for 1, 1.
        m_stack[--top] = m_firstPixel;
        rest = m_previousCode;
    }
    // The chain yields pixels from last to first, hence the stack fills downward until a root
    // color is left.
    for (; rest > m_clearCode; rest = m_prefixes[std::size_t(rest)])
        m_stack[--top] = m_suffixes[std::size_t(rest)];
    m_firstPixel = std::uint8_t(rest);
    m_stack[--top] = m_firstPixel;
    m_top = top;

    if (hasPrevious && m_freeCode < tableSize) {
        m_prefixes[std::size_t(m_freeCode)] = std::uint16_t(m_previousCode);
        m_suffixes[std::size_t(m_freeCode)] = m_firstPixel;
        ++m_freeCode;
    }
    // Once 6 and 7 are taken, the free code is 8 and codes grow from 3 to 4 bits. A full table
    // keeps 12 bits until a clear code.
    if (m_freeCode >= 1 << m_codeBits && m_codeBits < Gif::mostCodeBits) ++m_codeBits;
    m_previousCode = code;
    return true;
}

} // namespace Pictor
