/*
 * Runs the pipeline over blocks that are really stored in a cached document, once with one stage
 * and once with two. A test engages a closure, stores blocks, enlists their pointers and calls
 * run(), which ends the enlistment before it starts the stages. The tests then compare what the
 * closure was given with the result, the totals, the warnings and the journal.
 */
#include "Bedrock/Mux/Marshalling/CompactPipelineController.h"

#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Mux/Marshalling/Tests/CachedDocument.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Testing/CommentRecorder.h"
#include "Testing/ThrownCause.h"

#include <tbb/parallel_for.h>

namespace {

using Batch = Arr<CompactMemory::ToVisit>;
using testing::ElementsAre;

// The parameter is the number of stages.
struct CompactPipeline : CachedDocumentTest, testing::WithParamInterface<int> {
    // The pipeline gets one accumulator for each stage, and that is how the test parameter sets
    // the number of stages.
    CompactPipeline() {
        ManageThreadPool::singleton().onApplicationOpen();
        for (int i = 0; i < GetParam(); ++i)
            pipeline.m_stageAccumulators.push_back(&costAccumulator<"fTest">());
    }
    // ASSERT_EQ needs a function that returns void, and its failure leaves only this helper, not
    // the test that called it.
    void engage(CompactMemory::VisitClosure closure) {
        pipeline.m_closure = std::move(closure);
        ASSERT_EQ(pipeline.engagePipeline(serializer), Err::Success);
    }
    // The scope is declared before the return statement so that it stays open for the whole run.
    Err run() {
        pipeline.finalizeEnlistmentAndReturnTotal();
        const MultiThreadedScope scope;
        return pipeline.runCompactPipeline();
    }

