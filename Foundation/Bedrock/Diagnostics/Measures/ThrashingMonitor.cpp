/*
 * Samples the system's count of major page faults about once a second on a background thread and
 * notes the intervals with 99 or more per second. The main thread creates and destroys the
 * monitor, and the destructor signals an event that both paces the sampling loop and ends it.
 * Readings pass from /proc/vmstat to PageFaultRate, which lives on the watching thread's stack and
 * so needs no lock.
 */
#include "Bedrock/Diagnostics/Measures/ThrashingMonitor.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/Threads/Threads.h"
#include "Platform/Values/Calendar.h"

#include <cerrno>
#include <fstream>
#include <optional>
#include <string>

namespace {

Int64 milliseconds() {
    Int64 ticks = 0;
    QueryPerformanceCounter(&ticks);
    // Dividing the frequency first avoids multiplying the ticks by 1000, which could overflow.
    return ticks / (platform::ticksPerSecond / 1000);
}

void noteWithTime(const AString& text) { FYI::fyiComment(text, true); }

std::optional<DWORD> countMajorFaults() {
    std::ifstream statistics("/proc/vmstat");
    UInt64 value;
    // The file consists of pairs of a name and a number. A file that cannot be opened fails the
    // first read, and the result is empty.
    for (std::string name; statistics >> name >> value;)
        if (name == "pgmajfault") return DWORD(value);
    return {};
}

std::optional<PageFaults> readPageFaults() {
    const Int64 start = milliseconds();
    const std::optional<DWORD> count = countMajorFaults();
    const Int64 end = milliseconds(), duration = end - start;
    if (duration >= 10)
        FYI::fyiComment(
            AString().format("page fault query took %d.%03d seconds!", duration / 1000, duration % 1000));
    if (count) return PageFaults{*count, end};
    FYI::fyiComment(AString().format("Could not connect to WMI. (Error code 0x%x)", errno));
    return {};
}

class ThrashingMonitor {
public:
    // The thread may run before this constructor has ended. It uses m_stop, which is constructed
    // by then, and does not touch m_thread.
    ThrashingMonitor() : m_thread(AfxBeginThread(watch, this)) {}
    ~ThrashingMonitor() {
        // The signal must come before the wait, or the wait would not end. The wait keeps the
        // members alive until the thread has finished with them.
        m_stop.SetEvent();
        if (m_thread) WaitForSingleObject(m_thread.get(), INFINITE);
    }
    ThrashingMonitor(const ThrashingMonitor&) = delete;
    bool isRunning() const { return m_thread != nullptr; }

private:
    static UINT watch(void* monitor) {
        const ThreadTagScope tag("ThrashingMonitor");
        static_cast<ThrashingMonitor*>(monitor)->watch();
        return 0;
    }
    void watch();

    CEvent m_stop;
    platform::OwnedHandle m_thread; // last: it uses the others
};

// A system that does not tell its faults is asked no more.
void ThrashingMonitor::watch() {
    const std::optional<PageFaults> first = readPageFaults();
    if (!first) {
        WaitForSingleObject(m_stop, INFINITE);
        return;
    }
    noteWithTime(AString().format("Initial hard page fault count: %d faults.", first->count));
    PageFaultRate rate(*first);
    DWORD pause = 1000;
    // The wait serves as the pause between samples: a timeout means that it is time to read again,
    // and the stop signal ends the loop at once.
    while (WaitForSingleObject(m_stop, pause) == WAIT_TIMEOUT) {
        // After a failed reading the next wait has no timeout, so only the stop signal can end it.
        if (const std::optional<PageFaults> reading = readPageFaults())
            rate.add(*reading);
        else
            pause = INFINITE;
    }
    FYI::fyiComment(AString().format("ThrashingMonitor shutting down; hard page fault count: %d faults",
                                     rate.lastCount()));
    FYI::fyiComment(AString().format("Total hard page faults: %I64u faults", rate.total()));
}

struct Launch {
    // Stays true after the monitor is destroyed, which is why a stopped monitor is not launched
    // again.
    bool wasTried = false;
    Owner<ThrashingMonitor> monitor;
};

} // namespace

void PageFaultRate::add(const PageFaults& reading) {
    const Int64 elapsed = reading.milliseconds - m_last.milliseconds;
    // The base is kept, so the faults of a skipped reading are counted with the next accepted one.
    if (elapsed < 1000) return;
    // Unsigned subtraction stays right when the counter wraps: from 4294967290 to 5 are 11 faults.
    const DWORD faults = reading.count - m_last.count;
    // Whole tenths need no floating point: 250 faults in 2500 ms give 1000, shown as 100.0 Hz. The
    // limit of 990 is thus 99.0 Hz.
    const Int64 tenthsOfHertz = Int64(faults) * 10'000 / elapsed;
    if (tenthsOfHertz >= 990)
        noteWithTime(
            AString().format("Thrashing? %d hard page faults in %I64d.%03I64d seconds = %I64d.%01I64d Hz",
                             faults, elapsed / 1000, elapsed % 1000, tenthsOfHertz / 10, tenthsOfHertz % 10));
    m_last = reading;
    m_total += faults;
}

void SysUtil::killOrLaunchThrashingMonitor(bool kill) {
    if (!getMainThreadInfo().isInMainThread()) return;
    Launch& launch = sharedInstance<Launch>();
    // Stopping before any launch leaves wasTried false, so a later launch still works.
    if (kill) return launch.monitor.destroy();
    if (std::exchange(launch.wasTried, true)) return;
    launch.monitor = makeOwner<ThrashingMonitor>();
    // Read before the monitor may be destroyed, because the note below still needs the answer.
    const bool isRunning = launch.monitor->isRunning();
    if (!isRunning) launch.monitor.destroy();
    FYI::fyiComment(AString().format("ThrashingMonitor %s", isRunning ? "launched" : "FAILED to launch"));
}
