#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Options/Product/SystemSettings.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/System/System.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>
#include <optional>
#include <tbb/global_control.h>
#include <tbb/task_arena.h>

namespace {

constexpr int largestTeam = 16;

AString formatTeamSize(LONG size) {
    if (size == ThreadPoolMonitor::Suggested) return "suggested";
    if (size == ThreadPoolMonitor::Automatic) return "automatic";
    return AString().format("%d", size);
}

} // namespace

struct ThreadPoolMonitor::Scheduler {
    explicit Scheduler(LONG teamSize) {
        if (teamSize > 0) team.emplace(tbb::global_control::max_allowed_parallelism, teamSize);
    }
    std::optional<tbb::global_control> team;
    tbb::task_scheduler_handle handle{tbb::attach{}};
};

ThreadPoolMonitor& getThreadPoolMonitor() { return sharedInstance<ThreadPoolMonitor>(); }

ThreadPoolMonitor::ThreadPoolMonitor()
    : ThreadMonitor(u"ThreadPoolMonitor"), m_suggested(getUsableProcessorCount()) {}

ThreadPoolMonitor::~ThreadPoolMonitor() = default;

void ThreadPoolMonitor::loadPrivateProfileSettings() {
    ThreadMonitor::loadPrivateProfileSettings();
    m_configured = getIniLongValue(m_teamSize);
    if (!m_teamSize.isExplicitlySpecified() || (m_configured >= 1 && m_configured <= largestTeam)) return;
    dbgWarn("invalid team size in debug.ini");
    m_configured = Automatic;
}

void ThreadPoolMonitor::startTaskScheduler() {
    refreshPrivateProfileSettings(false);
    m_scheduler = makeOwner<Scheduler>(getRequestedTeamSize());
    m_isSchedulerActive = true;
}

bool ThreadPoolMonitor::finishTaskScheduler(unsigned milliseconds) {
    if (!m_scheduler) return true;
    m_isSchedulerActive = false;
    tbb::task_scheduler_handle own{tbb::attach{}};
    tbb::finalize(own, std::nothrow); // only lets go of the calling thread

    // The scheduler waits for its threads without limit, so another thread does this.
    const auto finish = [](void* scheduler) -> UINT {
        const Owner<Scheduler> doomed(static_cast<Scheduler*>(scheduler));
        doomed->team.reset();
        return tbb::finalize(doomed->handle, std::nothrow);
    };
    const platform::OwnedHandle thread = AfxBeginThread(finish, m_scheduler.get());
    if (!thread) return false;
    static_cast<void>(m_scheduler.relinquish()); // the thread's now
    DWORD hasEnded = false;
    return WaitForSingleObject(thread.get(), milliseconds) == WAIT_OBJECT_0 &&
           GetExitCodeThread(thread.get(), &hasEnded) && hasEnded;
}

void ThreadPoolMonitor::fyiConfiguration() {
    refreshPrivateProfileSettings(false);
    accessParallelCores().setCount(m_suggested);
    accessActivePoolSize().setCount(ManageThreadPool::singleton().getSlotCount());
    accessConfiguredPoolSize().setString(formatTeamSize(m_configured));
    if (getDesiredTeamSize() != m_configured)
        accessDesiredPoolSize().setString(formatTeamSize(getDesiredTeamSize()));
    accessRequestedPoolSize().setString(formatTeamSize(getRequestedTeamSize()));
}

void ThreadPoolMonitor::tagSchedulerThread() {
    if (tbb::this_task_arena::current_thread_index() > 0) // 0 is the thread that began the work
        tasking().tagThisThread(ThreadTagTable::m_sThreadTagStrings[ThreadTagTable::Tbb], false);
}
