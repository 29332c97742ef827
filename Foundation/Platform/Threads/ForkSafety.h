// For the locks that threads take whenever they start or end. A forked child has only the thread that called
// fork(): a lock that another one held at that moment would never be released there.
#pragma once

#include <mutex>
#include <pthread.h>

namespace platform {

// From now on fork() waits for the lock, and the child finds it free. Call it once.
template <std::mutex& lock> void releaseInForkedChildren() {
    pthread_atfork([] { lock.lock(); }, [] { lock.unlock(); }, [] { lock.unlock(); });
}

} // namespace platform
