/*
 * Turns a PNG file into rows of the layout that the frame description gives. restart() opens the
 * file anew, sets libpng's conversions and decodes an interlaced image into m_whole. decodeRow()
 * then copies from there, or lets libpng decode the next row, which works only from top to bottom.
 * An interlaced image that breaks off is still delivered with the passes it has, but counts as
 * damaged.
 */
#include "Pictor/Codecs/Png/PngRows.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <png.h>

namespace Pictor {

bool PngRowIterator::restart() {
    end();
    m_lacksPasses = false;
    try {
        m_reader = std::make_unique<PngReader>(m_source.open());
        png_structp const png = m_reader->png();
        png_infop const info = m_reader->info();
        chooseTransformations();
        const int passes = png_set_interlace_handling(png);
        // Has to follow the choice of conversions, as it works out the row size they lead to. The
        // buffers are measured by rowBytes(), so no other size may go on.
        png_read_update_info(png, info);
        // The file may have changed since the frame was described.
        if (png_get_rowbytes(png, info) != std::size_t(rowBytes()) ||
            png_get_image_height(png, info) != png_uint_32(height()))
            return false;
        if (passes > 1) decodeWhole(passes);
        return true;
    } catch (FormatCodecException* exception) {
        const OwnedPictorException owned(exception);
        m_lacksPasses = true;
        return m_whole != nullptr; // with the passes that were there
    }
}

void PngRowIterator::decodeWhole(int passes) {
    const auto stride = std::size_t(rowBytes());
    const std::size_t bytes = stride * std::size_t(height());
    m_whole = allocatePixels(bytes);
    if (!m_whole) png_error(m_reader->png(), "Out of memory");
    // decodeRow() complements these rows later, so pixels that no pass reaches start as 0xFF and
    // come out as 0.
    if (m_isInverted) std::fill_n(m_whole.get(), bytes, 0xFF);
    for (int pass = 0; pass < passes; ++pass)
        for (std::size_t at = 0; at < bytes; at += stride)
            png_read_row(m_reader->png(), &m_whole[at], nullptr);
}

void PngRowIterator::end() {
    m_reader.reset();
    m_whole.reset();
}

// Colour ends up with four bytes a pixel: 10 RGB pixels of 16 bits a sample shrink from 60 bytes
// to 40. RGB with alpha has four samples already and needs no case.
void PngRowIterator::chooseTransformations() {
    png_structp const png = m_reader->png();
    png_infop const info = m_reader->info();
    const int bitDepth = png_get_bit_depth(png, info);
    if (bitDepth == 16) png_set_strip_16(png);
    switch (png_get_color_type(png, info)) {
    case PNG_COLOR_TYPE_GRAY:
        if (bitDepth > 1) png_set_expand_gray_1_2_4_to_8(png);
        break;
    case PNG_COLOR_TYPE_PALETTE:
        if (bitDepth > 1) png_set_packing(png);
        break;
    case PNG_COLOR_TYPE_GRAY_ALPHA:
        png_set_gray_to_rgb(png);
        break;
    case PNG_COLOR_TYPE_RGB:
        if (png_get_valid(png, info, PNG_INFO_tRNS)) {
            png_set_tRNS_to_alpha(png);
        } else {
            png_set_filler(png, 0xFF, PNG_FILLER_AFTER);
        }
    }
}

bool PngRowIterator::decodeRow(int y, std::uint8_t* pixels) {
    if (!m_reader) return false;
    const auto bytes = std::size_t(rowBytes());
    try {
        if (m_whole)
            std::copy_n(&m_whole[std::size_t(y) * bytes], bytes, pixels);
        else
            png_read_row(m_reader->png(), pixels, nullptr);
    } catch (FormatCodecException* exception) {
        const OwnedPictorException owned(exception);
        // The filled pixels are final, so this returns ahead of the complementing.
        fillMissingPixels(m_frame, pixels, width());
        return false;
    }
    if (m_isInverted) complementBits(pixels, bytes);
    return true;
}

} // namespace Pictor
