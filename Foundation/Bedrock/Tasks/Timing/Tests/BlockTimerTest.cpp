/*
 * Checks the exact output of the block timers, for the journal and for XML, and of the time
 * accumulators. The fixture sets a manual clock, which the tests move on with letPass(), and
 * records comments and warnings, so that the digits can be foretold. A block reports when it ends,
 * so the lines of inner blocks come before those of outer ones, and the braces in the tests decide
 * the order. A line has the seconds, an indentation, the nesting level and the name.
 */
#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"
#include "Bedrock/Tasks/Timing/BlockTimerToXml.h"
#include "Bedrock/Tasks/Timing/TimeAccumulator.h"
#include "Platform/Base/Utf8.h"
#include "Platform/System/System.h"
#include "Platform/Threads/Threads.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/ManualClock.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/SetMode.h"

#include <gmock/gmock.h>
#include <optional>
#include <thread>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class BlockTimerTest : public testing::Test {
protected:
    BlockTimerTest() { useManualClock(); }
    std::vector<std::string> lines() const {
        std::vector<std::string> all;
        for (const AString& comment : m_journal.comments) all.push_back(platform::utf8(comment.astr()));
        return all;
    }
    ReportRecorder reports;

private:
    CommentRecorder m_journal;
};

// For blocks that must be reported however short they are. With the default options 0.25 s gets a
// line and 0.1 s does not, as the tests below show.
constexpr BlockTimerOptions always = {.threshold = 0};

// Outer lasts 1 + 2.25 + 0.5 + 0.25 = 4 s. The gap of 1 s before inner gets a line of its own,
// ahead of inner's; the 0.5 s between inner and last does not.
TEST_F(BlockTimerTest, ReportsNestedBlocksAndTheGapsBetweenThem) {
    {
        const BlockTimerToJournal outer("outer");
        EXPECT_EQ(BlockTimerToJournal::formatNestingLevel(), u" 1:<");
        letPass(1);
        {
            const BlockTimerToJournal inner("inner");
            letPass(2.25);
        }
        letPass(0.5);
        const BlockTimerToJournal last(AString("last"));
        letPass(0.25);
    }
    EXPECT_THAT(lines(), ElementsAre("  1.000000!!! 2:!!!BIG_GAP outer", "  2.250000--- 2:<<<inner",
                                     "  0.250000--- 2:<<<last", "  4.000000-- 1:<<outer"));
    EXPECT_EQ(BlockTimerToJournal::formatNestingLevel(), u" 0:<");
}

// Outer lasts 0.2 + 0.5 + 0.25 + 1 = 1.95 s, and told accounts for 1 s of it, which leaves 0.95 s
// of gaps. The block switched off has 0.5 / 0.95 = 53% of them and the one below its threshold
// 0.25 / 0.95 = 26%. The other 0.2 s passed in no block.
TEST_F(BlockTimerTest, SaysHowMuchOfTheGapsIsInBlocksThatAreNotReported) {
    {
        const BlockTimerToJournal outer("outer");
        letPass(0.2);
        {
            const BlockTimerToJournal off("off", {.enabled = false});
            letPass(0.5);
        }
        {
            const BlockTimerToJournal quick("quick", {.threshold = 1});
            letPass(0.25);
        }
        const BlockTimerToJournal told("told");
        letPass(1);
    }
    EXPECT_THAT(
        lines(),
        ElementsAre("  1.000000--- 2:<<<told",
                    "  1.950000-- 1:<<outer/ALL_GAPS   0.950000/TurnOff_GAPs 53%/Threshold_GAPs 26%"));
}

TEST_F(BlockTimerTest, ABlockBelowItsThresholdIsNotReported) {
    const auto pass = [] {
        const BlockTimerToJournal timer("quick");
        letPass(0.1);
    };
    pass();
    EXPECT_THAT(lines(), IsEmpty());
    // The mode sets the threshold aside, so that the same 0.1 s now gets a line.
    setMode("BlockTimer_DisableThreshold");
    pass();
    EXPECT_THAT(lines(), ElementsAre("  0.100000-- 1:<<<quick"));
}

