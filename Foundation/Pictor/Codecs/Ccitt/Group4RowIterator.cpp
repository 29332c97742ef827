/*
 * Decodes a frame row by row from its strips, each an image of its own to the decoder, and notes
 * damage as a flaw instead of throwing.
 */
#include "Pictor/Codecs/Ccitt/Group4RowIterator.h"

#include "Pictor/Session/Exceptions.h"

namespace Pictor {

bool isPlausibleDrawing(const FrameDescription& drawing, std::uint64_t codeBytes) {
    constexpr double mostPixelsPerByte = 2048; // of a drawing with lines
    constexpr std::uint64_t mostBlankPixels = 1ULL << 35;
    // A blank row takes one bit, however long it is.
    const bool canBeBlank = std::uint64_t(drawing.height) <= 8 * codeBytes &&
                            imageBytes(drawing.width, drawing.height, 1) <= mostBlankPixels;
    return canBeBlank || drawing.isPlausibleFor(codeBytes, mostPixelsPerByte);
}

Group4RowIterator::Group4RowIterator(const FrameDescription& frame, CcittBitOrder bitOrder,
                                     std::vector<BoundedReader> strips, int rowsPerStrip)
    : SequentialRowIterator(frame), m_strips(std::move(strips)), m_rowsPerStrip(rowsPerStrip) {
    m_decoder->initialize(CcittMode::Group4, bitOrder, CcittOption::None, std::uint32_t(frame.width));
}

bool Group4RowIterator::decodeRow(int y, std::uint8_t* pixels) {
    // With 100 rows per strip, row 200 begins strip 2 and row 250 lies within it. Rows have to
    // come in order, because the decoder only goes forward.
    const auto strip = std::size_t(y / m_rowsPerStrip);
    if (y % m_rowsPerStrip == 0) {
        m_decoder->begin(m_strips[strip]);
        m_isStripSound = true;
    }
    if (m_decoder->hasEnded()) return true; // some headers count too many rows
    // A regular end is no damage. After a failure the decoder is left alone until the next strip
    // calls `begin`, as it must be after an exception.
    if (m_isStripSound) m_isStripSound = decodeNextRow(pixels) || m_decoder->hasEnded();
    if (!m_isStripSound || m_decoder->hasRepairedRows()) noteFlaw();
    // Damage stops the frame only in its last strip, since later strips can still be decoded.
    return m_isStripSound || strip + 1 < m_strips.size();
}

bool Group4RowIterator::decodeNextRow(std::uint8_t* pixels) {
    try {
        return m_decoder->decodeRows(pixels, std::size_t(rowBytes()));
    } catch (PICTORException* exception) {
        // Takes over the exception, which is thrown as a pointer.
        const OwnedPictorException owned(exception);
        return false;
    }
}

} // namespace Pictor
