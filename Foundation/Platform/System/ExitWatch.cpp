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
    // Counts the watches of each module that exit() has passed, the newest first. The C library itself posts
    // them, and they are never freed: this library may have been unloaded by then.
    std::map<HMODULE, sem_t*> passed;
};

Watches& watches() {
    static NeverDestroyed<Watches> watches;
    return *watches;
}

bool hasExitPassedWatchOf(HMODULE module) {
    const std::lock_guard lock(watches().mutex);
    const auto watch = watches().passed.find(module);
    int passed = 0;
    return watch != watches().passed.end() && sem_getvalue(watch->second, &passed) == 0 && passed > 0;
}

} // namespace

platform::ExitWatch::ExitWatch(const void* object) {
    const HMODULE module = moduleAt(object);
    if (!module || cameWithProgram(module)) return;
    const auto post = reinterpret_cast<void (*)(void*)>(reinterpret_cast<void (*)()>(sem_post));
    const std::lock_guard lock(watches().mutex);
    sem_t*& passed = watches().passed[module];
    if (!passed) passed = new sem_t{};
    // In the name of no library, so that unloading one does not call it.
    abi::__cxa_atexit(post, passed, passed);
}

bool platform::isKeptAtExit(const void* object) {
    const HMODULE module = moduleAt(object);
    if (!module || cameWithProgram(module)) return module != nullptr;
    if (!hasExitPassedWatchOf(module)) return false;
    keepLoaded(module);
    return true;
}
