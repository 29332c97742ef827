/*
 * Replaces the malloc family and switches between two allocators. Outside a crash, calls pass on
 * to the next allocator in line; while a CrashHeapScope lives, they take blocks from one large
 * reserved mapping. There each block is a power of two in size with a header before its data, is
 * cut from the unused end or reused from a list by size, and is told from other memory by its
 * address alone. The mapping stays after the scope, so its blocks can still be used and freed.
 */
#include "Platform/Faults/CrashHeap.h"

#include "Platform/Base/NextFunction.h"
#include "Platform/Faults/OutOfMemory.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <sched.h>
#include <sys/mman.h>
#include <unistd.h>

#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__ // these have a heap of their own
platform::CrashHeapScope::CrashHeapScope() = default;
platform::CrashHeapScope::~CrashHeapScope() = default;
const void* platform::crashHeap() { return nullptr; }
#else

namespace {

constexpr std::size_t LargestSize = std::size_t(1) << 36; // pages never touched cost nothing
constinit std::size_t g_size = LargestSize;               // less where the process may not have so much
constinit std::atomic<char*> g_memory = nullptr;
constinit std::atomic<std::size_t> g_used = 0;
constinit std::atomic<int> g_scopes = 0;

// Also false when the reservation failed; the next allocator then serves the crash as well.
bool isInUse() { return g_scopes.load(std::memory_order_relaxed) > 0 && g_memory; }

bool isOwn(const void* data) {
    const char* const memory = g_memory.load(std::memory_order_acquire);
    // The unsigned difference checks both ends at once: an address below the mapping wraps to a
    // huge value.
    return memory && std::uintptr_t(data) - std::uintptr_t(memory) < g_size;
}

// Stands right before the data.
struct alignas(16) Block {
    // Cannot be a real size, since take() refuses more than half of g_size.
    static constexpr std::size_t Free = ~std::size_t(0);
    std::size_t size;
    Block* next; // of a free block: in its list; of aligned data: the larger block that holds it
};

Block* blockOf(void* data) { return static_cast<Block*>(data) - 1; }
// The exponent of the smallest power of two that holds header and data: 112 bytes need 128 with
// the header and give 7, 113 give 8.
int kindOf(std::size_t size) { return std::bit_width(size + sizeof(Block) - 1); }

// Free blocks by the power of two that they are large.
constinit Block* g_free[64] = {};
constinit std::atomic_flag g_areListsInUse;

// Gives up after a while, and the caller does without the lists: their holder may have crashed.
bool lockLists() {
    for (int attempt = 0; attempt < 4; ++attempt) {
        if (!g_areListsInUse.test_and_set()) return true;
        sched_yield();
    }
    // A failed lock costs only memory: take() then cuts a new block, and giveBack() drops the old
    // one.
    return false;
}

void* refuse(int error) {
    errno = error;
    return nullptr;
}

void* take(std::size_t size) {
    if (size > g_size / 2) return refuse(ENOMEM);
    const int kind = kindOf(size);
    Block* block = nullptr;
    if (lockLists()) {
        block = g_free[kind];
        if (block) g_free[kind] = block->next;
        g_areListsInUse.clear();
    }
    if (!block) {
        const std::size_t room = std::size_t(1) << kind;
        std::size_t start = g_used;
        do {
            if (start + room > g_size) return refuse(ENOMEM);
        } while (!g_used.compare_exchange_weak(start, start + room));
        block = reinterpret_cast<Block*>(g_memory + start);
    }
    *block = {size, nullptr};
    return block + 1;
}

void* takeAligned(std::size_t alignment, std::size_t size) {
    if (alignment <= alignof(Block)) return take(size);
    void* const larger = size < g_size && alignment < g_size ? take(size + alignment) : nullptr;
    if (!larger) return nullptr;
    // Data moves up by at least 16 bytes, which leaves room for its own header. With an alignment
    // of 64 and larger at 0x1010, the remainder is 16 and data lies at 0x1040.
    void* const data = static_cast<char*>(larger) + alignment - std::uintptr_t(larger) % alignment;
    *blockOf(data) = {size, blockOf(larger)};
    return data;
}

void giveBack(Block* block) {
    if (block->size == Block::Free) return; // freed twice, which may be what the crash is about
    // Aligned data leads to the block that was really taken; only that one belongs in a list.
    if (block->next) block = block->next;
    if (!lockLists()) return;
    // The list must be chosen before the size is overwritten with Free.
    Block*& first = g_free[kindOf(block->size)];
    *block = {Block::Free, first};
    first = block;
    g_areListsInUse.clear();
}

// The allocator that the process would use without this library.
constinit NextFunction<void*(std::size_t)> g_malloc("malloc");
constinit NextFunction<void*(std::size_t, std::size_t)> g_calloc("calloc");
constinit NextFunction<void*(void*, std::size_t)> g_realloc("realloc");
constinit NextFunction<int(void**, std::size_t, std::size_t)> g_posixMemalign("posix_memalign");
constinit NextFunction<std::size_t(void*)> g_usableSize("malloc_usable_size");
constinit NextFunction<void(void*)> g_release("free");

[[gnu::constructor]] void findAllocator() {
    g_malloc.find();
    g_calloc.find();
    g_realloc.find();
    g_posixMemalign.find();
    g_usableSize.find();
    g_release.find();
}

} // namespace

