/*
 * Builds a read-write lock and an event, each from a mutex and a condition variable. The mutex is
 * held just to test or change the state, not for as long as a caller holds the lock.
 */
#include "Pictor/Session/Locks.h"

#include <chrono>

namespace Pictor {

bool WinReadWriteLock::lockRead() {
    std::unique_lock lock(m_mutex);
    m_free.wait(lock, [this] { return !m_writing; });
    ++m_readers;
    return true;
}

void WinReadWriteLock::unlockRead() {
    const std::lock_guard lock(m_mutex);
    // Readers wait for a writer alone, so nobody can proceed before the last reader leaves.
    if (--m_readers == 0) m_free.notify_all();
}

bool WinReadWriteLock::lockWrite() {
    std::unique_lock lock(m_mutex);
    m_free.wait(lock, [this] { return !m_writing && m_readers == 0; });
    return m_writing = true;
}

void WinReadWriteLock::unlockWrite() {
    const std::lock_guard lock(m_mutex);
    m_writing = false;
    // Readers and writers wait on the same condition, so all are woken and test their own again.
    m_free.notify_all();
}

bool WinEvent::wait(unsigned milliseconds) {
    std::unique_lock lock(m_mutex);
    // False means that the time ran out unsignalled; 0 milliseconds just asks for the state.
    return m_changed.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return m_signalled; });
}

bool WinEvent::wait() {
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_signalled; });
    return true;
}

void WinEvent::set(bool signalled) {
    const std::lock_guard lock(m_mutex);
    m_signalled = signalled;
    if (signalled) m_changed.notify_all();
}

} // namespace Pictor
