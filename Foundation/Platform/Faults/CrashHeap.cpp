#include "Platform/Faults/CrashHeap.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <pthread.h>
#include <sys/mman.h>

#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__ // these have a heap of their own
platform::CrashHeapScope::CrashHeapScope() = default;
platform::CrashHeapScope::~CrashHeapScope() = default;
const void* platform::crashHeap() { return nullptr; }
#else

namespace {

constinit std::atomic<pthread_t> g_user = 0;
bool isInUse() {
    const pthread_t user = g_user.load(std::memory_order_relaxed);
    return user && user == pthread_self();
}

constexpr std::size_t LargestSize = std::size_t(1) << 36; // pages never touched cost nothing
constinit std::size_t g_size = LargestSize;               // less where the process may not have so much
constinit std::atomic<char*> g_memory = nullptr;
constinit std::atomic<std::size_t> g_used = 0;

struct alignas(16) Block {
    std::size_t size;
    Block* next = nullptr; // in the list of free ones
};

// Free blocks by the power of two that they are large. Who finds the lists in use does without.
constinit Block* g_free[64] = {};
constinit std::atomic_flag g_areListsInUse;

int kindOf(std::size_t size) { return std::bit_width(size + sizeof(Block) - 1); }

bool isOwn(const void* block) {
    const char* const memory = g_memory.load(std::memory_order_relaxed);
    return memory && std::uintptr_t(block) - std::uintptr_t(memory) < g_size;
}

void* take(std::size_t size) {
    if (size > g_size / 2) return errno = ENOMEM, nullptr;
    const int kind = kindOf(size);
    Block* block = nullptr;
    if (!g_areListsInUse.test_and_set()) {
        block = g_free[kind];
        if (block) g_free[kind] = block->next;
        g_areListsInUse.clear();
    }
    if (!block) {
        const std::size_t room = std::size_t(1) << kind, start = g_used.fetch_add(room);
        if (start + room > g_size) return g_used -= room, errno = ENOMEM, nullptr;
        block = reinterpret_cast<Block*>(g_memory + start);
    }
    block->size = size;
    return block + 1;
}

void giveBack(Block* block) {
    if (g_areListsInUse.test_and_set()) return;
    Block*& first = g_free[kindOf(block->size)];
    block->next = first;
    first = block;
    g_areListsInUse.clear();
}

} // namespace

platform::CrashHeapScope::CrashHeapScope() {
    static constinit std::atomic<bool> isMade = false;
    if (!isMade.exchange(true)) {
        const auto reserve = [] {
            return mmap(nullptr, g_size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE,
                        -1, 0);
        };
        void* memory = reserve();
        for (; memory == MAP_FAILED && g_size > 1 << 24; memory = reserve()) g_size /= 4;
        if (memory != MAP_FAILED) {
            madvise(memory, g_size, MADV_DONTDUMP); // also keeps it apart from the mappings beside it
            g_memory = static_cast<char*>(memory);
        }
    }
    pthread_t nobody = 0;
    m_isUser = g_memory && g_user.compare_exchange_strong(nobody, pthread_self());
}

platform::CrashHeapScope::~CrashHeapScope() {
    if (m_isUser) g_user = 0;
}

const void* platform::crashHeap() { return g_memory; }

// In place of the C library's own, for programs linked with this library.
extern "C" {
void* __libc_malloc(std::size_t size) noexcept;
void* __libc_calloc(std::size_t count, std::size_t size) noexcept;
void* __libc_realloc(void* block, std::size_t size) noexcept;
void __libc_free(void* block) noexcept;
}

void* malloc(std::size_t size) noexcept { return isInUse() ? take(size) : __libc_malloc(size); }

void* calloc(std::size_t count, std::size_t size) noexcept {
    if (!isInUse()) return __libc_calloc(count, size);
    const std::size_t total = size && count > LargestSize / size ? LargestSize : count * size;
    void* const block = take(total);
    return block ? std::memset(block, 0, total) : nullptr;
}

void* realloc(void* block, std::size_t size) noexcept {
    if (!isInUse() && !isOwn(block)) return __libc_realloc(block, size);
    void* const fresh = malloc(size);
    if (!fresh || !block) return fresh;
    const std::size_t old = isOwn(block) ? static_cast<Block*>(block)[-1].size : malloc_usable_size(block);
    std::memcpy(fresh, block, std::min(size, old));
    free(block);
    return fresh;
}

void free(void* block) noexcept {
    if (isOwn(block))
        giveBack(static_cast<Block*>(block) - 1);
    else if (!isInUse())
        __libc_free(block);
}

#endif
