#include "Pictor/Images/ImageContext.h"

#include "Pictor/Images/StaticImage.h"
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Rows/RowOperations.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>

namespace Pictor {

ImageContext::ImageContext(ImageImp& image, const Size2i& size, const Size2i& origin, unsigned access,
                           unsigned cacheTiles)
    : m_image(&image), m_tiled(dynamic_cast<TiledImage*>(&image)), m_region(origin, size),
      m_bitsPerPixel(unsigned(image.dataModel()->bitsPerPixel())), m_writable(!m_tiled || access == 1),
      m_outside(image.clearColor()), m_copier(createPixelCopier(image.dataModel()->pixelSizeCode())),
      m_capacity(std::max(cacheTiles, 1u)) {
    if (!m_tiled) return;
    int rows = 0;
    m_tiled->tileGrid(rows, m_columns);
    m_reactor.emplace(image);
}

ImageContext::~ImageContext() {
    if (!m_image) return;
    releaseCell();
    try {
        releaseCells();
    } catch (PICTORException* failure) {
        delete failure; // call releaseCells before, to hear of it
    } catch (const std::exception&) {
    }
    m_image->removeContext(m_identifier);
}

void ImageContext::detach() noexcept {
    m_cache.clear();
    m_ring.clear();
    m_heldCell.reset();
    m_last = nullptr;
    if (m_reactor) m_reactor->detach();
    m_region = {0, 0, -1, -1};
    m_image = nullptr;
    m_tiled = nullptr;
}

// --- bounds

void ImageContext::setOutOfBoundsPolicy(bool throwOutside) {
    m_throwOutside = throwOutside;
    m_outside = ImagePixel(m_outside.dataType);
}

const ImagePixel& ImageContext::outsidePixel() const {
    if (m_throwOutside) throw new ImageContextException("Out of bounds request", 2);
    return m_outside;
}

bool ImageContext::isInside(int x, int y, unsigned unitBits) const {
    if (y < m_region.minY || y > m_region.maxY) return false;
    const int width = m_region.maxX - m_region.minX + 1;
    if (unitBits <= m_bitsPerPixel) {
        const int unitsPerPixel = int(m_bitsPerPixel / unitBits);
        return x >= m_region.minX * unitsPerPixel && x < (m_region.minX + width) * unitsPerPixel;
    }
    const int pixelsPerUnit = int(unitBits / m_bitsPerPixel);
    const int first = m_region.minX / pixelsPerUnit;
    return x >= first && x < first + (width + pixelsPerUnit - 1) / pixelsPerUnit;
}

void ImageContext::checkWrite(bool isInside) const {
    if (!isInside) throw new ImageContextException("Out of bounds request", 2);
    if (!m_writable) throw new ImageContextException("Attempted Write with a ReadOnly Context", 1);
}

// --- tiles

std::unique_lock<std::mutex> ImageContext::lockTiles() {
    return m_tiled && m_writable ? std::unique_lock(m_mutex) : std::unique_lock<std::mutex>();
}

ImageContext::Line ImageContext::lineAt(int y, std::size_t at, bool forWriting) {
    if (!m_tiled) {
        const auto& image = static_cast<const StaticImage&>(*m_image);
        return {image.row(y), 0, std::size_t(image.rowStride())};
    }
    const std::size_t stride = std::size_t(m_tiled->tileStride());
    const int side = m_tiled->tileSize().height;
    const TilePosition position{y / side, int(at / stride)};
    CachedTile& tile = cached(position);
    tile.isDirty |= forWriting;
    return {tile.pixels.data() + std::size_t(y % side) * stride, std::size_t(position.column) * stride,
            stride};
}

ImageContext::CachedTile& ImageContext::cached(TilePosition position) {
    const auto [row, column] = position;
    const std::size_t index = std::size_t(row) * std::size_t(m_columns) + std::size_t(column);
    if (!m_last || m_last->position != position) {
        const auto found = m_cache.find(index);
        m_last = found != m_cache.end() ? found->second.get() : nullptr;
    }
    if (m_last) {
        if (!m_last->isDirty && m_reactor->isModified(row, column)) load(*m_last);
        return *m_last;
    }
    auto tile = std::make_unique<CachedTile>(CachedTile{position, {}});
    load(*tile);
    if (m_ring.size() < m_capacity) {
        m_ring.push_back(index);
    } else {
        const auto oldest = m_cache.find(m_ring[m_next]);
        writeBack(*oldest->second);
        m_cache.erase(oldest);
        m_ring[m_next] = index;
        m_next = (m_next + 1) % m_capacity;
    }
    return *(m_last = m_cache.emplace(index, std::move(tile)).first->second.get());
}

void ImageContext::load(CachedTile& tile) {
    // A write that comes during the load sets the flag again.
    m_reactor->forget(tile.position.row, tile.position.column);
    tile.pixels.resize(m_tiled->tileBytes());
    m_tiled->readTileRow(tile.position.row, tile.position.column, 1, tile.pixels.data());
}

void ImageContext::writeBack(CachedTile& tile) {
    if (!tile.isDirty) return;
    // A cell that this context holds keeps out others, not its own changes.
    struct Pause {
        explicit Pause(const TiledImage* image, TilePosition cell) : m_image(image), m_cell(cell) {
            if (m_image) m_image->unlockCell(m_cell);
        }
        ~Pause() {
            if (m_image) m_image->lockCell(m_cell);
        }
        const TiledImage* const m_image;
        const TilePosition m_cell;
    } const pause(m_heldCell == tile.position ? m_tiled : nullptr, tile.position);
    m_tiled->writeTile(tile.position, tile.pixels.data());
    tile.isDirty = false;
}

void ImageContext::releaseCells() {
    const auto lock = lockTiles();
    for (auto& [index, tile] : m_cache) writeBack(*tile);
    m_cache.clear();
    m_ring.clear();
    m_next = 0;
    m_last = nullptr;
}

// --- pixels

void ImageContext::readBytes(int y, std::size_t at, void* value, std::size_t bytes) {
    const auto lock = lockTiles();
    const Line line = lineAt(y, at, false);
    // The last unit of a row may reach past the buffer of a static image.
    std::memcpy(value, line.data + at - line.firstByte, std::min(bytes, line.firstByte + line.bytes - at));
}

void ImageContext::writeBytes(int y, std::size_t at, const void* value, std::size_t bytes) {
    const auto lock = lockTiles();
    const Line line = lineAt(y, at, true);
    std::memcpy(line.data + at - line.firstByte, value, std::min(bytes, line.firstByte + line.bytes - at));
}

bool ImageContext::get1Bit(int x, int y) {
    if (!isInside(x, y, 1)) return outsidePixel().value[0] & 1;
    std::uint8_t byte = 0;
    readBytes(y, std::size_t(x) / 8, &byte, 1);
    return byte & 0x80 >> x % 8;
}

void ImageContext::put1Bit(int x, int y, bool value) {
    checkWrite(isInside(x, y, 1));
    std::uint8_t byte = 0;
    readBytes(y, std::size_t(x) / 8, &byte, 1);
    const std::uint8_t mask = std::uint8_t(0x80 >> x % 8);
    byte = std::uint8_t(value ? byte | mask : byte & ~mask);
    writeBytes(y, std::size_t(x) / 8, &byte, 1);
}

ImagePixel ImageContext::getPixel(int x, int y) {
    if (!isInside(x, y, m_bitsPerPixel)) return outsidePixel();
    ImagePixel pixel(dataType());
    if (m_bitsPerPixel == 1) {
        pixel.value[0] = get1Bit(x, y);
    } else {
        const std::size_t bytes = m_bitsPerPixel / 8;
        readBytes(y, std::size_t(x) * bytes, pixel.value, bytes);
    }
    return pixel;
}

void ImageContext::putPixel(int x, int y, const ImagePixel& pixel) {
    if (m_bitsPerPixel == 1) return put1Bit(x, y, pixel.value[0]);
    checkWrite(isInside(x, y, m_bitsPerPixel));
    const std::size_t bytes = m_bitsPerPixel / 8;
    writeBytes(y, std::size_t(x) * bytes, pixel.value, bytes);
}

// Calls visit (line of a tile, index of a pixel in it, index in the row of the caller, number of pixels).
template <class Visit>
void ImageContext::forEachPiece(int y, int x, int count, bool forWriting, Visit visit) {
    const auto lock = lockTiles();
    for (int done = 0; done < count;) {
        const Line line = lineAt(y, std::size_t(x + done) * m_bitsPerPixel / 8, forWriting);
        const int index = x + done - int(line.firstByte * 8 / m_bitsPerPixel);
        const int piece = std::min(count - done, int(line.bytes * 8 / m_bitsPerPixel) - index);
        visit(line.data, index, done, piece);
        done += piece;
    }
}

void ImageContext::getRow(int y, int x, int count, void* pixels) {
    const bool isWhole = isInside(x, y, m_bitsPerPixel) && isInside(x + count - 1, y, m_bitsPerPixel);
    if (!isWhole) return m_copier->fill(pixels, 0, outsidePixel().value, count);
    forEachPiece(y, x, count, false, [&](std::byte* line, int index, int done, int piece) {
        m_copier->copy(pixels, done, line, index, piece);
    });
}

void ImageContext::putRow(int y, int x, int count, const void* pixels) {
    if (!m_writable) checkWrite(true);
    const int first = std::max(x, m_region.minX);
    const int last = std::min(x + count - 1, m_region.maxX);
    const bool isOnRow = y >= m_region.minY && y <= m_region.maxY;
    if (m_throwOutside && (!isOnRow || first > x || last < x + count - 1)) checkWrite(false);
    if (!isOnRow) return;
    forEachPiece(y, first, last - first + 1, true, [&](std::byte* line, int index, int done, int piece) {
        m_copier->copy(line, index, pixels, first - x + done, piece);
    });
}

void ImageContext::fillRow(int y, int x, int count, const ImagePixel& pixel) {
    if (!m_writable) checkWrite(true);
    checkWrite(isInside(x, y, m_bitsPerPixel) && isInside(x + count - 1, y, m_bitsPerPixel));
    forEachPiece(y, x, count, true, [&](std::byte* line, int index, int, int piece) {
        m_copier->fill(line, index, pixel.value, piece);
    });
}

// --- cells

void ImageContext::acquireCell(int tileRow, int tileColumn, void*& data) {
    if (m_heldCell) throw new ImageContextException("Tile Already Allocated", 0);
    if (!m_tiled) {
        data = m_image ? m_image->data() : nullptr;
        return;
    }
    int rows = 0, columns = 0;
    m_tiled->tileGrid(rows, columns);
    if (tileRow < 0 || tileRow >= rows || tileColumn < 0 || tileColumn >= columns)
        throw new ImageContextException("Out of bounds request", 2);
    if (m_writable) releaseCells();
    m_heldPixels.resize(m_tiled->tileBytes());
    const TilePosition position{tileRow, tileColumn};
    m_tiled->lockCell(position);
    {
        const auto lock = lockTiles();
        m_heldCell = position;
    }
    try {
        m_tiled->readTileRow(tileRow, tileColumn, 1, m_heldPixels.data());
    } catch (...) {
        releaseCell();
        throw;
    }
    if (m_tiled->isBlank(position)) {
        const Size2i side = m_tiled->tileSize();
        m_copier->fill(m_heldPixels.data(), 0, m_outside.value, side.width * side.height);
    }
    data = m_heldPixels.data();
}

void ImageContext::releaseCell() {
    const auto lock = lockTiles();
    if (m_heldCell) m_tiled->unlockCell(*m_heldCell);
    m_heldCell.reset();
}

bool ImageContext::commitCell() {
    if (!m_heldCell) return true;
    if (!m_writable) checkWrite(true);
    const TilePosition position = *m_heldCell;
    releaseCell();
    releaseCells(); // pixels that were put meanwhile do not outlive the cell
    m_tiled->writeTile(position, m_heldPixels.data());
    return true;
}

bool ImageContext::isCellAllocated(int tileRow, int tileColumn) const {
    int rows = 0, columns = 0;
    if (m_image) m_image->tileGrid(rows, columns);
    if (tileRow < 0 || tileRow >= rows || tileColumn < 0 || tileColumn >= columns) return false;
    return !m_tiled || !m_tiled->isBlank({tileRow, tileColumn});
}

std::unique_ptr<CellRequestor> ImageContext::createCellRequestor(int n) {
    return n < 2 || n > 10 ? nullptr : std::make_unique<CellRequestor>(*this, n);
}

bool CellRequestor::requestCells(const Size2i& centre, void* pixels) {
    auto* target = static_cast<std::uint8_t*>(pixels);
    const std::size_t bytes = std::max(1u, m_context.m_bitsPerPixel / 8);
    const int before = (m_side - 1) / 2;
    for (int y = centre.height - before; y < centre.height - before + m_side; ++y)
        for (int x = centre.width - before; x < centre.width - before + m_side; ++x, target += bytes)
            std::memcpy(target, m_context.getPixel(x, y).value, bytes);
    return true;
}

} // namespace Pictor
