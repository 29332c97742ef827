/*
 * Runs a task on the thread pool that has the manager measure once per second. Broadcasts of the
 * managers' state drive it: the task begins at InitManagers if the pool is open, the system
 * inventory is made when the desktop opens, and both are ended at ExitManagers. In between,
 * onIdle() moves the inventory on step by step. Snapshots are handed from expose() to measureNow()
 * under a lock.
 */
#include "Bedrock/Tasks/Timing/ProgressTracking.h"

#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

CostAccumulator& InstrumentationTask::getCostAccumulator() const {
    return costAccumulator<"bInstrumentationTask">();
}

unsigned InstrumentationTask::produceResults() {
    // The wait is also the clock: a timeout means that a second has passed, any other result ends
    // the task.
    while (awaitJostled(1000) == WAIT_TIMEOUT) {
        ProgressTracking* const tracking = ProgressTracking::singletonIfExists();
        if (!tracking) break;
        tracking->measureNow();
    }
    return 0;
}

ProgressTracking::~ProgressTracking() { m_instrumentation.destroy(); } // while it can still measure

void ProgressTracking::establishPrecursors() {
    ManageThreadPool::singleton();
    BroadcastType::addReceiver<&ProgressTracking::processBroadcastCrashStatus>();
    BroadcastType::addReceiver<&ProgressTracking::processBroadcastManagerStateChange>();
}

void ProgressTracking::expose(const SnapshotForCancel& snapshot) {
    const std::lock_guard lock(m_lock);
    m_newSnapshot = snapshot;
}

void ProgressTracking::measureNow() {
    if (SnapshotForCancel::verboseOut()) {
        std::unique_lock lock(m_lock);
        // Taking the snapshot out of the member writes it once at most; one that is replaced
        // before the next measurement is not written at all. The lock is released before the
        // journal is written, so that expose() need not wait for that.
        const std::optional<SnapshotForCancel> snapshot = std::exchange(m_newSnapshot, {});
        lock.unlock();
        if (snapshot)
            FYI::fyiWithThread(AString().format("SnapshotForCancel = %d, %d, %d", snapshot->first,
                                                snapshot->second, snapshot->last));
    }
    if (m_sampleRate.hasSamples()) m_sampleRate.measureNow();
}

void ProgressTracking::onIdle() {
    // Null before the desktop opens, and afterwards if create() made none.
    if (m_systemInventory) m_systemInventory->step();
}

unsigned ProgressTracking::processBroadcastManagerStateChange(BroadcastManagerStateChange& notice) {
    switch (notice.state()) {
    case ManagerState::InitManagers: {
        ManageThreadPool& pool = ManageThreadPool::singleton();
        if (pool.isOpen()) // else nothing is measured
            m_instrumentation = AutoCancelTaskHandle<InstrumentationTask>::makeFromShared(
                pool, std::make_shared<InstrumentationTask>());
        return 1;
    }
    case ManagerState::DesktopOpen:
        m_systemInventory = SystemInventory::create();
        return bool(m_systemInventory);
    case ManagerState::ExitManagers:
        m_instrumentation.destroy();
        if (m_systemInventory) m_systemInventory->shutdown();
        return 1;
    default:
        return 0;
    }
}

// Nobody waits for the task here: it may be what has crashed, or need a lock that the crashed thread holds.
unsigned ProgressTracking::processBroadcastCrashStatus(BroadcastCrashStatus& notice) {
    if (notice.crashStatus() != CrashStatus::CleanedUp) return 0;
    if (auto* const abandoned = m_instrumentation.relinquish())
        abandoned->task().jostle(TaskEndStatus::Jostled);
    return 1;
}
