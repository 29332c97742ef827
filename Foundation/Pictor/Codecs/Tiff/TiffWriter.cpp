/*
 * Stores frames in a TIFF file through libtiff, each with its own directory. writeFrame sets the
 * tags that the pixel model and the accepted properties call for, then the layout, and only then
 * makes a BlockWriter, which reads the directory back to learn how rows are stored. Rows are
 * packed or inverted, gathered into strips or tiles where needed, and handed to libtiff; the
 * directory and the commit follow the last row. To offer properties, the same tags are set in a
 * draft in memory. The target and the flag for an existing directory carry over between frames.
 */
#include "Pictor/Codecs/Tiff/TiffWriter.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Streams/MemoryStream.h"
#include "Pictor/Codecs/Tiff/GeoTiffCorrelation.h"
#include "Pictor/Codecs/Tiff/TiffCodec.h"
#include "Pictor/Codecs/Tiff/TiffPropertyList.h"
#include "Pictor/Session/Exceptions.h"

#include <cmath>

namespace Pictor {

namespace {

// For a frame that was given no data organization.
TiffDataOrganization defaultOrganization(int height) {
    // An image of 480 rows stays one strip; 481 rows become five strips, the last of 81 rows.
    constexpr int tallestSingleStrip = 480;
    TiffDataOrganization layout(height > tallestSingleStrip ? TiffDataOrganization::Strips
                                                            : TiffDataOrganization::OneStrip);
    layout.setRowsPerStrip(100);
    return layout;
}

// Turns delivered rows into stored ones and hands them to libtiff, holding at most one strip or one row of
// tiles.
class BlockWriter {
public:
    // The tags and the layout must be set by now, since sizes and inversion are worked out here
    // once. The number of blocks is rounded up: 1000 columns in tiles of 256 need 999 / 256 + 1 =
    // 4, which makes m_row 1024 columns wide.
    BlockWriter(TIFF* tiff, ModelKind kind)
        : m_tiff(tiff), m_directory(tiff), m_blockRowBytes(m_directory.blockRowBytes()),
          m_blocksAcross((m_directory.width - 1) / m_directory.blockWidth() + 1),
          m_row(m_blockRowBytes * m_blocksAcross),
          // Delivered gray has 0 for black, delivered bits have 0 for white.
          m_isInverted(m_directory.isGray() && m_directory.bits <= 8 &&
                       (m_directory.photometric == PHOTOMETRIC_MINISWHITE) != (kind == ModelKind::Bitonal)) {
        // Strips and tiles are gathered before they are written. An image in a single strip goes
        // out row by row instead, so its height costs no memory here.
        if (m_directory.isTiled() || m_directory.blockHeight() < m_directory.height) {
            m_blocks.resize(m_row.size() * m_directory.blockHeight());
        } else {
            // libtiff would take a buffer for the whole strip.
            TIFFWriteBufferSetup(tiff, nullptr, tmsize_t(std::max<std::size_t>(m_row.size(), 65536)));
        }
    }

    // Tiles are stored at full height, so 300 rows in tiles of 256 count as 512. A last strip
    // takes only the rows it has.
    std::uint64_t imageBytes() const {
        const std::uint64_t blockRows = (m_directory.height - 1) / m_directory.blockHeight() + 1;
        const std::uint64_t rows =
            m_directory.isTiled() ? blockRows * m_directory.blockHeight() : m_directory.height;
        return rows * m_row.size();
    }
    bool isCompressed() const { return m_directory.compression != COMPRESSION_NONE; }
    // What `write` hands to libtiff at once.
    std::uint64_t largestPiece() const { return std::max(m_row.size(), m_blocks.size()); }

