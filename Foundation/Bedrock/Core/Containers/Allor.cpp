#include "Bedrock/Core/Containers/Allor.h"

#include "Bedrock/Core/Containers/MemoryWatch.h"
#include "Platform/Faults/OutOfMemory.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <new>
#include <utility>

// The sanitizers see overruns and leaks only in blocks of the C library.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define scalable_malloc std::malloc
#define scalable_realloc std::realloc
#define scalable_free std::free
#define scalable_msize malloc_usable_size
#else
extern "C" { // declared here, since the header of the package takes a second to compile
void* scalable_malloc(std::size_t size);
void* scalable_realloc(void* block, std::size_t size);
void scalable_free(void* block);
std::size_t scalable_msize(void* block);
}
#endif

namespace {
[[gnu::tls_model("initial-exec")]] constinit thread_local MemoryWatch* t_innermostWatch = nullptr;

void* allocate(std::size_t bytes) {
    return platform::insistOnAllocation(bytes, [=] { return scalable_malloc(bytes); });
}

// As scalable_realloc, but reports where the block goes.
[[gnu::noinline]] void* reallocateWatched(void* block, std::size_t bytes) {
    void* const moved = allocate(bytes);
    if (!moved) return nullptr;
    const std::size_t kept = std::min(scalable_msize(block), bytes);
    std::memcpy(moved, block, kept);
    MemoryWatch::report(block, kept, moved);
    scalable_free(block);
    return moved;
}

} // namespace

MemoryWatch::MemoryWatch() : m_outer(std::exchange(t_innermostWatch, this)) {}

MemoryWatch::~MemoryWatch() { t_innermostWatch = m_outer; }

void MemoryWatch::report(const void* from, std::size_t size, void* to) {
    for (MemoryWatch* watch = t_innermostWatch; watch; watch = watch->m_outer) watch->onMove(from, size, to);
}

void* Allor::Native::allo(unsigned count, std::size_t size, const void*) {
    std::size_t bytes;
    return __builtin_mul_overflow(std::size_t(count), size, &bytes) ? nullptr : allocate(bytes);
}

void* Allor::Native::dbg_allo(unsigned count, std::size_t size, const void* hint, const char*, int) {
    return allo(count, size, hint);
}

void* Allor::Native::reallo(void* block, unsigned count, std::size_t size) {
    std::size_t bytes;
    if (__builtin_mul_overflow(std::size_t(count), size, &bytes)) return nullptr;
    if (t_innermostWatch && block) [[unlikely]]
        return reallocateWatched(block, bytes);
    return platform::insistOnAllocation(bytes, [=] { return scalable_realloc(block, bytes); });
}

void Allor::Native::deallo(void* block) {
    if (t_innermostWatch && block) [[unlikely]]
        MemoryWatch::report(block, scalable_msize(block), nullptr);
    scalable_free(block);
}

void* Allor::Native::newObject(std::size_t size) {
    if (void* const block = allocate(size)) return block;
    throw std::bad_alloc();
}

void* Allor::Native::newFilledObject(std::size_t size) { return std::memset(newObject(size), 0xCD, size); }
