/*
 * Writes one frame as a PNG file. The setters of PngWriteFileFrame settle a libpng colour type, on
 * which the offered and accepted properties depend. writeFrame() then checks the frame, opens the
 * target, lets writeHeader() put out what comes before the pixels, and sends the rows one of two
 * ways: samples of 8 bits without interlacing are compressed by PngImageData, and the rest goes
 * through libpng. The target is finished only after all rows have come, so a return of 0 or an
 * exception leaves it unfinished.
 */
#include "Pictor/Codecs/Png/PngWriter.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Png/PngImageData.h"
#include "Pictor/Codecs/Png/PngProperties.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <png.h>

namespace Pictor {

namespace {

[[noreturn]] void pngWriteError(png_structp, png_const_charp) {
    throwCodecFailure(CodecFailure::CorruptFile);
}

void pngIgnoreWarning(png_structp, png_const_charp) {}

void pngStreamWrite(png_structp png, png_bytep bytes, std::size_t count) {
    static_cast<WriteTarget*>(png_get_io_ptr(png))->write(count, bytes);
}

// Has to exist although it does nothing: given a null pointer, libpng may use its own flush, which
// takes the I/O pointer for a C file.
void pngStreamFlush(png_structp) {}

struct PngWriteStructs {
    PngWriteStructs()
        : png(png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, pngWriteError, pngIgnoreWarning)),
          info(png ? png_create_info_struct(png) : nullptr) {}
    PngWriteStructs(const PngWriteStructs&) = delete;
    ~PngWriteStructs() { png_destroy_write_struct(&png, &info); }

    png_structp png;
    png_infop info;
};

// Writes the image data in place of libpng, which compresses on one processor. For samples of 8 bits.
bool writeImageData(png_structp png, png_infop info, int level, RowIteratorInterface& rows) {
    const auto width = std::size_t(png_get_image_width(png, info));
    const std::size_t pixelBytes = png_get_channels(png, info);
    const PngImageData::Format format{.rowBytes = width * pixelBytes,
                                      .pixelBytes = pixelBytes,
                                      .isFiltered = png_get_color_type(png, info) != PNG_COLOR_TYPE_PALETTE,
                                      .level = level};
    PngImageData data(format, rows.height(), [&](const std::vector<std::uint8_t>& part) {
        png_write_chunk(png, reinterpret_cast<png_const_bytep>("IDAT"), part.data(), part.size());
    });
    // The rows bypass libpng's conversions, so the filler set in writeHeader() has no effect on
    // them. With 3 channels the fourth byte is taken out here: 10 pixels come as 40 bytes and go
    // on as 30.
    std::vector<std::uint8_t> opaque(pixelBytes == 3 ? format.rowBytes : 0);
    const bool isWhole = writeRows(rows, [&](int, const std::uint8_t* row) {
        if (!opaque.empty()) narrowFromRgba(row, StoredOrder::Rgb, width, opaque.data());
        data.add(opaque.empty() ? row : opaque.data());
    });
    // png_write_end() would fail because libpng has seen no image data of its own, so the closing
    // chunk is written directly.
    if (isWhole) png_write_chunk(png, reinterpret_cast<png_const_bytep>("IEND"), nullptr, 0);
    return isWhole;
}

} // namespace

// The depth matters only for Rgb, and as setBitsPerPixel() sets the colour type for 24 and 32
// itself, the two calls can come in either order then. Kinds without a case leave the colour type
// as it was. The properties are reset because those on offer depend on it.
void PngWriteFileFrame::setModelKind(ModelKind kind) {
    m_modelKind = kind;
    switch (kind) {
    case ModelKind::Rgb:
        m_colorType = m_bitsPerPixel == 32 ? PNG_COLOR_TYPE_RGB_ALPHA : PNG_COLOR_TYPE_RGB;
        break;
    case ModelKind::Palette:
        m_colorType = PNG_COLOR_TYPE_PALETTE;
        break;
    case ModelKind::Gray:
    case ModelKind::Bitonal:
        m_colorType = PNG_COLOR_TYPE_GRAY;
        break;
    default:
        break;
    }
    resetProperties();
}

void PngWriteFileFrame::setBitsPerPixel(int bits) {
    m_bitsPerPixel = bits;
    if (bits == 32) m_colorType = PNG_COLOR_TYPE_RGB_ALPHA;
    if (bits == 24) m_colorType = PNG_COLOR_TYPE_RGB;
}

// Needs the depth to be set before. The model has to come first too, since a later
// setModelKind(ModelKind::Bitonal) puts the colour type back to gray.
void PngWriteFileFrame::setPalette(const unsigned char* colors) {
    WriteFrameBase::setPalette(colors);
    // Bits are stored as gray, unless their colours are others than white and black.
    if (m_bitsPerPixel == 1 && !isWhiteAndBlack()) m_colorType = PNG_COLOR_TYPE_PALETTE;
}

void PngWriteFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    pngWritableProperties(list, m_colorType);
}

// PngCustomProperty is a second base beside the property interface, so the cast goes across the
// hierarchy. Of these properties, significant gray bits need a gray file and a histogram needs a
// palette. The others are told by their id.
bool PngWriteFileFrame::accepts(const FormatCodecPropertyInterface& property) const {
    if (const auto* const custom = dynamic_cast<const PngCustomProperty*>(&property)) {
        if (custom->index() == PngPropertyIndex::GraySignificantBits)
            return m_colorType == PNG_COLOR_TYPE_GRAY;
        return custom->index() != PngPropertyIndex::Histogram || m_colorType == PNG_COLOR_TYPE_PALETTE;
    }
    const int id = property.propertyId();
    return id == PropertyId::Compression || id == PropertyId::Density || id == PropertyId::Transparency ||
           id == PropertyId::Color;
}