TEST_F(BlockTimerTest, AddsWhatItIsAskedFor) {
    platform::processMemory = [](PROCESS_MEMORY_COUNTERS* memory) -> BOOL {
        // More than 32 bits can hold, so that a size cut short on its way to the journal would
        // show.
        memory->PagefileUsage = 12'345'678'901;
        return true;
    };
    std::atomic<UInt64> ticks = 5 * platform::ticksPerSecond;
    {
        const BlockTimerToJournal outer("outer", always);
        // Four blocks of 2 s. The scale divides the time, 2 / 1000 = 0.002, and leaves no room for
        // the memory that is asked for as well. The accumulator starts at 5 s and shows 5 + 2 = 7.
        // The last block is just named as invisible, and its 2 s turn up as a gap of outer.
        for (const BlockTimerOptions& options :
             {BlockTimerOptions{.scale = 1000, .reportMemory = true}, BlockTimerOptions{.reportMemory = true},
              BlockTimerOptions{.accumulator = &ticks, .reportWhenNested = false},
              BlockTimerOptions{.reportWhenNested = false}}) {
            const BlockTimerToJournal timer("timer", options);
            letPass(2);
        }
    }
    EXPECT_THAT(lines(), ElementsAre("  2.000000--- 2:<<<timer = 1000 x 0.002000",
                                     "  2.000000--- 2:<<<timer (PageFileUsage: 12345678901 bytes)",
                                     "  7.000000--- 2:---timer accumulated", "INVISIBLE timing block timer",
                                     "  2.000000!!! 2:!!!BIG_GAP outer", "  8.000000-- 1:<<outer"));
}

TEST_F(BlockTimerTest, TimersSwitchedOffWhileABlockIsOpenLeaveTheNestingIntact) {
    {
        const BlockTimerToJournal outer("outer", always);
        {
            std::optional<BlockTimerToJournal> inner(std::in_place, "inner", always);
            // Inner began before this and ends while timers are off: it gets no line but must
            // still leave the stack. Unseen begins while they are off and does not count at all,
            // so the level is 1 although it is still open.
            const auto off = BlockTimerCtrl::disable(true);
            const BlockTimerToJournal unseen("unseen", always);
            letPass(1);
            inner.reset();
            EXPECT_EQ(BlockTimerToJournal::nestingLevel(), 1);
        }
        const BlockTimerToJournal next("next", always);
        letPass(1);
    }
    EXPECT_THAT(lines(), ElementsAre("  1.000000--- 2:<<<next", "  2.000000-- 1:<<outer"));
    EXPECT_THAT(reports.warnings, IsEmpty());
}

TEST_F(BlockTimerTest, OutermostOnlyChangesNothingInsideAnotherBlock) {
    {
        const BlockTimerToJournal outer("outer", always);
        {
            // The last argument asks for timing only as the outermost block. As outer is open,
            // inner gets no line and leaves the level alone, and outer is marked `<<<` like a
            // block with none inside.
            const BlockTimerToJournal inner("inner", always, true);
            letPass(1);
        }
        EXPECT_EQ(BlockTimerToJournal::nestingLevel(), 1);
    }
    EXPECT_THAT(lines(), ElementsAre("  1.000000-- 1:<<<outer"));
    EXPECT_THAT(reports.warnings, IsEmpty());
}

TEST_F(BlockTimerTest, ABlockThatEndsFirstEndsThoseInside) {
    std::optional<BlockTimerToJournal> outer(std::in_place, "outer", always);
    letPass(0.5);
    std::optional<BlockTimerToJournal> middle(std::in_place, "middle", always);
    letPass(0.5);
    std::optional<BlockTimerToJournal> inner(std::in_place, "inner", always);
    letPass(0.5);
    // Ends inner after 0.5 s, middle after 1 s and then outer after 1.5 s, with a single warning.
    // The two that were cut short are indented with '=' instead of '-'. Their own resets below
    // must add neither lines nor warnings.
    outer.reset();
    inner.reset();
    middle.reset();
    EXPECT_THAT(lines(), ElementsAre("  0.500000==== 3:<<<inner", "  1.000000=== 2:<<middle",
                                     "  1.500000-- 1:<<outer"));
    EXPECT_THAT(reports.warnings, ElementsAre(AString("Bad BlockTimer nesting.  -- recovering")));
    EXPECT_EQ(BlockTimerToJournal::nestingLevel(), 0);
}

