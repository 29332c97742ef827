/*
 * Stores pages in paging files and lends tile memory to jobs, each side under its own mutex. A
 * page is an index into `m_places` and gets room in a file when it is first written. Reads and
 * writes both go through `forEachRun`, which joins neighbouring pages into one transfer. On the
 * job side `requestRows` lends a buffer and `yieldRows` marks it idle; it stays with its job until
 * a request runs short, the budget is set anew or the job goes.
 */
#include "Pictor/Session/PagingManager.h"

#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Pictor {

namespace {

constexpr unsigned unitKB = 16;
// Disk space is given back in pieces of this size. The start of a file is kept, for the pictures that come
// and go there: writing to fresh space costs twice as much.
constexpr std::int64_t discardedPiece = 4 << 20;
constexpr std::int64_t keptStart = 64 << 20;
constexpr int mostProvidedFiles = 8; // for one request: they may all be too small

} // namespace

PagingFile::PagingFile(RunTimeInterface& runTime, const FileSpecifier& file, std::int64_t size)
    : m_runTime(runTime) {
    // On refusal the file stays `noFile`, which `addPagingFile` sees through `isOpen`.
    if (size <= 0 || runTime.freeDiskSpace(file.path()) < size) return;
    m_file = runTime.createTemporaryFile(file);
    if (isOpen()) m_free.emplace(0, size);
}

std::optional<std::int64_t> PagingFile::allocate(std::int64_t bytes) {
    // The map is sorted by offset, so the room nearest to the start of the file is taken first.
    const auto found = std::find_if(m_free.begin(), m_free.end(),
                                    [bytes](const auto& extent) { return extent.second >= bytes; });
    if (found == m_free.end()) return {};
    // Copies, because the entry is erased on the next line. Taking 30 bytes from an extent of 100
    // at offset 0 returns 0 and leaves 70 at offset 30.
    const auto [offset, size] = *found;
    m_free.erase(found);
    if (size > bytes) m_free.emplace(offset + bytes, size - bytes);
    return offset;
}

void PagingFile::free(std::int64_t offset, std::int64_t bytes) {
    const auto [freeStart, freeBytes] = mergeFree(offset, bytes);
    // The pieces that have become free as a whole just now.
    const auto piecesBefore = [](std::int64_t end) { return end / discardedPiece; };
    // The start is rounded up to a whole piece and the end down, and pieces that the freed bytes
    // do not touch are left out, as they were free before. Example in MB: 70 to 74 is freed
    // between free extents 66 to 70 and 74 to 80. `first` is 17 and `end` is 19, so 68 to 76 is
    // discarded, while 76 to 80 was already free.
    const std::int64_t first = std::max(
        {piecesBefore(offset), piecesBefore(freeStart + discardedPiece - 1), piecesBefore(keptStart)});
    const std::int64_t end =
        std::min(piecesBefore(offset + bytes + discardedPiece - 1), piecesBefore(freeStart + freeBytes));
    if (first < end) m_runTime.discardBytes(m_file, first * discardedPiece, (end - first) * discardedPiece);
}

// Keeps the rule that no two free extents touch; otherwise `allocate` would miss room that is
// split between neighbours.
std::pair<std::int64_t, std::int64_t> PagingFile::mergeFree(std::int64_t offset, std::int64_t bytes) {
    auto next = m_free.lower_bound(offset);
    if (next != m_free.end() && offset + bytes == next->first) {
        bytes += next->second;
        next = m_free.erase(next);
    }
    // `next` is still the first extent behind the freed bytes, even after the erase, so the one
    // before it is the only other candidate.
    if (next != m_free.begin()) {
        const auto previous = std::prev(next);
        if (previous->first + previous->second == offset) {
            previous->second += bytes;
            return *previous;
        }
    }
    return *m_free.emplace(offset, bytes).first;
}

TemporaryPagingAndJobManager::TemporaryPagingAndJobManager(RunTimeInterface& runTime) : m_runTime(runTime) {}
TemporaryPagingAndJobManager::~TemporaryPagingAndJobManager() = default;

// --- pages

PageId TemporaryPagingAndJobManager::pageId(PageVolume, int /*row*/, unsigned /*column*/) {
    // A page starts without a place, whether its index is new or reused. Indexes released last are
    // handed out first.
    const std::lock_guard lock(m_pagesMutex);
    if (m_freePages.empty()) {
        m_places.emplace_back();
        return PageId(m_places.size()) - 1;
    }
    const PageId page = m_freePages.back();
    m_freePages.pop_back();
    return page;
}

void TemporaryPagingAndJobManager::releasePage(PageVolume volume, PageId page) {
    const std::lock_guard lock(m_pagesMutex);
    // The place is reset so that the next owner of the index starts with an unwritten page. The
    // volume is the size of a page in bytes, so it must be the one that the page was written with.
    const Place place = std::exchange(m_places[std::size_t(page)], {});
    if (place.file) place.file->free(place.offset, volume);
    m_freePages.push_back(page);
}

