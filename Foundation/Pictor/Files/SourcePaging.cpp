/*
 * Turns page numbers into tiles of an image file. A page is numbered row * columns + column, and a
 * read splits the wanted pages into runs of neighbours within one tile row and passes each run to
 * the source's load. One kind of source asks the codec for single tiles; the other reads regions,
 * cuts them into tiles and may keep these in a temporary store. Marking, loading and releasing
 * pages take the source's lock, and the release of the last page in use deletes the source.
 */
#include "Pictor/Files/SourcePaging.h"

#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/PagingManager.h"
#include "Pictor/Session/Session.h"

#include <algorithm>
#include <cstring>

namespace Pictor {

namespace {

// The volume must stem from PageSource::volume, and the source must not have ended yet.
PageSource& sourceOf(PageVolume volume) { return *reinterpret_cast<PageSource*>(volume); }

class DirectReadPageSource : public PageSource {
public:
    using PageSource::PageSource;

private:
    void load(int row, int firstColumn, int count, std::byte* buffer) override {
        // A tile that cannot be read is noted as damage and does not stop the run, so the caller
        // still gets its other tiles. Each tile is cleared first, so bytes that the reader leaves
        // alone are zero.
        DirectTileReadInterface* const reader = m_descriptor.tileReader();
        for (int i = 0; i < count; ++i, buffer += m_tileBytes) {
            std::memset(buffer, 0, m_tileBytes);
            if (!reader || !reader->readTile(row, firstColumn + i, reinterpret_cast<unsigned char*>(buffer)))
                m_descriptor.noteDamage();
        }
    }
};

// With a store, a tile comes from the file until it has been kept, then from the store. Without
// one, every load goes to the file.
class DelayLoadPageSource : public PageSource {
public:
    DelayLoadPageSource(const FileReadDescriptor& descriptor, TilingPolicy tilingPolicy,
                        TemporaryFilePagingSystemInterface* store)
        : PageSource(descriptor, tilingPolicy), m_store(store) {
        // Without a store m_stored stays empty: the destructor then has nothing to release, and
        // load must branch off before it indexes the vector.
        if (!store) return;
        m_storeVolume = store->createVolume(m_tileBytes);
        m_stored.assign(std::size_t(rows()) * std::size_t(columns()), -1);
    }
    ~DelayLoadPageSource() override {
        for (const PageId page : m_stored)
            if (page != -1) m_store->releasePage(m_storeVolume, page);
    }

private:
    void load(int row, int firstColumn, int count, std::byte* buffer) override {
        if (!m_store) return loadFromFile(row, firstColumn, count, buffer);
        const auto stored = m_stored.begin() + std::ptrdiff_t(row) * columns() + firstColumn;
        // Splits the run where stored and unstored tiles meet, so each part is one request. For
        // two stored tiles followed by three others, the store reads 2 pages and the file delivers
        // one region 3 tiles wide.
        for (int first = 0, end; first < count; first = end) {
            const bool isStored = stored[first] != -1;
            end = first + 1;
            while (end < count && (stored[end] != -1) == isStored) ++end;
            std::byte* const target = buffer + std::size_t(first) * m_tileBytes;
            if (isStored) {
                m_store->readPages(m_storeVolume, end - first, &stored[first], target);
            } else {
                loadFromFile(row, firstColumn + first, end - first, target);
                keep(row, firstColumn + first, end - first, target);
            }
        }
    }

    void keep(int row, int firstColumn, int count, const std::byte* buffer) {
        if (m_isFull) return;
        std::vector<PageId> pages;
        for (int i = 0; i < count; ++i)
            pages.push_back(m_store->pageId(m_storeVolume, row, unsigned(firstColumn + i)));
        // A failed write only ends the caching. The pages claimed for this run are given back and
        // m_stored keeps its -1 for them, so these tiles are read from the file again; tiles
        // stored earlier remain in use.
        try {
            m_store->writePages(m_storeVolume, pages.data(), count, buffer);
        } catch (PICTORException* failure) {
            // Nothing is lost: the tiles are still in the image's file.
            const OwnedPictorException owned(failure);
            m_isFull = true;
            for (const PageId page : pages) m_store->releasePage(m_storeVolume, page);
            return;
        }
        std::copy(pages.begin(), pages.end(),
                  m_stored.begin() + std::ptrdiff_t(row) * columns() + firstColumn);
    }

