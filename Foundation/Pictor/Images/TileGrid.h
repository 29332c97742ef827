// The tiles of a tiled image: where each one's pixels lie, who shares them, and who may touch them now.
// Copies of an image share their tiles; a tile that is written gets pixels of its own first.
#pragma once

#include "Pictor/Session/Paging.h"

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <vector>

namespace Pictor {

struct TilePosition {
    int row = 0;
    int column = 0;
};

// A line of neighbouring tiles, to the right or downwards.
struct TileRun {
    TilePosition first;
    int count = 1;
    bool downwards = false;
    TilePosition at(int index) const {
        return downwards ? TilePosition{first.row + index, first.column}
                         : TilePosition{first.row, first.column + index};
    }
};

// The pixels of one tile, held by each grid that shows them.
struct Tile {
    PagingSystemInterface* paging = nullptr; // none until the first write
    PageVolume volume = 0;
    PageId page = 0;
    std::atomic<std::int32_t> shareCount{1};
    bool blank = true; // reads as the clear colour
};

class TileGrid {
public:
    TileGrid() = default;
    TileGrid(const TileGrid&) = delete;
    TileGrid& operator=(const TileGrid&) = delete;
    ~TileGrid() { release(); }

    // Blank tiles, or those of a page source when there is one.
    void build(int rows, int columns, std::size_t tileBytes, PagingSystemInterface* source = nullptr,
               PageVolume sourceVolume = 0);
    void share(TileGrid& other);
    void release() noexcept;

    int rows() const { return m_rows; }
    int columns() const { return m_columns; }
    std::size_t tileBytes() const { return m_tileBytes; }

    // Readers share a tile, a writer has all the tiles of its run for itself. A run is taken at once or not
    // at all, so that runs that cross cannot wait for each other.
    void lockRead(const TileRun&);
    void unlockRead(const TileRun&);
    void lockWrite(const TileRun&);
    void unlockWrite(const TileRun&);

    // The caller holds the lock of the run. Reading skips blank tiles; `isBlank` tells them.
    bool isBlank(TilePosition position) const { return tile(position)->blank; }
    void read(const TileRun&, void* data) const;
    // Takes effect for all tiles of the run when every byte is written; an exception leaves shared and blank
    // tiles as they were.
    void write(const TileRun&, const void* data);
    void makeBlank(TilePosition);
    // Moves a tile from this paging system into the paging manager, through the buffer of a tile's size.
    void detach(TilePosition, const PagingSystemInterface& source, void* buffer);

private:
    Tile* tile(TilePosition position) const {
        return m_tiles[std::size_t(position.row) * std::size_t(m_columns) + std::size_t(position.column)];
    }

    std::vector<Tile*> m_tiles;
    std::vector<std::int32_t> m_holders; // readers of each tile; -1: a writer
    std::mutex m_mutex;
    std::condition_variable m_released;
    int m_waiting = 0;
    int m_rows = 0;
    int m_columns = 0;
    std::size_t m_tileBytes = 0;
    PageVolume m_ownVolume = -1; // in the paging manager, for tiles written through this grid
};

} // namespace Pictor