TEST_F(BlockTimerTest, ABlockThatEndsOnAnotherThreadLeavesItsOwnIntact) {
    const BlockTimerToJournal outer("outer", always);
    std::optional<BlockTimerToJournal> astray(std::in_place, "astray", always);
    const BlockTimerToJournal inner("inner", always);
    letPass(1);
    std::thread([&] {
        const BlockTimerToJournal other("other", always);
        // The level belongs to the thread: here it counts just the block named other. On the
        // thread that began it, astray stays on the stack, so the level there is still 3 after the
        // join.
        astray.reset();
        EXPECT_EQ(BlockTimerToJournal::nestingLevel(), 1);
    }).join();
    ASSERT_EQ(reports.warnings.size(), 1u);
    // Compares just the beginning, since the thread's number differs from run to run.
    EXPECT_EQ(reports.warnings[0].find(u"Corrupt BlockTimer: destructed in thread 0x"), 0);
    EXPECT_EQ(BlockTimerToJournal::nestingLevel(), 3);
}

TEST_F(BlockTimerTest, AnExceptionShowsInTheIndentation) {
    try {
        const BlockTimerToJournal timer("timer", always);
        letPass(1);
        throw 1;
    } catch (int) {}
    // A block left by an exception has '=' in its indentation where one that ends normally has
    // '-'.
    EXPECT_THAT(lines(), ElementsAre("  1.000000== 1:<<<timer"));
}

TEST_F(BlockTimerTest, TheIndentationEndsAtLevel40) {
    // Emptied from the back below, so that the innermost block ends first; the order in which a
    // vector destroys its elements is not one to rely on.
    std::vector<std::unique_ptr<BlockTimerToJournal>> blocks;
    while (blocks.size() < 45) {
        blocks.push_back(std::make_unique<BlockTimerToJournal>("b", always));
        letPass(0.001);
    }
    while (!blocks.empty()) blocks.pop_back();
    // The indentation is one character longer than the level, up to 41: level 39 has 40, level 40
    // has 41, and so does level 45. Time passes after each block begins, so the innermost lasts
    // 0.001 s and the sixth from the inside 0.006 s.
    EXPECT_EQ(lines()[0], "  0.001000" + std::string(41, '-') + "45:<<<b");
    EXPECT_EQ(lines()[5], "  0.006000" + std::string(41, '-') + "40:<<b");
    EXPECT_EQ(lines()[6], "  0.007000" + std::string(40, '-') + "39:<<b");
}

TEST_F(BlockTimerTest, StartLinesNameTheThreadOfABlock) {
    setMode("BlockTimer_JournalStart");
    AString worker;
    // Joined before the second timer begins, which fixes the order of the lines. The worker's line
    // names its thread, the main thread's does not. The clock stands still, so both blocks stay
    // below the threshold and get no line at their end.
    std::thread([&] {
        worker = AString().format("[%08x]", GetCurrentThreadId());
        const BlockTimerToJournal timer("timer");
    }).join();
    const BlockTimerToJournal timer("timer");
    EXPECT_THAT(lines(), ElementsAre("             1:>>" + platform::utf8(worker.astr()) + "timer ",
                                     "             1:>>timer "));
}