platform::CrashHeapScope::CrashHeapScope() {
    static constinit std::atomic<bool> isBegun = false, isMade = false;
    if (!isBegun.exchange(true)) {
        const auto reserve = [] {
            return mmap(nullptr, g_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE,
                        -1, 0);
        };
        void* memory = reserve();
        // Tries a quarter each time, from 64 GiB down to 16 MiB. The size must be final before
        // g_memory is set, because isOwn() relies on it once g_memory is not null.
        for (; memory == MAP_FAILED && g_size > 1 << 24; memory = reserve()) g_size /= 4;
        if (memory != MAP_FAILED) {
            madvise(memory, g_size, MADV_DONTDUMP); // also keeps it apart from the mappings beside it
            g_memory = static_cast<char*>(memory);
        }
        // Set after a failure too, or the other threads would wait forever.
        isMade = true;
    }
    while (!isMade) sched_yield(); // several threads may crash at once
    ++g_scopes;
}

platform::CrashHeapScope::~CrashHeapScope() { --g_scopes; }

const void* platform::crashHeap() { return g_memory; }

// In place of the allocator's own, for programs linked with this library. The family is whole, so that no
// block is made by one allocator and freed by another.

void* malloc(std::size_t size) noexcept {
    if (isInUse()) return take(size);
    return platform::insistOnAllocation(size, [=] { return g_malloc(size); });
}

void* calloc(std::size_t count, std::size_t size) noexcept {
    std::size_t total;
    if (__builtin_mul_overflow(count, size, &total)) return refuse(ENOMEM);
    if (!isInUse()) return platform::insistOnAllocation(total, [=] { return g_calloc(count, size); });
    void* const data = take(total);
    return data ? std::memset(data, 0, total) : nullptr;
}

void* realloc(void* data, std::size_t size) noexcept {
    if (!isInUse() && !isOwn(data))
        return platform::insistOnAllocation(size, [=] { return g_realloc(data, size); });
    // Reached during a crash or for a block of this heap. A failure leaves the old data untouched.
    // After the last scope, malloc() gives ordinary memory, so the block moves out of this heap
    // here.
    void* const fresh = malloc(size);
    if (!fresh || !data) return fresh;
    std::memcpy(fresh, data, std::min(size, malloc_usable_size(data)));
    free(data);
    return fresh;
}

void* reallocarray(void* data, std::size_t count, std::size_t size) noexcept {
    std::size_t total;
    return __builtin_mul_overflow(count, size, &total) ? refuse(ENOMEM) : realloc(data, total);
}

int posix_memalign(void** data, std::size_t alignment, std::size_t size) noexcept {
    if (!isInUse()) {
        const auto allocate = [=] { return g_posixMemalign(data, alignment, size) == 0 ? *data : nullptr; };
        const int error = g_posixMemalign(data, alignment, size);
        // Only a lack of memory is worth another attempt; a wrong alignment is returned at once.
        return error == ENOMEM && platform::allocateAgain(size, allocate) ? 0 : error;
    }
    if (!std::has_single_bit(alignment) || alignment < sizeof(void*)) return EINVAL;
    void* const taken = takeAligned(alignment, size);
    if (!taken) return ENOMEM;
    *data = taken;
    return 0;
}

void* memalign(std::size_t alignment, std::size_t size) noexcept {
    if (alignment > SIZE_MAX / 2) return refuse(EINVAL);
    void* data = nullptr;
    // posix_memalign() takes only powers of two from the size of a pointer up, so 24 becomes 32.
    // The check above keeps bit_ceil() within its range.
    const int error = posix_memalign(&data, std::bit_ceil(std::max(alignment, sizeof(void*))), size);
    return error ? refuse(error) : data;
}

void* aligned_alloc(std::size_t alignment, std::size_t size) noexcept { return memalign(alignment, size); }

void* valloc(std::size_t size) noexcept { return memalign(std::size_t(getpagesize()), size); }

void* pvalloc(std::size_t size) noexcept {
    const auto page = std::size_t(getpagesize());
    // Rounds up to whole pages: 5000 becomes 8192 with pages of 4096. The check stops the sum from
    // wrapping.
    return size > SIZE_MAX - page ? refuse(ENOMEM) : memalign(page, (size + page - 1) / page * page);
}

std::size_t malloc_usable_size(void* data) noexcept {
    return isOwn(data) ? blockOf(data)->size : g_usableSize(data);
}

void free(void* data) noexcept {
    // Blocks of this heap go back to its lists even after the scope; others stay allocated while
    // one lives.
    if (isOwn(data))
        giveBack(blockOf(data));
    else if (!isInUse())
        g_release(data);
}

#endif