    CompactPipelineController pipeline{ExpansionFlavor::ElementsOfOpeningView};
};
INSTANTIATE_TEST_SUITE_P(Stages, CompactPipeline, testing::Values(1, 2));

TEST_P(CompactPipeline, VisitsEveryBlockOnceInFileOrderThoughTheClosureRunsTasks) {
    constexpr int Count = 1500;
    // A visit counts only if the expanded beam has the number it was enlisted with, so a 1 means
    // one visit with the right contents.
    std::vector<std::atomic<int>> visits(Count);
    engage([&](CompactMemoryLocator& locator, Batch& batch) {
        // Numbers were stored in ascending order, so within one model ascending numbers are also
        // ascending file offsets.
        EXPECT_TRUE(std::ranges::is_sorted(batch, {}, [](auto& entry) { return entry.words[0]; }));
        for (const auto& entry : batch) EXPECT_TRUE(locator.canAccomodateBlock(entry.pointer()));
        // Batches may run on several threads, and each needs a serializer of its own; the copy
        // then takes the locator that came with the batch.
        Mux::SerializationBedrock own = serializer;
        own.selectLocator(&locator);
        // Opens task scopes in the middle of the batch; the expansions below must still work with
        // the same locator.
        tbb::parallel_for(0, 4, [](int) { const ThreadTaskScope task(costAccumulator<"fTest">()); });
        for (const auto& entry : batch)
            visits[entry.words[0]] += own.expand<Beam>(entry.pointer())->m_number == int(entry.words[0]);
        return batch.size();
    });
    std::vector<CompactMemoryGenericPointer> stored;
    for (int i = 0; i < Count; ++i) stored.push_back(storeBeam(BYTE(i % 3), i, /*loadCount=*/2500));
    // Enlisted backwards, so that the order seen by the closure can only come from the pipeline.
    for (int i = Count - 1; i >= 0; --i) pipeline.enlist(stored[i], i);

    EXPECT_EQ(run(), Err::Success);
    EXPECT_EQ(std::count(visits.begin(), visits.end(), 1), Count);
    EXPECT_THAT(reports.warnings, testing::IsEmpty());
}

TEST_P(CompactPipeline, LimitsTheSizeOfBatches) {
    // The closure may run on several threads at once, and they share the map.
    std::mutex mutex;
    std::map<int, int> batchesBySize;
    engage([&](CompactMemoryLocator&, Batch& batch) {
        const std::lock_guard lock(mutex);
        ++batchesBySize[batch.size()];
        return batch.size();
    });
    for (int i = 0; i < 1025; ++i) pipeline.enlist(storeBeam(0, i));
    EXPECT_EQ(run(), Err::Success);
    using Sizes = std::map<int, int>;
    // One stage splits the 1025 blocks into 1024 + 1, two stages into 8 * 128 + 1.
    EXPECT_EQ(batchesBySize, GetParam() == 1 ? (Sizes{{1024, 1}, {1, 1}}) : (Sizes{{128, 8}, {1, 1}}));
}

TEST_P(CompactPipeline, WritesItsFiguresToAVerboseJournal) {
    engage([](CompactMemoryLocator&, Batch& batch) { return batch.size(); });
    serializer.selectLocatorByAccumulatorIndex(3);
    for (int i = 0; i < 20; ++i) {
        // The buffers are never filled, which does no harm because the closure expands nothing.
        // Their 20 * 100 bytes are the data size of 2000 expected below.
        serializer.allocateBuffer(100);
        pipeline.enlist(serializer.finishBuffer());
    }
    DebugModes::DebugModeManager::getInstance().setMode(u"VerboseJournal", true);
    const CommentRecorder journal;
    EXPECT_EQ(run(), Err::Success);
    EXPECT_THAT(journal.comments,
                testing::IsSupersetOf(
                    {"/verbose/data/Enlistment accum=#3/item-count=       20",
                     "CompactPipelineController 20=m_nEnlistmentCount 20=m_nItemsProcessedInAllModels"}));
    const AString bucket =
        "/verbose/data/VisitBucket accum=#3/item-count=  20/view-count= 1/data-size=    2000";
    // The bucket is reported only by the pipeline with two stages.
    EXPECT_EQ(std::ranges::count(journal.comments, bucket), GetParam() == 2 ? 1 : 0);
}

TEST_P(CompactPipeline, GoesOnAfterAFailedBatchAndReportsIt) {
    engage([](CompactMemoryLocator& locator, Batch& batch) {
        // Only the batch of model 0 fails, so one of the two items is still processed.
        if (locator.model()->accumulatorIndex() == 0) AfxThrowMemoryException();
        return batch.size();
    });
    pipeline.enlist(storeBeam(0, 1));
    pipeline.enlist(storeBeam(1, 2));
    EXPECT_EQ(run(), CompactPipelineController::NotAllProcessed);
    EXPECT_EQ(pipeline.computeTotalItemsProcessed(), 1u);
    EXPECT_EQ(reports.warnings.size(), 2u);
}

TEST_P(CompactPipeline, VisitsABlockThatIsEnlistedTwiceOnce) {
    engage([](CompactMemoryLocator&, Batch& batch) { return batch.size(); });
    const auto stored = storeBeam(0, 1);
    pipeline.enlist(stored);
    pipeline.enlist(stored);
    // Two items were enlisted but one was processed, so the run does not count as complete, though
    // no block was missed.
    EXPECT_EQ(run(), CompactPipelineController::NotAllProcessed);
    EXPECT_EQ(pipeline.computeTotalItemsProcessed(), 1u);
}

TEST_P(CompactPipeline, ThrowsForAPointerThatLeadsToNoBlock) {
    engage([](CompactMemoryLocator&, Batch& batch) { return batch.size(); });
    // These blocks hold 250,000 integers, which end far below the offset of 100 MiB used next.
    for (int i = 0; i < 100; ++i) pipeline.enlist(storeBeam(0, i, /*loadCount=*/2500));
    CompactMemoryGenericPointer beyondTheEnd;
    beyondTheEnd.setCompactAddress(0, 100 * MiB);
    pipeline.enlist(beyondTheEnd);
    // Unlike an exception from the closure, this one reaches the caller of run().
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { run(); }), Archive::CorruptData);
}

TEST_P(CompactPipeline, ReportsWhatIsMissingAndCanBeEngagedAgain) {
    const CommentRecorder journal;
    Mux::SerializationBedrock withoutCaching;
    // This serializer has no co-part selected, hence no data space.
    EXPECT_EQ(pipeline.engagePipeline(withoutCaching), Err::Failure);
    // The beam itself is stored; it is enlist() that refuses, since the pipeline is not engaged.
    EXPECT_THROW(pipeline.enlist(storeBeam(0, 1)), DbgCrashException);
    // Now the data space is there, but no closure has been set yet.
    EXPECT_EQ(pipeline.engagePipeline(serializer), Err::Failure);
    EXPECT_THAT(journal.comments,
                testing::IsSupersetOf({"2=PipelineConfigStatus", "3=PipelineConfigStatus"}));
    engage([](CompactMemoryLocator&, Batch& batch) { return batch.size(); });
    pipeline.enlist(storeBeam(0, 1));
    EXPECT_EQ(run(), Err::Success);
}

} // namespace
