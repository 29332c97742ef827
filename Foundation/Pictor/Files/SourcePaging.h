// Paging systems that serve the tiles of an image from its own file, so that opening a large file reads
// nothing. Their pages are read only: a tile that is written moves into the paging manager.
#pragma once

#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Session/Paging.h"

#include <mutex>
#include <vector>

namespace Pictor {

// The tiles of one image. Its address is the volume; it ends with the last page in use.
class PageSource {
public:
    PageSource(const FileReadDescriptor&, TilingPolicy tilingPolicy);
    virtual ~PageSource() = default;
    PageSource(const PageSource&) = delete;
    PageSource& operator=(const PageSource&) = delete;

    PageVolume volume() const { return reinterpret_cast<PageVolume>(this); }
    int rows() const { return m_rows; }
    int columns() const { return m_columns; }

protected:
    friend class SourcePagingSystem;
    // A run of tiles of one row, under the source's lock.
    virtual void load(int row, int firstColumn, int count, std::byte* buffer) = 0;

    FileReadDescriptor m_descriptor; // a copy of its own: other threads read the same file
    Size2i m_size;
    int m_side = 0;
    int m_rows = 0;
    int m_columns = 0;
    int m_bitsPerPixel = 0;
    std::size_t m_lineBytes = 0;
    std::size_t m_tileBytes = 0;

private:
    std::mutex m_mutex;
    std::vector<bool> m_inUse;
    std::size_t m_inUseCount = 0;
};

class SourcePagingSystem : public PagingSystemInterface {
public:
    bool isValidPage(PageVolume) const override { return false; }
    PageId pageId(PageVolume, int row, unsigned column) override;
    void releasePage(PageVolume, PageId) override;
    void readPages(PageVolume, int count, const PageId* pages, void* buffer) override;
    void writePages(PageVolume, const PageId*, int, const void*) override {}
};

// For files that store the very tiles that the image uses.
class DirectReadPagingSystem : public SourcePagingSystem {
public:
    PageSource* createPageSource(const FileReadDescriptor&, TilingPolicy tilingPolicy);
};

// For files that deliver regions. Loaded tiles may be stored in the paging manager, when reading a region
// again costs more than a temporary file.
class DelayLoadPageSystem : public SourcePagingSystem {
public:
    explicit DelayLoadPageSystem(TemporaryFilePagingSystemInterface& store) : m_store(store) {}
    PageSource* createPageSource(const FileReadDescriptor&, TilingPolicy tilingPolicy, bool store);

private:
    TemporaryFilePagingSystemInterface& m_store;
};

} // namespace Pictor
