/*
 * Runs a caller's closure over enlisted blocks in parallel, with one PipelineContext for each
 * model of the data space. engagePipeline builds the contexts, acceptToVisit puts entries into
 * them by accumulator index, and finalizeEnlistmentAndReturnTotal fixes the expected total.
 * runCompactPipeline then works through the contexts, each with a pipeline of one or two stages,
 * and compares that total with what the closures report. The total has to be taken before the run,
 * because contexts drop repeated entries and clear themselves when they are done.
 */
#include "Bedrock/Mux/Marshalling/CompactPipelineController.h"

#include "Bedrock/Diagnostics/Reports/FyiScope.h"
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"
#include "Bedrock/Mux/Marshalling/PipelineContext.h"
#include "Bedrock/Mux/Marshalling/SerializationBedrock.h"
#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include <deque>
#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>

using namespace CompactMemory;

CostAccumulator& useRunPipelineContextCostAccumulator() { return costAccumulator<"fRunPipelineContext">(); }
CostAccumulator& useProduceVisitBucketCostAccumulator() { return costAccumulator<"fProduceVisitBucket">(); }
CostAccumulator& useConsumeVisitBucketCostAccumulator() { return costAccumulator<"fConsumeVisitBucket">(); }

CompactPipelineController::CompactPipelineController(ExpansionFlavor flavor)
    : ExpansionController(flavor, /*isAlwaysSerial=*/false) {}

// Defined here, where PipelineContext is a complete type: m_contexts owns the contexts through
// unique_ptr, and the header only declares the class.
CompactPipelineController::~CompactPipelineController() = default;

// Reports the first problem found, in this order. NoContext also results when the serializer has
// no data space, as visitModels then visits nothing.
PipelineConfigStatus CompactPipelineController::validateConfiguration() const {
    if (m_contexts.empty()) return PipelineConfigStatus::NoContext;
    if (!m_closure) return PipelineConfigStatus::NoClosure;
    if (getNumStages() != 1 && getNumStages() != 2) return PipelineConfigStatus::WrongStageCount;
    return PipelineConfigStatus::Valid;
}

Err CompactPipelineController::engagePipeline(Mux::SerializationBedrock& serialization) {
    m_contexts.clear();
    // A count of zero reopens enlistment, see canAcceptEnlistment.
    m_nEnlistmentCount = m_nItemsProcessedInAllModels = 0;
    serialization.visitModels([this](std::shared_ptr<CompactMemoryModel> model) {
        // Each context gets its own copy of the closure, so one that is set later has no effect
        // before the next engagePipeline. acceptToVisit uses the accumulator index as the position
        // in m_contexts, so the models must arrive in that order.
        m_contexts.push_back(std::make_unique<PipelineContext>(std::move(model), m_closure));
    });
    const PipelineConfigStatus status = validateConfiguration();
    if (status == PipelineConfigStatus::Valid) return Err::Success;
    FYI::fyiComment(formatText("%d=PipelineConfigStatus", int(status)));
    dbgWarn("invalid CompactPipelineController configuration");
    return Err::Failure;
}

void CompactPipelineController::acceptToVisit(const ToVisit& entry) {
    const BYTE index = entry.pointer().accumulatorIndex();
    // Such an entry is dropped and does not count towards the total.
    if (index >= m_contexts.size()) return dbgAssertionFailed();
    m_contexts[index]->enlist(entry);
}

UInt64 CompactPipelineController::finalizeEnlistmentAndReturnTotal() {
    // Once nonzero, the total is frozen until the next engagePipeline. If this method is not
    // called before the run, the total stays zero and a run that processed items returns
    // NotAllProcessed.
    if (m_nEnlistmentCount != 0) return m_nEnlistmentCount;
    for (std::size_t index = 0; index < m_contexts.size(); ++index) {
        const UINT count = m_contexts[index]->entryCount();
        if (count > 0 && FYI::isVerboseFyi())
            noteVerboseData(formatText("/Enlistment accum=#%d/item-count=%9d", int(index), count));
        m_nEnlistmentCount += count;
    }
    return m_nEnlistmentCount;
}

