/*
 * Decodes JPEG blocks into the wanted part of a frame. readPart decides which streams a block
 * needs, readStream locates each of them, and decode checks the stream against the image header
 * and writes the rows. With a mask the block table gives a stream's start; without one the data is
 * searched for start-of-image markers, and the search position and the starts found are kept
 * between calls, so a later block continues where an earlier one stopped.
 */
#include "Pictor/Codecs/Nitf/NITFJpegReader.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Jfif/JpegDecompressor.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

namespace Marker {
enum : int {
    Prefix = 0xFF,
    FirstRestart = 0xD0,
    StartOfImage = 0xD8,
    StartOfScan = 0xDA,
    FirstWithLength = 0xC0
};
}

// For the quality levels 1 to 5, row by row.
// clang-format off
constexpr std::uint8_t defaultQuantization[][DCTSIZE2] = {
    {8, 72, 72, 72, 78, 89, 106, 129,
     72, 72, 72, 74, 81, 93, 111, 135,
     72, 72, 76, 84, 94, 108, 128, 155,
     72, 74, 84, 99, 116, 136, 160, 193,
     78, 81, 94, 116, 145, 177, 213, 255,
     89, 93, 108, 136, 177, 228, 255, 255,
     106, 111, 128, 160, 213, 255, 255, 255,
     129, 135, 155, 193, 255, 255, 255, 255},
    {8, 36, 36, 36, 39, 45, 53, 65,
     36, 36, 36, 37, 41, 47, 56, 68,
     36, 36, 38, 42, 47, 54, 64, 78,
     36, 37, 42, 50, 59, 69, 81, 98,
     39, 41, 47, 59, 73, 89, 108, 130,
     45, 47, 54, 69, 89, 115, 144, 178,
     53, 56, 64, 81, 108, 144, 190, 243,
     65, 68, 78, 98, 130, 178, 243, 255},
    {8, 10, 10, 10, 11, 13, 15, 18,
     10, 10, 10, 10, 11, 13, 16, 19,
     10, 10, 11, 12, 13, 15, 18, 22,
     10, 10, 12, 14, 16, 19, 23, 27,
     11, 11, 13, 16, 21, 25, 30, 36,
     13, 13, 15, 19, 25, 32, 40, 50,
     15, 16, 18, 23, 30, 40, 53, 68,
     18, 19, 22, 27, 36, 50, 68, 91},
    {8, 7, 7, 7, 8, 9, 11, 13,
     7, 7, 7, 7, 8, 9, 11, 14,
     7, 7, 8, 8, 9, 11, 13, 16,
     7, 7, 8, 10, 12, 14, 16, 20,
     8, 8, 9, 12, 15, 18, 22, 26,
     9, 9, 11, 14, 18, 23, 29, 36,
     11, 11, 13, 16, 22, 29, 38, 49,
     13, 14, 16, 20, 26, 36, 49, 65},
    {4, 4, 4, 4, 4, 5, 6, 7,
     4, 4, 4, 4, 5, 5, 6, 8,
     4, 4, 4, 5, 5, 6, 7, 9,
     4, 4, 5, 6, 6, 8, 9, 11,
     4, 5, 5, 6, 8, 10, 12, 14,
     5, 5, 6, 8, 10, 13, 16, 20,
     6, 6, 7, 9, 12, 16, 21, 27,
     7, 8, 9, 11, 14, 20, 27, 36},
};
// clang-format on

struct HuffmanTables {
    JHUFF_TBL dc, ac;
};

// Those that the JPEG standard suggests for luminance, which are a compressor's defaults.
HuffmanTables typicalHuffmanTables() {
    jpeg_error_mgr errors;
    // Zeroed so that the guard can destroy the compressor even if jpeg_create_compress throws. The
    // error manager is declared first because the compressor points to it until it is destroyed.
    jpeg_compress_struct compressor = {};
    compressor.err = throwingJpegErrors(errors);
    const std::unique_ptr<jpeg_compress_struct, void (*)(j_compress_ptr)> guard(&compressor,
                                                                                jpeg_destroy_compress);
    jpeg_create_compress(&compressor);
    // jpeg_set_defaults reads the color space, so this must come before it. Nothing is compressed;
    // only the tables it sets up are wanted.
    compressor.in_color_space = JCS_GRAYSCALE;
    compressor.input_components = 1;
    jpeg_set_defaults(&compressor);
    // Copied by value, since the tables belong to the compressor that the guard destroys on
    // return.
    return {*compressor.dc_huff_tbl_ptrs[0], *compressor.ac_huff_tbl_ptrs[0]};
}

