// The base of what threads can wait for. Only kinds of handles derive from it; callers wait through
// Threads.h.
#pragma once

#include "Platform/Threads/Handles.h"

#include <mutex>
#include <vector>

namespace platform {

struct Wait;

// One lock guards the state of all waitable objects, so that a wait on several takes them together or not at
// all.
std::unique_lock<std::mutex> lockWaitables();

// All of it is called with that lock held.
class Waitable : public HandleRecord {
public:
    // Room for one thread, or that would allocate with the lock held: should another thread have crashed in
    // the heap, nobody could wait any more.
    Waitable() { m_waits.reserve(1); }
    virtual bool isSignalled() const = 0;
    // A wait that ends with this object uses its signal up, if the kind does so.
    virtual void consume() {}

protected:
    // Call when the object has become signalled: it is handed to the waiting threads in order of arrival.
    void handOver();

private:
    friend struct Wait;
    std::vector<Wait*> m_waits;
};

// `input`, when given, ends the wait on its own with the index `count`.
DWORD waitForObjects(DWORD count, const HANDLE* handles, bool all, DWORD milliseconds,
                     Waitable* input = nullptr);

} // namespace platform