    // Rows come in order. Returns false when libtiff fails.
    bool write(std::uint32_t y, const std::uint8_t* pixels) {
        prepareRow(pixels);
        if (m_blocks.empty()) return TIFFWriteScanline(m_tiff, m_row.data(), y, 0) == 1;
        const std::uint32_t rowInBlock = y % m_directory.blockHeight();
        // Each tile lies in one piece in m_blocks, so the parts of a row land a whole tile apart.
        for (std::size_t i = 0; i < m_blocksAcross; ++i)
            std::copy_n(&m_row[i * m_blockRowBytes], m_blockRowBytes,
                        block(i) + rowInBlock * m_blockRowBytes);
        // Blocks go out when they are full or the image ends. Of 300 rows in blocks of 256, row
        // 299 is row 43 of the second block, which is then written with 44 rows.
        if (rowInBlock + 1 < m_directory.blockHeight() && y + 1 < m_directory.height) return true;
        return writeBlocks(y / m_directory.blockHeight(), rowInBlock + 1);
    }

private:
    std::size_t blockBytes() const { return m_blockRowBytes * m_directory.blockHeight(); }
    std::uint8_t* block(std::size_t column) { return &m_blocks[column * blockBytes()]; }

    void prepareRow(const std::uint8_t* pixels) {
        const std::size_t width = m_directory.width;
        // Rounded up to whole bytes: 10 pixels of 1 bit take 2. Nothing past these bytes is
        // written or inverted, so the part of m_row that pads the last tile stays zero.
        const std::size_t bytes = (width * m_directory.samples * m_directory.bits + 7) / 8;
        // Delivered color has four bytes for each pixel. Three stored samples drop the last of
        // them, four are copied as they are.
        if (m_directory.samples == 3) {
            narrowFromRgba(pixels, StoredOrder::Rgb, width, m_row.data());
        } else if (m_directory.bits == 2 || m_directory.bits == 4) {
            packSamples(pixels, m_directory.bits, width, m_row.data());
        } else {
            std::copy_n(pixels, bytes, m_row.data());
        }
        if (m_isInverted) complementBits(m_row.data(), bytes);
    }

    bool writeBlocks(std::uint32_t blockRow, std::uint32_t rows) {
        if (!m_directory.isTiled())
            return TIFFWriteEncodedStrip(m_tiff, blockRow, block(0), tmsize_t(rows * m_blockRowBytes)) >= 0;
        for (std::size_t i = 0; i < m_blocksAcross; ++i) {
            // A tile is always written whole, so the rows below the image are cleared of what the
            // block row before left there.
            std::fill(block(i) + rows * m_blockRowBytes, block(i) + blockBytes(), 0);
            // Tiles are numbered row by row: with 4 across, the second tile of block row 1 is
            // number 5.
            const auto tile = std::uint32_t(blockRow * m_blocksAcross + i);
            if (TIFFWriteEncodedTile(m_tiff, tile, block(i), tmsize_t(blockBytes())) < 0) return false;
        }
        return true;
    }

