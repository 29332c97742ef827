/*
 * Provides memory by the page on top of mmap, private heaps on top of malloc, and figures about
 * the process's memory. Unmapping needs the size, so VirtualAlloc records it for VirtualFree in a
 * map that s_pagesLock guards. Each private heap likewise records its blocks under its own lock,
 * both to count them against its maximum and to free what is left at the end. The working set
 * sizes are mere numbers in two atomics.
 */
#include "Platform/System/Memory.h"

#include "Platform/Base/LastError.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/System/System.h"

#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <malloc.h>
#include <map>
#include <memory>
#include <mutex>
#include <sys/mman.h>
#include <unordered_map>

using platform::refuse;

namespace {

constinit std::mutex s_pagesLock;

// Never destroyed: pages are released until the very end of the process.
std::map<void*, std::size_t>& pageSizes() {
    static NeverDestroyed<std::map<void*, std::size_t>> sizes;
    return *sizes;
}

constinit std::atomic<std::size_t> s_minimumWorkingSet = 50 * 4096;
constinit std::atomic<std::size_t> s_maximumWorkingSet = 345 * 4096;

} // namespace

// With a maximum other than 0, `used` never exceeds it; HeapAlloc relies on this when it subtracts
// the two.
struct PrivateHeap {
    explicit PrivateHeap(std::size_t maximum) : maximum(maximum) {}
    std::mutex lock;
    const std::size_t maximum;
    std::size_t used = 0;
    std::unordered_map<void*, std::size_t> sizes;
};

void* VirtualAlloc(std::size_t size) {
    void* const pages = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (pages == MAP_FAILED) {
        SetLastError(platform::errorFromErrno(errno));
        return nullptr;
    }
    const std::lock_guard lock(s_pagesLock);
    pageSizes()[pages] = size;
    return pages;
}

BOOL VirtualFree(void* pages) {
    // Unmapping and erasing share one turn of the lock. Otherwise another thread could be given
    // the same address in between, and its new record would be erased.
    const std::lock_guard lock(s_pagesLock);
    const auto found = pageSizes().find(pages);
    if (found == pageSizes().end()) return refuse(ERROR_INVALID_PARAMETER);
    munmap(pages, found->second);
    pageSizes().erase(found);
    return true;
}

BOOL VirtualLock(void* pages, std::size_t size) {
    return mlock(pages, size) == 0 || refuse(platform::errorFromErrno(errno));
}

HeapHandle HeapCreate(std::size_t maximum) { return std::make_unique<PrivateHeap>(maximum).release(); }

void* HeapAlloc(HeapHandle heap, std::size_t size) {
    const std::lock_guard lock(heap->lock);
    // Comparing with what is left cannot overflow, as used + size could. With a maximum of 1000
    // and 900 used, a request for 200 fails because only 100 are left.
    const bool fits = !heap->maximum || size <= heap->maximum - heap->used;
    // malloc may return null for 0 bytes, which would look like a failure, so one byte is
    // requested. It is still counted as 0.
    void* const block = fits ? malloc(size ? size : 1) : nullptr;
    if (!block) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    heap->sizes.emplace(block, size);
    heap->used += size;
    return block;
}

BOOL HeapFree(HeapHandle heap, void* block) {
    const std::lock_guard lock(heap->lock);
    // A block from another heap, or one already freed, is not in the map and is refused before
    // anything is touched.
    const auto found = heap->sizes.find(block);
    if (found == heap->sizes.end()) return refuse(ERROR_INVALID_PARAMETER);
    heap->used -= found->second;
    heap->sizes.erase(found);
    free(block);
    return true;
}

BOOL HeapDestroy(HeapHandle heap) {
    // The heap itself is deleted on return, after its blocks. No lock is taken, so no other thread
    // may still use the heap.
    const std::unique_ptr<PrivateHeap> owner(heap);
    for (const auto& [block, size] : heap->sizes) free(block);
    return true;
}

BOOL HeapWalk(PROCESS_HEAP_ENTRY* entry) {
    const struct mallinfo2 heap = mallinfo2();
    const UInt64 region = heap.arena + heap.hblkhd;
    // The index selects the step, and each entry written sets the index of the next, so a caller
    // passes the same entry again without changing it.
    switch (entry->index++) {
    case 0:
        *entry = {1, PROCESS_HEAP_REGION, region, 0, region, 0, 0};
        return true;
    case 1:
        *entry = {2, PROCESS_HEAP_ENTRY_BUSY, heap.uordblks + heap.hblkhd, 0, 0, 0, 0};
        return true;
    case 2:
        *entry = {3, 0, heap.fordblks, 0, 0, 0, heap.ordblks + heap.smblks};
        return true;
    default:
        return refuse(ERROR_NO_MORE_ITEMS);
    }
}

BOOL GetProcessWorkingSetSize(std::size_t* minimum, std::size_t* maximum) {
    *minimum = s_minimumWorkingSet;
    *maximum = s_maximumWorkingSet;
    return true;
}

BOOL SetProcessWorkingSetSize(std::size_t minimum, std::size_t maximum) {
    if (minimum > maximum) return refuse(ERROR_INVALID_PARAMETER);
    // An administrator may lock any amount, and the system kills processes when it runs out.
    const std::size_t before = s_minimumWorkingSet;
    // Only growth is checked, and only the increase is compared with the free memory; lowering the
    // minimum is not refused for lack of memory.
    MEMORYSTATUSEX memory{};
    if (minimum > before && GlobalMemoryStatusEx(&memory) && minimum - before > memory.ullAvailPhys)
        return refuse(ERROR_NOT_ENOUGH_MEMORY);
    s_minimumWorkingSet = minimum;
    s_maximumWorkingSet = maximum;
    return true;
}

void platform::preferLargePages(void* block, std::size_t size) {
    constexpr std::uintptr_t largePage = 2 << 20;
    const auto address = reinterpret_cast<std::uintptr_t>(block);
    // The start is rounded up and the end down, so that only whole large pages are advised. A
    // block of 6 MiB at address 3 MiB gives the range from 4 to 8 MiB; one that contains no whole
    // large page is left alone.
    const std::uintptr_t first = (address + largePage - 1) / largePage * largePage;
    const std::uintptr_t end = (address + size) / largePage * largePage;
    if (first < end) madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}