    void loadFromFile(int row, int firstColumn, int count, std::byte* buffer) {
        const Size2i origin{firstColumn * m_side, row * m_side};
        // The region is clipped to the image. With a side of 256 and an image 300 wide, two tiles
        // ask for min(512, 300) = 300 columns.
        const Size2i size{std::min(count * m_side, m_size.width - origin.width),
                          std::min(m_side, m_size.height - origin.height)};
        const RowProviderPtr rows = m_descriptor.regionRowProvider(size, origin);
        if (!rows)
            throw new ImageException("Reading tiles from the image file failed",
                                     ImageFailure::SourceUnreadable);
        // Tiles at the right and lower edge are only partly covered by the region, so the rest of
        // them has to be zero.
        std::memset(buffer, 0, std::size_t(count) * m_tileBytes);
        DataBuffer line(int(rows->rowBytes()));
        const std::size_t usedBytes = (std::size_t(size.width) * std::size_t(m_bitsPerPixel) + 7) / 8;
        for (int y = 0; y < size.height; ++y) {
            rows->nextRow(line);
            // Deals one image row out to the tiles side by side. With 300 used bytes and 256 bytes
            // per tile line, the first tile gets 256 and the second min(256, 44) = 44.
            for (std::size_t tile = 0, at = 0; at < usedBytes; ++tile, at += m_lineBytes)
                std::memcpy(buffer + tile * m_tileBytes + std::size_t(y) * m_lineBytes, line.data() + at,
                            std::min(m_lineBytes, usedBytes - at));
        }
    }

    TemporaryFilePagingSystemInterface* const m_store;
    PageVolume m_storeVolume = 0;
    bool m_isFull = false;
    std::vector<PageId> m_stored; // the page of each tile in the store, -1 for none
};

} // namespace

PageSource::PageSource(const FileReadDescriptor& descriptor, TilingPolicy tilingPolicy)
    : m_descriptor(descriptor), m_size(descriptor.size()) {
    // Both results go to m_side because tiles are treated as squares.
    tileSizeForPolicy(tilingPolicy, m_side, m_side);
    m_bitsPerPixel = descriptor.dataModel()->bitsPerPixel();
    // Rounds up so that a partial tile counts: 300 pixels at a side of 256 give (300 + 255) / 256
    // = 2.
    m_rows = (m_size.height + m_side - 1) / m_side;
    m_columns = (m_size.width + m_side - 1) / m_side;
    m_lineBytes = alignedRowBytes(m_side, descriptor.dataModel()->pixelSizeCode());
    m_tileBytes = m_lineBytes * std::size_t(m_side);
    m_inUse.resize(std::size_t(m_rows) * std::size_t(m_columns));
}

PageId SourcePagingSystem::pageId(PageVolume volume, int row, unsigned column) {
    PageSource& source = sourceOf(volume);
    const std::lock_guard lock(source.m_mutex);
    const std::size_t index = std::size_t(row) * std::size_t(source.m_columns) + column;
    // A page is counted once however often it is asked for, so a single release frees it.
    if (!source.m_inUse[index]) ++source.m_inUseCount;
    source.m_inUse[index] = true;
    return PageId(index);
}

void SourcePagingSystem::releasePage(PageVolume volume, PageId page) {
    PageSource& source = sourceOf(volume);
    {
        // The lock is a member of the source, so it has to be let go before the source is deleted.
        // Releasing a page that is not in use changes nothing, which keeps the count right.
        const std::lock_guard lock(source.m_mutex);
        if (!source.m_inUse[std::size_t(page)]) return;
        source.m_inUse[std::size_t(page)] = false;
        if (--source.m_inUseCount) return;
    }
    delete &source;
}

void SourcePagingSystem::readPages(PageVolume volume, int count, const PageId* pages, void* buffer) {
    PageSource& source = sourceOf(volume);
    const std::lock_guard lock(source.m_mutex);
    auto* target = static_cast<std::byte*>(buffer);
    for (int first = 0, end; first < count; first = end) {
        const int row = int(pages[first] / source.m_columns);
        // A run also ends with its tile row. With 5 columns, pages 3, 4, 5 become columns 3 and 4
        // of row 0, then column 0 of row 1.
        end = first + 1;
        while (end < count && pages[end] == pages[end - 1] + 1 && pages[end] / source.m_columns == row) ++end;
        source.load(row, int(pages[first] % source.m_columns), end - first, target);
        target += std::size_t(end - first) * source.m_tileBytes;
    }
}

PageSource* DirectReadPagingSystem::createPageSource(const FileReadDescriptor& descriptor,
                                                     TilingPolicy tilingPolicy) {
    // The caller gets a bare pointer because the source deletes itself with its last page.
    return new DirectReadPageSource(descriptor, tilingPolicy);
}

PageSource* DelayLoadPageSystem::createPageSource(const FileReadDescriptor& descriptor,
                                                  TilingPolicy tilingPolicy, bool store) {
    return new DelayLoadPageSource(descriptor, tilingPolicy, store ? &m_store : nullptr);
}

DelayLoadPageSystem& PICTORSession::delayLoadPageSystem() {
    const std::lock_guard lock(m_creationLock);
    // Made on first use, under the lock so that two threads cannot both create it. It keeps a
    // reference to the paging manager, which must outlive it.
    if (!m_delayLoad) m_delayLoad = std::make_unique<DelayLoadPageSystem>(*m_pagingManager);
    return *m_delayLoad;
}

DirectReadPagingSystem& PICTORSession::directReadPagingSystem() {
    const std::lock_guard lock(m_creationLock);
    if (!m_directRead) m_directRead = std::make_unique<DirectReadPagingSystem>();
    return *m_directRead;
}

} // namespace Pictor
