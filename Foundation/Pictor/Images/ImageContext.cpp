/*
 * Turns pixel coordinates into spans of bytes, which lie directly in the buffer of a static image
 * or in a cached copy of a tile. Single pixels and rows take the same path: test the region, enter
 * withTiles for the lock, and get the bytes from lineAt, which loads a tile if needed and marks it
 * for writing. Changed tiles are stored when they are pushed out or released, and reactors hear of
 * it after the lock is gone. A held cell has its own buffer beside the cache and is written as a
 * whole.
 */
#include "Pictor/Images/ImageContext.h"

#include "Pictor/Images/StaticImage.h"
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Rows/BitRuns.h"
#include "Pictor/Rows/RowOperations.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <bit>

namespace Pictor {

// A static image is writable whatever `access` says, and at least one tile is cached even if none
// is asked for. Positions are found by shifts, so tile side and stride must be powers of two: a
// side of 128 gives 7.
ImageContext::ImageContext(ImageImp& image, const Size2i& size, const Size2i& origin, ContextAccess access,
                           unsigned cacheTiles)
    : m_image(&image), m_tiled(dynamic_cast<TiledImage*>(&image)), m_region(origin, size),
      m_bitsPerPixel(unsigned(image.dataModel()->bitsPerPixel())),
      m_writable(!m_tiled || access == ContextAccess::Write), m_outside(image.clearColor()),
      m_copier(createPixelCopier(image.dataModel()->pixelSizeCode())), m_capacity(std::max(cacheTiles, 1u)) {
    if (!m_tiled) return;
    int rows = 0;
    m_tiled->tileGrid(rows, m_columns);
    m_sidePower = std::countr_zero(unsigned(m_tiled->tileSize().width));
    m_linePower = std::countr_zero(unsigned(m_tiled->tileStride()));
    m_reactor.emplace(image);
}

// A detached context has no image left to write to or sign off from. Otherwise a held cell is
// given up uncommitted, changed tiles are stored, and failures end here because a destructor must
// not throw.
ImageContext::~ImageContext() {
    if (!m_image) return;
    releaseCell();
    try {
        releaseCells();
    } catch (PICTORException* failure) {
        const OwnedPictorException owned(failure); // call releaseCells before, to learn of it
    } catch (const std::exception&) {}
    m_image->removeContext(m_identifier);
}

// Changed tiles are dropped, not stored. With a largest y of -1 no coordinate passes isInside any
// more, so the pixel functions do not reach the null image.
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
    // Happens for either policy, so setOutsidePixel has to be called after this function, not
    // before.
    m_outside = ImagePixel(m_outside.dataType);
}

const ImagePixel& ImageContext::outsidePixel() const {
    if (m_throwOutside) throw new ImageContextException("Out of bounds request", ContextFailure::OutOfBounds);
    return m_outside;
}

void ImageContext::checkWrite(bool isInside) const {
    if (!isInside) throw new ImageContextException("Out of bounds request", ContextFailure::OutOfBounds);
    if (!m_writable)
        throw new ImageContextException("Attempted Write with a ReadOnly Context", ContextFailure::ReadOnly);
}

// --- tiles

// The image row from byte `at` on, as far as its tile goes.
ImageContext::Line ImageContext::lineAt(int y, std::size_t at, bool forWriting) {
    if (!m_tiled) {
        const auto& image = static_cast<const StaticImage&>(*m_image);
        return Line(image.row(y), std::size_t(image.rowStride())).subspan(at);
    }
    const TilePosition position{y >> m_sidePower, int(at >> m_linePower)};
    CachedTile& tile = cached(position);
    tile.isDirty |= forWriting;
    const std::size_t lineBytes = std::size_t(1) << m_linePower;
    const std::size_t line = std::size_t(y) & ((std::size_t(1) << m_sidePower) - 1);
    return Line(&tile.pixels[line << m_linePower], lineBytes).subspan(at & (lineBytes - 1));
}

