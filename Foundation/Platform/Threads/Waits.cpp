/*
 * Lets threads sleep until events or semaphores are signalled, with one mutex guarding the state
 * of all these objects. A wait first tries to take what it needs; failing that, it enlists a
 * record on its own stack with each object and sleeps. The thread that signals an object takes the
 * signal on the sleeper's behalf, under the same lock, and wakes it with the result filled in.
 * Critical sections stand apart, as plain pthread mutexes with an optional deadline.
 */
#include "Platform/Threads/ForkSafety.h"
#include "Platform/Threads/Threads.h"
#include "Platform/Threads/Waitable.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>

namespace platform {

namespace {

constinit std::mutex g_waitables;
[[gnu::constructor]] void prepareForForks() { platform::releaseInForkedChildren<g_waitables>(); }
// The same value as a timeout, so a wait that runs out returns its untouched result.
constexpr DWORD StillWaiting = WAIT_TIMEOUT;

// The cast is unchecked; waitForObjects has tested each handle with recordOf before a Wait uses
// it.
Waitable& waitableOf(HANDLE handle) { return static_cast<Waitable&>(*handle); }

} // namespace

// A thread that waits; it lives on that thread's stack.
struct Wait {
    DWORD count;
    const HANDLE* handles;
    bool all;
    Waitable* input;
    DWORD result = StillWaiting;
    std::condition_variable wake{};

    // The result when the wait can end now; what ended it is used up.
    DWORD take() const {
        const auto signalled = [](HANDLE handle) { return waitableOf(handle).isSignalled(); };
        const HANDLE* const end = handles + count;
        // An empty list would satisfy all_of, so the count is tested too. Nothing is consumed
        // until all are seen signalled.
        if (all && count && std::all_of(handles, end, signalled)) {
            std::for_each(handles, end, [](HANDLE handle) { waitableOf(handle).consume(); });
            return WAIT_OBJECT_0;
        }
        // With three handles and the last two signalled, this uses up the second and returns 1;
        // the third keeps its signal.
        if (const HANDLE* const found = all ? end : std::find_if(handles, end, signalled); found != end) {
            waitableOf(*found).consume();
            return DWORD(found - handles);
        }
        if (!input || !input->isSignalled()) return StillWaiting;
        input->consume();
        return count;
    }

    void attach() {
        for (DWORD i = 0; i < count; ++i) waitableOf(handles[i]).m_waits.push_back(this);
        if (input) input->m_waits.push_back(this);
    }

    void detach() {
        // A handle given twice was enlisted twice; std::erase removes both entries, so none points
        // to a stack record that is gone.
        for (DWORD i = 0; i < count; ++i) std::erase(waitableOf(handles[i]).m_waits, this);
        if (input) std::erase(input->m_waits, this);
    }
};

std::unique_lock<std::mutex> lockWaitables() { return std::unique_lock(g_waitables); }

void Waitable::handOver() {
    // The index moves on only past a wait that cannot end yet, since detach() shifts the next one
    // into its place. The signal is tested anew each round: a semaphore raised to 2 with three
    // single waits ends two of them, an auto-reset event ends one.
    for (std::size_t i = 0; i < m_waits.size() && isSignalled();) {
        Wait& wait = *m_waits[i];
        wait.result = wait.take();
        if (wait.result == StillWaiting) {
            ++i;
        } else {
            wait.detach();
            // Notified under the lock: the waiter cannot return, and so destroy its Wait, before
            // the lock is free.
            wait.wake.notify_one();
        }
    }
}

DWORD waitForObjects(DWORD count, const HANDLE* handles, bool all, DWORD milliseconds, Waitable* input) {
    for (DWORD i = 0; i < count; ++i)
        if (!recordOf<Waitable>(handles[i])) return WAIT_FAILED;
    Wait wait{.count = count, .handles = handles, .all = all, .input = input};
    std::unique_lock lock(g_waitables);
    wait.result = wait.take();
    if (wait.result != StillWaiting || milliseconds == 0) return wait.result;
    wait.attach();
    const auto ended = [&] { return wait.result != StillWaiting; };
    // Taken as a number, INFINITE would end the wait after some 49.7 days.
    if (milliseconds == INFINITE) {
        wait.wake.wait(lock, ended);
    } else if (!wait.wake.wait_for(lock, std::chrono::milliseconds(milliseconds), ended)) {
        // handOver has detached a wait that it satisfied; one that ran out must remove itself
        // before its stack frame goes.
        wait.detach();
    }
    return wait.result;
}

} // namespace platform

