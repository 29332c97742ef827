/*
 * Tests the timers that sum up time by name, by stage of model I/O and by registered accumulator,
 * and the checkpoints that note memory and time. The fixture switches to a manual clock that
 * letPass moves on, so the expected seconds are exact. Its recorders collect the warnings and
 * journal comments that the tests compare.
 */
#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Tasks/Timing/ATimeKeeper.h"
#include "Bedrock/Tasks/Timing/JournalStats.h"
#include "Bedrock/Tasks/Timing/JournalTimerDetailAccumulatorReportingRegister.h"
#include "Bedrock/Tasks/Timing/ModelIOTimer.h"
#include "Platform/System/System.h"
#include "Testing/CommentRecorder.h"
#include "Testing/ManualClock.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>
#include <optional>
#include <thread>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

class TimeKeepersTest : public testing::Test {
protected:
    TimeKeepersTest() {
        useManualClock();
        ModelIOTimer::clear(); // the start of the library has looked for files
    }
    ReportRecorder reports;
    CommentRecorder journal;
};

TEST_F(TimeKeepersTest, ATimeKeeperReportsTheShareOfEachTimer) {
    { const ATimeKeeperAdder nobodyKeeps(0); }
    ATimeKeeper keeper;
    const int joins = keeper.createTimer("joins"), idle = keeper.createTimer("idle");
    const auto run = [&] {
        // Both adders name the same timer, yet a run adds 0.5 seconds and one hit, because the
        // nested start is not counted again.
        const ATimeKeeperAdder outer(joins);
        const ATimeKeeperAdder inner(joins);
        letPass(0.5);
    };
    keeper.stopTimer(joins); // was never started
    run();
    // The share stays unknown until a period has been kept.
    EXPECT_EQ(keeper.getTimeInfo(joins), u"joins: 0.500(?%)1");
    EXPECT_EQ(keeper.getTimeInfo(joins, true), u"0.500 seconds");
    keeper.beginKeeping();
    run();
    letPass(3.5);
    keeper.endKeeping();
    // The period lasts 0.5 + 3.5 = 4 seconds. The sum of 1 second includes the run before
    // beginKeeping, hence 25 percent.
    EXPECT_EQ(keeper.getTimeInfo(joins, true), u"joins: 1.000(25.0%)2");
    EXPECT_EQ(keeper.getTimeInfo(idle), u"idle: 0.000(0.0%)0");
    // A timer without any time, such as idle, is left out of the list.
    EXPECT_THAT(keeper.getAllTimeInfo(), SizeIs(1));
    keeper.resetTimer(joins);
    EXPECT_THAT(keeper.getAllTimeInfo(), IsEmpty());
}

TEST_F(TimeKeepersTest, OneTimeKeeperAtATimeAndOnlyItsTimers) {
    std::optional<ATimeKeeper> keeper(std::in_place);
    EXPECT_THROW(ATimeKeeper(), DbgCrashException);
    EXPECT_EQ(ATimeKeeper::getTimeKeeper(), &*keeper);
    // No timer was created in this keeper, so 0 is as invalid as -1. Two calls use the bad id, but
    // just one warning is expected for each.
    for (const int id : {-1, 0}) {
        keeper->startTimer(id);
        EXPECT_EQ(keeper->getTimeInfo(id), u"?");
    }
    EXPECT_THAT(reports.warnings, ElementsAre(AString("Invalid name [-1] of the timer in ATimeKeeper."),
                                              AString("Invalid name [0] of the timer in ATimeKeeper.")));
    keeper.reset();
    EXPECT_EQ(ATimeKeeper::getTimeKeeper(), nullptr);
}

