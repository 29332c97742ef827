#include "Pictor/Images/TileGrid.h"

#include "Pictor/Session/Allocators.h"
#include "Pictor/Session/Session.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <new>
#include <utility>

namespace Pictor {

// What one pixel, or several of the same color, have in 16 bytes.
using ColorPattern = std::array<std::byte, 16>;

// The pixels of one tile, held by each grid that shows them. They change only under the lock of the one grid
// that holds them alone. A tile of one color takes no page.
struct Tile {
    PagingSystemInterface* paging = nullptr; // none before the first write, and for one color
    PageVolume volume = -1;
    PageId page = -1;
    ColorPattern color = {}; // when neither blank nor paged
    std::atomic<std::int32_t> holders{1};
    bool isBlank = true;

    bool isShared() const { return holders.load(std::memory_order_acquire) > 1; }
};

// Where a tile is going to be written: its own page, or a new one that it takes over when the write has
// succeeded. Nowhere for one color.
struct TileGrid::Target {
    PagingSystemInterface* paging;
    PageVolume volume;
    PageId page;
    bool isNew;
};

namespace {

// One allocator serves the tiles of all images.
FixedBlockAllocatorInterface* g_records = nullptr;

class TileAllocatorCleanup : public GlobalCleanupInterface {
    void cleanup() override {
        delete g_records;
        g_records = nullptr;
    }
};

bool isOneColor(const std::byte* tile, std::size_t bytes) {
    return bytes % sizeof(ColorPattern) == 0 &&
           std::memcmp(tile, tile + sizeof(ColorPattern), bytes - sizeof(ColorPattern)) == 0;
}

void fillWith(const ColorPattern& color, std::byte* tile, std::size_t bytes) {
    for (std::size_t at = 0; at < bytes; at += sizeof color)
        std::memcpy(tile + at, color.data(), sizeof color);
}

FixedBlockAllocatorInterface& recordAllocator() {
    PICTORSession& session = PICTORSession::instance();
    const std::lock_guard lock(session.creationLock());
    if (!g_records) {
        session.fixedBlockAllocator(sizeof(Tile), g_records);
        session.addCleanup(std::make_unique<TileAllocatorCleanup>());
    }
    return *g_records;
}

} // namespace

Tile* TileGrid::newTile() const {
    if (void* const block = m_records->allocateBlock()) return new (block) Tile;
    throw std::bad_alloc();
}

void TileGrid::drop(Tile* tile) const noexcept {
    if (tile->holders.fetch_sub(1, std::memory_order_acq_rel) > 1) return;
    if (tile->paging) tile->paging->releasePage(tile->volume, tile->page);
    void* block = tile;
    m_records->free(block);
}

void TileGrid::build(int rows, int columns, std::size_t tileBytes, PagingSystemInterface* source,
                     PageVolume sourceVolume) {
    m_records = &recordAllocator();
    const std::size_t count = std::size_t(rows) * std::size_t(columns);
    m_holders.assign(count, 0);
    m_tiles.reserve(count);
    m_rows = rows;
    m_columns = columns;
    m_tileBytes = tileBytes;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            Tile* const tile = m_tiles.emplace_back(newTile());
            if (!source) continue;
            tile->page = source->pageId(sourceVolume, row, unsigned(column));
            tile->volume = sourceVolume;
            tile->paging = source;
            tile->isBlank = false;
        }
}

void TileGrid::share(TileGrid& other) {
    m_records = other.m_records;
    m_rows = other.m_rows;
    m_columns = other.m_columns;
    m_tileBytes = other.m_tileBytes;
    m_holders.assign(other.m_tiles.size(), 0);
    m_tiles.reserve(other.m_tiles.size());
    for (int row = 0; row < m_rows; ++row) {
        const TileRun run{{row, 0}, m_columns};
        const TileLock lock(other, run, false);
        for (int column = 0; column < m_columns; ++column) {
            Tile& tile = other.tile({row, column});
            tile.holders.fetch_add(1, std::memory_order_relaxed);
            m_tiles.push_back(&tile);
        }
    }
}

void TileGrid::release() noexcept {
    for (Tile* const tile : m_tiles) drop(tile);
    m_tiles.clear();
    m_rows = m_columns = 0;
}

void TileGrid::lock(const TileRun& run, bool forWriting) {
    std::unique_lock lock(m_mutex);
    const auto isFree = [&] {
        for (int i = 0; i < run.count; ++i) {
            const std::int32_t holders = m_holders[indexOf(run.at(i))];
            if (forWriting ? holders != 0 : holders < 0) return false;
        }
        return true;
    };
    ++m_waiting;
    m_released.wait(lock, isFree);
    --m_waiting;
    for (int i = 0; i < run.count; ++i) m_holders[indexOf(run.at(i))] += forWriting ? -1 : 1;
}

