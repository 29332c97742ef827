#include "Platform/Faults/CrashHeap.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <sys/mman.h>
#include <utility>

namespace {

// Without a lazy first use on each thread, which would allocate.
[[gnu::tls_model("initial-exec")]] constinit thread_local bool t_isInUse = false;

} // namespace

platform::CrashHeapScope::~CrashHeapScope() { t_isInUse = m_before; }

#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__ // these have a heap of their own
platform::CrashHeapScope::CrashHeapScope() : m_before(t_isInUse) {}
#else

namespace {

constexpr std::size_t Size = std::size_t(1) << 30; // pages never touched cost nothing
constinit std::atomic<char*> g_memory = nullptr;
constinit std::atomic<std::size_t> g_used = 0;

struct alignas(16) Block {
    std::size_t size;
};

bool isOwn(const void* block) {
    const char* const memory = g_memory.load(std::memory_order_relaxed);
    return memory && std::uintptr_t(block) - std::uintptr_t(memory) < Size;
}

void* take(std::size_t size) {
    const std::size_t room = sizeof(Block) + (std::min(size, Size) + 15) / 16 * 16;
    const std::size_t start = g_used.fetch_add(room);
    if (start + room > Size) return g_used -= room, errno = ENOMEM, nullptr;
    Block* const block = reinterpret_cast<Block*>(g_memory + start);
    block->size = size;
    return block + 1;
}

} // namespace

platform::CrashHeapScope::CrashHeapScope() : m_before(t_isInUse) {
    static constinit std::atomic<bool> isMade = false;
    if (!isMade.exchange(true)) {
        void* const memory =
            mmap(nullptr, Size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (memory != MAP_FAILED) g_memory = static_cast<char*>(memory);
    }
    t_isInUse = g_memory != nullptr;
}

// In place of the C library's own, for programs linked with this library.
extern "C" {
void* __libc_malloc(std::size_t size) noexcept;
void* __libc_calloc(std::size_t count, std::size_t size) noexcept;
void* __libc_realloc(void* block, std::size_t size) noexcept;
void __libc_free(void* block) noexcept;
}

void* malloc(std::size_t size) noexcept { return t_isInUse ? take(size) : __libc_malloc(size); }

void* calloc(std::size_t count, std::size_t size) noexcept {
    if (!t_isInUse) return __libc_calloc(count, size);
    return size && count > Size / size ? nullptr : take(count * size); // never used before: all zeros
}

void* realloc(void* block, std::size_t size) noexcept {
    if (!t_isInUse && !isOwn(block)) return __libc_realloc(block, size);
    void* const fresh = malloc(size);
    if (fresh && block) {
        const std::size_t old =
            isOwn(block) ? static_cast<Block*>(block)[-1].size : malloc_usable_size(block);
        std::memcpy(fresh, block, std::min(size, old));
    }
    return fresh;
}

void free(void* block) noexcept {
    if (!t_isInUse && !isOwn(block)) __libc_free(block);
}

#endif
