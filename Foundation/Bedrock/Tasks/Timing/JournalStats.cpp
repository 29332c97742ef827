/*
 * Notes the process's page file usage in the journal, together with the seconds since the note
 * that last started a sequence.
 */
#include "Bedrock/Tasks/Timing/JournalStats.h"

#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/System/System.h"

#include <atomic>

namespace {

// In ticks of the steady clock and shared by all threads. Before a sequence was started it is 0,
// so the elapsed time then counts from the clock's own zero.
constinit std::atomic<Int64> g_sequenceStart = 0;

UInt64 pageFileUsage() {
    PROCESS_MEMORY_COUNTERS memory{};
    GetProcessMemoryInfo(&memory);
    return memory.PagefileUsage;
}

} // namespace

void journalStats(const AString& label, bool startSequence) {
    const Int64 now = platform::steadyTime();
    if (startSequence) {
        g_sequenceStart = now;
        FYI::fyiComment(AString().format("** %I64d PageFileUsage, starting statistics sequence at %s",
                                         pageFileUsage(), label));
    } else
        FYI::fyiComment(AString().format("** %I64d PageFileUsage, %f sec. elapsed to (%s)", pageFileUsage(),
                                         ticksToSeconds(now - g_sequenceStart), label));
}

AString processMemoryInfo() { return AString().format(" (PageFileUsage: %10I64d bytes)", pageFileUsage()); }
