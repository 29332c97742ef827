// Random access to the pixels of a region of an image: single pixels in any width, pieces of rows, whole
// tiles. A context over a tiled image caches some tiles, so that neighbouring reads cost one tile; what is
// written reaches the image when a tile leaves the cache, at the latest when the context is deleted. Call
// `releaseCells` before another context writes to the same tiles, and to learn that the disk is full. One
// thread uses a context at a time; others may read and change the image meanwhile.
//
// The get and put functions of a width count x in units of that width: on an 8-bit image, get32Bit (1, y)
// answers the pixels 4 to 7.
#pragma once

#include "Pictor/Images/ImageRep.h"
#include "Pictor/Images/Reactors.h"
#include "Pictor/Images/TileGrid.h"
#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Pixels/Geometry.h"
#include "Pictor/Session/Session.h"

#include <array>
#include <cstring>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

namespace Pictor {

class ImageImp;
class PixelCopier;
class TiledImage;

class CellRequestor;

class ImageContext : public HeapOperators {
public:
    using Pixel128 = std::array<std::uint64_t, 2>;

    // For images, which test the region first.
    ImageContext(ImageImp&, const Size2i& size, const Size2i& origin, ContextAccess access,
                 unsigned cacheTiles);
    ~ImageContext();
    ImageContext(const ImageContext&) = delete;
    ImageContext& operator=(const ImageContext&) = delete;
    void setContextIdentifier(unsigned identifier) { m_identifier = identifier; }
    bool isWritable() const { return m_writable; }
    // The image is going: the region is empty from now on.
    void detach() noexcept;

    PixelType dataType() const { return m_outside.dataType; }
    // Whether a read outside the region throws, as at first, or answers the outside pixel, which this sets to
    // zero.
    void setOutOfBoundsPolicy(bool throwOutside);
    void setOutsidePixel(const ImagePixel& pixel) { m_outside = pixel; }

    bool get1Bit(int x, int y);
    std::uint8_t get8Bit(int x, int y) { return get<std::uint8_t>(x, y); }
    std::uint16_t get16Bit(int x, int y) { return get<std::uint16_t>(x, y); }
    std::uint32_t get32Bit(int x, int y) { return get<std::uint32_t>(x, y); }
    std::uint64_t get64Bit(int x, int y) { return get<std::uint64_t>(x, y); }
    Pixel128 get128Bit(int x, int y) { return get<Pixel128>(x, y); }
    void put1Bit(int x, int y, bool value);
    void put8Bit(int x, int y, std::uint8_t value) { put(x, y, value); }
    void put16Bit(int x, int y, std::uint16_t value) { put(x, y, value); }
    void put32Bit(int x, int y, std::uint32_t value) { put(x, y, value); }
    void put64Bit(int x, int y, std::uint64_t value) { put(x, y, value); }
    void put128Bit(int x, int y, const Pixel128& value) { put(x, y, value); }

    // These count in pixels.
    ImagePixel getPixel(int x, int y);
    void putPixel(int x, int y, const ImagePixel&);
    void getRow(int y, int x, int count, void* pixels);
    void putRow(int y, int x, int count, const void* pixels);
    void fillRow(int y, int x, int count, const ImagePixel&);

    // Writes back what was changed, and forgets all tiles.
    void releaseCells();
    // The same, but leaves it to the caller to call `TiledImage::notifyOfStoredTiles`.
    void storeCells();

    // One whole tile in a buffer of the context's. No one writes it until it is released or committed.
    void acquireCell(int tileRow, int tileColumn, void*& data);
    void releaseCell();
    bool commitCell();
    // Whether the tile has pixels of its own.
    bool isCellAllocated(int tileRow, int tileColumn) const;
    // For neighbourhoods of n x n pixels, n from 2 to 10; null for others.
    std::unique_ptr<CellRequestor> createCellRequestor(int n);

private:
    friend class CellRequestor;

