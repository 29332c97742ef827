/*
 * Works out at which bit of the file a sample of a given band and block begins. `read` first
 * derives the steps between samples, lines, bands and blocks from the image header, then lets the
 * mask table and an RPF location move the first byte, and last weighs the promised size against
 * the data present. `blockStart` later combines those results: with a block mask it looks the
 * block up, without one it multiplies steps.
 */
#include "Pictor/Codecs/Nitf/NITFBlockTable.h"

#include "Pictor/Codecs/Framework/FrameDescription.h"
#include "Pictor/Codecs/Nitf/NITFImageHeader.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

namespace Pictor {

namespace {

constexpr std::uint32_t missingBlock = 0xFFFFFFFF;
constexpr std::uint64_t maskEntryBytes = 4;

// Rounds up to a multiple of 8, still in bits: 36 bits become 40.
constexpr std::uint64_t inWholeBytes(std::uint64_t bits) { return (bits + 7) / 8 * 8; }

bool isPlausible(int width, int height, std::uint64_t dataBytes) {
    constexpr double mostPixelsPerByte = 256; // a JPEG block of one color has two bits at least
    // Of whatever model: Rgb32f has the largest pixels.
    return FrameDescription::of(ModelKind::Rgb32f, width, height)
        .isPlausibleFor(dataBytes, mostPixelsPerByte);
}

// Whether a masked image has enough pixels in the file to go with those that it leaves out. Four bytes of the
// mask can leave out a hundred million. The strip of a long flight, which lies askew in its image, fills a
// fiftieth of it.
bool isPlausiblyMasked(const NITFImageHeader& image, std::uint64_t dataBytes) {
    // An image that takes up to 512 MiB when delivered passes however little data it has. A larger
    // one needs one stored pixel for every 64 that it promises.
    constexpr double blankBytes = 1 << 29, mostMissingForEachStored = 64, codedPixelsPerByte = 16;
    const double pixels = double(image.columns) * double(image.rows);
    const double deliveredPixelBytes = image.isThreeBandColor() ? 4 : image.bitsPerSample / 8.0;
    // Uncompressed data tells the number of stored pixels exactly: 3,000,000 bytes of three 8-bit
    // bands hold 1,000,000 pixels, enough for an image of 64,000,000. For compressed data it is an
    // estimate.
    const double storedPixels = image.coding() == NITFCoding::Uncompressed
                                    ? 8.0 * double(dataBytes) / image.bitsPerSample / image.bandCount()
                                    : codedPixelsPerByte * double(dataBytes);
    return pixels * deliveredPixelBytes <= blankBytes || pixels <= mostMissingForEachStored * storedPixels;
}

} // namespace

std::optional<NITFBlockTable> NITFBlockTable::read(const NITFFileHeader& fileHeader,
                                                   const NITFImageHeader& image, const BoundedReader& file) {
    NITFBlockTable table;
    table.m_firstByte = image.dataOffset;
    // This has to come before the mask table, whose length follows from the block count set here.
    if (!table.layOut(image)) return {};
    const NITFCoding coding = image.coding();
    if (coding == NITFCoding::Jpeg2000) return table; // its codestream has sizes of its own

    const BoundedReader data = file.slice(image.dataOffset, image.dataLength);
    if (image.isMasked()) {
        ByteCursor cursor(data);
        if (!table.readMaskTable(fileHeader, image, cursor)) return {};
    }
    if (coding == NITFCoding::VectorQuantized) {
        // This goes before the mask table too: some RPF frames count IMDATOFF from behind that field.
        const auto start = fileHeader.findLocation(RpfLocation::SpatialData);
        // The location replaces the first byte, including any shift by the mask table, so mask
        // offsets then count from it. In a masked image it must lie within the image's data to be
        // used.
        if (start && (!image.isMasked() || *start - image.dataOffset < image.dataLength))
            table.m_firstByte = *start;
    }
    // This asks for a block mask, not for a masked coding: an image whose table lists no blocks
    // leaves nothing out and has to pass the stricter test.
    if (table.hasMask() ? !isPlausiblyMasked(image, data.size())
                        : !isPlausible(image.columns, image.rows, data.size()))
        return {};
    // A block can be far larger than the image, so passing the image's test says nothing about the
    // block. Nor may there be more blocks than the file has bytes.
    if (coding == NITFCoding::Jpeg &&
        (table.m_blockCount > file.size() || !isPlausible(image.blockWidth, image.blockHeight, data.size())))
        return {};
    return table;
}

std::optional<std::uint64_t> NITFBlockTable::blockStart(int band, std::uint64_t block) const {
    const auto bandIndex = std::uint64_t(band);
    // For example, three 8-bit bands in blocks of 256 by 256, interleaved by block, have a band
    // step of 524288 and a block step of 1572864. Band 2 of block 1 then begins 2621440 bits, or
    // 327680 bytes, behind the first byte.
    if (!hasMask()) return 8 * m_firstByte + block * m_blockStep + bandIndex * m_bandStep;
    const bool listsBands = m_mask.size() > m_blockCount;
    // The mask is indexed without a check, so band and block must be within the image. With 10
    // blocks listed per band, block 4 of band 1 is entry 14.
    const std::uint32_t offset = m_mask[listsBands ? bandIndex * m_blockCount + block : block];
    if (offset == missingBlock) return {};
    // An entry of a band's own list already points to that band, so adding the band step would
    // count it twice.
    return 8 * (m_firstByte + offset) + (listsBands ? 0 : bandIndex * m_bandStep);
}

bool NITFBlockTable::layOut(const NITFImageHeader& image) {
    const auto bands = std::uint64_t(image.bandCount());
    const auto width = std::uint64_t(image.blockWidth), height = std::uint64_t(image.blockHeight);
    m_blockCount = std::uint64_t(image.blocksPerRow) * std::uint64_t(image.blocksPerColumn);
    // Pixel and line step start out as if each band stood alone; interleaving by pixel or row
    // widens them below.
    m_pixelStep = std::uint64_t(image.bitsPerSample);
    m_lineStep = m_pixelStep * width;
    const std::uint64_t plane = inWholeBytes(m_lineStep * height);
    constexpr std::uint64_t mostBits = 1ULL << 62; // so that no position wraps
    // Dividing the limit, instead of multiplying by the block count, keeps the test itself from
    // wrapping. It needs at least one block.
    if (plane * bands > mostBits / m_blockCount) return false;

    switch (image.interleave) {
    case NITFInterleave::Sequential:
        m_bandStep = plane * m_blockCount;
        m_blockStep = plane;
        break;
    case NITFInterleave::Block:
        m_bandStep = plane;
        m_blockStep = plane * bands;
        break;
    case NITFInterleave::Pixel:
        // The band step must be taken before the pixel step is widened: three 8-bit bands lie 8
        // bits apart, their pixels 24.
        m_bandStep = m_pixelStep;
        m_pixelStep *= bands;
        m_lineStep *= bands;
        m_blockStep = inWholeBytes(m_lineStep * height);
        break;
    case NITFInterleave::Row:
        // Each line holds one row of every band in turn, so samples of a band stay adjacent and
        // only the line step grows.
        m_bandStep = m_lineStep;
        m_lineStep *= bands;
        m_blockStep = inWholeBytes(m_lineStep * height);
        break;
    }
    if (image.coding() == NITFCoding::VectorQuantized) m_blockStep = 8 * vqBlockBytes;
    return true;
}

bool NITFBlockTable::readMaskTable(const NITFFileHeader& fileHeader, const NITFImageHeader& image,
                                   ByteCursor& cursor) {
    const std::uint64_t tableBytes = cursor.big<std::uint32_t>();
    const bool hasBlockMask = cursor.big<std::uint16_t>() == maskEntryBytes;
    const bool hasPadMask = cursor.big<std::uint16_t>() == maskEntryBytes;
    // The value has to be read even if nobody asks for it, since the block mask begins right
    // behind it.
    readPadValue(cursor);
    m_firstByte += tableBytes;
    if (cursor.hasFailed()) return false;
    // Without a block mask `m_mask` stays empty, and blocks are found by their steps from behind
    // the table.
    if (!hasBlockMask) return true;

    // Files of version 2.0 may list every band also where a block holds them all. Then the table is that
    // long.
    const std::uint64_t allBands = m_blockCount * std::uint64_t(image.bandCount());
    // With an 8-bit pad value the cursor is at 11. Four blocks of three bands need 48 bytes for
    // each mask, so with a pad mask the table must have at least 107.
    const bool hasRoomForAll =
        cursor.position() + allBands * maskEntryBytes * (hasPadMask ? 2 : 1) <= tableBytes;
    const bool listsBands = image.interleave == NITFInterleave::Sequential ||
                            (fileHeader.version == NITFVersion::V20 && hasRoomForAll);
    const std::uint64_t entries = listsBands ? allBands : m_blockCount;
    // Checked before the vector grows, so that a header with a huge block count cannot claim more
    // memory than the data can fill.
    if (entries > cursor.bytesLeft() / maskEntryBytes) return false;
    m_mask.resize(entries);
    for (std::uint32_t& offset : m_mask) offset = cursor.big<std::uint32_t>();
    return !cursor.hasFailed();
}

void NITFBlockTable::readPadValue(ByteCursor& cursor) {
    const int bits = cursor.big<std::uint16_t>();
    const auto bytes = std::size_t(bits + 7) / 8;
    // Only values of 1, 2, 4 or 8 bytes are kept. Others, such as 24 bits, are skipped to reach
    // the mask, and the image counts as having no pad value.
    if (bytes > sizeof m_padValue || !std::has_single_bit(bytes)) {
        cursor.skip(bytes);
        return;
    }
    m_padBits = bits;
    for (std::size_t i = 0; i < bytes; ++i) m_padValue = m_padValue << 8 | cursor.big<std::uint8_t>();
}

} // namespace Pictor
