// Watches for hard page faults on a thread of its own, and reports to the journal. 99 per second mean that
// the machine is short of memory.
#pragma once

#include "Platform/Base/Types.h"

namespace SysUtil {

// Starts the monitor, once a process, or stops it and waits for its end. Does nothing on other threads than
// the main thread.
void killOrLaunchThrashingMonitor(bool kill);

} // namespace SysUtil

// How many pages the machine had to read back since its start, and when that was read, by any steady clock.
struct PageFaults {
    DWORD count;
    Int64 milliseconds;
};

// The faults between two readings that are a second or more apart.
class PageFaultRate {
public:
    explicit PageFaultRate(const PageFaults& first) : m_last(first) {}
    void add(const PageFaults& reading); // writes a note when there are too many

    DWORD lastCount() const { return m_last.count; }
    UInt64 total() const { return m_total; }

private:
    PageFaults m_last;
    UInt64 m_total = 0;
};
