// A module that waits for a thread while it loads. The thread is the first to use what the library keeps for
// each thread.
#include "Platform/Faults/Faults.h"
#include "Platform/Threads/Messages.h"
#include "Platform/Threads/Threads.h"

#include <thread>

namespace {

struct Service {
    Service() {
        std::thread([] {
            const platform::FaultScope faults([](void*, EXCEPTION_POINTERS*) {});
            static int value;
            TlsSetValue(TlsAlloc(), &value);
            PostMessageW(nullptr, 0, 0, 0);
        }).join();
    }
} const g_service;

} // namespace