    TIFF* const m_tiff;
    const TiffDirectory m_directory;
    const std::size_t m_blockRowBytes;
    const std::size_t m_blocksAcross;
    std::vector<std::uint8_t> m_row;    // as wide as all blocks
    std::vector<std::uint8_t> m_blocks; // empty when the image is one strip
    const bool m_isInverted;
};

// All offsets in the file have 32 bits.
void checkRoom(const WriteTarget& target, std::uint64_t moreBytes) {
    // Earlier frames count too, as the end of the target is taken. The sum has 64 bits, so it can
    // pass the limit without wrapping.
    const std::int64_t written = target.seekable()->seek(0, SeekOrigin::End);
    if (std::uint64_t(written) + moreBytes > UINT32_MAX)
        throw new FormatCodecException("A TIFF file cannot hold more than 4 GB", CodecFailure::InvalidSize);
}

// After libtiff has failed on so many bytes: the target lost some, the file is full, or the tags do not go
// together.
[[noreturn]] void throwWriteFailure(const WriteTarget& target, std::uint64_t bytes = 0) {
    // The tags are blamed last, once neither lost data nor a full file explains the failure.
    target.checkNothingLost();
    checkRoom(target, bytes);
    throwCodecFailure(CodecFailure::ParametersMismatch);
}

} // namespace

int TiffWriteFileFrame::storageBits() const {
    return m_modelKind == ModelKind::Plain ? m_pixelSizeBits : pixelSizeToBits(pixelSizeOf(m_modelKind));
}

int TiffWriteFileFrame::sampleBits() const {
    // A color pixel of the rows has several samples, so its storage size cannot serve as the size
    // of one.
    if (m_modelKind == ModelKind::Rgb) return 8;
    // Pixels that occupy a byte but use 2 or 4 bits are packed in the file. With 5 used bits the
    // sample keeps all 8.
    return storageBits() == 8 && (m_bitsPerPixel == 2 || m_bitsPerPixel == 4) ? m_bitsPerPixel
                                                                              : storageBits();
}

bool TiffWriteFileFrame::isConsistent() const {
    // Relies on the order of ModelKind: whatever lies from Rgb5 to Rgb32f is refused.
    const bool isOtherColor = m_modelKind >= ModelKind::Rgb5 && m_modelKind <= ModelKind::Rgb32f;
    const int bits = storageBits();
    return !isOtherColor && (bits == 1 || bits == 8 || bits == 16 || bits == 32);
}

void TiffWriteFileFrame::setColorMap(TIFF* tiff) const {
    std::array<std::uint16_t, 256> channels[3] = {};
    // The palette is a flat list of red, green and blue, so value 4 is the green of entry 1. The
    // factor 257 takes 255 to 65535, the full range of a color map. Entries past the palette's end
    // stay black.
    for (std::size_t i = 0; i < m_palette.size(); ++i)
        channels[i % 3][i / 3] = std::uint16_t(m_palette[i] * 257);
    TIFFSetField(tiff, TIFFTAG_COLORMAP, channels[0].data(), channels[1].data(), channels[2].data());
}

void TiffWriteFileFrame::setModelTags(TIFF* tiff) const {
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, m_width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, m_height);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    // Has to precede the color map, whose length libtiff works out from these bits.
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, sampleBits());
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
    switch (m_modelKind) {
    case ModelKind::Rgb: {
        const std::uint16_t extra = EXTRASAMPLE_UNSPECIFIED;
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
        // libtiff refuses more extra samples than there are samples, so the number of samples is
        // set first. The fourth is declared unspecified, not alpha.
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, m_bitsPerPixel == 32 ? 4 : 3);
        if (m_bitsPerPixel == 32) TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, 1, &extra);
        return;
    }
    case ModelKind::Bitonal:
        // White and black need no color map, since 0 already stands for white in the delivered
        // bits. Any other two colors are stored as a palette with 1-bit indices.
        if (m_palette.empty() || isWhiteAndBlack()) {
            TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
            return;
        }
        [[fallthrough]];
    case ModelKind::Palette:
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_PALETTE);
        setColorMap(tiff);
        return;
    default:
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
    }

    // Color, palette and bitonal models have returned by now, so sample formats and ranges are set
    // for the remaining ones alone.
    if (m_sampleFormat == SampleFormat::Float || m_modelKind == ModelKind::Gray32f ||
        m_modelKind == ModelKind::Gray16f)
        TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_IEEEFP);
    if (isSigned(m_sampleFormat)) TIFFSetField(tiff, TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_INT);
    if (m_modelKind != ModelKind::Gray) setSampleRange(tiff);
}

