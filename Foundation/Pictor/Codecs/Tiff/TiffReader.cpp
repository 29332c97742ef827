/*
 * Decides which directories of a TIFF file yield frames, and how the samples of each frame become
 * pixels. TiffReadFile hands its base a counter that rejects what cannot be delivered; the frame
 * constructor relies on those checks when it picks a model from the remaining combinations. It
 * fills m_description, what the caller sees, and m_pixelSource, how to get there, and the row
 * iterators are built from both. Whether colors were multiplied by alpha may stay open until
 * pixels are first asked for, so each way to the pixels must settle that before it builds an
 * iterator.
 */
#include "Pictor/Codecs/Tiff/TiffReader.h"

#include "Pictor/Codecs/Tiff/TiffCodec.h"
#include "Pictor/Codecs/Tiff/TiffIstCorrelation.h"
#include "Pictor/Codecs/Tiff/TiffPropertyList.h"

namespace Pictor {

namespace {

// 512 MiB, compared with the padded size of a strip, not with its size in the file.
constexpr std::uint64_t largestOrdinaryStrip = 512 << 20;

template <class... Values> bool isOneOf(int value, Values... values) { return ((value == values) || ...); }

// The cast is to a reference, so a source of any other codec throws std::bad_cast.
LzwSupport lzwSupportOf(const ReadSource& source) {
    return dynamic_cast<const TiffFormatCodec&>(source.codec()).lzwSupport();
}

// LZW goes by the support that the codec was given, not by what libtiff has configured. RLEW is
// taken for 1-bit samples and JPEG for 8-bit ones.
bool canDecompress(const TiffDirectory& directory, LzwSupport lzw) {
    const std::uint16_t compression = directory.compression;
    if (compression == COMPRESSION_CCITTRLEW) return directory.bits == 1;
    if (compression == COMPRESSION_LZW) return lzw != LzwSupport::None;
    if (compression == COMPRESSION_JPEG && directory.bits != 8) return false;
    // The JBIG library ends the process on some damaged data.
    return !isOneOf(compression, COMPRESSION_OJPEG, COMPRESSION_JBIG) && TIFFIsCODECConfigured(compression);
}

// That program marks bands of any meaning as colors.
bool hasFalseColors(TIFF* tiff, const TiffDirectory& directory) {
    if (directory.samples < 2 || directory.isGray() ||
        tagText(tiff, TIFFTAG_SOFTWARE).find("Copyright 1991 - 1999 by ERDAS, Inc") == std::string_view::npos)
        return false;
    // Even with that software text, 8-bit RGB of 3 or 4 samples passes as true color.
    return directory.photometric != PHOTOMETRIC_RGB || directory.bits != 8 ||
           !isOneOf(directory.samples, 3, 4);
}

// The constructor of the frame has no branch for failure, so a combination that is let through
// here must have a case in one of its choose methods.
bool hasDeliverableSamples(const TiffDirectory& directory) {
    const int bits = directory.bits;
    const bool isUnsigned = directory.sampleFormat == SAMPLEFORMAT_UINT;
    const bool isFloat = directory.sampleFormat == SAMPLEFORMAT_IEEEFP;
    switch (directory.photometric) {
    case PHOTOMETRIC_PALETTE:
        // Indices of 2 to 8 bits mean nothing without a color map. The other depths go by the
        // rules for gray below.
        if (bits > 1 && bits <= 8 && directory.palette.empty()) return false;
        [[fallthrough]];
    case PHOTOMETRIC_MINISWHITE:
    case PHOTOMETRIC_MINISBLACK:
        // So many bits are delivered as they are stored, where 0 must be black.
        if (directory.samples == 1 && isUnsigned && bits > 8 && bits < 16)
            return directory.photometric == PHOTOMETRIC_MINISBLACK;
        if (directory.samples == 1 && directory.gray32Bits > 0) return true;
        // Unsigned samples of 8 or 16 bits may come in any number of bands, the smaller ones in a
        // single band.
        if (isUnsigned) return isOneOf(bits, 8, 16) || (directory.samples == 1 && isOneOf(bits, 1, 2, 4));
        // Terrain may bring a mask or an error band along.
        if (directory.samples > 1 && directory.colorSamples() != 1) return false;
        return isFloat ? bits == 32 : directory.sampleFormat == SAMPLEFORMAT_INT && isOneOf(bits, 16, 32);
    case PHOTOMETRIC_RGB:
        // Signed integers are refused as colors; floats may have 16 or 32 bits.
        return directory.colorSamples() == 3 &&
               (isUnsigned ? isOneOf(bits, 8, 16) : isFloat && isOneOf(bits, 16, 32));
    case PHOTOMETRIC_SEPARATED:
    case PHOTOMETRIC_YCBCR:
        return isUnsigned && bits == 8 && directory.extraSamples.empty() &&
               directory.samples == (directory.photometric == PHOTOMETRIC_YCBCR ? 3 : 4);
    default:
        return false;
    }
}

// What a strip takes when its pixels, without their extra samples, are padded to 1, 8, 16, 32... bits.
std::uint64_t paddedStripBytes(const TiffDirectory& directory) {
    const std::uint64_t bits = unsigned(directory.pixelBits());
    const std::uint64_t paddedBits = bits == 1 ? 1 : std::max<std::uint64_t>(std::bit_ceil(bits), 8);
    // Rows are rounded up to 8 bytes: 100 pixels of 24 bits count as 32 bits each, so 3200 bits,
    // which is 50 * 8 = 400 bytes.
    const std::uint64_t rowBytes = (directory.width * paddedBits + 63) / 64 * 8;
    // The cap keeps the product within 64 bits for any height, and a row above the limit still
    // puts the strip above it.
    return std::min(rowBytes, largestOrdinaryStrip + 1) * directory.blockHeight();
}

// A directory that does not state its rows per strip is not held to the limit.
bool hasOversizedStrips(const TiffDirectory& directory) {
    return !directory.isTiled() && directory.hasRowsPerStrip &&
           paddedStripBytes(directory) > largestOrdinaryStrip;
}

bool allowsOversizedStrips(const TiffDirectory& directory) {
    if (directory.photometric == PHOTOMETRIC_RGB)
        return isOneOf(directory.compression, COMPRESSION_NONE, COMPRESSION_LZW, COMPRESSION_PACKBITS);
    // For 1-bit samples this covers no compression and the CCITT codes up to group 4.
    return directory.bits == 1 && directory.compression <= COMPRESSION_CCITTFAX4;
}

// Byte i must be i / 3, so entry n is the gray (n, n, n). The map must have 256 entries; an empty
// or a shorter one is no ramp.
bool isGrayRamp(const std::vector<std::uint8_t>& palette) {
    for (std::size_t i = 0; i < palette.size(); ++i)
        if (palette[i] != i / 3) return false;
    return palette.size() == 3 * 256;
}

} // namespace

// With both separate planes and a band list, a directory passes just when it has three samples of
// 8 bits.
bool isBandListMismatch(const TiffDirectory& directory) {
    return directory.hasSeparatePlanes && directory.hasBandList &&
           (directory.samples != 3 || directory.bits != 8);
}

// Returns 0 for a directory that is skipped. A gray one has a frame for each sample, so two bands
// of terrain make two frames; any other has one.
int countDirectoryFrames(TIFF* tiff, LzwSupport lzw) {
    const TiffDirectory directory(tiff);
    if (!canDecompress(directory, lzw) || isBandListMismatch(directory) || hasFalseColors(tiff, directory) ||
        !hasDeliverableSamples(directory) || !hasReadableBlocks(tiff, directory))
        return 0;
    // Tiles are read with samples of 1 or 8 bits, or with a single 32-bit sample.
    if (directory.isTiled() && !isOneOf(directory.bits, 1, 8) &&
        (directory.bits != 32 || directory.samples > 1))
        return 0;
    // Comes before the count of bands, so a directory with oversized strips has at most one frame.
    if (hasOversizedStrips(directory)) return allowsOversizedStrips(directory) ? 1 : 0;
    return directory.isGray() ? directory.samples : 1;
}

// The LZW support is looked up once and captured by value, so the counter needs nothing but a
// handle afterwards.
TiffReadFile::TiffReadFile(const ReadSource& source)
    : TiffReadFileBase(source,
                       [lzw = lzwSupportOf(source)](TIFF* tiff) { return countDirectoryFrames(tiff, lzw); }) {
}

// The frame must be built before it can be judged, as its constructor finds out whether the pixels
// need conversion. If they do and cannot be converted, the result is null.
std::unique_ptr<ReadImageFileFrameInterface> TiffReadFile::makeFrame(std::shared_ptr<TiffHandle> handle,
                                                                     const TiffFramePlace& place) const {
    auto frame = std::make_unique<TiffReadFileFrame>(m_source, std::move(handle), place);
    return frame->isReadable() ? std::move(frame) : nullptr;
}

TiffReadFileFrame::TiffReadFileFrame(const ReadSource& source, std::shared_ptr<TiffHandle> handle,
                                     const TiffFramePlace& place)
    : TiffFrameBase(source, std::move(handle), TiffDialect::Plain) {
    m_description.index = place.frame;
    m_pixelSource.band = place.band;
    // Palettes deeper than 8 bits are treated as bands of plain numbers, not as colors.
    if (m_directory.photometric == PHOTOMETRIC_PALETTE && m_directory.bits <= 8) {
        choosePaletteModel();
    } else if (m_directory.isGray() || m_directory.photometric == PHOTOMETRIC_PALETTE) {
        chooseBandModel();
    } else {
        chooseColorModel();
    }
    // The data type depends on the model chosen above, and the fill value on the kind of pixel
    // source, so both come after that choice.
    const bool isGray16 = modelKind() == ModelKind::Gray16i;
    if (m_directory.sampleFormat == SAMPLEFORMAT_IEEEFP) {
        m_description.dataType = SampleFormat::Float;
    } else if (m_directory.sampleFormat == SAMPLEFORMAT_INT) {
        m_description.dataType = isGray16 ? SampleFormat::Signed16 : SampleFormat::Signed;
    } else {
        m_description.dataType = isGray16 ? SampleFormat::Unsigned16 : SampleFormat::Unsigned;
    }
    chooseFillValue();
}

void TiffReadFileFrame::chooseBandModel() {
    const std::uint32_t bits = m_directory.bits;
    const bool isZeroWhite = m_directory.photometric == PHOTOMETRIC_MINISWHITE;
    m_description.bitsPerPixel = bits;
    if (bits == 1) {
        m_description.setModel(ModelKind::Bitonal);
        // The two tests are opposite: bitonal pixels are delivered with 0 as white, gray ones with
        // 0 as black.
        m_pixelSource.isInverted = !isZeroWhite;
    } else if (bits <= 8) {
        m_description.setModel(ModelKind::Gray);
        m_description.bitsPerPixel = bits;
        m_pixelSource.isInverted = isZeroWhite;
    } else if (m_directory.isGray() && bits <= 16) {
        m_description.setModel(ModelKind::Gray16i);
        m_description.bitsPerPixel = bits;
        // A stated maximum narrows 16-bit samples to the bits in use, but not below 8: for 4095 it
        // is the width of 4094, 12 bits; for 100 it is the width of 255, 8 bits.
        if (const auto largest = findTag<std::uint16_t>(tiff(), TIFFTAG_MAXSAMPLEVALUE);
            largest && bits == 16)
            m_description.bitsPerPixel = std::bit_width(std::max(unsigned(*largest), 256u) - 1);
    } else if (m_directory.isGray() && m_directory.sampleFormat == SAMPLEFORMAT_IEEEFP) {
        m_description.setModel(ModelKind::Gray32f);
    } else if (m_directory.gray32Bits > 0) {
        m_description.setModel(ModelKind::Gray32i);
        m_description.bitsPerPixel = m_directory.gray32Bits;
    } else {
        m_description.pixelSizeCode = bits == 16 ? PixelSize::Bits16 : PixelSize::Bits32; // plain data
    }
}

void TiffReadFileFrame::choosePaletteModel() {
    m_description.palette = m_directory.palette;
    if (m_directory.bits == 1) {
        m_description.setModel(ModelKind::Bitonal);
        // The bits are inverted exactly when putDarkerSecond returns true, so that palette and
        // pixels change together.
        m_pixelSource.isInverted = m_description.putDarkerSecond();
        return;
    }
    // In a full ramp an index equals its gray value, so the pixels can pass as gray unchanged. A
    // 4-bit palette has too few entries for that and stays a palette.
    m_description.setModel(isGrayRamp(m_directory.palette) ? ModelKind::Gray : ModelKind::Palette);
    m_description.bitsPerPixel = m_directory.bits;
}

void TiffReadFileFrame::chooseColorModel() {
    if (m_directory.bits == 8) {
        m_description.setModel(ModelKind::Rgb);
    } else if (m_directory.bits == 16) {
        m_description.setModel(m_directory.sampleFormat == SAMPLEFORMAT_UINT ? ModelKind::Rgb16i
                                                                             : ModelKind::Rgb16f);
    } else {
        // What is left is 32 bits, which hasDeliverableSamples accepts for RGB as floats only.
        m_description.setModel(ModelKind::Rgb32f);
    }
    // libtiff's JPEG codec can turn interleaved YCbCr into RGB by itself. Other YCbCr, and CMYK,
    // must be converted, which isReadable checks.
    const bool isDecodedAsRgb = m_directory.photometric == PHOTOMETRIC_YCBCR &&
                                m_directory.compression == COMPRESSION_JPEG && !m_directory.hasSeparatePlanes;
    m_pixelSource.kind = m_directory.photometric == PHOTOMETRIC_RGB || isDecodedAsRgb
                             ? TiffPixelSource::Kind::Color
                             : TiffPixelSource::Kind::Converted;

    const std::vector<std::uint16_t>& extras = m_directory.extraSamples;
    if (extras.empty()) return;
    // Takes the first extra sample with a stated meaning, or else the first of all. With the types
    // 0 and 2 that is the second one, so alpha is sample 3 + 1 = 4.
    auto alpha = std::ranges::find_if(extras, [](int type) { return type != EXTRASAMPLE_UNSPECIFIED; });
    if (alpha == extras.end()) alpha = extras.begin();
    m_pixelSource.alphaSample = 3 + int(alpha - extras.begin());
    m_description.bitsPerPixel = 4u * m_directory.bits;
    // Division by alpha is considered just for 8-bit colors that are marked as associated.
    if (*alpha != EXTRASAMPLE_ASSOCALPHA || m_directory.bits != 8) return;
    const bool isCompressed = m_directory.compression != COMPRESSION_NONE;
    const bool hasStripsOfAllSamples = !m_directory.isTiled() && !m_directory.hasSeparatePlanes;
    // Looking into a few of them would take as long as reading much of the image.
    const bool hasLargeBlocks = m_directory.blockRowBytes() * m_directory.blockHeight() > largestHeldStrip;
    // The losses of JPEG lift colors above the alpha that they were multiplied by.
    const bool hasLosses = m_directory.compression == COMPRESSION_JPEG;
    // Where looking costs too much or misleads, the layout decides: interleaved strips are
    // divided, tiles and separate planes are not. The remaining images, among them all
    // uncompressed ones, are sampled on first access.
    if (isCompressed && (hasStripsOfAllSamples || hasLargeBlocks || hasLosses))
        m_pixelSource.dividesByAlpha = hasStripsOfAllSamples;
    else
        m_mayBeMultiplied = true;
}

std::unique_ptr<RowIteratorInterface> TiffReadFileFrame::createRowIterator() {
    // Must come first, as the choice has to be in m_pixelSource before pixels are read with it.
    decideOnAlpha();
    return TiffFrameBase::createRowIterator();
}

// Does its work once. The sampling runs before dividesByAlpha is assigned, since it must see the
// colors as they are stored.
void TiffReadFileFrame::decideOnAlpha() {
    if (!m_mayBeMultiplied) return;
    m_pixelSource.dividesByAlpha = isMultipliedByAlpha();
    m_mayBeMultiplied = false;
}

// Some programs mark a fourth band as associated alpha though nothing was multiplied by it. Then many colors
// exceed it where the image is not opaque. Of those that were multiplied, scaling lifts a few above it.
bool TiffReadFileFrame::isMultipliedByAlpha() const {
    // All of a small image, but only some 5 rows of 16 tiles of a large one, so that opening stays fast.
    constexpr std::int64_t pixelsToSee = 4 << 20, fewestStepsDown = 4, fewestStepsAcross = 15;
    const std::int64_t width = m_directory.width, height = m_directory.height;
    const std::int64_t blockWidth = m_directory.blockWidth();
    // Strips are looked at in groups of 32 rows, whatever their own height.
    const std::int64_t blockHeight = m_directory.isTiled() ? m_directory.blockHeight() : 32;
    const std::int64_t stepsDown = std::max(pixelsToSee / (width * blockHeight), fewestStepsDown);
    const std::int64_t stepsAcross = std::max(pixelsToSee / (blockWidth * blockHeight), fewestStepsAcross);
    // A step is at least one block, so no block is counted twice and a small image is covered
    // completely. For a height of 10000 and 4 steps it is 9999 / 4 = 2499, with places at 0, 2499,
    // 4998, 7497 and 9996.
    const std::int64_t down = std::max((height - 1) / stepsDown, blockHeight);
    const std::int64_t across = std::max((width - 1) / stepsAcross, blockWidth);
    TiffRowIterator pixels(m_description, m_directory, m_pixelSource, m_handle);
    std::vector<std::uint8_t> row;
    std::int64_t excess = 0; // colors above their alpha, weighed against the pixels without any
    for (std::int64_t placeY = 0; placeY < height; placeY += down)
        for (std::int64_t placeX = 0; placeX < width; placeX += across) {
            // Places are moved back to the start of their block, so that whole blocks are read,
            // cut off at the right and lower edges.
            const std::int64_t top = placeY / blockHeight * blockHeight;
            const std::int64_t left = placeX / blockWidth * blockWidth;
            // Four bytes a pixel suffice, because the choice is left open for 8-bit colors with
            // alpha only.
            row.resize(4 * std::size_t(std::min(blockWidth, width - left)));
            for (std::int64_t y = top; y < std::min(top + blockHeight, height); ++y) {
                pixels.readPixels(int(y), int(left), int(row.size() / 4), row.data());
                for (auto pixel = row.begin(); pixel != row.end(); pixel += 4) {
                    const int color = std::max({pixel[0], pixel[1], pixel[2]}), alpha = pixel[3];
                    // One color above its alpha outweighs 64 translucent pixels that obey it: 10
                    // against 700 give 640 - 700 = -60, still multiplied. Black and opaque pixels
                    // say nothing either way.
                    if (color > alpha + 4) // less may be rounding or noise
                        excess += 64;
                    else if (color > 0 && alpha < 255)
                        --excess;
                }
            }
        }
    // An opaque image ends at 0 and counts as multiplied, which does no harm, as dividing by full
    // alpha changes nothing.
    return excess <= 0;
}

void TiffReadFileFrame::chooseFillValue() {
    const std::optional<TiffVoidDataProperty> noData = TiffVoidDataProperty::read(tiff(), m_directory);
    // Applies to frames of a band or a palette; frames of colors keep their fill value as it was.
    if (!noData || m_pixelSource.kind != TiffPixelSource::Kind::Band) return;
    ImagePixel& fill = m_description.fillValue;
    if (std::int16_t value; noData->getInt16(value)) fill.set(PixelType::Gray16i, value);
    if (std::int32_t value; noData->getInt32(value)) fill.set(PixelType::Gray32i, value);
    if (float value; noData->getFloat(value)) fill.set(PixelType::Gray32f, value);
}

bool TiffReadFileFrame::isReadable() const {
    return m_pixelSource.kind != TiffPixelSource::Kind::Converted || canConvertToRgba(tiff());
}

// Rows can be had from each frame. Tiles and regions are refused for a source that is a stream,
// whatever the layout.
bool TiffReadFileFrame::supportsAccess(FrameAccess access) const {
    if (access == FrameAccess::Rows) return true;
    if (m_source.stream()) return false;
    return (access == FrameAccess::Tiles && offersTiles()) ||
           (access == FrameAccess::Regions && offersRegions());
}

bool TiffReadFileFrame::offersTiles() const {
    // A tile size of 0 stands for strips as well as for tiles that are not square.
    if (tileSize() == 0) return false;
    // With several bands the tiles are not offered, though each band is a frame of its own and can
    // be read by rows.
    if (m_pixelSource.kind == TiffPixelSource::Kind::Band) return m_directory.samples == 1;
    return m_directory.compression == COMPRESSION_JPEG ||
           (m_directory.photometric == PHOTOMETRIC_RGB && isOneOf(m_directory.planeSamples(), 3, 4));
}

bool TiffReadFileFrame::offersRegions() const {
    if (m_directory.isTiled() || m_directory.compression != COMPRESSION_NONE ||
        paddedStripBytes(m_directory) > largestHeldStrip)
        return false;
    const bool isPlainRgb = m_directory.photometric == PHOTOMETRIC_RGB && m_directory.bits == 8;
    if (!isPlainRgb &&
        (m_pixelSource.kind != TiffPixelSource::Kind::Band || !isOneOf(m_directory.bits, 1, 8, 16)))
        return false;
    // The padded size above follows from the dimensions; this checks the byte counts that the file
    // states, for every strip.
    for (std::uint32_t strip = 0, count = TIFFNumberOfStrips(tiff()); strip < count; ++strip)
        if (TIFFGetStrileByteCount(tiff(), strip) > largestHeldStrip) return false;
    return true;
}

int TiffReadFileFrame::tileSize() const {
    return m_directory.tileWidth == m_directory.tileHeight ? int(m_directory.tileWidth) : 0;
}

bool TiffReadFileFrame::readTile(int tileRow, int tileColumn, unsigned char* buffer) {
    decideOnAlpha();
    const int side = tileSize();
    // Computed in 64 bits, so that a large row or column number cannot wrap round into the image.
    const std::int64_t left = std::int64_t(tileColumn) * side, top = std::int64_t(tileRow) * side;
    if (side == 0 || left < 0 || top < 0 || left >= m_description.width || top >= m_description.height)
        return false;
    const int columns = std::min(side, m_description.width - int(left));
    const int rows = std::min(side, m_description.height - int(top));
    // Lines have the length of a full tile even at the edges, so the buffer must hold lineBytes *
    // side bytes. With a side of 256 and a width of 1000, column 3 fills 232 pixels of each line,
    // and the other 24 stay zero.
    const std::size_t lineBytes = alignedRowBytes(side, pixelSizeCode());
    if (columns < side || rows < side) std::fill_n(buffer, lineBytes * std::size_t(side), 0);
    // A new iterator for each tile, so that the damage reported below is that of this tile alone.
    TiffRowIterator pixels(m_description, m_directory, m_pixelSource, m_handle);
    for (int y = 0; y < rows; ++y)
        pixels.readPixels(int(top) + y, int(left), columns, buffer + std::size_t(y) * lineBytes);
    // Where a no-data value marks what is missing, the tile counts as whole.
    return !pixels.isDamaged() || m_description.fillValue.get<std::uint32_t>() != 0;
}

void TiffReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    readTiffProperties(tiff(), {.allowsLzw = lzwSupportOf(m_source) != LzwSupport::None}, list);
    addByteOrderAndPlacement(list);
    // The IST correlation is looked up through the handle's file, so frames from a stream end
    // their list before it.
    if (m_source.stream()) return;
    if (const auto placement = readIstCorrelation(m_handle->file())) list.add(*placement);
}

} // namespace Pictor