namespace {

class Event final : public platform::Waitable {
public:
    Event(bool manualReset, bool signalled) : m_manualReset(manualReset), m_signalled(signalled) {}
    bool isSignalled() const override { return m_signalled; }
    // Called on a signalled event: a manual-reset one stays so, an auto-reset one is cleared.
    void consume() override { m_signalled = m_manualReset; }
    void set(bool signalled) {
        m_signalled = signalled;
        if (signalled) handOver();
    }

private:
    const bool m_manualReset;
    bool m_signalled;
};

class Semaphore final : public platform::Waitable {
public:
    Semaphore(LONG initial, LONG maximum) : m_count(initial), m_maximum(maximum) {}
    bool isSignalled() const override { return m_count > 0; }
    void consume() override { --m_count; }
    bool release(LONG count, LONG* previous) {
        // Written as a subtraction so that a large count cannot overflow. With a maximum of 5 and
        // a count of 3, releasing 3 fails (3 > 2) and changes nothing.
        if (count <= 0 || count > m_maximum - m_count) return false;
        if (previous) *previous = m_count;
        m_count += count;
        handOver();
        return true;
    }

private:
    LONG m_count;
    const LONG m_maximum;
};

BOOL setEvent(HANDLE handle, bool signalled) {
    const auto event = platform::recordOf<Event>(handle);
    if (!event) return false;
    const auto lock = platform::lockWaitables();
    event->set(signalled);
    return true;
}

} // namespace

// The name is ignored: two calls with the same name make two separate events.
HANDLE CreateEventW(void*, BOOL manualReset, BOOL signalled, const TCHAR*) {
    return new Event(manualReset, signalled);
}
BOOL SetEvent(HANDLE event) { return setEvent(event, true); }
BOOL ResetEvent(HANDLE event) { return setEvent(event, false); }

HANDLE CreateSemaphoreW(void*, LONG initial, LONG maximum, const TCHAR*) {
    if (maximum > 0 && initial >= 0 && initial <= maximum) return new Semaphore(initial, maximum);
    SetLastError(ERROR_INVALID_PARAMETER);
    return nullptr;
}

BOOL ReleaseSemaphore(HANDLE handle, LONG count, LONG* previous) {
    const auto semaphore = platform::recordOf<Semaphore>(handle);
    if (!semaphore) return false;
    const auto lock = platform::lockWaitables();
    if (semaphore->release(count, previous)) return true;
    SetLastError(ERROR_TOO_MANY_POSTS);
    return false;
}

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
    return platform::waitForObjects(1, &handle, false, milliseconds);
}

DWORD WaitForMultipleObjects(DWORD count, const HANDLE* handles, BOOL all, DWORD milliseconds) {
    return platform::waitForObjects(count, handles, all, milliseconds);
}

BOOL CCriticalSection::Lock(DWORD milliseconds) {
    if (milliseconds == INFINITE) return !pthread_mutex_lock(&m_sect.mutex);
#ifdef __SANITIZE_THREAD__ // it is not notified of locks by another clock
    constexpr clockid_t clock = CLOCK_REALTIME;
    constexpr auto lock = [](pthread_mutex_t* mutex, clockid_t, const timespec* end) {
        return pthread_mutex_timedlock(mutex, end);
    };
#else
    constexpr clockid_t clock = CLOCK_MONOTONIC;
    constexpr auto lock = pthread_mutex_clocklock;
#endif
    timespec until;
    clock_gettime(clock, &until);
    // The deadline is absolute, so full seconds must be carried: 900,000,000 ns plus 250 ms gives
    // 1,150,000,000, which is one second more and 150,000,000 ns.
    const Int64 nanoseconds = until.tv_nsec + Int64(milliseconds) * 1'000'000;
    until.tv_sec += nanoseconds / 1'000'000'000;
    until.tv_nsec = nanoseconds % 1'000'000'000;
    return !lock(&m_sect.mutex, clock, &until);
}

CMultiLock::CMultiLock(CSyncObject* const objects[], DWORD count, BOOL lockNow)
    : m_objects(objects, objects + count), m_held(count) {
    if (lockNow) Lock();
}

DWORD CMultiLock::Lock(DWORD milliseconds, BOOL waitForAll, DWORD wakeMask) {
    const DWORD count = DWORD(m_objects.size());
    std::vector<HANDLE> handles;
    for (const CSyncObject* object : m_objects) handles.push_back(object->m_hObject);
    const DWORD result = MsgWaitForMultipleObjects(count, handles.data(), waitForAll, milliseconds, wakeMask);
    if (result < count) {
        // A wait for all raises each tally, a wait for any just the one at the returned index.
        for (DWORD i = 0; i < count; ++i) m_held[i] += waitForAll || i == result;
    }
    return result;
}

BOOL CMultiLock::Unlock() {
    for (std::size_t i = 0; i < m_held.size(); ++i) {
        // An object taken twice is unlocked twice. The tallies end at zero, so the destructor does
        // nothing after an explicit Unlock().
        for (; m_held[i]; --m_held[i]) m_objects[i]->Unlock();
    }
    return true;
}
