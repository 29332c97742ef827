// Visits many blocks of a compact data space on worker threads: each file in the order of its offsets, in
// batches that lie in one mapped window.
//
//     #include "Bedrock/Mux/Marshalling/SerializationBedrock.h"
//     #include "Bedrock/Tasks/Timing/CostAccumulation.h"
//
//     CompactPipelineController pipeline(flavor);
//     pipeline.m_stageAccumulators = {&costAccumulator<"fFindWalls">(), &costAccumulator<"fExpandWalls">()};
//     pipeline.m_closure = [&](CompactMemoryLocator& locator, Arr<CompactMemory::ToVisit>& batch) {
//         Mux::SerializationBedrock own = serializer;
//         own.selectLocator(&locator);
//         for (const CompactMemory::ToVisit& entry : batch) walls[entry.words[0]] = own.expand<Wall>(entry.pointer());
//         return batch.size();
//     };
//     pipeline.engagePipeline(serializer);
//     for (UInt64 i = 0; i < stored.size(); ++i) pipeline.enlist(stored[i], i);
//     pipeline.finalizeEnlistmentAndReturnTotal();
//     const MultiThreadedScope scope;
//     const Err result = pipeline.runCompactPipeline();
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Mux/Compact/SerializableCompactMemoryPointer.h"
#include "Bedrock/Tasks/Parallel/ExpansionController.h"

namespace Mux {
class SerializationBedrock;
}

namespace CompactMemory {

class PipelineContext;

struct ToVisit {
    SerializableCompactMemoryPointer block;
    UInt64 words[2] = {}; // the caller's

    CompactMemoryGenericPointer pointer() const { return block.toGenericPointer(); }
};

// Visits one batch through a locator whose window covers it, on several threads at once. Returns the number
// of entries processed. A negative number or an exception fails the batch, with a warning.
using VisitClosure = std::function<int(CompactMemoryLocator&, Arr<ToVisit>&)>;

enum class PipelineConfigStatus : int { Valid = 0, NoContext = 2, NoClosure = 3, WrongStageCount = 4 };

} // namespace CompactMemory

class CompactPipelineController : public ExpansionController {
public:
    static constexpr Err NotAllProcessed = Err(9);

    explicit CompactPipelineController(ExpansionFlavor flavor);
    ~CompactPipelineController() override;

    // Set both before engagePipeline. With one accumulator, each file is visited by one thread; with two, one
    // thread finds the batches and any number visit them.
    Arr<CostAccumulator*> m_stageAccumulators;
    CompactMemory::VisitClosure m_closure;

    // Starts afresh on the serializer's data space. Warns and returns Failure if something is missing.
    Err engagePipeline(Mux::SerializationBedrock& serialization);
    bool isPipelineEngaged() const { return getNumStages() > 0; }
    bool canAcceptEnlistment() const { return isPipelineEngaged() && m_nEnlistmentCount == 0; }
    UINT getNumStages() const { return UINT(m_stageAccumulators.size()); }

    // Thread-safe. A block that is enlisted twice is visited once, so the run returns NotAllProcessed.
    void enlist(const CompactMemoryGenericPointer& pointer, UInt64 word0 = 0, UInt64 word1 = 0) {
        acceptToVisit({SerializableCompactMemoryPointer(pointer), {word0, word1}});
    }
    UInt64 finalizeEnlistmentAndReturnTotal();
    // Call it inside a MultiThreadedScope. Returns NotAllProcessed, with a warning, unless the closure's
    // results add up to the number enlisted. A block that cannot be located throws as
    // CompactMemoryLocator::getBlock does.
    Err runCompactPipeline();
    UInt64 computeTotalItemsProcessed();

private:
    void acceptToVisit(const CompactMemory::ToVisit& entry);
    CompactMemory::PipelineConfigStatus validateConfiguration() const;
    void runContextPipeline(CompactMemory::PipelineContext& context);

    std::vector<std::unique_ptr<CompactMemory::PipelineContext>> m_contexts; // by accumulator index
    UINT m_nEnlistmentCount = 0;
    UINT m_nItemsProcessedInAllModels = 0;
};

CostAccumulator& useRunPipelineContextCostAccumulator();
// For callers that have no accumulators of their own for the two stages.
CostAccumulator& useProduceVisitBucketCostAccumulator();
CostAccumulator& useConsumeVisitBucketCostAccumulator();
