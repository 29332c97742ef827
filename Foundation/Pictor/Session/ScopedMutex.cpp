/*
 * Locks a mutex at construction and unlocks it at destruction, unless the pointer is null.
 */
#include "Pictor/Session/ScopedMutex.h"

#include "Pictor/Session/RunTime.h"
#include "Pictor/Session/Session.h"

namespace Pictor {

namespace {

MutexLock* filled(MutexLock*& slot) {
    PICTORSession& session = PICTORSession::instance();
    // Test and fill share one lock, so two threads cannot each create a mutex for the same slot.
    const std::lock_guard lock(session.creationLock());
    if (!slot) slot = session.runTime().createMutex();
    return slot;
}

Light_Mutex& processMutex() {
    static Light_Mutex mutex;
    return mutex;
}

} // namespace

ScopedMutex::ScopedMutex(MutexLock* const& mutex) : m_mutex(mutex) {
    if (m_mutex) m_mutex->lock();
}

// A temporary cannot bind to `MutexLock*&`, so this reaches the locking constructor and not
// itself.
ScopedMutex::ScopedMutex(MutexLock*& slot) : ScopedMutex(static_cast<MutexLock*>(filled(slot))) {}
ScopedMutex::ScopedMutex() : ScopedMutex(static_cast<MutexLock*>(&processMutex())) {}

ScopedMutex::~ScopedMutex() {
    if (m_mutex) m_mutex->unlock();
}

} // namespace Pictor
