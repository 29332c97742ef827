// Keeps the tiles of all images in temporary files and grants the tile memory in which they are worked on.
// The session owns one; images reach it as `pagingSystem`, composers and decomposers as `jobManager`.
#pragma once

#include "Pictor/Session/Job.h"
#include "Pictor/Session/Paging.h"
#include "Pictor/Session/RunTime.h"

#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

namespace Pictor {

// One temporary file and the extents of it that are free.
class PagingFile {
public:
    PagingFile(RunTimeInterface&, const FileSpecifier&, std::int64_t size);
    ~PagingFile() { m_runTime.closeFile(m_file); }
    PagingFile(const PagingFile&) = delete;
    PagingFile& operator=(const PagingFile&) = delete;

    bool isOpen() const { return m_file != noFile; }
    FileId file() const { return m_file; }
    // The offset of the first free extent that is large enough.
    std::optional<std::int64_t> allocate(std::int64_t bytes);
    void free(std::int64_t offset, std::int64_t bytes);
    const std::map<std::int64_t, std::int64_t>& freeExtents() const { return m_free; } // offset to size

private:
    // Returns the free extent, offset and size, that the bytes are now a part of.
    std::pair<std::int64_t, std::int64_t> mergeFree(std::int64_t offset, std::int64_t bytes);

    RunTimeInterface& m_runTime;
    FileId m_file = noFile;
    std::map<std::int64_t, std::int64_t> m_free;
};

class TemporaryPagingAndJobManager : public TemporaryFilePagingSystemInterface, public JobManager {
public:
    explicit TemporaryPagingAndJobManager(RunTimeInterface&);
    ~TemporaryPagingAndJobManager() override;

    PageVolume createVolume(std::size_t tileBytes) override { return PageVolume(tileBytes); }
    bool isValidPage(PageVolume) const override { return true; }
    PageId pageId(PageVolume, int row, unsigned column) override;
    void releasePage(PageVolume, PageId) override;
    void readPages(PageVolume, int count, const PageId* pages, void* buffer) override;
    void writePages(PageVolume, const PageId* pages, int count, const void* buffer) override;
    bool addPagingFile(const FileSpecifier&, std::int64_t size) override;
    PagingFileProviderInterface* setPagingFileProvider(PagingFileProviderInterface*) override;

    std::int64_t setTileMemory(int kilobytes) override;
    int tileMemoryKilobytes() const override;
    void registerJob(Job*) override;
    void unregisterJob(Job*) override;
    void requestRows(Job*) override;
    void yieldRows(Job*) override;

private:
    // Where a page lies; in no file before its first write.
    struct Place {
        PagingFile* file = nullptr;
        std::int64_t offset = 0;
    };
    struct Grant {
        void* buffer = nullptr;
        int tiles = 0;
        bool isIdle = false; // given back, but not needed by others yet
    };

    bool place(std::span<const PageId> pages, std::int64_t tileBytes);
    void placeAll(std::span<const PageId> pages, std::int64_t tileBytes);
    template <class Transfer> void forEachRun(PageVolume, std::span<const PageId> pages, Transfer);
    TileHeap& tileHeap();
    bool freeIdleGrants();
    bool grant(Grant&, int tiles, std::size_t tileBytes, bool withinBudget);

    RunTimeInterface& m_runTime;

    std::recursive_mutex m_pagesMutex; // the provider may add a file while it is asked for one
    PagingFileProviderInterface* m_provider = nullptr;
    std::vector<std::unique_ptr<PagingFile>> m_files;
    std::vector<Place> m_places; // by page
    std::vector<PageId> m_freePages;

    mutable std::mutex m_jobsMutex;
    std::unique_ptr<TileHeap> m_heap;
    std::map<Job*, Grant> m_grants;
};

} // namespace Pictor
