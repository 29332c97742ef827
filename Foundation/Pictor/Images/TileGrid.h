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

class FixedBlockAllocatorInterface;
struct Tile;

struct TilePosition {
    int row = 0;
    int column = 0;

    bool operator==(const TilePosition&) const = default;
};

// A line of neighbouring tiles, to the right or downwards.
struct TileRun {
    TilePosition first;
    int count = 1;
    bool isColumn = false;
    TilePosition at(int index) const {
        return isColumn ? TilePosition{first.row + index, first.column}
                        : TilePosition{first.row, first.column + index};
    }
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

    // Readers share a tile, a writer has it for itself. The tiles of a run are taken all at once, so that
    // runs that cross never wait for each other.
    void lock(const TileRun&, bool forWriting);
    void unlock(const TileRun&, bool forWriting);

    // The caller holds the lock of the run.
    bool isBlank(TilePosition position) const;
    bool isPagedBy(TilePosition, const PagingSystemInterface&) const;
    // Leaves the buffers of blank tiles as they are.
    void read(const TileRun&, void* data) const;
    // Takes effect when all tiles are written. An exception leaves those as they were that were shared, blank
    // or in the image's file.
    void write(const TileRun&, const void* data);
    void makeBlank(TilePosition);

private:
    struct Target;

    std::size_t indexOf(TilePosition position) const {
        return std::size_t(position.row) * std::size_t(m_columns) + std::size_t(position.column);
    }
    Tile& tile(TilePosition position) const { return *m_tiles[indexOf(position)]; }
    Tile* newTile() const;
    void drop(Tile*) const noexcept;
    Target targetOf(TilePosition, bool isShared) const;

    FixedBlockAllocatorInterface* m_records = nullptr;
    std::vector<Tile*> m_tiles;
    int m_rows = 0;
    int m_columns = 0;
    std::size_t m_tileBytes = 0;

    std::mutex m_mutex;
    std::condition_variable m_released;
    int m_waiting = 0;
    std::vector<std::int32_t> m_holders; // readers of each tile; -1: a writer
};

class TileLock {
public:
    TileLock(TileGrid& grid, const TileRun& run, bool forWriting)
        : m_grid(grid), m_run(run), m_forWriting(forWriting) {
        m_grid.lock(m_run, m_forWriting);
    }
    ~TileLock() { m_grid.unlock(m_run, m_forWriting); }
    TileLock(const TileLock&) = delete;
    TileLock& operator=(const TileLock&) = delete;

private:
    TileGrid& m_grid;
    const TileRun m_run;
    const bool m_forWriting;
};

} // namespace Pictor