UInt64 CompactPipelineController::computeTotalItemsProcessed() {
    m_nItemsProcessedInAllModels = 0;
    for (const auto& context : m_contexts) m_nItemsProcessedInAllModels += context->itemsProcessed();
    return m_nItemsProcessedInAllModels;
}

Err CompactPipelineController::runCompactPipeline() {
    if (!isPipelineEngaged()) {
        dbgWarn("CompactPipelineController must be properly configured (engagePipeline) before runPipeline");
        return Err::Failure;
    }
    const FyiMethodScope trace(FYI::VerboseNotes, "CompactPipelineController::runPipeline", this);
    getMainThreadInfo().assertMultiThreadedScope("CompactPipelineController");

    std::vector<PipelineContext*> busy;
    for (const auto& context : m_contexts) {
        // Contexts without entries release their model now rather than after the run.
        if (context->entryCount() > 0)
            busy.push_back(context.get());
        else
            context->reset();
    }
    if (!busy.empty()) {
        using Range = tbb::blocked_range<std::size_t>;
        const auto run = [&](const Range& range) {
            ThreadPoolMonitor::tagSchedulerThread();
            for (std::size_t i = range.begin(); i < range.end(); ++i) runContextPipeline(*busy[i]);
        };
        tbb::task_group_context group;
        // With a grain of 1, simple_partitioner splits down to single contexts: three busy ones
        // become three tasks. With a grain of busy.size() the range cannot be divided, so one
        // thread takes the contexts in turn.
        tbb::parallel_for(Range(0, busy.size(), okForParallel() ? 1 : busy.size()), run,
                          tbb::simple_partitioner(), group);
    }

    const bool isComplete = computeTotalItemsProcessed() == m_nEnlistmentCount;
    if (!isComplete || FYI::isVerboseFyi())
        FYI::fyiComment(
            formatText("CompactPipelineController %d=m_nEnlistmentCount %d=m_nItemsProcessedInAllModels",
                       m_nEnlistmentCount, m_nItemsProcessedInAllModels));
    if (isComplete) return Err::Success;
    dbgWarn("CompactPipelineController did not process all enlisted items");
    return NotAllProcessed;
}

void CompactPipelineController::runContextPipeline(PipelineContext& context) {
    const ThreadTaskScope task(useRunPipelineContextCostAccumulator());
    context.prepare();
    const bool hasTwoStages = getNumStages() == 2;

    // Tokens point in here, so buckets that are under way when a stage throws still release their windows.
    std::deque<std::unique_ptr<VisitBucket>> buckets;
    // With one stage, a single call works off the whole context and yields no token. With two,
    // each call yields one bucket. Appending to a deque leaves references to its elements valid,
    // so earlier tokens still hold while this stage adds more. The reset after the last entry is
    // possible because buckets hold the model themselves.
    const auto produce = [&](void*) -> void* {
        void* token = nullptr;
        if (!hasTwoStages)
            context.processSerially();
        else if (context.hasEntriesLeft())
            token = &buckets.emplace_back(context.fillBucket());
        if (!context.hasEntriesLeft()) context.reset();
        return token;
    };
    const auto consume = [&](void* token) -> void* {
        // The move empties the slot in the deque, so the bucket's windows are released when its
        // visit ends and not when the deque goes.
        context.consumeBucket(std::move(*static_cast<std::unique_ptr<VisitBucket>*>(token)));
        return nullptr;
    };
    PipelineSpec spec(*this);
    spec.stagespecs().emplace_back(PipelineFilterMode::ControllerOrdering, *m_stageAccumulators[0], produce);
    if (hasTwoStages)
        spec.stagespecs().emplace_back(PipelineFilterMode::ParallelIfAllowed, *m_stageAccumulators[1],
                                       consume);
    // The stages refer to locals of this method, so the run must be over before it returns.
    runPipelineFromSpec(spec);
}
