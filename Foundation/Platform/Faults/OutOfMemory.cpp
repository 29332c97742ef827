#include "Platform/Faults/OutOfMemory.h"

#include "Platform/System/Modules.h"

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <dlfcn.h>
#include <mutex>

namespace {

constinit std::atomic<platform::MemoryReleaser> g_releaser = nullptr;
constinit std::timed_mutex g_turn;
[[gnu::tls_model("initial-exec")]] constinit thread_local bool t_isReleasing = false;

} // namespace

bool platform::setMemoryReleaser(MemoryReleaser releaser) {
    g_releaser = releaser;
    return moduleAt(dlsym(RTLD_DEFAULT, "malloc")) == moduleAt(&g_releaser);
}

void* platform::allocateAgain(std::size_t size, void* (*allocate)(void* context), void* context) noexcept {
    const MemoryReleaser release = g_releaser;
    if (!release || t_isReleasing || size == 0 || size > PTRDIFF_MAX) return nullptr;
    // One thread at a time, so that the others profit from what it has released. The releaser may wait for a
    // lock of theirs, though.
    const std::unique_lock turn(g_turn, std::chrono::seconds(1));
    t_isReleasing = true;
    void* data = allocate(context);
    while (!data && release(size)) data = allocate(context);
    t_isReleasing = false;
    if (!data) errno = ENOMEM;
    return data;
}
