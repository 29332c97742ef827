#include "Pictor/Codecs/Png/PngRows.h"

#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <functional>
#include <png.h>

namespace Pictor {

void PngRowIterator::begin() {
    m_row = 0;
    m_pixels.reset();
    try {
        m_reader = std::make_unique<PngReader>(m_source.open());
        png_structp const png = m_reader->png();
        png_infop const info = m_reader->info();
        m_isInterlaced = png_get_interlace_type(png, info) != PNG_INTERLACE_NONE;
        chooseTransformations();
        const int passes = png_set_interlace_handling(png);
        png_read_update_info(png, info);
        // The file may have changed since the frame was described.
        const bool isSameImage = png_get_rowbytes(png, info) == std::size_t(m_rowBytes) &&
                                 png_get_image_height(png, info) == png_uint_32(m_height);
        if (!isSameImage) png_error(png, "Not the image that was opened");

        const int rows = m_isInterlaced ? m_height : 1;
        m_pixels.reset(static_cast<std::uint8_t*>(std::calloc(std::size_t(rows), std::size_t(m_rowBytes))));
        if (!m_pixels) png_error(png, "Out of memory");
        if (m_isInverted) std::fill_n(m_pixels.get(), std::size_t(rows) * std::size_t(m_rowBytes), 0xFF);
        for (int pass = 0; pass < passes; ++pass)
            for (int row = 0; row < rows; ++row)
                png_read_row(png, m_pixels.get() + std::size_t(row) * std::size_t(m_rowBytes), nullptr);
    } catch (FormatCodecException* exception) {
        const OwnedPictorException owned(exception);
        m_reader.reset();
    }
}

void PngRowIterator::end() {
    m_reader.reset();
    m_pixels.reset();
}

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

bool PngRowIterator::nextRow() {
    if (m_row + 1 >= m_height) return false;
    ++m_row;
    if (m_isInterlaced && m_pixels) return true;
    if (!m_reader) return false;
    try {
        png_read_row(m_reader->png(), m_pixels.get(), nullptr);
        return true;
    } catch (FormatCodecException* exception) {
        const OwnedPictorException owned(exception);
        m_reader.reset();
        std::fill_n(m_pixels.get(), m_rowBytes, m_isInverted ? 0xFF : 0);
        return false;
    }
}

void PngRowIterator::copyRow(DataBuffer& row) {
    std::uint8_t* const target = row.as<std::uint8_t>();
    if (!m_pixels) {
        std::fill_n(target, m_rowBytes, 0);
        return;
    }
    const std::uint8_t* const source =
        m_pixels.get() + (m_isInterlaced ? std::size_t(m_row) * std::size_t(m_rowBytes) : 0);
    if (m_isInverted) {
        std::transform(source, source + m_rowBytes, target, std::bit_not<std::uint8_t>());
    } else {
        std::copy_n(source, m_rowBytes, target);
    }
}

} // namespace Pictor
