// Measures the tasks of each thread and sums them up by kind. See CostAccumulation.h.
#pragma once

#include "Bedrock/Tasks/Threads/MultiThreadedService.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include <mutex>
#include <vector>

class BroadcastHeartbeat;
class BroadcastManagerStateChange;

// The tasks that run inside each other on one thread, the innermost last. The first stands for the thread.
struct CostMeasuringStack {
    struct Record {
        CostDataType cost;
        unsigned scopeNumber;
        Int64 selfStart;
        Int64 rollupStart;
    };
    std::vector<Record> records;
};

class ManageCostAccumulation
    : public Published<ManageCostAccumulation, MultiThreadedService<CostMeasuringStack>> {
public:
    ManageCostAccumulation() { configure(Tasking::OptInEnum(1)); }
    const char* getManagerName() const override { return "ManageCostAccumulation"; }
    static void establishPrecursors();

    void processTransition(const Tasking::Transition& transition, void* local) override;
    Owner<CostMeasuringStack> createLocal() override;

    // Charges the calling thread's task.
    void accountUnhandledException() { local().records.back().cost.accountUnhandledExceptions(); }

    // Charges the accumulators with what is queued. Heartbeats do that too; a long run without them calls
    // this to keep the queue short. Does nothing off the main thread.
    void addUp();
    // Drops what is queued for an accumulator that is about to go.
    void forget(const CostAccumulator& accumulator);

    unsigned processBroadcastHeartbeat(BroadcastHeartbeat&);
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

private:
    std::mutex m_addingUp;
};
