/*
 * Checks clock and memory samples, the event rate, the percentage of a snapshot and the process
 * times. The fixture switches to a manual clock, so time passes for the samples only through
 * `letPass` and the expected rates are exact. Memory readings come from a replaced platform query.
 */
#include "Bedrock/Diagnostics/Measures/Instrument.h"
#include "Bedrock/Diagnostics/Measures/MeasureSampleRate.h"
#include "Bedrock/Diagnostics/Measures/SnapshotForCancel.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Platform/System/System.h"
#include "Testing/CommentRecorder.h"
#include "Testing/ManualClock.h"
#include "Testing/PrintText.h"

#include <gtest/gtest.h>

namespace {

class MeasuresTest : public testing::Test {
protected:
    MeasuresTest() { useManualClock(); }
};

TEST_F(MeasuresTest, ClockSamplesTellTheTimeBetweenThem) {
    const ClockSample start;
    letPass(1.5);
    const ClockSample later;
    EXPECT_DOUBLE_EQ(start.measureElapsed(later), 1.5);
    // 1.5 s at 10,000,000 ticks per second.
    EXPECT_EQ(later - start, 15'000'000);
    EXPECT_EQ(start - later, 0);
}

TEST_F(MeasuresTest, MemorySamplesTellTheChangeInKilobytes) {
    // More than 32 bits can hold, so a reading cut to a DWORD would show. It is static because a
    // lambda that becomes a function pointer cannot capture it.
    static UInt64 usage = UInt64(5) << 32;
    platform::processMemory = [](PROCESS_MEMORY_COUNTERS* counters) -> BOOL {
        counters->PagefileUsage = usage;
        return usage != 0;
    };
    const VirtualMemorySample start;
    // 3 MB less, which is 3072 KB.
    usage -= 3 << 20;
    EXPECT_EQ(start.measureVmChange(VirtualMemorySample()), -3072);
    usage = 0;
    const VirtualMemorySample none;
    EXPECT_FALSE(none.virtualMemoryAvailable());
    EXPECT_EQ(none.measureVmChange(start), 0);
}

TEST_F(MeasuresTest, ARateIsReportedWhenMoreThanASecondHasPassed) {
    DebugModes::DebugModeManager::getInstance().setMode("MeasureSampleRate", true);
    CommentRecorder journal;
    std::vector<AString>& comments = journal.comments;
    MeasureSampleRate rate("Idle");
    const auto tick = [&](int count) {
        while (count--) rate.sampleNow();
        rate.measureNow();
    };
    // Too short for a report, so the 10 events stay counted. After another 0.6 s there are 30
    // events in 1.5 s, which is 20 per second; then 1 event in 2 s gives 0.5.
    letPass(0.9);
    tick(10);
    EXPECT_TRUE(comments.empty());
    letPass(0.6);
    tick(20);
    letPass(2);
    tick(1);
    EXPECT_EQ(_countNominal().getCount(), 2);
    ASSERT_EQ(comments.size(), 2u);
    EXPECT_GE(comments[0].find(u"\"Idle\" 20.00000"), 0);
    EXPECT_GE(comments[1].find(u"\"Idle\" 0.50000"), 0);
}

TEST_F(MeasuresTest, RatesAtTheLimitsAreNominal) {
    const MeasureSampleRate rate("");
    // Both limits themselves belong to the nominal range; only the outer two values fall outside
    // it.
    for (const double each : {0.2499, 0.25, 10000.0, 10000.1}) rate.report(each);
    EXPECT_EQ(_countTooLow().getCount(), 1);
    EXPECT_EQ(_countNominal().getCount(), 2);
    EXPECT_EQ(_countTooHigh().getCount(), 1);
}

TEST_F(MeasuresTest, ASnapshotReportsItsRoundedPercentage) {
    // A third rounds down and two thirds round up. The empty range counts as a span of 1, so (11 -
    // 10) / 1 gives 100.
    const struct {
        int low, high, position, percentage;
    } cases[] = {{0, 3, 1, 33}, {0, 3, 2, 67}, {10, 10, 11, 100}, {-2'000'000'000, 2'000'000'000, 0, 50}};
    for (const auto& c : cases)
        EXPECT_EQ((SnapshotForCancel{.low = c.low, .high = c.high, .position = c.position}.getPercentage()),
                  c.percentage);
}

TEST_F(MeasuresTest, TheProcessBeganBeforeNow) {
    Int64 creation, exit, kernel, user;
    ASSERT_TRUE(Instrument::getProcessTimes(&creation, &exit, &kernel, &user));
    EXPECT_LE(creation, Instrument::getSystemTime());
    EXPECT_GT(creation, Instrument::getSystemTime() - 3600 * platform::ticksPerSecond);
    // The process is still running and has no exit time yet.
    EXPECT_EQ(exit, 0);
}

} // namespace
