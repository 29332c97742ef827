#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Options/Product/SystemSettings.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/System/System.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <latch>
#include <optional>
#include <sys/resource.h>
#include <system_error>
#include <tbb/global_control.h>
#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>
#include <thread>
#include <vector>

namespace {

constexpr int largestTeam = 16;

AString formatTeamSize(LONG size) {
    if (size == ThreadPoolMonitor::Suggested) return "suggested";
    if (size == ThreadPoolMonitor::Automatic) return "automatic";
    return AString().format("%d", size);
}

// Whether the system may refuse this process a thread: it limits the threads of the user or of the container,
// or the address space.
bool areThreadsLimited() {
    constexpr rlim_t plenty = 10'000;
    rlimit threads = {}, addressSpace = {};
    getrlimit(RLIMIT_NPROC, &threads);
    getrlimit(RLIMIT_AS, &addressSpace);
    rlim_t inContainer = RLIM_INFINITY;
    std::ifstream("/sys/fs/cgroup/pids.max") >> inContainer; // "max" or a number
    return threads.rlim_cur < plenty || addressSpace.rlim_cur != RLIM_INFINITY ||
           (inContainer > 0 && inContainer < plenty);
}

bool canStartThreads(int count) {
    std::latch isOver(1);
    std::vector<std::jthread> threads;
    try {
        while (int(threads.size()) < count) threads.emplace_back([&] { isOver.wait(); });
    } catch (const std::system_error&) {}
    isOver.count_down();
    return int(threads.size()) == count;
}

// Keeps each thread busy until all have come.
void startWholeTeam(int size) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(50);
    std::atomic<int> arrived = 0;
    const auto meet = [&](int) {
        ++arrived;
        while (arrived < size && std::chrono::steady_clock::now() < deadline) std::this_thread::yield();
    };
    tbb::parallel_for(0, size, meet, tbb::simple_partitioner());
}

} // namespace

struct ThreadPoolMonitor::Scheduler {
    explicit Scheduler(LONG teamSize) {
        if (teamSize > 0) team.emplace(tbb::global_control::max_allowed_parallelism, teamSize);
        if (!areThreadsLimited()) return;
        // The process dies if the scheduler is refused a thread. So all of them are started now, while there
        // are as many again for others; failing that, the callers of pipelines and bundles do all the work.
        const int size = tbb::this_task_arena::max_concurrency();
        if (canStartThreads(2 * size))
            startWholeTeam(size);
        else
            team.emplace(tbb::global_control::max_allowed_parallelism, 1);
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
    accessRequestedPoolSize().setString(formatTeamSize(std::min(getRequestedTeamSize(), m_suggested)));
}

void ThreadPoolMonitor::tagSchedulerThread() {
    if (tbb::this_task_arena::current_thread_index() > 0) // 0 is the thread that began the work
        tasking().tagThisThreadInDllMain(ThreadTagTable::m_sThreadTagStrings[ThreadTagTable::Tbb]);
}
