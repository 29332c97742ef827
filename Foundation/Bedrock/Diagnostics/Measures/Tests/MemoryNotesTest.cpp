/*
 * Replaces the platform's memory queries with figures that a test can change, records the journal
 * notes that follow and compares them with the expected text. The fixture serves the tests of
 * deltas, scopes, renderer columns and paging. The plain tests after them ask the running process
 * itself for its modules, its heap and its working set, so they mostly check relations between
 * readings instead of fixed figures.
 */
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Measures/HeapReport.h"
#include "Bedrock/Diagnostics/Measures/MemoryDeltas.h"
#include "Bedrock/Diagnostics/Measures/MemoryStatistics.h"
#include "Bedrock/Diagnostics/Measures/WasteMemory.h"
#include "Platform/System/Memory.h"
#include "Platform/System/System.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <cstdio>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr UInt64 MB = 1 << 20;

// A machine whose memory is what the test says, and the notes that this leads to.
class MemoryNotes : public testing::Test {
protected:
    // Working set, its peak, page file usage and its peak, in this order: the table shows them as
    // RAM 100 and 120, VM 200 and 220. They are static because the lambdas below become function
    // pointers and cannot capture the fixture.
    static inline PROCESS_MEMORY_COUNTERS s_process = {100 * MB, 120 * MB, 200 * MB, 220 * MB};
    static inline UInt64 s_availablePhysical = 4000 * MB;

    // Both setters last as long as the fixture, so each test starts with the queries replaced.
    TemporaryValueSetter<platform::ProcessMemory> m_process{platform::processMemory,
                                                            [](PROCESS_MEMORY_COUNTERS* counters) -> BOOL {
                                                                *counters = s_process;
                                                                return true;
                                                            }};
    TemporaryValueSetter<platform::MemoryStatus> m_machine{platform::memoryStatus,
                                                           [](MEMORYSTATUSEX* status) -> BOOL {
                                                               status->ullTotalPhys = 8000 * MB;
                                                               status->ullAvailPhys = s_availablePhysical;
                                                               status->ullTotalVirtual = 90'000 * MB;
                                                               status->ullAvailVirtual = 80'000 * MB;
                                                               return true;
                                                           }};
    CommentRecorder m_notes;
};

} // namespace

TEST_F(MemoryNotes, ADeltaIsNotedFromTenMegabytesOn) {
    SysUtil::checkMemoryDeltas(false);
    // 10,485,759 bytes, one short of the limit. The check writes nothing, and the two notes
    // counted below are those of the first check.
    s_process.PagefileUsage += 10 * MB - 1;
    SysUtil::checkMemoryDeltas(false);
    EXPECT_EQ(m_notes.comments.size(), 2u);
    s_process.PagefileUsage += 1; // small changes add up
    incrementUserActionCounter();
    SysUtil::checkMemoryDeltas(false);
    // Used memory is still the 210 MB last reported, so it appears without a change, while the
    // peak goes from 220 to 250 MB and the available RAM from 4000 to 3998 MB.
    s_process.PeakPagefileUsage += 30 * MB;
    s_availablePhysical -= 2 * MB;
    dumpUserActionData();
    const AString objects = "GUI Resource Usage GDI: Avail 10000, Used 0, User: Used 0";
    EXPECT_THAT(
        m_notes.comments,
        ElementsAre(
            AString("Initial VM: Avail 80000 MB, Used 200 MB, Peak 220; RAM: Avail 4000 MB, Used 100 MB, "
                    "Peak 120"),
            objects,
            AString("::1:: Delta VM: Avail 80000 MB, Used +10 -> 210 MB; RAM: Avail 4000 MB, Used 100 MB"),
            objects,
            AString("::1:: Delta VM: Avail 80000 MB, Used 210 MB, Peak +30 -> 250 MB; "
                    "RAM: Avail -2 -> 3998 MB, Used 100 MB"),
            objects));
}

TEST_F(MemoryNotes, AScopeReportsWhatItUsed) {
    {
        const AutoMemoryStatistics statistics("regenerate", true);
        // The growth is 3072 bytes: more than 0 but not more than 3 * 1024, so only `loud` writes.
        // Locals are destroyed in reverse order, which puts its note before the "After" table. The
        // 3 KB are too little to move the table's megabytes.
        const AutoWarnMemoryUsageBeyondThreshold loud("regenerate", 0), quiet("regenerate", 3 * 1024);
        s_process.PagefileUsage += 3 * 1024;
    }
    const AutoWarnMemoryUsageBeyondThreshold shrinking("regenerate", 0);
    s_process.PagefileUsage -= 3 * 1024;
    const AString head = "  System (MB) [Available /  Total ]  [Ostin Memory Usage (MB)   ]";
    const AString ram = "RAM Statistics:     4000 /     8000       100=InUse      120=Peak ";
    const AString vm = "VM  Statistics:    80000 /    90000       200=InUse      220=Peak ";
    EXPECT_THAT(m_notes.comments, ElementsAre(AString("Before : regenerate"), head, ram, vm,
                                              AString("NOTE!!! regenerate used        3 KB memory"),
                                              AString("After : regenerate"), head, ram, vm));
}