    // What is left of an image row in one tile, from some byte on.
    using Line = std::span<std::byte>;
    struct CachedTile {
        TilePosition position;
        std::vector<std::byte> pixels;
        bool isDirty = false;
    };

    template <class Unit> Unit get(int x, int y) {
        Unit value{};
        if (!isInside(x, y, sizeof value * 8)) {
            std::memcpy(&value, outsidePixel().value, sizeof value);
            return value;
        }
        withTiles([&] {
            const Line line = lineAt(y, std::size_t(x) * sizeof value, false);
            copyUnit<sizeof value>(&value, line.data(), line.size());
        });
        return value;
    }
    template <class Unit> void put(int x, int y, const Unit& value) {
        checkWrite(isInside(x, y, sizeof value * 8));
        withTiles([&] {
            const Line line = lineAt(y, std::size_t(x) * sizeof value, true);
            copyUnit<sizeof value>(line.data(), &value, line.size());
        });
    }
    // The last unit of a row may reach past the buffer of a static image.
    template <std::size_t bytes> static void copyUnit(void* target, const void* source, std::size_t room) {
        if (room >= bytes)
            std::memcpy(target, source, bytes);
        else
            std::memcpy(target, source, room);
    }
    std::unique_lock<std::mutex> lockTiles() {
        return m_tiled && m_writable ? std::unique_lock(m_mutex) : std::unique_lock<std::mutex>();
    }
    // Reactors are notified without the lock, since they may read the image.
    template <class Work> void withTiles(Work work) {
        {
            const auto lock = lockTiles();
            work();
            if (!m_hasStored) return;
            m_hasStored = false;
        }
        notifyOfStoredTiles();
    }
    void notifyOfStoredTiles();

    bool isInside(int x, int y, unsigned unitBits) const {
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
    const ImagePixel& outsidePixel() const;
    void checkWrite(bool isInside) const;
    Line lineAt(int y, std::size_t at, bool forWriting);
    CachedTile& cached(TilePosition);
    void load(CachedTile&);
    void writeBack(CachedTile&);
    template <class Visit> void forEachPiece(int y, int x, int count, bool forWriting, Visit);

    ImageImp* m_image;
    TiledImage* m_tiled; // null for a static image
    Rectangle2i m_region;
    const unsigned m_bitsPerPixel;
    const bool m_writable;
    bool m_throwOutside = true;
    ImagePixel m_outside;
    unsigned m_identifier = 0;
    std::unique_ptr<PixelCopier> m_copier;

    // Whoever reads or changes the image makes writable contexts give up their tiles, from any thread.
    std::mutex m_mutex;
    std::unordered_map<std::size_t, std::unique_ptr<CachedTile>> m_cache; // by index in the grid
    std::vector<std::size_t> m_ring; // the cached tiles, oldest at m_next when full
    std::size_t m_capacity;
    std::size_t m_next = 0;
    CachedTile* m_last = nullptr;
    bool m_hasStored = false; // a tile of which no reactor has been notified
    int m_columns = 0;
    // A tile's side, and the bytes of its lines, as powers of two.
    int m_sidePower = 0;
    int m_linePower = 0;
    std::optional<TileModifiedReactor> m_reactor;

    std::optional<TilePosition> m_heldCell;
    std::vector<std::byte> m_heldPixels;
};

// A context is its own representation.
using ImageContextRep = ImageContext;

// Reads square neighbourhoods of pixels.
class CellRequestor {
public:
    CellRequestor(ImageContext& context, int n) : m_context(context), m_side(n) {}
    // Writes the pixels row by row, each in its own width; one byte for one bit.
    bool requestCells(const Size2i& centre, void* pixels);
    Size2i cellSize() const { return {m_side, m_side}; }
    int cellBits() const { return int(m_context.m_bitsPerPixel) * m_side * m_side; }

private:
    ImageContext& m_context;
    const int m_side;
};

} // namespace Pictor
