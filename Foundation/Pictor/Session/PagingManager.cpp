#include "Pictor/Session/PagingManager.h"

#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Pictor {

namespace {

constexpr unsigned unitKB = 16;

int rowOf(PageId page) { return int(std::uint32_t(page)); }
int columnOf(PageId page) { return int(page >> 32); }

} // namespace

PagingFile::PagingFile(RunTimeInterface& runTime, const FileSpecifier& file, std::int64_t size)
    : m_runTime(runTime) {
    if (size <= 0 || runTime.freeDiskSpace(file.path()) < size) return;
    m_file = runTime.createTemporaryFile(file);
    if (isOpen()) m_free.emplace(0, size);
}

std::optional<std::int64_t> PagingFile::allocate(std::int64_t bytes) {
    const auto found = std::find_if(m_free.begin(), m_free.end(),
                                    [bytes](const auto& extent) { return extent.second >= bytes; });
    if (found == m_free.end()) return {};
    const auto [offset, size] = *found;
    m_free.erase(found);
    if (size > bytes) m_free.emplace(offset + bytes, size - bytes);
    return offset;
}

void PagingFile::free(std::int64_t offset, std::int64_t bytes) {
    auto next = m_free.lower_bound(offset);
    if (next != m_free.end() && offset + bytes == next->first) {
        bytes += next->second;
        next = m_free.erase(next);
    }
    if (next != m_free.begin()) {
        const auto previous = std::prev(next);
        if (previous->first + previous->second == offset) {
            previous->second += bytes;
            return;
        }
    }
    m_free.emplace(offset, bytes);
}

TemporaryPagingAndJobManager::TemporaryPagingAndJobManager(RunTimeInterface& runTime) : m_runTime(runTime) {}
TemporaryPagingAndJobManager::~TemporaryPagingAndJobManager() = default;

// --- pages

PageVolume TemporaryPagingAndJobManager::createVolume(unsigned rows, unsigned tilesPerRow,
                                                      unsigned tileBytes) {
    const std::lock_guard lock(m_pagesMutex);
    auto entry =
        std::find_if(m_volumes.begin(), m_volumes.end(), [](const Volume& any) { return any.rows.empty(); });
    if (entry == m_volumes.end()) entry = m_volumes.emplace(entry);
    *entry = {std::vector<Row>(rows), tilesPerRow, tileBytes, 0};
    return entry - m_volumes.begin();
}

PageId TemporaryPagingAndJobManager::pageId(PageVolume volume, int row, unsigned column) {
    const std::lock_guard lock(m_pagesMutex);
    Volume& entry = m_volumes[std::size_t(volume)];
    ++entry.rows[std::size_t(row)].pages;
    ++entry.pages;
    return PageId(std::uint64_t(column) << 32 | std::uint32_t(row));
}

void TemporaryPagingAndJobManager::releasePage(PageVolume volume, PageId page) {
    const std::lock_guard lock(m_pagesMutex);
    if (!isValidPage(page) || std::size_t(volume) >= m_volumes.size() ||
        m_volumes[std::size_t(volume)].pages == 0)
        return;
    Volume& entry = m_volumes[std::size_t(volume)];
    Row& row = entry.rows[std::size_t(rowOf(page))];
    if (--row.pages == 0 && row.file >= 0) {
        m_files[std::size_t(row.file)]->free(row.offset, entry.rowBytes());
        row.file = -1;
    }
    if (--entry.pages == 0) entry = {};
}

void TemporaryPagingAndJobManager::allocateBlock(Volume& volume, Row& row) {
    const std::int64_t bytes = volume.rowBytes();
    const auto tryFiles = [&] {
        for (std::size_t i = 0; i < m_files.size(); ++i) {
            const auto offset = m_files[i]->allocate(bytes);
            if (!offset) continue;
            row.file = int(i);
            row.offset = *offset;
            return true;
        }
        return false;
    };
    if (tryFiles()) return;
    FileSpecifier file;
    std::int64_t size = 0;
    int index = 0;
    if (m_provider && m_provider->providePagingFile(std::uint64_t(bytes), file, size) &&
        addPagingFile(file, size, index) && tryFiles())
        return;
    throw new SystemException("No room for tiles in the paging files", 3);
}

std::optional<TemporaryPagingAndJobManager::Place>
TemporaryPagingAndJobManager::placeOf(PageVolume volume, PageId page, bool forWriting) {
    const std::lock_guard lock(m_pagesMutex);
    Volume& entry = m_volumes[std::size_t(volume)];
    Row& row = entry.rows[std::size_t(rowOf(page))];
    if (row.file < 0) {
        if (!forWriting) return {};
        allocateBlock(entry, row);
    }
    return Place{m_files[std::size_t(row.file)]->file(),
                 row.offset + std::int64_t(columnOf(page)) * entry.tileBytes, entry.tileBytes};
}

// Neighbouring tiles of a row are one request.
template <class Visit>
void TemporaryPagingAndJobManager::forEachRun(PageVolume volume, const PageId* pages, int count,
                                              bool forWriting, Visit visit) {
    std::size_t done = 0;
    for (int first = 0, end; first < count; first = end) {
        end = first + 1;
        while (end < count && pages[end] == pages[end - 1] + (PageId(1) << 32)) ++end;
        const auto place = placeOf(volume, pages[first], forWriting);
        if (!place) return;
        const std::size_t bytes = std::size_t(end - first) * place->tileBytes;
        FileIOTicket* const ticket = visit(*place, bytes, done);
        const bool isComplete = ticket->wait();
        m_runTime.releaseTicket(ticket);
        if (!isComplete)
            throw new SystemException(forWriting ? "Writing tiles to the paging file failed"
                                                 : "Reading tiles from the paging file failed",
                                      forWriting ? 5 : 4);
        done += bytes;
    }
}