// The reader learns from these tags how many bits are used, which decides how bright gray is drawn, and that
// integers of 32 bits are gray. libtiff cuts the values to the type of the samples.
void TiffWriteFileFrame::setSampleRange(TIFF* tiff) const {
    // A bit count below 1 is taken as all bits. With 12 used bits in 16-bit samples the limit
    // becomes 4096.
    const bool usesAllBits = m_bitsPerPixel < 1 || m_bitsPerPixel >= sampleBits();
    if (usesAllBits && m_modelKind != ModelKind::Gray32i) return;
    const double limit = std::ldexp(1, usesAllBits ? sampleBits() : m_bitsPerPixel);
    TIFFSetField(tiff, TIFFTAG_SMINSAMPLEVALUE, usesAllBits && isSigned(m_sampleFormat) ? -limit : 0.0);
    TIFFSetField(tiff, TIFFTAG_SMAXSAMPLEVALUE, limit);
    if (m_modelKind == ModelKind::Plain) TIFFSetField(tiff, TIFFTAG_MINSAMPLEVALUE, 0);
    // This tag holds 16 bits, so a limit of 65536 is stored as 65535.
    if (m_modelKind == ModelKind::Plain || m_modelKind == ModelKind::Gray16i)
        TIFFSetField(tiff, TIFFTAG_MAXSAMPLEVALUE, int(std::min<double>(limit, UINT16_MAX)));
}

// A property that was copied describes the samples before they were converted. The range also tells a reader
// that 32-bit integers are gray.
bool TiffWriteFileFrame::isSetByModel(const TiffProperty& property) const {
    // While the format is unknown, the model sets none that a copied property could contradict, so
    // the property is applied.
    if (dynamic_cast<const TiffSampleFormatProperty*>(&property))
        return m_sampleFormat != SampleFormat::Unknown;
    return m_modelKind == ModelKind::Gray32i && dynamic_cast<const TiffSampleRange*>(&property);
}

bool TiffWriteFileFrame::setTags(TIFF* tiff) const {
    // Comes first, so that accepted properties can replace what the model chose, except those that
    // isSetByModel holds back.
    setModelTags(tiff);
    // libtiff cannot take back a compression or tiles, so only the last of each is applied.
    for (int i = 0; i < acceptedProperties().count(); ++i) {
        const auto* const property = dynamic_cast<const TiffProperty*>(acceptedProperties().at(i));
        if (property && !isSetByModel(*property) && !dynamic_cast<const TiffCompression*>(property) &&
            !dynamic_cast<const TiffDataOrganization*>(property))
            property->applyToTiff(tiff);
    }
    if (const auto* const compression = lastAccepted<TiffCompression>()) compression->applyToTiff(tiff);
    // The layout is left to writeFrame, which has a default for it. Having no placement counts as
    // success.
    const auto* const placement = lastAccepted<GeoTiffCorrelation>();
    return !placement || placement->writeToTiff(tiff);
}

void TiffWriteFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    // The choices depend on the tags so far, which are set in a directory that is thrown away.
    MemoryStream memory;
    // Declared before the handle and so destroyed after it, since the handle works on this target
    // until it is closed.
    WriteTarget draft(&memory);
    const std::unique_ptr<TiffHandle> handle = TiffHandle::create(draft);
    if (!handle) return;
    setTags(handle->get());
    FormatCodecPropertySetIterator offered;
    readTiffProperties(handle->get(), {.allowsLzw = m_allowsLzw, .isForWriting = true}, offered);
    // setTags leaves the layout out, so the draft cannot show an accepted one. It is put in place
    // of the layout read from the draft.
    const auto* const layout = lastAccepted<TiffDataOrganization>();
    for (; !offered.isDone(); offered.next()) {
        const bool isLayout = offered.current()->propertyId() == PropertyId::DataOrganization;
        list.add(isLayout && layout ? layout : offered.current());
    }
    const auto* const placement = lastAccepted<GeoTiffCorrelation>();
    // An empty placement is listed when none was accepted, so the list has one either way.
    list.add(placement ? *placement : GeoTiffCorrelation());
}

