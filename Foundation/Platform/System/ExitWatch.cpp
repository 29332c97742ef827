#include "Platform/System/ExitWatch.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/System/Modules.h"

#include <cxxabi.h>
#include <map>
#include <mutex>
#include <semaphore.h>

namespace {

struct Watches {
    std::mutex mutex;
    int count = 0;
    std::map<HMODULE, int> newest; // the number of the last one of each module
};

Watches& watches() {
    static NeverDestroyed<Watches> watches;
    return *watches;
}

// Counts the watches that exit() has passed, the newest first. The C library itself posts it, and it is never
// freed: this library may have been unloaded by then.
sem_t* const g_passed = new sem_t{};

} // namespace

platform::ExitWatch::ExitWatch(const void* object) {
    const HMODULE module = moduleAt(object);
    if (!module || cameWithProgram(module)) return;
    const auto post = reinterpret_cast<void (*)(void*)>(reinterpret_cast<void (*)()>(sem_post));
    const std::lock_guard lock(watches().mutex);
    // In the name of no library, so that unloading one does not call it.
    if (abi::__cxa_atexit(post, g_passed, g_passed) == 0) watches().newest[module] = ++watches().count;
}

bool platform::isKeptAtExit(const void* object) {
    const HMODULE module = moduleAt(object);
    if (!module || cameWithProgram(module)) return module != nullptr;
    int passed = 0;
    sem_getvalue(g_passed, &passed);
    std::unique_lock lock(watches().mutex);
    const auto watch = watches().newest.find(module);
    if (watch == watches().newest.end() || passed <= watches().count - watch->second) return false;
    lock.unlock();
    keepLoaded(module);
    return true;
}
