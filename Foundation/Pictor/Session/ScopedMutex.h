// Holds a mutex of the library for a scope. The mutex may be a slot that is filled on its first use, so that
// a file library that knows no threads gets its lock without any set-up.
#pragma once

namespace Pictor {

class MutexLock;

class ScopedMutex {
public:
    // Null locks nothing.
    explicit ScopedMutex(MutexLock* const& mutex);
    // Fills the slot when it is empty; needs a session.
    explicit ScopedMutex(MutexLock*& slot);
    // The one mutex of the process, for calls into libraries that are not safe on several threads.
    ScopedMutex();
    ~ScopedMutex();
    ScopedMutex(const ScopedMutex&) = delete;
    ScopedMutex& operator=(const ScopedMutex&) = delete;

private:
    MutexLock* const m_mutex;
};

} // namespace Pictor