void TileGrid::unlock(const TileRun& run, bool forWriting) {
    const std::lock_guard lock(m_mutex);
    for (int i = 0; i < run.count; ++i) m_holders[indexOf(run.at(i))] += forWriting ? 1 : -1;
    if (m_waiting) m_released.notify_all();
}

bool TileGrid::isBlank(TilePosition position) const { return tile(position).isBlank; }

bool TileGrid::isPagedBy(TilePosition position, const PagingSystemInterface& system) const {
    return tile(position).paging == &system;
}

void TileGrid::read(const TileRun& run, void* data) const {
    std::vector<PageId> pages;
    for (int first = 0, end; first < run.count; first = end) {
        const Tile& start = tile(run.at(first));
        end = first + 1;
        if (start.isBlank) continue;
        std::byte* const target = static_cast<std::byte*>(data) + std::size_t(first) * m_tileBytes;
        if (!start.paging) {
            fillWith(start.color, target, m_tileBytes);
            continue;
        }
        pages.assign(1, start.page);
        for (; end < run.count; ++end) {
            const Tile& next = tile(run.at(end));
            if (next.isBlank || next.paging != start.paging || next.volume != start.volume) break;
            pages.push_back(next.page);
        }
        start.paging->readPages(start.volume, end - first, pages.data(), target);
    }
}

TileGrid::Target TileGrid::targetOf(TilePosition position, bool isShared) const {
    const Tile& old = tile(position);
    if (!isShared && old.paging && old.paging->isValidPage(old.volume))
        return {old.paging, old.volume, old.page, false};
    TemporaryFilePagingSystemInterface& manager = PICTORSession::instance().pagingSystem();
    const PageVolume volume = manager.createVolume(m_tileBytes);
    return {&manager, volume, manager.pageId(volume, position.row, unsigned(position.column)), true};
}

void TileGrid::write(const TileRun& run, const void* data) {
    const auto pixelsOf = [&](std::size_t index) {
        return static_cast<const std::byte*>(data) + index * m_tileBytes;
    };
    std::vector<Target> targets;
    std::vector<Tile*> replacements(std::size_t(run.count), nullptr);
    targets.reserve(std::size_t(run.count));
    try {
        for (int i = 0; i < run.count; ++i) {
            // Asked once: another holder may let go of the tile meanwhile.
            const bool isShared = tile(run.at(i)).isShared();
            if (isShared) replacements[std::size_t(i)] = newTile();
            targets.push_back(isOneColor(pixelsOf(std::size_t(i)), m_tileBytes)
                                  ? Target{.paging = nullptr, .volume = -1, .page = -1, .isNew = true}
                                  : targetOf(run.at(i), isShared));
        }
        std::vector<PageId> pages;
        for (std::size_t first = 0, end; first < targets.size(); first = end) {
            pages.clear();
            for (end = first; end < targets.size() && targets[end].paging == targets[first].paging &&
                              targets[end].volume == targets[first].volume;
                 ++end)
                pages.push_back(targets[end].page);
            if (targets[first].paging)
                targets[first].paging->writePages(targets[first].volume, pages.data(), int(end - first),
                                                  pixelsOf(first));
        }
    } catch (...) {
        for (Tile* const replacement : replacements)
            if (replacement) drop(replacement);
        for (const Target& target : targets)
            if (target.isNew && target.paging) target.paging->releasePage(target.volume, target.page);
        throw;
    }
    for (int i = 0; i < run.count; ++i) {
        const Target& target = targets[std::size_t(i)];
        Tile*& tile = m_tiles[indexOf(run.at(i))];
        if (Tile* const replacement = replacements[std::size_t(i)]) {
            drop(std::exchange(tile, replacement));
        } else if (target.isNew && tile->paging) {
            tile->paging->releasePage(tile->volume, tile->page);
        }
        tile->paging = target.paging;
        tile->volume = target.volume;
        tile->page = target.page;
        if (!target.paging) std::memcpy(tile->color.data(), pixelsOf(std::size_t(i)), sizeof tile->color);
        tile->isBlank = false;
    }
}

void TileGrid::makeBlank(TilePosition position) {
    drop(std::exchange(m_tiles[indexOf(position)], newTile()));
}

} // namespace Pictor
