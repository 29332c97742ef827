/*
 * Serves single rows of a frame out of a buffered strip. begin() forgets the strip and the damage
 * met so far; readRow() then copies from the strip and, when the row or the region's columns lie
 * outside it, first has readStrip() fill the buffer through the block reader. Rows asked for in
 * ascending order thus cost one read for each strip.
 */
#include "Pictor/Codecs/Nitf/NITFRowIterator.h"

namespace Pictor {

namespace {

constexpr std::int64_t largestStripBytes = 1LL << 31;
// Uncompressed rows can be had one by one; a strip of them stays in the processor's cache.
constexpr int uncompressedStripBytes = 512 << 10;

// The + 1 keeps the height at one row or more even when a row is longer than 512 KiB; rows of 1000
// bytes give 524288 / 1000 + 1 = 525.
int stripHeight(const NITFImageHeader& image, int rowBytes) {
    return image.coding() == NITFCoding::Uncompressed ? uncompressedStripBytes / rowBytes + 1
                                                      : image.blockHeight;
}

} // namespace

std::unique_ptr<NITFRowIterator> NITFRowIterator::create(const FrameDescription& frame,
                                                         const NITFImageHeader& image,
                                                         std::unique_ptr<NITFBlockReader> reader) {
    const int rowBytes = frame.rowBytes(frame.width);
    if (std::int64_t(rowBytes) * std::min(stripHeight(image, rowBytes), frame.height) > largestStripBytes)
        return nullptr;
    return std::unique_ptr<NITFRowIterator>(new NITFRowIterator(frame, image, std::move(reader)));
}

void NITFRowIterator::begin() {
    RegionRowIterator::begin();
    m_strip = {};
    m_lacksPixels = false;
}

void NITFRowIterator::end() {
    m_strip = {};
    m_pixels = std::vector<std::uint8_t>();
}

bool NITFRowIterator::readRow(int y, std::uint8_t* pixels) {
    const bool isInStrip = y >= m_strip.y && y < m_strip.y + m_strip.height && m_strip.x == firstColumn() &&
                           m_strip.width == width();
    if (!isInStrip) readStrip(y);
    const auto bytes = std::size_t(rowBytes());
    std::memcpy(pixels, &m_pixels[std::size_t(y - m_strip.y) * bytes], bytes);
    return true;
}

void NITFRowIterator::readStrip(int y) {
    const auto bytes = std::size_t(rowBytes());
    // A strip ends with its block: from row 300 in blocks of 256 rows, 256 - 300 % 256 = 212 rows
    // are left.
    const int rowsLeftInBlock = m_image.blockHeight - y % m_image.blockHeight;
    const int rows = std::min({stripHeight(m_image, rowBytes()), rowsLeftInBlock, region().maxY + 1 - y});
    // Dropped before its pixels are overwritten, so that an exception in between cannot leave
    // m_strip describing them.
    m_strip = {};
    m_pixels.resize(std::max(m_pixels.size(), bytes * std::size_t(rows)));
    // A reader may leave the pixels of absent blocks and lost rows untouched, so the fill has to
    // come before the read.
    for (std::size_t row = 0; row < std::size_t(rows); ++row)
        fillMissingPixels(m_frame, &m_pixels[row * bytes], width());
    // The last member is the distance between rows in pixels, padding included: 2 bytes of 1-bit
    // pixels count as 16.
    const NITFWindow strip{firstColumn(),   y,
                           width(),         rows,
                           m_pixels.data(), 8 * bytes / std::size_t(pixelSizeToBits(m_frame.pixelSizeCode))};
    m_lacksPixels |= !m_reader->read(strip);
    m_strip = strip;
}

} // namespace Pictor
