/*
 * Turns the beginnings and ends of tasks into costs for their accumulators. A thread keeps a stack
 * of records of its own; when a task ends, its cost goes onto a shared list without a lock. The
 * main thread empties that list into the accumulators on heartbeats, on changes of the managers'
 * state and on transitions that are not about tasks.
 */
#include "Bedrock/Tasks/Timing/ManageCostAccumulation.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/Values/Calendar.h"

#include <atomic>
#include <memory>
#include <new>
#include <unordered_map>

using Tasking::EnterOrLeave;
using Tasking::TransitionKind;

namespace {

constexpr unsigned noScopeNumber = 0xFFFFFFFF;

// Costs of runs that have not been added up yet, the newest first. Workers put theirs here without a lock.
struct FinishedRun {
    CostDataType cost;
    FinishedRun* next;
};
constinit std::atomic<FinishedRun*> g_finishedRuns = nullptr;

// Costs are lost when there is no memory for them: the program goes on.
void note(const CostDataType& cost) {
    FinishedRun* const run = new (std::nothrow) FinishedRun{cost, g_finishedRuns};
    // If another thread has changed the head meanwhile, the failed exchange stores the current
    // head in run->next and the loop tries again. Nodes are taken off as a whole list, not singly,
    // so a reused address cannot break the chain.
    while (run && !g_finishedRuns.compare_exchange_weak(run->next, run)) {}
}

template <class F> void takeFinishedRuns(F use) {
    // reset() gets the next pointer before it deletes the node that holds it.
    for (std::unique_ptr<FinishedRun> run(g_finishedRuns.exchange(nullptr)); run; run.reset(run->next))
        use(run->cost);
}

Int64 now() {
    Int64 ticks;
    QueryPerformanceCounter(&ticks);
    return ticks;
}

CostMeasuringStack::Record begin(unsigned scopeNumber) {
    const Int64 start = now();
    return {CostDataType().engage(tasking().currentCostAccumulator()), scopeNumber, start, start};
}

} // namespace

void ManageCostAccumulation::establishPrecursors() {
    tasking();
    BroadcastType::addReceiver<&ManageCostAccumulation::processBroadcastManagerStateChange>();
    BroadcastType::addReceiver<&ManageCostAccumulation::processBroadcastHeartbeat>();
}

Owner<CostMeasuringStack> ManageCostAccumulation::createLocal() {
    Owner<CostMeasuringStack> stack(new CostMeasuringStack);
    // This record is never popped. It makes back() valid while no task runs and gives the first
    // task an outer record to pause.
    stack->records.push_back(begin(noScopeNumber));
    return stack;
}

void ManageCostAccumulation::processTransition(const Tasking::Transition& transition, void* local) {
    if (transition.kind() != TransitionKind::Task) return addUp();
    auto& records = static_cast<CostMeasuringStack*>(local)->records;
    if (transition.direction() == EnterOrLeave::Enter) {
        records.back().cost.accountSelfTicks(now() - records.back().selfStart); // the outer task pauses
        records.push_back(begin(transition.scopeNumber()));
        return;
    }
    if (records.size() < 2) return dbgCrash("A task ends that did not begin.\n");

    CostMeasuringStack::Record& ended = records.back();
    const Int64 end = now();
    // Example: a task runs from tick 0 to 100, with another inside from 30 to 70. Its self time is
    // 30 + 30 = 60, its rollup time 100.
    ended.cost.accountSelfTicks(end - ended.selfStart);
    ended.cost.accountRollupTicks(end - ended.rollupStart);
    ended.cost.accountExecution(ended.scopeNumber == noScopeNumber ? !getMainThreadInfo().isInMainThread()
                                                                   : ended.scopeNumber != 0);
    note(ended.cost);
    records.pop_back();
    // Read anew instead of using the end from above, so that queueing the cost is not charged to
    // the outer task's self time.
    records.back().selfStart = now();
}

void ManageCostAccumulation::addUp() {
    if (!getMainThreadInfo().isInMainThread()) return;
    // Without the lock, forget() could return while a run taken from the list here still points at
    // the accumulator that is about to go.
    const std::lock_guard lock(m_addingUp);
    takeFinishedRuns([](const CostDataType& cost) { *cost.costAccumulator() += cost; });
}

void ManageCostAccumulation::forget(const CostAccumulator& accumulator) {
    const std::lock_guard lock(m_addingUp);
    std::unordered_map<CostAccumulator*, CostDataType> sums; // many accumulators go one after another
    takeFinishedRuns([&](const CostDataType& cost) {
        if (cost.costAccumulator() != &accumulator) sums[cost.costAccumulator()] += cost;
    });
    for (auto& [other, sum] : sums) note(sum.engage(*other));
}

unsigned ManageCostAccumulation::processBroadcastHeartbeat(BroadcastHeartbeat&) {
    addUp();
    return 1;
}

unsigned ManageCostAccumulation::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    // Comes first, so that the report on exit includes the runs still queued.
    addUp();
    if (broadcast.state() != ManagerState::ExitManagers) return 0;
    CostAccumulator::reportAll();
    return 1;
}
