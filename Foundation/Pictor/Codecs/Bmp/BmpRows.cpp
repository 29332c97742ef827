#include "Pictor/Codecs/Bmp/BmpRows.h"

#include "Pictor/Codecs/Bmp/BmpReader.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/DataModel.h"

#include <algorithm>
#include <bit>

namespace Pictor {

namespace {

// Pixels are numbers of blue, green, red and a spare byte from the lowest byte on, and become red, green,
// blue and 255.
std::uint32_t opaqueRgb(std::uint32_t bgr) { return __builtin_bswap32(bgr) >> 8 | 0xFF000000; }

// A channel of any width as 8 bits.
std::uint32_t channel(std::uint32_t pixel, std::uint32_t mask) {
    if (mask == 0) return 0;
    const int shift = std::countr_zero(mask);
    const std::uint64_t value = (pixel & mask) >> shift;
    const std::uint64_t highest = mask >> shift;
    return std::uint32_t(highest > 0xFF ? value / (highest / 0xFF) > 0xFF ? 0xFF : value / (highest / 0xFF)
                                        : (value * 0xFF + highest / 2) / highest);
}

} // namespace

BmpRowIterator::BmpRowIterator(const BmpHeader& header, SeekableDataStreamInterface& stream)
    : m_header(header), m_file(stream) {
    resetRegion();
}

void BmpRowIterator::resetRegion() {
    m_startRow = m_startColumn = 0;
    m_endRow = m_header.height - 1;
    m_endColumn = m_header.width - 1;
}

void BmpRowIterator::setRegionStart(int row, int column) {
    m_startRow = std::clamp(row, 0, m_header.height - 1);
    m_startColumn = std::clamp(column, 0, m_header.width - 1);
    // Whole bytes only.
    if (m_header.bitCount == 1) m_startColumn &= ~7;
}

void BmpRowIterator::setRegionEnd(int row, int column) {
    m_endRow = std::clamp(row, 0, m_header.height - 1);
    m_endColumn = std::clamp(column, 0, m_header.width - 1);
}

int BmpRowIterator::rowBytes() const {
    return int((std::int64_t(width()) * pixelSizeToBits(m_header.pixelSizeCode) + 7) / 8);
}

void BmpRowIterator::copyRow(DataBuffer& row) {
    const int bits = m_header.bitCount;
    const int pixels = width();
    const std::int64_t firstByte = std::int64_t(m_startColumn) * bits / 8;
    const int bytes = int((std::int64_t(m_endColumn + 1) * bits + 7) / 8 - firstByte);
    const std::uint64_t rowOffset =
        m_header.dataOffset + std::uint64_t(m_header.height - 1 - m_row) * std::uint64_t(m_header.stride());

    std::uint8_t* const target = row.as<std::uint8_t>();
    if (bits == 1 || bits == 8 || bits == 16) {
        m_file.readPadded(rowOffset + std::uint64_t(firstByte), bytes, target);
        if (m_header.isInverted) std::transform(target, target + bytes, target, std::bit_not<std::uint8_t>());
        if (m_header.modelVariant == PackedLayout::Rgb555)
            for (int x = 0; x < pixels; ++x) target[2 * x + 1] |= 0x80; // opaque
        return;
    }

    m_stored.resize(std::size_t(bytes) + 1); // pixels of 3 bytes are read as 4
    m_file.readPadded(rowOffset + std::uint64_t(firstByte), bytes, m_stored.data());
    const std::uint8_t* const stored = m_stored.data();
    if (bits == 4) {
        const int scale = m_header.modelKind == ModelKind::Gray ? 17 : 1;
        for (int x = 0, nibble = m_startColumn & 1; x < pixels; ++x, ++nibble)
            target[x] =
                std::uint8_t((nibble & 1 ? stored[nibble / 2] & 15 : stored[nibble / 2] >> 4) * scale);
        return;
    }
    std::uint32_t* const colors = row.as<std::uint32_t>();
    if (bits == 24) {
        for (int x = 0; x < pixels; ++x) colors[x] = opaqueRgb(littleEndian<std::uint32_t>(stored + 3 * x));
    } else if (m_header.masks == BmpHeader().masks) {
        for (int x = 0; x < pixels; ++x) colors[x] = opaqueRgb(littleEndian<std::uint32_t>(stored + 4 * x));
    } else {
        for (int x = 0; x < pixels; ++x) {
            const std::uint32_t pixel = littleEndian<std::uint32_t>(stored + 4 * x);
            colors[x] = channel(pixel, m_header.masks[0]) | channel(pixel, m_header.masks[1]) << 8 |
                        channel(pixel, m_header.masks[2]) << 16 | 0xFF000000;
        }
    }
}

BmpRLERowIterator::BmpRLERowIterator(const BmpHeader& header, SeekableDataStreamInterface& stream)
    : m_header(header), m_stream(stream) {}

int BmpRLERowIterator::rowBytes() const { return m_header.width; }
int BmpRLERowIterator::height() const { return m_header.height; }
int BmpRLERowIterator::width() const { return m_header.width; }

void BmpRLERowIterator::begin() {
    m_stream.seek(m_header.dataOffset, SeekOrigin::Start);
    m_input.clear();
    m_inputCursor = 0;
    m_x = m_y = m_rowIndex = m_runLeft = 0;
    m_isRowJustFilled = m_isAtEnd = false;
    decodeRow();
}

bool BmpRLERowIterator::nextRow() {
    if (m_rowIndex + 1 >= m_header.height) return false;
    ++m_rowIndex;
    decodeRow();
    return true;
}

void BmpRLERowIterator::copyRow(DataBuffer& row) {
    const int scale = m_header.bitCount == 4 && m_header.modelKind == ModelKind::Gray ? 17 : 1;
    std::transform(m_row.begin(), m_row.end(), row.as<std::uint8_t>(),
                   [scale](std::uint8_t index) { return std::uint8_t(index * scale); });
}

// After the end of the data everything reads as the end of the bitmap.
int BmpRLERowIterator::nextByte() {
    if (m_inputCursor == m_input.size()) {
        m_input.resize(16384);
        int delivered = 0;
        m_stream.read(int(m_input.size()), m_input.data(), delivered);
        m_input.resize(std::size_t(std::max(delivered, 0)));
        m_inputCursor = 0;
        if (m_input.empty()) {
            m_isAtEnd = true;
            return 0;
        }
    }
    return m_input[m_inputCursor++];
}

// Pixels that no run writes keep index 0.
void BmpRLERowIterator::decodeRow() {
    m_row.assign(std::size_t(m_header.width), 0);
    while (m_y == m_rowIndex && !m_isAtEnd) {
        if (m_runLeft == 0) startCode();
        if (m_runLeft > 0) writeRun();
    }
}

void BmpRLERowIterator::startCode() {
    enum { EndOfLine, EndOfBitmap, Delta };
    const int count = nextByte();
    const int value = nextByte();
    const bool endsFilledRow = m_isRowJustFilled;
    m_isRowJustFilled = false;
    if (count > 0 || value > Delta) {
        m_isLiteral = count == 0;
        m_runLeft = m_isLiteral ? value : count;
        m_runByte = value;
        m_runDone = 0;
    } else if (value == EndOfLine) {
        if (endsFilledRow) return; // the pixels have ended that row already
        m_x = 0;
        ++m_y;
    } else if (value == EndOfBitmap) {
        m_isAtEnd = true;
    } else {
        m_x = std::min(m_x + nextByte(), m_header.width);
        m_y += nextByte();
    }
}

// A run that is longer than the row goes on in the next one. Not so with half bytes: writers round their
// count up.
void BmpRLERowIterator::writeRun() {
    const bool isNibbles = m_header.bitCount == 4;
    for (; m_runLeft > 0 && (isNibbles || m_x < m_header.width) && !m_isAtEnd; --m_runLeft, ++m_runDone) {
        if (m_isLiteral && !(isNibbles && m_runDone & 1)) m_runByte = nextByte();
        const int index = !isNibbles ? m_runByte : m_runDone & 1 ? m_runByte & 15 : m_runByte >> 4;
        if (m_x < m_header.width) m_row[std::size_t(m_x++)] = std::uint8_t(index);
    }
    if (m_runLeft == 0 && m_isLiteral && (isNibbles ? (m_runDone + 1) / 2 : m_runDone) & 1)
        nextByte(); // padding
    if (m_x == m_header.width) {
        m_x = 0;
        ++m_y;
        m_isRowJustFilled = true;
    }
}

} // namespace Pictor