void TemporaryPagingAndJobManager::readPages(PageVolume volume, int count, const PageId* pages,
                                             void* buffer) {
    forEachRun(volume, pages, count, false, [&](const Place& place, std::size_t bytes, std::size_t done) {
        return m_runTime.readAsync(static_cast<char*>(buffer) + done, bytes, place.offset, place.file);
    });
}

void TemporaryPagingAndJobManager::writePages(PageVolume volume, const PageId* pages, int count,
                                              const void* buffer) {
    forEachRun(volume, pages, count, true, [&](const Place& place, std::size_t bytes, std::size_t done) {
        return m_runTime.writeAsync(static_cast<const char*>(buffer) + done, bytes, place.offset, place.file);
    });
}

bool TemporaryPagingAndJobManager::addPagingFile(const FileSpecifier& file, std::int64_t size, int& index) {
    if (size == 0) {
        const std::int64_t free = m_runTime.freeDiskSpace(file.path());
        size = free - free / 4;
    }
    auto added = std::make_unique<PagingFile>(m_runTime, file, size);
    if (!added->isOpen()) return false;
    const std::lock_guard lock(m_pagesMutex);
    index = int(m_files.size());
    m_files.push_back(std::move(added));
    return true;
}

PagingFileProviderInterface*
TemporaryPagingAndJobManager::setPagingFileProvider(PagingFileProviderInterface* provider) {
    const std::lock_guard lock(m_pagesMutex);
    return std::exchange(m_provider, provider);
}

// --- jobs

TileHeap& TemporaryPagingAndJobManager::tileHeap() {
    if (!m_heap) m_heap.reset(m_runTime.createTileHeap(unitKB, 0));
    return *m_heap;
}

std::int64_t TemporaryPagingAndJobManager::setTileMemory(int kilobytes) {
    const std::lock_guard lock(m_jobsMutex);
    freeIdleGrants();
    const bool isInUse =
        std::any_of(m_grants.begin(), m_grants.end(), [](const auto& entry) { return entry.second.buffer; });
    if (!isInUse) m_heap.reset(m_runTime.createTileHeap(unitKB, unsigned(std::max(kilobytes, 0)) / unitKB));
    return m_heap->budgetUnits();
}

int TemporaryPagingAndJobManager::tileMemoryKilobytes() const {
    const std::lock_guard lock(m_jobsMutex);
    return m_heap ? int(std::min<std::int64_t>(std::int64_t(m_heap->budgetUnits()) * unitKB, 0x7FFFFFFF)) : 0;
}

void TemporaryPagingAndJobManager::registerJob(Job* job) {
    const std::lock_guard lock(m_jobsMutex);
    m_grants.emplace(job, Grant{});
}

void TemporaryPagingAndJobManager::unregisterJob(Job* job) {
    const std::lock_guard lock(m_jobsMutex);
    const auto found = m_grants.find(job);
    if (found == m_grants.end()) return;
    if (found->second.buffer) m_heap->free(found->second.buffer);
    m_grants.erase(found);
}

bool TemporaryPagingAndJobManager::freeIdleGrants() {
    bool freed = false;
    for (auto& [job, grant] : m_grants) {
        if (!grant.isIdle) continue;
        m_heap->free(grant.buffer);
        grant = {};
        freed = true;
    }
    return freed;
}

bool TemporaryPagingAndJobManager::grant(Grant& grant, int tiles, std::size_t tileBytes, bool withinBudget) {
    TileHeap& heap = tileHeap();
    const std::uint64_t units = (std::uint64_t(tiles) * tileBytes + heap.unitBytes() - 1) / heap.unitBytes();
    if (units > 0x7FFFFFFF) return false;
    void* const buffer =
        withinBudget ? heap.allocate(std::uint32_t(units)) : heap.allocateUnchecked(std::uint32_t(units));
    if (buffer) grant = {buffer, tiles, false};
    return buffer;
}

void TemporaryPagingAndJobManager::requestRows(Job* job) {
    const std::lock_guard lock(m_jobsMutex);
    Grant& own = m_grants[job];
    own.isIdle = false;
    const std::size_t tileBytes = job->tileBytes();
    const int wanted = std::max(job->bandExtent().tilesPerBand, 1);

    // Memory that other jobs have given back goes first; then as large a share of the band as there is room
    // for.
    if (!own.buffer && !grant(own, wanted, tileBytes, true) &&
        !(freeIdleGrants() && grant(own, wanted, tileBytes, true))) {
        const std::int64_t room = std::int64_t(m_heap->remainingUnits()) * std::int64_t(m_heap->unitBytes());
        const int available = int(std::min<std::int64_t>(room / std::int64_t(tileBytes), wanted));
        int share = std::min(available, (wanted + 9) / 10);
        for (const int part : {(wanted + 1) / 2, wanted / 3 + 1, (wanted + 3) / 4, (wanted + 7) / 8})
            if (part <= available) {
                share = part;
                break;
            }
        if (!(share > 0 && grant(own, share, tileBytes, true)) && !grant(own, 1, tileBytes, false))
            throw new PICTORException(StringBuffer(u"Allocation failed!"));
    }
    job->prepare(own.tiles, own.buffer);
}

void TemporaryPagingAndJobManager::yieldRows(Job* job) {
    const std::lock_guard lock(m_jobsMutex);
    const auto found = m_grants.find(job);
    if (found != m_grants.end()) found->second.isIdle = found->second.buffer;
}

} // namespace Pictor
