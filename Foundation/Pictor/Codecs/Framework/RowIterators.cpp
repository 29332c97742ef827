/*
 * Fills lacking pixels and drives decoding in sequence. `begin` sizes the one-row buffer and
 * decodes row 0, `nextRow` decodes each further row into it, and `copyRow` hands it out. Each row
 * starts as the fill value, so whatever the decoder leaves unwritten is still defined.
 */
#include "Pictor/Codecs/Framework/RowIterators.h"

namespace Pictor {

void fillMissingPixels(const FrameDescription& frame, std::uint8_t* pixels, int count) {
    const std::uint8_t* const value = frame.fillValue.value;
    const auto bytes = std::size_t(frame.rowBytes(count));
    const auto pixelBytes = std::size_t(frame.rowBytes(1));
    if (frame.pixelSizeCode == PixelSize::Bits1) {
        std::fill_n(pixels, bytes, value[0] & 1 ? 0xFF : 0);
    } else if (std::equal(value + 1, value + pixelBytes, value)) {
        // All bytes of the value are equal, so a plain byte fill will do.
        std::fill_n(pixels, bytes, value[0]);
    } else if (bytes > 0) {
        // One pixel is written, then copied onward: five pixels of 4 bytes grow from 4 to 8, 16
        // and 20 bytes.
        std::memcpy(pixels, value, pixelBytes);
        for (std::size_t done = pixelBytes; done < bytes; done *= 2) // each pass doubles what is filled
            std::memcpy(pixels + done, pixels, std::min(done, bytes - done));
    }
}

PixelBlock allocatePixels(std::uint64_t bytes) {
    if (bytes == 0 || bytes > 1ULL << 32) return nullptr;
    return PixelBlock(static_cast<std::uint8_t*>(std::calloc(bytes, 1)));
}

void SequentialRowIterator::begin() {
    m_pixels.resize(std::size_t(rowBytes()));
    m_y = 0;
    m_hasFlaws = false;
    m_isDamaged = true; // stays so if `restart` throws
    m_isDamaged = !restart();
    decodeCurrent();
}

bool SequentialRowIterator::nextRow() {
    // The last row stays in the buffer.
    if (m_y + 1 >= m_frame.height) return false;
    ++m_y;
    decodeCurrent();
    return !m_isDamaged;
}

void SequentialRowIterator::decodeCurrent() {
    if (m_pixels.empty()) return; // not begun
    fillMissingPixels(m_frame, m_pixels.data(), m_frame.width);
    if (m_isDamaged) return;
    m_isDamaged = true; // stays so if `decodeRow` throws
    m_isDamaged = !decodeRow(m_y, m_pixels.data());
}

void SequentialRowIterator::copyRow(DataBuffer& row) { std::ranges::copy(m_pixels, row.as<std::uint8_t>()); }

} // namespace Pictor
