// A chunk, little-endian. In a file of several parts the number of its part comes first, in 4 bytes.
//   lines:       y (4), size (4), pixels
//   tile:        column (4), row (4), x level (4), y level (4), size (4), pixels
//   deep lines:  y (4), size of the counts (8), size of the samples (8), their unpacked size (8), counts, samples
#include "Pictor/Codecs/Exr/ExrChunkStream.h"

#include "Pictor/Codecs/Exr/ExrChunkCheck.h"

#include <climits>
#include <IexBaseExc.h>

namespace Pictor {

namespace {

// The width or height of a tile, which the edge of its level may cut; 0 if there is no such tile.
int tileExtent(const std::vector<int>& levelSides, std::uint32_t level, std::uint32_t index, unsigned side) {
    const std::uint64_t start = std::uint64_t(index) * side;
    if (level >= levelSides.size() || start >= std::uint64_t(levelSides[level])) return 0;
    return int(std::min<std::uint64_t>(side, std::uint64_t(levelSides[level]) - start));
}

} // namespace

int linesInChunk(Imf::Compression compression) {
    switch (compression) {
    case Imf::NO_COMPRESSION:
    case Imf::RLE_COMPRESSION:
    case Imf::ZIPS_COMPRESSION:
        return 1;
    case Imf::ZIP_COMPRESSION:
    case Imf::PXR24_COMPRESSION:
        return 16;
    case Imf::DWAB_COMPRESSION:
        return 256;
    default:
        return 32;
    }
}

bool ExrChunkStream::readFile(char bytes[], int count) {
    const std::lock_guard lock(m_file.reading);
    return ExrStream::read(bytes, count);
}

bool ExrChunkStream::read(char bytes[], int count) {
    if (!m_readsChunks || count == 0) return readFile(bytes, count);
    if (m_next == m_chunk.size() && !loadChunk()) throw Iex::InputExc("A chunk lacks pixels.");
    if (std::size_t(count) > m_chunk.size() - m_next) throw Iex::InputExc("Unexpected end of a chunk.");
    std::copy_n(&m_chunk[m_next], count, bytes);
    m_next += std::size_t(count);
    return tellg() < m_file.content.size();
}

void ExrChunkStream::seekg(std::uint64_t position) {
    m_chunk.clear();
    m_next = 0;
    ExrStream::seekg(position);
}

std::span<const std::uint8_t> ExrChunkStream::load(std::uint64_t count) {
    if (count > INT_MAX || !m_file.content.holds(ExrStream::tellg(), count))
        throw Iex::InputExc("Unexpected end of file.");
    m_chunk.resize(m_chunk.size() + count);
    m_next = m_chunk.size(); // nothing is handed out before the check has passed
    const std::span bytes = std::span(m_chunk).last(count);
    readFile(reinterpret_cast<char*>(bytes.data()), int(count));
    return bytes;
}

bool ExrChunkStream::loadChunk() {
    m_chunk.clear();
    m_next = 0;
    if (m_file.isMultiPart) loadNumber<std::uint32_t>();
    if (!(m_file.isTiled ? loadTile() : loadLines())) return false;
    m_next = 0;
    return true;
}

bool ExrChunkStream::loadTile() {
    const auto [column, row, xLevel, yLevel, bytes] = loadNumber<std::array<std::uint32_t, 5>>();
    const Imf::TileDescription& tile = m_file.header.tileDescription();
    const Size2i size{tileExtent(m_file.levelWidths, xLevel, column, tile.xSize),
                      tileExtent(m_file.levelHeights, yLevel, row, tile.ySize)};
    return size.width > 0 && size.height > 0 && fillsPixels(load(bytes), m_file.header, /*top=*/0, size);
}

bool ExrChunkStream::loadLines() {
    const Imf::Header& header = m_file.header;
    const std::int64_t top = std::int64_t(loadNumber<std::int32_t>()) - header.dataWindow().min.y;
    if (top < 0 || top >= m_file.size().height) return false;
    const Size2i size{m_file.size().width,
                      std::min(linesInChunk(header.compression()), m_file.size().height - int(top))};
    if (m_file.isDeep) return loadDeepLines(size);
    const std::span packed = load(loadNumber<std::uint32_t>());
    const std::uint64_t bytes = pixelBytesOf(header, int(top), size);
    const bool isZip =
        header.compression() == Imf::ZIP_COMPRESSION || header.compression() == Imf::ZIPS_COMPRESSION;
    if (isZip && packed.size() < bytes && bytes <= INT_MAX) return unzipLines(packed, std::uint32_t(bytes));
    return fillsPixels(packed, header, int(top), size);
}

// Checking means unzipping, so the library is given the result, as a chunk that is stored as it is. Not for
// tiles: there the library works out its position from the sizes that it reads.
bool ExrChunkStream::unzipLines(std::span<const std::uint8_t> packed, std::uint32_t bytes) {
    m_unzipped.assign(m_chunk.begin(), m_chunk.end() - std::ssize(packed));
    putLittleEndian<std::uint32_t>(&m_unzipped[m_unzipped.size() - sizeof bytes], bytes);
    if (!unzipPixels(packed, bytes, m_unzipped)) return false;
    m_chunk.swap(m_unzipped);
    return true;
}

// The library checks that the counts ask for no more than the unpacked size.
bool ExrChunkStream::loadDeepLines(const Size2i& size) {
    const auto [countBytes, sampleBytes, unpackedBytes] = loadNumber<std::array<std::uint64_t, 3>>();
    const Imf::Compression compression = m_file.header.compression();
    return fillsBytes(load(countBytes), compression, imageBytes(size.width, size.height, 4)) &&
           fillsBytes(load(sampleBytes), compression, unpackedBytes);
}

} // namespace Pictor