TEST_F(TimeKeepersTest, EachStageOfModelIOIsChargedWithItsOwnTime) {
    {
        // Time goes to the innermost timer, so regenerate gets 4 seconds although it lasts to the
        // end of the block. ModelIO gets 1 second, 0.25 after keynotes is done, and 0.25 while the
        // other thread runs, which makes 1.5.
        const ModelIOTimer regenerate(ModelIOTimer::UpgradeOrRegenerate);
        letPass(4);
        const ModelIOTimer read(ModelIOTimer::ModelIO);
        letPass(1);
        {
            ModelIOTimer keynotes(ModelIOTimer::KeynoteTableIO);
            EXPECT_FALSE(read.isActive());
            letPass(0.5);
            keynotes.done();
            letPass(0.25);
        }
        std::thread([] {
            // A timer on another thread adds no hit of its own, so model I/O is still reported
            // with one.
            const ModelIOTimer elsewhere(ModelIOTimer::ModelIO);
            letPass(0.25);
        }).join();
    }
    // The total of 2 seconds is 1.5 + 0.5, without the time of upgrade or regeneration.
    ModelIOTimer::report();
    EXPECT_THAT(
        journal.comments,
        ElementsAre(
            AString("Journal Timer: MIOT upgrade or regen used 4.000000 seconds averaging 4.000000 "
                    "seconds/hit for 1 hits."),
            AString("Journal Timer: MIOT model I/O used 1.500000 seconds averaging 1.500000 seconds/hit for "
                    "1 hits."),
            AString("Journal Timer: MIOT keynote table I/O used 0.500000 seconds averaging 0.500000 "
                    "seconds/hit for 1 hits."),
            AString("Measured model I/O took a total of 2.000000 seconds.")));
}

TEST_F(TimeKeepersTest, ModelIOTimersThatEndOutOfOrderAreNotTrustedAgain) {
    std::optional<ModelIOTimer> outer(std::in_place, ModelIOTimer::ModelIO);
    std::optional<ModelIOTimer> inner(std::in_place, ModelIOTimer::ModelIO);
    // Ending outer before inner breaks the nesting. This gives one warning, and the well-nested
    // timer that follows does not bring the sums back into the report.
    outer.reset();
    inner.reset();
    { const ModelIOTimer next(ModelIOTimer::ModelIO); }
    EXPECT_THAT(reports.warnings, SizeIs(1));
    ModelIOTimer::report();
    EXPECT_THAT(journal.comments,
                ElementsAre(AString("Measured model I/O time is unreliable due to code unsafety")));
}

TEST_F(TimeKeepersTest, AllRegisteredSumsAreReportedOrClearedTogether) {
    using Register = JournalTimerDetailAccumulatorReportingRegister;
    // Static, so that the lambdas can use it without a capture.
    static std::string calls;
    const Register first([](bool doReport) { calls += doReport ? "1r" : "1c"; });
    std::optional<Register> second(std::in_place, [](bool doReport) { calls += doReport ? "2r" : "2c"; });
    Register::report();
    second.reset();
    Register::clear();
    // Asked from another thread, the register calls no function and leaves a warning instead.
    std::thread(Register::report).join();
    EXPECT_EQ(calls, "1r2r1c");
    EXPECT_THAT(journal.comments, SizeIs(1)) << "of model input and output";
    EXPECT_THAT(reports.warnings, SizeIs(1)) << "of the wrong thread";
}

TEST_F(TimeKeepersTest, CheckpointsTellMemoryAndTimeSinceTheFirst) {
    platform::processMemory = [](PROCESS_MEMORY_COUNTERS* memory) -> BOOL {
        // This is more than 32 bits hold, so a truncated count would show in the expected text.
        memory->PagefileUsage = 12'345'678'901;
        return true;
    };
    journalStats("open", true);
    letPass(2);
    journalStats("regenerated", false);
    EXPECT_THAT(journal.comments,
                ElementsAre(AString("** 12345678901 PageFileUsage, starting statistics sequence at open"),
                            AString("** 12345678901 PageFileUsage, 2.000000 sec. elapsed to (regenerated)")));
}

} // namespace