// Pages that are written together lie together as long as there is room for that.
bool TemporaryPagingAndJobManager::place(std::span<const PageId> pages, std::int64_t tileBytes) {
    for (const auto& file : m_files) {
        const auto offset = file->allocate(std::int64_t(pages.size()) * tileBytes);
        if (!offset) continue;
        for (std::size_t i = 0; i < pages.size(); ++i)
            m_places[std::size_t(pages[i])] = {file.get(), *offset + std::int64_t(i) * tileBytes};
        return true;
    }
    // No file has room for all of them in one piece, so each half is tried by itself: 5 pages
    // become 2 and 3. A single page has no half and fails. Pages placed before a failure keep
    // their places.
    const std::size_t half = pages.size() / 2;
    return half && place(pages.first(half), tileBytes) && place(pages.subspan(half), tileBytes);
}

// Pages that already have a place keep it and are overwritten there; only the others need room.
void TemporaryPagingAndJobManager::placeAll(std::span<const PageId> pages, std::int64_t tileBytes) {
    const std::lock_guard lock(m_pagesMutex);
    std::vector<PageId> missing;
    const auto findMissing = [&] {
        missing.clear();
        std::copy_if(pages.begin(), pages.end(), std::back_inserter(missing),
                     [this](PageId page) { return !m_places[std::size_t(page)].file; });
        return !missing.empty();
    };
    if (!findMissing() || place(missing, tileBytes)) return;
    for (int asked = 0; m_provider && asked < mostProvidedFiles; ++asked) {
        // Collected again, because the failed attempt may have placed some of the pages.
        findMissing();
        const std::uint64_t bytes = std::uint64_t(missing.size()) * std::uint64_t(tileBytes);
        FileSpecifier file;
        std::int64_t size = 0;
        // Stops asking when the provider declines or its file cannot be opened.
        if (!m_provider->providePagingFile(bytes, file, size) || !addPagingFile(file, size)) break;
        if (place(missing, tileBytes)) return;
    }
    throw new SystemException("No room for tiles in the paging files", SystemFailure::PagingFilesFull);
}

// Pages that lie one after the other are one request.
template <class Transfer>
void TemporaryPagingAndJobManager::forEachRun(PageVolume volume, std::span<const PageId> pages,
                                              Transfer transfer) {
    // Each turn handles one run. With pages of 64 KB at offsets 0, 64 and 192 KB of one file, the
    // first two are one transfer and the third is another.
    for (std::size_t first = 0, end; first < pages.size(); first = end) {
        Place start;
        end = first + 1;
        {
            // Held for the lookup alone, not during the transfer. `start` is a copy, since
            // `pageId` in another thread may make `m_places` grow and move.
            const std::lock_guard lock(m_pagesMutex);
            start = m_places[std::size_t(pages[first])];
            for (; end < pages.size(); ++end) {
                const Place& next = m_places[std::size_t(pages[end])];
                if (next.file != start.file ||
                    next.offset != start.offset + std::int64_t(end - first) * volume)
                    break;
            }
        }
        // A page never written has no file; skipping it leaves its part of the buffer untouched.
        if (!start.file) continue;
        FileIOTicket* const ticket =
            transfer(first * std::size_t(volume), (end - first) * std::size_t(volume), start.offset,
                     start.file->file());
        const bool isComplete = ticket->wait();
        // Released before the throw, so that a failed transfer does not keep its ticket.
        m_runTime.releaseTicket(ticket);
        if (!isComplete)
            throw new SystemException("Tiles did not get to the paging file or back",
                                      SystemFailure::PagingTransferFailed);
    }
}

void TemporaryPagingAndJobManager::readPages(PageVolume volume, int count, const PageId* pages,
                                             void* buffer) {
    forEachRun(volume, {pages, std::size_t(count)},
               [&](std::size_t at, std::size_t bytes, std::int64_t offset, FileId file) {
                   return m_runTime.readAsync(static_cast<char*>(buffer) + at, bytes, offset, file);
               });
}

void TemporaryPagingAndJobManager::writePages(PageVolume volume, const PageId* pages, int count,
                                              const void* buffer) {
    const std::span all(pages, std::size_t(count));
    // Must come first, since `forEachRun` skips pages without a place.
    placeAll(all, volume);
    forEachRun(volume, all, [&](std::size_t at, std::size_t bytes, std::int64_t offset, FileId file) {
        return m_runTime.writeAsync(static_cast<const char*>(buffer) + at, bytes, offset, file);
    });
}

bool TemporaryPagingAndJobManager::addPagingFile(const FileSpecifier& file, std::int64_t size) {
    if (size == 0) {
        const std::int64_t free = m_runTime.freeDiskSpace(file.path());
        size = free - free / 4;
    }
    auto added = std::make_unique<PagingFile>(m_runTime, file, size);
    if (!added->isOpen()) return false;
    const std::lock_guard lock(m_pagesMutex);
    m_files.push_back(std::move(added));
    return true;
}

PagingFileProviderInterface*
TemporaryPagingAndJobManager::setPagingFileProvider(PagingFileProviderInterface* provider) {
    const std::lock_guard lock(m_pagesMutex);
    // The former provider is returned, so the caller can put it back later.
    return std::exchange(m_provider, provider);
}