// Fills the slots that the stream has left empty. A rate of "00.2" or "0002" names level 2.
void installNitfJpegDefaultTables(std::string_view rate, JpegDecompressor& jpeg) {
    // Without a dot, find gives npos, and npos + 1 wraps to 0, so the whole text is read.
    const int level = leadingInteger(rate.substr(rate.find('.') + 1));
    if (level < 1 || level > int(std::size(defaultQuantization))) return;
    const auto common = reinterpret_cast<j_common_ptr>(jpeg.get());
    for (JQUANT_TBL*& slot : jpeg->quant_tbl_ptrs) {
        if (slot) continue;
        slot = jpeg_alloc_quant_table(common);
        // quantval is in natural order, not zigzag, so the rows can be copied as they stand.
        // libjpeg's pool owns the table, and nothing here frees it.
        std::ranges::copy(defaultQuantization[level - 1], slot->quantval);
        slot->sent_table = TRUE;
    }
    const auto fill = [common](std::span<JHUFF_TBL*> slots, const JHUFF_TBL& table) {
        for (JHUFF_TBL*& slot : slots) {
            if (slot) continue;
            slot = jpeg_alloc_huff_table(common);
            *slot = table;
        }
    };
    static const HuffmanTables typical = typicalHuffmanTables();
    fill(jpeg->dc_huff_tbl_ptrs, typical.dc);
    fill(jpeg->ac_huff_tbl_ptrs, typical.ac);
}

// Passes the segments between the start of an image and its first scan, whose contents may look like markers.
void skipTables(ByteCursor& cursor) {
    while (cursor.peekByte() == Marker::Prefix) {
        const std::uint64_t start = cursor.position();
        const int marker = cursor.big<std::uint16_t>() & 0xFF;
        // True for 0xC0 to 0xCF and 0xDB to 0xFE, which a length follows. Any other marker, the
        // start of a scan included, ends the walk with the cursor back on its prefix.
        const bool isTable = marker >= Marker::FirstWithLength && marker != Marker::Prefix &&
                             (marker < Marker::FirstRestart || marker > Marker::StartOfScan);
        if (!isTable) {
            cursor.seek(start);
            return;
        }
        // The length counts its own two bytes but not the marker: a segment at 100 with length 16
        // ends at 118.
        cursor.seek(start + 2 + cursor.big<std::uint16_t>());
    }
}

// Returns the position of the next start-of-image marker, and moves behind that image's tables.
std::optional<std::uint64_t> findStartOfImage(ByteCursor& cursor) {
    for (int byte = 0; byte >= 0;) {
        byte = cursor.nextByte();
        // The second byte is only peeked at, so that in FF FF D8 the second FF still gets its turn
        // as a prefix.
        if (byte != Marker::Prefix || cursor.peekByte() != Marker::StartOfImage) continue;
        const std::uint64_t start = cursor.position() - 1;
        cursor.skip(1);
        skipTables(cursor);
        return start;
    }
    return {};
}

// Fill bytes may stand before any marker, but libjpeg takes none before the first.
BoundedReader withoutFillBytes(const BoundedReader& stream) {
    constexpr std::uint64_t mostFillBytes = 256;
    ByteCursor cursor(stream.slice(0, mostFillBytes));
    while (cursor.peekByte() == Marker::Prefix) cursor.skip(1);
    // FF FF FF D8 leaves the cursor at 3, and the stream then starts at 2, on the last FF. Without
    // a leading FF the position is 0 and nothing is cut.
    return stream.slice(std::max<std::uint64_t>(cursor.position(), 1) - 1, stream.size());
}

} // namespace