// Gray is colour type 0, so only a negative value can stand for none chosen.
bool PngWriteFileFrame::isComplete() const {
    return m_colorType >= 0 && m_pixelSizeBits >= 1 && m_width >= 1 && m_height >= 1;
}

// One accepted alpha channel is enough. Without any, writeHeader() declares a 32-bit frame as
// plain RGB and the fourth byte of each pixel is dropped.
bool PngWriteFileFrame::keepsAlpha() const {
    for (int i = 0; i < acceptedProperties().count(); ++i)
        if (const auto* const transparency =
                dynamic_cast<const FormatCodecTransparency*>(acceptedProperties().at(i)))
            if (transparency->kind() == TransparencyKind::AlphaChannel) return true;
    return false;
}

int PngWriteFileFrame::compressionLevel() const {
    const auto* const compression = lastAccepted<PngCompression>();
    return compression ? compression->level() : PngCompression().level();
}

// The palette type has the colour bit set too and is therefore excluded. For 10 pixels this gives
// 40 bytes for RGB with or without alpha, (10 + 7) / 8 = 2 for single bits, and 10 for the rest,
// where smaller samples take a byte each.
int PngWriteFileFrame::rowBytes() const {
    if (m_colorType & PNG_COLOR_MASK_COLOR && m_colorType != PNG_COLOR_TYPE_PALETTE) return 4 * m_width;
    return m_bitsPerPixel == 1 ? (m_width + 7) / 8 : m_width;
}

void PngWriteFileFrame::writeHeader(png_structp png, png_infop info) const {
    const bool dropsAlpha = m_colorType == PNG_COLOR_TYPE_RGB_ALPHA && !keepsAlpha();
    png_set_user_limits(png, maxImageSide, maxImageSide);
    png_set_IHDR(png, info, png_uint_32(m_width), png_uint_32(m_height), std::min(m_bitsPerPixel, 8),
                 dropsAlpha ? PNG_COLOR_TYPE_RGB : m_colorType, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_BASE,
                 PNG_FILTER_TYPE_BASE);
    if (m_colorType == PNG_COLOR_TYPE_PALETTE) {
        png_color colors[256];
        for (int i = 0; i < paletteSize(); ++i) {
            const std::uint8_t* const entry = &m_palette[std::size_t(3 * i)];
            colors[i] = {entry[0], entry[1], entry[2]};
        }
        png_set_PLTE(png, info, colors, paletteSize());
    }
    for (int i = 0; i < acceptedProperties().count(); ++i) {
        const FormatCodecPropertyInterface* const property = acceptedProperties().at(i);
        const auto* const intent = dynamic_cast<const PngSRGB*>(property);
        if (intent && intent != lastAccepted<PngSRGB>()) continue; // libpng would keep the first
        pngWriteProperty(*property, png, info);
    }
    // Writes out the chunks that precede the pixels, so header, palette and properties have to be
    // set by now.
    png_write_info(png, info);

    // The rows have four bytes for a colour, one for any other sample above 1 bit, and black as a set bit.
    if (png_get_color_type(png, info) == PNG_COLOR_TYPE_RGB) png_set_filler(png, 0, PNG_FILLER_AFTER);
    if (m_bitsPerPixel == 1) {
        // In one-bit gray a set bit is white, the reverse of the rows. Palette bits are indexes
        // and stay as they are.
        if (m_colorType == PNG_COLOR_TYPE_GRAY) png_set_invert_mono(png);
    } else if (m_bitsPerPixel < 8) {
        png_set_packing(png);
    }
}

std::unique_ptr<WriteFrameBase> PngWriteFile::makeFrame() { return std::make_unique<PngWriteFileFrame>(); }

int PngWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto* const frame = fittingFrame<PngWriteFileFrame>(anyFrame, rows);
    // Checked before the target is opened, so a frame that does not fit touches no file.
    if (!frame || rows->rowBytes() < frame->rowBytes()) return 0;
    const int height = rows->height();
    const int rowBytes = rows->rowBytes();

    const std::unique_ptr<WriteTarget> target = openTarget();
    if (!target->isOpen()) return 0;
    const PngWriteStructs structs;
    png_structp const png = structs.png;
    if (!structs.info) pngWriteError(nullptr, nullptr);
    png_set_write_fn(png, target.get(), pngStreamWrite, pngStreamFlush);
    png_set_benign_errors(png, 1); // palette indexes without a colour, say
    frame->writeHeader(png, structs.info);

    const int passes = png_set_interlace_handling(png);
    if (passes == 1 && png_get_bit_depth(png, structs.info) == 8) {
        if (!writeImageData(png, structs.info, frame->compressionLevel(), *rows)) return 0;
        target->finish();
        return frameWritten(*frame);
    }

    // An interlaced image goes through libpng once for each pass, so its rows are kept.
    std::vector<std::uint8_t> kept(passes > 1 ? std::size_t(rowBytes) * std::size_t(height) : 0);
    const bool isWhole = writeRows(*rows, [&](int y, const std::uint8_t* row) {
        if (passes > 1) {
            std::copy_n(row, rowBytes, &kept[std::size_t(y) * std::size_t(rowBytes)]);
        } else {
            png_write_row(png, row);
        }
    });
    if (!isWhole) return 0; // the target goes away with the unfinished file
    // Without interlacing the rows were written as they came, and this loop does not run.
    for (int pass = 0; pass < passes && passes > 1; ++pass)
        for (int y = 0; y < height; ++y) png_write_row(png, &kept[std::size_t(y) * std::size_t(rowBytes)]);
    png_write_end(png, structs.info);
    target->finish();
    return frameWritten(*frame);
}

} // namespace Pictor
