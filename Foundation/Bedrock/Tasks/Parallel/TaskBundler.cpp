/*
 * Puts each acquired task into the first bundle that has room and no conflict with it, or into a
 * new one. executeAll() takes the bundles over and runs a parallel loop over each in turn.
 * Exceptions are recorded task by task, and both kinds of failure go to the bundler's handlers on
 * the thread that ran the task.
 */
#include "Bedrock/Tasks/Parallel/TaskBundler.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Tasks/Parallel/ChannelSwitchingTask.h"
#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include <algorithm>
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

namespace {

constexpr std::size_t bundleCapacity = 64;

// Walks both sets once, which relies on their ascending order: for {1, 5} and {3, 5} it skips 1,
// then 3, and meets at 5.
bool meet(const vmk::Set<ElementId>& a, const vmk::Set<ElementId>& b) {
    for (auto i = a.begin(), j = b.begin(); i != a.end() && j != b.end();) {
        if (*i == *j) return true;
        *i < *j ? void(++i) : void(++j);
    }
    return false;
}

} // namespace

// Sharing a secondary element is no conflict: primaries 1 and 2 that both have secondary 9 go
// together, but a task with primary 9 joins neither.
bool TaskBundler::Bundle::conflictsWith(const BundleableTaskInterface& task) const {
    return meet(task.getPrimaryIds(), primaryIds) || meet(task.getPrimaryIds(), secondaryIds) ||
           (task.hasSecondaryIds() && meet(task.getSecondaryIds(), primaryIds));
}

void TaskBundler::Bundle::add(Owner<BundleableTaskInterface> task) {
    primaryIds.insert(task->getPrimaryIds().begin(), task->getPrimaryIds().end());
    if (task->hasSecondaryIds())
        secondaryIds.insert(task->getSecondaryIds().begin(), task->getSecondaryIds().end());
    // Comes last, because the ids are read through the task.
    tasks.push_back(std::move(task));
}

// Runs a range of a bundle's tasks. The scheduler copies it for every range.
class TaskBundler::ExecuteOneBundle : Mux::ChannelSwitchingTask {
public:
    ExecuteOneBundle(TaskBundler& bundler, Bundle& bundle)
        : ChannelSwitchingTask(nullptr), m_bundler(bundler), m_bundle(bundle) {
        // An exception that got out would keep the rest of the bundle from running.
        ep()->propagationPolicy(ExceptionPropagationPolicy::Record);
    }

    void operator()(const tbb::blocked_range<int>& range) const {
        ThreadPoolMonitor::tagSchedulerThread();
        const ThreadTaskScope scope(m_bundler.useCostAccumulator());
        // The move takes the task out of the bundle, so it is destroyed on this thread as soon as
        // it has run.
        for (int i = range.begin(); i < range.end(); ++i) run(std::move(m_bundle.tasks[i]));
    }

private:
    void run(Owner<BundleableTaskInterface> task) const {
        bool hasThrown = true;
        executeRuntimeTask(Err::Success,
                           [&] {
                               if (failed(task->execute())) m_bundler.handleTaskFailure(*task);
                               // Not reached if execute() or the failure handler throws; an error
                               // result alone does not count as an exception.
                               hasThrown = false;
                           },
                           {});
        if (hasThrown) m_bundler.handleExceptionInTask(*task);
    }

    TaskBundler& m_bundler;
    Bundle& m_bundle;
};

CostAccumulator& TaskBundler::useCostAccumulator() const { return m_monitor.useCostAccumulator(); }

void TaskBundler::acquire(Owner<BundleableTaskInterface> task) {
    if (!task) return dbgCrash("A null task was given to the task bundler.\n");
    const auto hasRoom = [&task](const Bundle& bundle) {
        return bundle.tasks.size() < bundleCapacity && !bundle.conflictsWith(*task);
    };
    // The order of acquisition is not kept: if B conflicts with A and C does not, C joins A's
    // bundle and runs before B.
    const auto found = std::find_if(m_bundles.begin(), m_bundles.end(), hasRoom);
    (found == m_bundles.end() ? m_bundles.emplace_back() : *found).add(std::move(task));
}

void TaskBundler::executeAll() {
    std::vector<Bundle> bundles = std::move(m_bundles); // emptied on every way out
    MultiThreadedScope scope;
    m_monitor.optInMultiThreadedServices(scope);
    for (Bundle& bundle : bundles) {
        const int count = int(bundle.tasks.size());
        // A range no larger than its grain is not split, so a forced serial bundle runs in order
        // on one thread. With a grain of 4, a range of 10 may split into 5 and 5, and those once
        // more.
        const int grain = forceSerial() ? count : std::max(m_grainSize, 1);
        tbb::task_group_context context;
        // Returns when the whole bundle is done, which keeps conflicting tasks of different
        // bundles apart.
        tbb::parallel_for(tbb::blocked_range<int>(0, count, grain), ExecuteOneBundle(*this, bundle),
                          tbb::auto_partitioner(), context);
    }
}