TEST_F(MemoryNotes, TheRenderersFiguresStandBesideThem) {
    // Each exec replaces the running program instead of starting another process, so `yes` ends up
    // as a direct child of this one, as the search for the renderer demands; `-a` gives it the
    // name.
    FILE* const renderer = popen("exec bash -c 'exec -a zvqooprender15.exe yes'", "r");
    ASSERT_TRUE(renderer);
    ASSERT_EQ(std::fgetc(renderer), 'y'); // a process that has only begun has no name
    dumpMemoryStats();
    // With the pipe closed, `yes` ends at its next write, and pclose waits for that. The second
    // table therefore finds no renderer.
    pclose(renderer);
    dumpMemoryStats();
    ASSERT_EQ(m_notes.comments.size(), 6u);
    EXPECT_EQ(m_notes.comments[0], m_notes.comments[3] + u"  [Render Memory Usage (MB) ]");
    // The renderer's pair adds 15 characters for the figure in use and 14 for the peak, with the
    // space after each.
    for (const std::size_t line : {1, 2})
        EXPECT_EQ(m_notes.comments[line].getLength(), m_notes.comments[line + 3].getLength() + 29);
}

TEST_F(MemoryNotes, PagingIsExcessiveBeyondThePhysicalMemory) {
    // The physical 8000 MB plus the full allowance of 30 MB, which is still accepted.
    s_process.PagefileUsage = 8030 * MB;
    EXPECT_FALSE(SysUtil::checkForExcessivePaging());
    EXPECT_THAT(m_notes.comments, ElementsAre());
    // One KB beyond: 8,222,721 - 30,720 = 8,192,001 KB against 8,192,000.
    s_process.PagefileUsage += 1024;
    EXPECT_TRUE(SysUtil::checkForExcessivePaging());
    EXPECT_THAT(m_notes.comments, ElementsAre(AString("Memory usage:\nApproximate VM Size (KB) :\t8192001\n"
                                                      "Total Physical Memory: (KB) \t8192000")));
}

TEST(Memory, ModulesAreListedForTheNotesThatAreWanted) {
    CommentRecorder notes;
    // Verbose notes are not enabled here, so the call returns before it writes even the title.
    EXPECT_EQ(SysUtil::enumerateProcessModules(FYI::VerboseNotes, "modules"), -1);
    EXPECT_GT(SysUtil::enumerateProcessModules(FYI::Notes, "modules"), 3);
    EXPECT_THAT(notes.comments,
                testing::Contains(testing::ResultOf(
                    [](const AString& line) { return line.find(u"\\Bedrock.so\"") > 33; }, true)));
}

TEST(Memory, TheHeapReportCountsWhatIsInUse) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "the heap is the sanitizer's";
#endif
    const HeapEntryStats* before;
    const HeapEntryStats* after;
    const Owner<HeapReport> first = HeapReport::create();
    // Allocated between the two walks and still alive during the second, so its 100,000 bytes are
    // in use there but not in the first report.
    const std::vector<char> block(100'000);
    const Owner<HeapReport> second = HeapReport::create();
    ASSERT_EQ(first->getHeapEntries(&before), 1);
    ASSERT_EQ(second->getHeapEntries(&after), 1);
    // A lower bound, as an allocator may round a block up.
    EXPECT_GE(after->busyBytes, before->busyBytes + block.size());
    EXPECT_GE(after->committedBytes, after->busyBytes);
}

TEST(Memory, WasteRaisesTheWorkingSetAndReportsRefusal) {
    const ReportRecorder reports;
    std::size_t minimum, maximum, raisedMinimum, raisedMaximum;
    GetProcessWorkingSetSize(&minimum, &maximum);
    wastePhysicalMemory(0);
    wastePhysicalMemory(3);
    EXPECT_THAT(reports.warnings, ElementsAre());
    wastePhysicalMemory(1ull << 44); // more than any machine has
    EXPECT_THAT(reports.warnings, ElementsAre(u"wastePhysicalMemory: SetProcessWorkingSetSize failed"));
    // Both limits have risen by exactly 3 MB, so neither the request for 0 nor the refused one has
    // moved them.
    GetProcessWorkingSetSize(&raisedMinimum, &raisedMaximum);
    EXPECT_EQ(raisedMinimum, minimum + 3 * MB);
    EXPECT_EQ(raisedMaximum, maximum + 3 * MB);
}