ImageContext::CachedTile& ImageContext::cached(TilePosition position) {
    const auto [row, column] = position;
    const std::size_t index = std::size_t(row) * std::size_t(m_columns) + std::size_t(column);
    if (!m_last || m_last->position != position) {
        const auto found = m_cache.find(index);
        m_last = found != m_cache.end() ? found->second.get() : nullptr;
    }
    if (m_last) {
        // A clean tile that was changed elsewhere is read again. A dirty one is kept, as reading
        // it would lose what was put into it.
        if (!m_last->isDirty && m_reactor->isModified(row, column)) load(*m_last);
        return *m_last;
    }
    // Loaded before the ring or the map is touched, so a failed read leaves the cache as it was.
    auto tile = std::make_unique<CachedTile>(CachedTile{position, {}});
    load(*tile);
    if (m_ring.size() < m_capacity) {
        m_ring.push_back(index);
    } else {
        // The tile loaded first goes first, however recently it was used. It is stored before it
        // is erased, so if storing fails it stays in the cache with its changes.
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
        Pause(const TiledImage* image, TilePosition cell) : m_image(image), m_cell(cell) {
            if (m_image) m_image->unlockCell(m_cell);
        }
        ~Pause() {
            if (m_image) m_image->lockCell(m_cell);
        }
        const TiledImage* const m_image;
        const TilePosition m_cell;
    } const pause(m_heldCell == tile.position ? m_tiled : nullptr, tile.position);
    m_tiled->storeTile(tile.position, tile.pixels.data());
    // Tells withTiles to notify the reactors once the lock is released. The tile turns clean only
    // after storeTile has succeeded.
    m_hasStored = true;
    tile.isDirty = false;
}

void ImageContext::notifyOfStoredTiles() { m_tiled->notifyOfStoredTiles(); }

void ImageContext::releaseCells() {
    storeCells();
    if (m_tiled) notifyOfStoredTiles();
}

void ImageContext::storeCells() {
    const auto lock = lockTiles();
    // The cache is emptied only after all tiles are stored; if one fails, the changes not yet
    // stored are still there for another try.
    for (auto& [index, tile] : m_cache) writeBack(*tile);
    m_cache.clear();
    m_ring.clear();
    m_next = 0;
    m_last = nullptr;
}

// --- pixels

bool ImageContext::get1Bit(int x, int y) {
    if (!isInside(x, y, 1)) return outsidePixel().value[0] & 1;
    bool value = false;
    // The highest bit is the leftmost pixel: x = 10 reads byte 1 with mask 0x20.
    withTiles([&] { value = std::to_integer<int>(lineAt(y, std::size_t(x) / 8, false)[0]) & 0x80 >> x % 8; });
    return value;
}

void ImageContext::put1Bit(int x, int y, bool value) {
    checkWrite(isInside(x, y, 1));
    withTiles([&] { setBitRun(lineAt(y, std::size_t(x) / 8, true).data(), value, x % 8, 1); });
}

ImagePixel ImageContext::getPixel(int x, int y) {
    const auto typed = [this](const auto& value) {
        ImagePixel pixel;
        pixel.set(dataType(), value);
        return pixel;
    };
    switch (m_bitsPerPixel) {
    case 1:
        return typed(std::uint8_t(get1Bit(x, y)));
    case 8:
        return typed(get8Bit(x, y));
    case 16:
        return typed(get16Bit(x, y));
    case 32:
        return typed(get32Bit(x, y));
    case 64:
        return typed(get64Bit(x, y));
    default:
        return typed(get128Bit(x, y));
    }
}

void ImageContext::putPixel(int x, int y, const ImagePixel& pixel) {
    switch (m_bitsPerPixel) {
    case 1:
        return put1Bit(x, y, pixel.value[0]);
    case 8:
        return put8Bit(x, y, pixel.value[0]);
    case 16:
        return put16Bit(x, y, pixel.get<std::uint16_t>());
    case 32:
        return put32Bit(x, y, pixel.get<std::uint32_t>());
    case 64:
        return put64Bit(x, y, pixel.get<std::uint64_t>());
    default:
        return put128Bit(x, y, pixel.get<Pixel128>());
    }
}