bool TiffWriteFileFrame::accepts(const FormatCodecPropertyInterface& property) const {
    // The two colors of a drawing are the model's, and accepted only so that all properties can be copied.
    if (const auto* const color = dynamic_cast<const FormatCodecColorProperty*>(&property))
        return m_modelKind == ModelKind::Bitonal &&
               (color->colorCode() == ColorCode::Foreground || color->colorCode() == ColorCode::Background);
    const auto* const placement = dynamic_cast<const GeoTiffCorrelation*>(&property);
    // Apart from colors and placements, the type alone decides; values are not looked at here.
    if (!placement) return dynamic_cast<const TiffProperty*>(&property);
    using enum GroundUnits;
    GroundUnits units;
    placement->units(units);
    return placement->isValid() &&
           (units == Metre || units == Foot || units == UsSurveyFoot || units == Degree);
}

bool TiffWriteFileFrame::setProperty(const FormatCodecPropertyInterface& property) {
    // Without a value there is nothing to store, so the property is refused before the base class
    // can accept it.
    if (const auto* const noData = dynamic_cast<const TiffVoidDataProperty*>(&property);
        noData && !noData->value())
        return false;
    return WriteFrameBase::setProperty(property);
}

bool TiffWriteFile::setFileSpecifier(const FileSpecifier& file) {
    if (!WriteFileBase::setFileSpecifier(file)) return false;
    // From here on the old target is gone even if the new one cannot be opened; makeFrame then
    // returns null and writeFrame 0. A refusal by the base class above leaves the old target in
    // use.
    m_target.reset();
    m_hasDirectory = false;
    try {
        m_target = openTarget();
    } catch (PICTORException* exception) {
        // The exception arrives as a pointer and needs an owner. The failure itself shows as a
        // missing target.
        const OwnedPictorException owned(exception);
    }
    return m_target != nullptr;
}

std::unique_ptr<WriteFrameBase> TiffWriteFile::makeFrame() {
    if (!m_target) return nullptr;
    // The cast throws for any other codec. Frames may offer LZW only when it can be written, not
    // merely read.
    const LzwSupport lzw = dynamic_cast<const TiffFormatCodec&>(*codec()).lzwSupport();
    return std::make_unique<TiffWriteFileFrame>(/*allowsLzw=*/lzw == LzwSupport::ReadingAndWriting);
}

int TiffWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto* const frame = fittingFrame<TiffWriteFileFrame>(anyFrame, rows);
    if (!frame || !m_target) return 0;
    const std::unique_ptr<TiffHandle> handle =
        m_hasDirectory ? TiffHandle::append(*m_target) : TiffHandle::create(*m_target);
    if (!handle || !frame->setTags(handle->get())) throwWriteFailure(*m_target);
    // Must precede the BlockWriter, which takes its block size from the directory. A layout that
    // cannot be applied gives way to the default, just like a missing one.
    const auto* const layout = frame->lastAccepted<TiffDataOrganization>();
    if (!layout || !layout->applyToTiff(handle->get()))
        defaultOrganization(frame->height()).applyToTiff(handle->get());

    BlockWriter blocks(handle->get(), frame->modelKind());
    // Without compression the size is known beforehand, so an image that does not fit is refused
    // before its first row. Compressed sizes are not, so there the room is checked only after a
    // failed write.
    if (!blocks.isCompressed()) checkRoom(*m_target, blocks.imageBytes());
    const bool isWhole = writeRows(*rows, [&](int y, const std::uint8_t* row) {
        if (!blocks.write(std::uint32_t(y), row)) throwWriteFailure(*m_target, blocks.largestPiece());
    });
    // A stopped frame gets neither a directory nor a commit, and the flag stays as it was for the
    // next frame.
    if (!isWhole) return 0;
    // Follows the rows, because the directory records where each strip or tile lies and how long
    // it is.
    if (!TIFFWriteDirectory(handle->get())) throwWriteFailure(*m_target);
    m_target->commit();
    // Set only after success: when the first frame fails, the next one starts the file anew
    // instead of appending.
    m_hasDirectory = true;
    return frameWritten(*frame);
}

} // namespace Pictor
