/*
 * Decides whether work may run in parallel, and runs forked functions as TBB tasks that can be
 * waited for together. forkTask() creates a root task on demand, and destroyRootTask() takes it
 * away under the same mutex, waits for it and repeats until no function has forked anything new.
 * Exceptions are kept in the root task until the wait rethrows the first. The serial decision is
 * made once, from the user's choice or the settings and then from the state of the system.
 */
#include "Bedrock/Tasks/Parallel/ThreadMonitor.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Base/IgnoreFailure.h"

#include <exception>
#include <tbb/global_control.h>
#include <tbb/task_group.h>

struct ThreadMonitor::TbbRootTask {
    tbb::task_group tasks;
    std::mutex mutex;
    std::exception_ptr first = {};

    // One function that throws does not keep the others from running.
    void run(const std::function<void()>& function) noexcept {
        try {
            function();
        } catch (...) {
            const std::lock_guard lock(mutex);
            if (!first) first = std::current_exception();
        }
    }
};

ThreadMonitor::ThreadMonitor(const TCHAR* monitorName) : TuningConfiguration(monitorName) {}

ThreadMonitor::~ThreadMonitor() {
    // A destructor must not throw, so an exception that nobody waited for becomes a warning.
    if (ignoreFailure([this] { destroyRootTask(); })) return;
    ignoreFailure([this] { // the handler of a warning may throw
        dbgWarn(AString().format("Nobody heard of an exception in a task that %s forked", getMonitorName()));
    });
}

void ThreadMonitor::refreshPrivateProfileSettings(bool force) {
    const std::lock_guard lock(m_mutex);
    // The exchange stands first so that it runs even with force; a forced first load then also
    // counts as the first.
    if (!std::exchange(m_areSettingsLoaded, true) || force) loadPrivateProfileSettings();
}

bool ThreadMonitor::getForceSerial() const {
    // Negative means undecided. Afterwards the value is 0 or 1, and later changes to settings or
    // scheduler no longer matter.
    if (m_forceSerial < 0) m_forceSerial = forceSerialByUserConfig() || forceSerialBySystemConfig();
    return m_forceSerial;
}

bool ThreadMonitor::forceSerialBySystemConfig() {
    return !getMainThreadInfo().isMaster() || DebugModes::DisableAllThreadConcurrency.isSet() ||
           !getThreadPoolMonitor().isSchedulerActive();
}

bool ThreadMonitor::forceSerialByUserConfig() const {
    AString setting;
    if (!DebugModes::PermitPerformanceFineTuning.isSet() && getPerformanceOptimizationsSetting(&setting)) {
        if (setting.compareNoCase(u"ON") == 0) return false;
        if (setting.compareNoCase(u"OFF") == 0) return true;
        if (setting.compareNoCase(u"DEFAULT") == 0) return !isParallelByDefault();
    }
    // Reached when fine tuning is permitted, when there is no user setting, or when its text is
    // none of the three words.
    return getIniLongValue(m_forceSerialSetting) != 0;
}

AString ThreadMonitor::getPerformanceOptimizationsSettingImpl(const AString& key) {
    return Options::getProfileString(u"PerformanceOptimizations", key, u"Default");
}

CostAccumulator& ThreadMonitor::useCostAccumulator() { return costAccumulator<"bUnspecified">(); }

void ThreadMonitor::forkTask(SchedulerTaskMode mode, const std::function<void()>& function) {
    // Any other mode runs the function at once, and its exception goes straight to the caller
    // instead of being kept for the wait.
    if (mode != SchedulerTaskMode::Spawned) return function();
    std::unique_lock lock(m_mutex);
    if (!m_rootTask) m_rootTask = std::make_shared<TbbRootTask>();
    // A share of its own, because destroyRootTask() may take the member away as soon as the mutex
    // is free.
    const std::shared_ptr<TbbRootTask> root = m_rootTask;
    using tbb::global_control;
    if (global_control::active_value(global_control::max_allowed_parallelism) > 1) {
        // Started with the mutex still held, so no task joins a group that destroyRootTask() has
        // already taken. The function is copied, as the caller's may be gone when the task runs.
        root->tasks.run([&run = *root, function] {
            ThreadPoolMonitor::tagSchedulerThread();
            run.run(function);
        });
        return;
    }
    lock.unlock(); // there is no other thread that would ever take the task
    root->run(function);
}

void ThreadMonitor::destroyRootTask() {
    const std::lock_guard turn(m_waiting); // the waiter before may have taken what this one must wait for
    std::exception_ptr first;
    for (;;) { // what was forked may fork in turn
        std::unique_lock lock(m_mutex);
        const std::shared_ptr<TbbRootTask> root = std::exchange(m_rootTask, nullptr);
        // Must come before the wait: a running function that forks needs this mutex, and the wait
        // would never end.
        lock.unlock();
        if (!root) break;
        root->tasks.wait();
        // Later rounds are still waited for. If the first group and one forked from it both fail,
        // the first group's exception is the one rethrown.
        if (!first) first = root->first;
    }
    if (first) std::rethrow_exception(first);
}
