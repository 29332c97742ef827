// Runs many small tasks that touch elements of the model, as much at once as their elements allow. Tasks are
// acquired one by one and put into bundles: those of one bundle touch different elements and run in parallel,
// and the bundles run one after the other.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Core/Values/Err.h"

#include <vector>

class CostAccumulator;
class ThreadMonitor;

class BundleableTaskInterface {
public:
    virtual ~BundleableTaskInterface() = default;
    virtual Err execute() = 0;

    // No two tasks that run at once have a primary element in common, nor one's primary with another's
    // secondary element.
    virtual const vmk::Set<ElementId>& getPrimaryIds() const = 0;
    virtual bool hasSecondaryIds() const = 0;
    virtual const vmk::Set<ElementId>& getSecondaryIds() const = 0;
};

class TaskBundler {
public:
    explicit TaskBundler(ThreadMonitor& monitor) : m_monitor(monitor) {}
    TaskBundler(const TaskBundler&) = delete;
    TaskBundler& operator=(const TaskBundler&) = delete;
    virtual ~TaskBundler() = default;

    virtual void acquire(Owner<BundleableTaskInterface> task);
    // A task that fails does not keep the others from running. The bundler is empty afterwards.
    virtual void executeAll();

    // Called on the thread that ran the task.
    virtual void handleTaskFailure(BundleableTaskInterface&) {}
    virtual void handleExceptionInTask(BundleableTaskInterface&) {}

    virtual bool shouldExecuteBundles() const { return m_bundles.size() >= 16; } // so many are worth a run
    virtual bool forceSerial() const { return false; }

    void setGrainSize(int tasks) { m_grainSize = tasks; } // that one thread takes at a time
    ThreadMonitor& useThreadMonitor() const { return m_monitor; }
    CostAccumulator& useCostAccumulator() const;

private:
    struct Bundle {
        std::vector<Owner<BundleableTaskInterface>> tasks;
        vmk::Set<ElementId> primaryIds;
        vmk::Set<ElementId> secondaryIds;

        bool conflictsWith(const BundleableTaskInterface& task) const;
        void add(Owner<BundleableTaskInterface> task);
    };
    class ExecuteOneBundle;

    ThreadMonitor& m_monitor;
    std::vector<Bundle> m_bundles;
    int m_grainSize = 4;
};
