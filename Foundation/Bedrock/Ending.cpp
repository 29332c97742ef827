// The destructors of the library's static objects. The C library would run them when the process ends,
// although other threads may still use the objects. So the library keeps the list itself: it first detaches
// itself, and leaves the objects alone if threads go on.
#include "Bedrock/Ending.h"

#include "Bedrock/Core/Life/Singleton.h"

#include <atomic>
#include <utility>

namespace {

struct Destructor {
    void (*destroy)(void*);
    void* object;
    Destructor* older;
};
constinit std::atomic<Destructor*> g_newest = nullptr;

void endLibrary(void*) {
    detachLibrary();
    if (DllBasedSingleton::dllRoots().areLeftToThreads) return closeSession();
    while (Destructor* const last = g_newest) {
        g_newest = last->older; // destructors may make further objects
        const Destructor next = *last;
        delete last;
        next.destroy(next.object);
    }
}

} // namespace

// The linker puts the second function in the place of the C library's, for this library alone. The compiler
// calls it for each static object that has been made.
extern "C" {
int __real___cxa_atexit(void (*destroy)(void*), void* object, void* library);
int __wrap___cxa_atexit(void (*destroy)(void*), void* object, void* library);
}

int __wrap___cxa_atexit(void (*destroy)(void*), void* object, void* library) {
    static const int failure = __real___cxa_atexit(endLibrary, nullptr, library);
    auto* const added = new Destructor{destroy, object, g_newest};
    while (!g_newest.compare_exchange_weak(added->older, added)) {}
    return failure;
}