NITFJpegReader::NITFJpegReader(const NITFDataSet& dataSet, int frame)
    : NITFBlockReader(dataSet, frame), m_search(m_file, m_image.blocks.firstByte()) {}

bool NITFJpegReader::readPart(std::uint64_t block, const NITFWindow& part) {
    if (!isComposite() || !isSequential()) return readStream(m_band, block, part);
    bool isWhole = true;
    // One stream per color channel. The &= does not short-circuit, so the other bands are still
    // read when one fails.
    for (int band = 0; band < 3; ++band) isWhole &= readStream(band, block, part);
    return isWhole;
}

bool NITFJpegReader::readStream(int band, std::uint64_t block, const NITFWindow& part) {
    const int plane = isSequential() ? band : 0;
    BoundedReader stream;
    if (m_image.blocks.hasMask()) {
        const auto start = m_image.blocks.blockStart(plane, block);
        // A block without a start in the mask counts as read, and its pixels stay as they are.
        if (!start) return true;
        stream = withoutFillBytes(m_file.slice(*start / 8, m_file.size()));
    } else {
        // Sequential bands follow each other with all their blocks: with 4 by 3 blocks, block 5 of
        // band 2 is stream 2 * 12 + 5 = 29.
        stream = findStream(
            std::uint64_t(plane) * std::uint64_t(m_image.blocksPerRow * m_image.blocksPerColumn) + block);
    }
    if (stream.size() == 0) return false;
    try {
        return decode(stream, band, part);
    } catch (FormatCodecException* exception) {
        const OwnedPictorException owned(exception);
        return false;
    }
}

bool NITFJpegReader::decode(const BoundedReader& stream, int band, const NITFWindow& part) const {
    JpegDecompressor jpeg(stream);
    jpeg_read_header(jpeg.get(), /*require_image=*/TRUE);
    const int components = isSequential() ? 1 : m_image.bandCount();
    // The line buffer and the offsets into it come from the image header, so a stream of another
    // size or component count must not get past here.
    if (int(jpeg->image_width) != m_image.blockWidth || int(jpeg->image_height) != m_image.blockHeight ||
        jpeg->num_components != components)
        return false;
    // Reading the header has filled the slots for which the stream brings tables; the rest must be
    // filled before decoding starts.
    installNitfJpegDefaultTables(m_image.compressionRate, jpeg);
    jpeg.start();

    std::vector<std::uint8_t> line(std::size_t(m_image.blockWidth * components));
    const std::uint8_t* const stored = &line[std::size_t(part.x * components)];
    const auto count = std::size_t(part.width);
    // Scanlines come only in order. For y = 3 and height 2, rows -3 to -1 are decoded and dropped,
    // 0 and 1 are kept, and the lines below are never read.
    for (int row = -part.y; row < part.height; ++row) {
        jpeg.readScanline(line.data());
        if (row < 0) continue;
        const std::size_t at = part.startOfRow(row);
        // A single band is picked out of interleaved components by its offset. A sequential
        // composite fills just one channel of each four-byte pixel per stream, leaving the others
        // alone.
        if (!isComposite())
            copySamples(stored + (isSequential() ? 0 : band), std::size_t(components), part.pixels + at, 1, 1,
                        count);
        else if (isSequential())
            copySamples(stored, 1, part.pixels + 4 * at + band, 4, 1, count);
        else
            widenToRgba(stored, StoredOrder::Rgb, count, part.pixels + 4 * at);
    }
    return !jpeg.lacksPixels();
}

BoundedReader NITFJpegReader::findStream(std::uint64_t index) {
    // Stream 5 needs seven starts, 0 to 6, unless it is the last; then the search runs out and the
    // file's end closes it.
    while (m_streamStarts.size() < index + 2) { // a stream ends where the next one begins
        const auto start = findStartOfImage(m_search);
        if (!start) break;
        m_streamStarts.push_back(*start);
    }
    if (index >= m_streamStarts.size()) return {};
    const std::uint64_t end = index + 1 < m_streamStarts.size() ? m_streamStarts[index + 1] : m_file.size();
    return m_file.slice(m_streamStarts[index], end - m_streamStarts[index]);
}

} // namespace Pictor
