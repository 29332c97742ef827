#include "Pictor/Codecs/Bmp/BmpRows.h"

#include "Pictor/Codecs/Bmp/BmpReader.h"
#include "Pictor/Codecs/Framework/RowConversions.h"

#include <bit>

namespace Pictor {

namespace {

constexpr std::uint32_t opaque = 0xFF000000;

// A channel of any width as 8 bits.
std::uint32_t channel(std::uint32_t pixel, std::uint32_t mask) {
    if (mask == 0) return 0;
    const int shift = std::countr_zero(mask);
    const std::uint64_t value = (pixel & mask) >> shift;
    const std::uint64_t highest = mask >> shift;
    if (highest > 0xFF) return std::uint32_t(std::min<std::uint64_t>(value / (highest / 0xFF), 0xFF));
    return std::uint32_t((value * 0xFF + highest / 2) / highest);
}

void applyMasks(const Bmp::Masks& masks, std::uint8_t* pixels, std::size_t count) {
    std::uint8_t* const end = pixels + 4 * count;
    if (masks == Bmp::masks888) {
        for (; pixels != end; pixels += 4)
            putLittleEndian<std::uint32_t>(pixels, bigEndian<std::uint32_t>(pixels) >> 8 | opaque);
        return;
    }
    for (; pixels != end; pixels += 4) {
        const auto pixel = littleEndian<std::uint32_t>(pixels);
        putLittleEndian<std::uint32_t>(pixels, channel(pixel, masks[0]) | channel(pixel, masks[1]) << 8 |
                                                   channel(pixel, masks[2]) << 16 | opaque);
    }
}

} // namespace

BmpRowIterator::BmpRowIterator(const BmpHeader& header, BoundedReader file)
    : RegionRowIterator(header), m_header(header), m_file(std::move(file)) {}

void BmpRowIterator::begin() {
    RegionRowIterator::begin();
    m_block.clear();
    m_readsAhead = true;
}

// Reads a part of row `y`. Rows are read against the order of the file, where no system reads ahead, and each
// request to a network folder takes its time. So a row of which at least half is read brings the region's
// next ones along.
bool BmpRowIterator::readStored(int y, std::uint64_t offset, std::size_t bytes, std::uint8_t* target) {
    constexpr std::uint64_t mostBytes = 256 * 1024;
    const std::uint64_t stride = m_header.stride();
    if (offset < m_blockStart || offset + bytes > m_blockStart + m_block.size()) {
        const std::uint64_t rows = std::min<std::uint64_t>(region().maxY - y + 1, mostBytes / stride);
        if (!m_readsAhead || rows < 2 || 2 * bytes < stride) return m_file.read(offset, bytes, target);

        const std::uint64_t start = offset - (rows - 1) * stride;
        std::vector<std::uint8_t> block = std::move(m_block);
        block.resize(offset + bytes - start);
        m_readsAhead = false; // stays so if the file is cut there or the stream throws
        if (!m_file.read(start, block.size(), block.data())) return m_file.read(offset, bytes, target);
        m_readsAhead = true;
        m_block = std::move(block);
        m_blockStart = start;
    }
    std::copy_n(&m_block[offset - m_blockStart], bytes, target);
    return true;
}

bool BmpRowIterator::readRow(int y, std::uint8_t* pixels) {
    const auto bits = std::size_t(m_header.bitCount);
    const auto first = std::size_t(firstColumn());
    const auto count = std::size_t(width());
    const std::size_t firstByte = first * bits / 8;
    const std::size_t bytes = ((first + count) * bits + 7) / 8 - firstByte;
    const std::uint64_t offset =
        m_header.dataOffset + std::uint64_t(m_header.height - 1 - y) * m_header.stride() + firstByte;

    const bool changesSize = bits == 4 || bits == 24;
    if (changesSize) m_stored.resize(bytes);
    if (!readStored(y, offset, bytes, changesSize ? m_stored.data() : pixels)) return false;

    if (m_header.isInverted) complementBits(pixels, bytes);
    if (bits == 4) unpackSamples(m_stored.data(), 4, first % 2, count, pixels, m_header.indexScale());
    if (bits == 24) widenToRgba(m_stored.data(), StoredOrder::Bgr, count, pixels);
    if (bits == 32) applyMasks(m_header.masks, pixels, count);
    if (m_header.modelVariant == PackedLayout::Rgb555)
        for (std::size_t x = 0; x < count; ++x) pixels[2 * x + 1] |= 0x80; // opaque
    return true;
}

BmpRLERowIterator::BmpRLERowIterator(const BmpHeader& header, BoundedReader file)
    : SequentialRowIterator(header), m_header(header), m_input(std::move(file)) {}

bool BmpRLERowIterator::restart() {
    m_x = m_y = 0;
    m_run = {};
    m_isRowJustFilled = m_isAtEnd = false;
    return m_input.seek(m_header.dataOffset);
}

bool BmpRLERowIterator::decodeRow(int y, std::uint8_t* pixels) {
    while (m_y == y && !m_isAtEnd) {
        if (m_run.left == 0) startCode();
        if (m_run.left > 0) writeRun(pixels);
    }
    return true;
}

// The end of the data is the end of the bitmap.
int BmpRLERowIterator::nextByte() {
    const int byte = m_input.nextByte();
    if (byte < 0) m_isAtEnd = true;
    return std::max(byte, 0);
}

void BmpRLERowIterator::startCode() {
    const int count = nextByte();
    const int value = nextByte();
    const bool endsFilledRow = m_isRowJustFilled;
    m_isRowJustFilled = false;
    if (count > 0 || value > Bmp::Escape::Delta) {
        m_run = {.left = count > 0 ? count : value, .byte = value, .isLiteral = count == 0};
    } else if (value == Bmp::Escape::EndOfLine) {
        if (endsFilledRow) return; // the pixels have ended that row already
        m_x = 0;
        ++m_y;
    } else if (value == Bmp::Escape::EndOfBitmap) {
        m_isAtEnd = true;
    } else {
        m_x = std::min(m_x + nextByte(), m_header.width);
        m_y += nextByte();
    }
}

int BmpRLERowIterator::nextPixelOfRun() {
    const bool isNibbles = m_header.bitCount == 4;
    const bool isLowNibble = isNibbles && m_run.done % 2;
    if (m_run.isLiteral && !isLowNibble) m_run.byte = nextByte();
    ++m_run.done;
    --m_run.left;
    const int bytesTaken = isNibbles ? (m_run.done + 1) / 2 : m_run.done;
    if (m_run.left == 0 && m_run.isLiteral && bytesTaken % 2) nextByte(); // padding
    if (!isNibbles) return m_run.byte;
    return (isLowNibble ? m_run.byte & 15 : m_run.byte >> 4) * m_header.indexScale();
}

// A run that is longer than the row goes on in the next one. Not so with half bytes: writers round their
// count up.
void BmpRLERowIterator::writeRun(std::uint8_t* pixels) {
    const bool isNibbles = m_header.bitCount == 4;
    while (m_run.left > 0 && (isNibbles || m_x < m_header.width) && !m_isAtEnd) {
        const int index = nextPixelOfRun();
        if (m_x < m_header.width) pixels[m_x++] = std::uint8_t(index);
    }
    if (m_x < m_header.width) return;
    m_x = 0;
    ++m_y;
    m_isRowJustFilled = true;
    if (!isNibbles && !m_isAtEnd) dropRowPadding();
}

// Some writers encode each row up to a multiple of 4 pixels. So up to 3 pixels between a filled row and an
// end of line belong to no row. This looks ahead, and goes back unless it finds that.
void BmpRLERowIterator::dropRowPadding() {
    constexpr int mostPadding = 3;
    const std::uint64_t position = m_input.position();
    const Run run = m_run;
    for (int dropped = 0; dropped + m_run.left <= mostPadding && !m_isAtEnd;) {
        for (; m_run.left > 0; ++dropped) nextPixelOfRun();
        const int count = nextByte();
        const int value = nextByte();
        if (count == 0 && value == Bmp::Escape::EndOfLine && !m_isAtEnd) {
            m_isRowJustFilled = false;
            return;
        }
        if (count == 0 && value <= Bmp::Escape::Delta) break;
        m_run = {.left = count > 0 ? count : value, .byte = value, .isLiteral = count == 0};
    }
    m_input.seek(position);
    m_run = run;
    m_isAtEnd = false;
}

} // namespace Pictor