// Calls visit (line of a tile, index of a pixel in it, index in the row of the caller, number of pixels).
template <class Visit>
void ImageContext::forEachPiece(int y, int x, int count, bool forWriting, Visit visit) {
    // The whole run goes under one lock. On an 8-bit image with lines of 128 bytes, 200 pixels
    // from x = 100 come as pieces of 28, 128 and 44. Each piece must be finished before the next
    // lineAt, which may push its tile out.
    withTiles([&] {
        for (int done = 0; done < count;) {
            const Line line = lineAt(y, std::size_t(x + done) * m_bitsPerPixel / 8, forWriting);
            const int index = m_bitsPerPixel == 1 ? (x + done) % 8 : 0;
            const int piece = std::min(count - done, int(line.size() * 8 / m_bitsPerPixel) - index);
            visit(line.data(), index, done, piece);
            done += piece;
        }
    });
}

void ImageContext::getRow(int y, int x, int count, void* pixels) {
    // All or nothing: if either end is outside, the whole row gets the outside pixel, or the call
    // throws, depending on the policy.
    const bool isWhole = isInside(x, y, m_bitsPerPixel) && isInside(x + count - 1, y, m_bitsPerPixel);
    if (!isWhole) return m_copier->fill(pixels, 0, outsidePixel().value, count);
    forEachPiece(y, x, count, false, [&](std::byte* line, int index, int done, int piece) {
        m_copier->copy(pixels, done, line, index, piece);
    });
}

void ImageContext::putRow(int y, int x, int count, const void* pixels) {
    if (!m_writable) checkWrite(true);
    // Unlike getRow, this cuts to the region. With columns 0 to 99, 20 pixels from x = -5 become
    // columns 0 to 14, taken from index 5 of the source. A run wholly beside the region gives a
    // count below one and writes nothing.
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
    // Does not cut, and throws under either out-of-bounds policy.
    checkWrite(isInside(x, y, m_bitsPerPixel) && isInside(x + count - 1, y, m_bitsPerPixel));
    forEachPiece(y, x, count, true, [&](std::byte* line, int index, int, int piece) {
        m_copier->fill(line, index, pixel.value, piece);
    });
}

// --- cells

void ImageContext::acquireCell(int tileRow, int tileColumn, void*& data) {
    if (m_heldCell)
        throw new ImageContextException("Tile Already Allocated", ContextFailure::TileAlreadyHeld);
    // For a static image this is the whole buffer, whatever tile is asked for. Nothing counts as
    // held, so release and commit have nothing to do.
    if (!m_tiled) {
        data = m_image ? m_image->data() : nullptr;
        return;
    }
    int rows = 0, columns = 0;
    m_tiled->tileGrid(rows, columns);
    if (tileRow < 0 || tileRow >= rows || tileColumn < 0 || tileColumn >= columns)
        throw new ImageContextException("Out of bounds request", ContextFailure::OutOfBounds);
    // The cell is read from the image, so pixels still waiting in the cache have to be stored
    // first.
    if (m_writable) releaseCells();
    m_heldPixels.resize(std::size_t(m_tiled->tileStride()) * std::size_t(m_tiled->tileSize().height));
    const TilePosition position{tileRow, tileColumn};
    m_tiled->lockCell(position);
    {
        const auto lock = lockTiles();
        m_heldCell = position;
    }
    try {
        m_tiled->readTileRow(tileRow, tileColumn, 1, m_heldPixels.data());
    } catch (...) {
        // Without this a failed read would leave the tile locked.
        releaseCell();
        throw;
    }
    // A blank tile takes the outside pixel, which is the image's clear colour until a caller
    // changes it.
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
    // The position is copied first because this call clears it. The cell must be unlocked before
    // it is written, and cached pixels are stored before writeTile, so where both changed a pixel
    // the cell wins.
    releaseCell();
    releaseCells(); // pixels that were put meanwhile do not outlive the cell
    m_tiled->writeTile(position, m_heldPixels.data());
    return true;
}

bool ImageContext::isCellAllocated(int tileRow, int tileColumn) const {
    int rows = 0, columns = 0;
    // A detached context keeps zero rows and columns here and so answers false.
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
    // An even side reaches one further to the right and down: 4 covers centre - 1 to centre + 2.
    // Pixels outside the region follow the context's policy, so a throw can leave the buffer
    // partly filled.
    const int before = (m_side - 1) / 2;
    for (int y = centre.height - before; y < centre.height - before + m_side; ++y)
        for (int x = centre.width - before; x < centre.width - before + m_side; ++x, target += bytes)
            std::memcpy(target, m_context.getPixel(x, y).value, bytes);
    return true;
}

} // namespace Pictor