TEST_F(BlockTimerTest, AStaticTimerReportsTheTimeSinceItsReset) {
    BlockTimerToJournal session("session", {.isStatic = true});
    letPass(1);
    session.resetAndReport(BlockTimerCondition::Ended);
    EXPECT_THAT(lines(), IsEmpty()) << "no journal is played";
    // There is no journal file here, so the timer's own address is passed. The call with nullptr
    // at the end takes it back, so that later tests do not seem to play a journal.
    getJournalMgr()->filePlaying(reinterpret_cast<JournalFile*>(&session));
    // Reports 1 s, so the call before it, without a journal, did not restart the time.
    session.resetAndReport(BlockTimerCondition::Ended);
    letPass(0.5);
    {
        const BlockTimerToJournal outer("outer");
        const BlockTimerToJournal off("off", {.enabled = false});
        letPass(1.5);
    }
    // 0.5 + 1.5 = 2 s since the last reset. The block switched off covers 1.5 s of it, which is
    // 75%.
    session.resetAndReport(BlockTimerCondition::Ended);
    letPass(1);
    session.resetAndReport(BlockTimerCondition::Ended);
    const BlockTimerToJournal open("open");
    letPass(1);
    // Refused with a warning that names the block still open, so the last second gets no line.
    session.resetAndReport(BlockTimerCondition::Ended);
    EXPECT_THAT(lines(), ElementsAre("  1.000000- 0:<<session", "  1.500000-- 1:<<outer",
                                     "  2.000000- 0:<<session/ALL_GAPS   2.000000/TurnOff_GAPs 75%",
                                     "  1.000000- 0:<<session", "Warning: Event timer reset skipped - open"));
    getJournalMgr()->filePlaying(nullptr);
}

TEST_F(BlockTimerTest, XmlElementsNestAsTheBlocksDo) {
    SetCurrentDirectoryW(GetTempPathW());
    {
        BlockTimerToXml outer("outer");
        letPass(0.5);
        {
            // The scale makes 1 s into 0.1 s in inner's own element. Outer still counts it in
            // full: 0.5 + 1 + 0.5 = 2 s, with gaps of 1 s, half of them in the block switched off.
            const BlockTimerToXml inner("inner", {.scale = 10});
            letPass(1);
        }
        const BlockTimerToXml off("off", {.enabled = false});
        outer.logString("Note", "4 < 5 && 5 > 4");
        letPass(0.5);
    }
    // The elements are read back from the file, so what is buffered has to be there first.
    logging().xmlOut().Flush();
    std::string elements = contentOf(inTestFolder(u"time.0001.xml"));
    // Line ends are dropped, so that the comparison does not depend on where the lines break.
    std::erase(elements, '\r');
    std::erase(elements, '\n');
    EXPECT_EQ(elements,
              "<BlockTimer><Name>outer</Name>"
              "<BlockTimer><Name>inner</Name><Time>  0.100000</Time></BlockTimer>"
              "<Note>4 &lt; 5 &amp;&amp; 5 &gt; 4</Note>"
              "<ALL_GAPS><TurnOff_GAP><Time>  0.500000</Time></TurnOff_GAP><Time>  1.000000</Time></ALL_GAPS>"
              "<Time>  2.000000</Time></BlockTimer>");
}

// Has no expectations: it passes if nothing is thrown or crashes while the output has nowhere to
// go.
TEST_F(BlockTimerTest, AFullDiskDoesNotStopWhatIsTimed) {
    const FullDisk disk(0);
    for (int i = 0; i < 1000; ++i) {
        BlockTimerToXml timer("timer");
        timer.logString("Note", "lost");
    }
}

TEST_F(BlockTimerTest, AccumulatorsSumUpOnAllThreads) {
    std::atomic<UInt64> ticks = 0, hits = 0;
    {
        // The threads are joined when the vector goes out of scope, before the counters are read.
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([&] {
                for (int n = 0; n < 1000; ++n) {
                    const BlockTimerToJournal block("block", {.threshold = 1e9});
                    // Switched on for odd n only, so 8 threads with 500 hits each make 4000.
                    const TimeAccumulator timer(ticks, hits, n % 2);
                }
            });
    }
    EXPECT_EQ(hits, 4000u);
    // A known sum replaces the measured one: 2 s / 4000 hits = 0.0005 s. The first report also
    // clears both counters, so the second shows zeros and must cope with an average over no hits.
    ticks = 2 * platform::ticksPerSecond;
    reportAccumulation(ticks, hits, "%.1f seconds, %.4f each of %d", true);
    reportAccumulation(ticks, hits, "%.1f seconds, %.4f each of %d", true);
    EXPECT_THAT(lines(), ElementsAre("2.0 seconds, 0.0005 each of 4000", "0.0 seconds, 0.0000 each of 0"));
    hits = 1;
    // With false the counters are cleared without a line.
    reportAccumulation(ticks, hits, "%.1f seconds, %.4f each of %d", false);
    EXPECT_EQ(hits, 0u);
}

} // namespace
