/*
 * Tests how the running time of tasks is charged to named accumulators. A ThreadTaskScope queues
 * the cost of its task, addUp or the start and exit of the managers bring queued costs into the
 * accumulators, and the result is read from a summary or from the journal.
 */
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Managers/Sessions/ManageJournals.h"
#include "Bedrock/Tasks/Timing/ManageCostAccumulation.h"
#include "Platform/Values/Calendar.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>

#include <thread>

namespace {

using testing::Contains;

struct Journal : JournalMgrBase {
    void onApplicationClose() override { FYI::fyiComment("closed"); }
};

TEST(CostAccumulation, CountsAParallelTaskByItsScopeOrThread) {
    const auto run = [] {
        // Three scopes on two threads make the six executions expected below, of which three count
        // as parallel.
        for (const unsigned scope : {0u, 5u, ~0u})
            const ThreadTaskScope task(costAccumulator<"bWalls">(), scope);
    };
    run();
    std::thread(run).join();
    CostAccumulator idle("bIdle");

    CommentRecorder journal;
    manageJournals().startJournaling(makeOwner<Journal>(), /*automated=*/false, {});
    manageManagers().initAll();
    manageManagers().exitAll();
    // Keeps just the comments written before the journal closed, so a report that came later would
    // fail the test.
    journal.comments.erase(std::ranges::find(journal.comments, u"closed"), journal.comments.end());
    EXPECT_THAT(journal.comments,
                Contains(AString("                         Walls exec=     6 (parallel=     3)  ")));
    for (const AString& comment : journal.comments) EXPECT_LT(comment.find(u"Idle"), 0);
}

TEST(CostAccumulation, ChargesATaskWithoutThoseInsideAndWithThem) {
    CostAccumulator outer("fOuter"), inner("fInner");
    {
        const ThreadTaskScope task(outer);
        const ThreadTaskScope nested(inner);
        // The exception is accounted while inner is the innermost task, and the summary of inner
        // is expected to have a star before self=.
        ManageCostAccumulation::singleton().accountUnhandledException();
        Int64 start, now;
        // Spins for 10,000 ticks, so that outer has time of a nested task to show as rollup.
        for (QueryPerformanceCounter(&start), now = start; now < start + 10'000;)
            QueryPerformanceCounter(&now);
    }
    manageManagers().initAll();
    EXPECT_GT(outer.getExecutionSummary().find(u"rollup="), 0);
    EXPECT_LT(inner.getExecutionSummary().find(u"rollup="), 0);
    EXPECT_GT(inner.getExecutionSummary().find(u") * self="), 0);
}

TEST(CostAccumulation, KeepsWhatIsQueuedWhenAnotherAccumulatorGoes) {
    CostAccumulator kept("bKept");
    {
        CostAccumulator gone("bGone");
        // Puts an execution of gone between two of kept. When gone is destroyed before addUp, both
        // others must still count.
        for (CostAccumulator* const accumulator : {&kept, &gone, &kept})
            const ThreadTaskScope task(*accumulator);
    }
    ManageCostAccumulation::singleton().addUp();
    EXPECT_GE(kept.getExecutionSummary().find(u"exec=     2"), 0);
}

TEST(CostAccumulation, HoldsHours) {
    CostAccumulator views("fViews");
    CostDataType cost;
    cost.accountExecution(1);
    // At ten million ticks a second this is 3600 seconds, and more ticks than 32 bits hold. Adding
    // the cost twice gives 7200 seconds, 3600 on average.
    cost.accountSelfTicks(36'000'000'000); // an hour
    cost.accountRollupTicks(36'000'000'000);
    views += cost;
    views += cost;
    EXPECT_EQ(views.getExecutionSummary(),
              u"exec=     2 (parallel=     2)   self= 7200.000000 sec (avg= 3600.000)");
}

} // namespace