// --- jobs

TileHeap& TemporaryPagingAndJobManager::tileHeap() {
    // Without an earlier `setTileMemory`, the first request creates the heap, with a budget taken
    // from the machine's memory.
    if (!m_heap) m_heap.reset(m_runTime.createTileHeap(unitKB, 0));
    return *m_heap;
}

std::int64_t TemporaryPagingAndJobManager::setTileMemory(int kilobytes) {
    const std::lock_guard lock(m_jobsMutex);
    freeIdleGrants();
    const bool isInUse =
        std::any_of(m_grants.begin(), m_grants.end(), [](const auto& entry) { return entry.second.buffer; });
    // Buffers belong to the heap they came from, so it is replaced only when no job has one;
    // otherwise the old budget stays and is returned. 100 KB become 6 units; less than 16 KB gives
    // 0, which leaves the budget to the runtime.
    if (!isInUse) m_heap.reset(m_runTime.createTileHeap(unitKB, unsigned(std::max(kilobytes, 0)) / unitKB));
    return m_heap->budgetUnits();
}

int TemporaryPagingAndJobManager::tileMemoryKilobytes() const {
    const std::lock_guard lock(m_jobsMutex);
    // Answers 0 as long as there is no heap, and stops at the largest int.
    return m_heap ? int(std::min<std::int64_t>(std::int64_t(m_heap->budgetUnits()) * unitKB, 0x7FFFFFFF)) : 0;
}

void TemporaryPagingAndJobManager::registerJob(Job* job) {
    const std::lock_guard lock(m_jobsMutex);
    // Registering a job twice keeps the grant it has.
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
        // An idle grant has a buffer, because `yieldRows` sets the flag from the pointer.
        if (!grant.isIdle) continue;
        m_heap->free(grant.buffer);
        grant = {};
        freed = true;
    }
    return freed;
}

bool TemporaryPagingAndJobManager::grant(Grant& grant, int tiles, std::size_t tileBytes, bool withinBudget) {
    TileHeap& heap = tileHeap();
    // Rounded up to whole units: 3 tiles of 20000 bytes need 4 units of 16384.
    const std::uint64_t units = (std::uint64_t(tiles) * tileBytes + heap.unitBytes() - 1) / heap.unitBytes();
    if (units > 0x7FFFFFFF) return false;
    void* const buffer =
        withinBudget ? heap.allocate(std::uint32_t(units)) : heap.allocateUnchecked(std::uint32_t(units));
    // A failed attempt leaves the grant as it was, so `requestRows` can try again with less.
    if (buffer) grant = {buffer, tiles, false};
    return buffer;
}

void TemporaryPagingAndJobManager::requestRows(Job* job) {
    const std::lock_guard lock(m_jobsMutex);
    Grant& own = m_grants[job];
    // The buffer is in use from here on; with the flag still set, another job's request could free
    // it.
    own.isIdle = false;
    const std::size_t tileBytes = job->tileBytes();
    const int wanted = std::max(job->bandExtent().tilesPerBand, 1);

    // There may be more memory now than when the job got its part.
    if (own.buffer && own.tiles < wanted) m_heap->free(own.buffer);

    // Memory that other jobs have given back goes first; then as large a share of the band as there is room
    // for.
    if (!own.buffer && !grant(own, wanted, tileBytes, true) &&
        !(freeIdleGrants() && grant(own, wanted, tileBytes, true))) {
        // The heap exists here, since the failed `grant` has created it if need be.
        const std::int64_t room = std::int64_t(m_heap->remainingUnits()) * std::int64_t(m_heap->unitBytes());
        const int available = int(std::min<std::int64_t>(room / std::int64_t(tileBytes), wanted));
        int share = std::min(available, (wanted + 9) / 10);
        // Takes the largest of these shares that fits, else at most a tenth. For 20 tiles the
        // shares are 10, 7, 5 and 3, then 2 or fewer: room for 6 tiles gives 5, room for 1 gives
        // 1.
        for (const int part : {(wanted + 1) / 2, wanted / 3 + 1, (wanted + 3) / 4, (wanted + 7) / 8})
            if (part <= available) {
                share = part;
                break;
            }
        // With no room left, a single tile is allocated outside the budget, so that the job can
        // still go on.
        if (!(share > 0 && grant(own, share, tileBytes, true)) && !grant(own, 1, tileBytes, false))
            throw new PICTORException(StringBuffer(u"Allocation failed!"));
    }
    // A buffer kept from the last band is handed out again with its old tile count, which may
    // exceed what this band needs.
    job->prepare(own.tiles, own.buffer);
}

void TemporaryPagingAndJobManager::yieldRows(Job* job) {
    const std::lock_guard lock(m_jobsMutex);
    const auto found = m_grants.find(job);
    // Nothing is freed here, so the job's next request can reuse the buffer without an allocation.
    if (found != m_grants.end()) found->second.isIdle = found->second.buffer;
}

} // namespace Pictor
