/*
 * Reads memory figures and turns them into journal notes: a table of three lines, tables around a
 * scope, a note about growth, a paging check and a list of modules. The table sets this process
 * beside the machine and appends the figures of a child renderer if one is found. The scope
 * classes start in their constructors and finish in their destructors, where they write under
 * ignoreFailure, since an exception that leaves a destructor would end the program.
 */
#include "Bedrock/Diagnostics/Measures/MemoryStatistics.h"

#include "Bedrock/Diagnostics/Measures/MemoryFigures.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/TraceProvider.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>
#include <unistd.h>

namespace {

// Takes 29 characters for figures of up to eight digits. The renderer's pair goes through here as
// well, so that both pairs have the same columns.
AString usage(Int64 used, Int64 peak) {
    return AString().format("%8I64d=InUse %8I64d=Peak ", inMB(used), inMB(peak));
}

// One line of the table, which is also an event for tracing tools.
AString line(const char* title, const char* event, Int64 available, Int64 total, Int64 used, Int64 peak) {
    // Tracing tools get plain numbers in megabytes, whether or not the caller writes the returned
    // text to the journal.
    if (g_traceProvider.isEnabled(VerboseTraces))
        g_traceProvider.write(VerboseTraces, event,
                              {{"Task", "MemoryStatistics"},
                               {"Available", UInt64(inMB(available))},
                               {"Total", UInt64(inMB(total))},
                               {"OstinInUse", UInt64(inMB(used))},
                               {"OstinPeak", UInt64(inMB(peak))}});
    return AString().format("%s Statistics: %8I64d / %8I64d  ", title, inMB(available), inMB(total)) +
           usage(used, peak);
}

// The process that draws pictures for this one, if it runs.
HANDLE findRenderer() {
    // Parent and name must both match, so a renderer that another process started is passed over.
    // The first match wins, and the caller has to close the handle.
    for (const platform::Process& process : platform::processes())
        if (process.parent == DWORD(getpid()) && process.name.CompareNoCase(u"zvqooprender15.exe") == 0)
            return OpenProcess(process.id);
    return nullptr;
}

} // namespace

AString getMemoryStatsTableFormat(bool withRenderer) {
    const AString head = "  System (MB) [Available /  Total ]  [Ostin Memory Usage (MB)   ]";
    return withRenderer ? head + "  [Render Memory Usage (MB) ]" : head;
}

AString getRAMStats(HANDLE renderer) {
    const MemoryFigures now = MemoryFigures::read();
    const AString text =
        line("RAM", "MemoryStatisticsRam", now.ramAvailable, now.ramTotal, now.ramUsed, now.ramPeak);
    PROCESS_MEMORY_COUNTERS other;
    // A renderer that cannot be read costs only its own columns; the rest of the line stays.
    if (!renderer || !GetProcessMemoryInfo(renderer, &other)) return text;
    return text + usage(Int64(other.WorkingSetSize), Int64(other.PeakWorkingSetSize));
}

AString getVMStats(HANDLE renderer, const AString* extra) {
    const MemoryFigures now = MemoryFigures::read();
    AString text = line("VM ", "MemoryStatisticsVm", now.vmAvailable, now.vmTotal, now.vmUsed, now.vmPeak);
    PROCESS_MEMORY_COUNTERS other;
    if (renderer && GetProcessMemoryInfo(renderer, &other))
        text += usage(Int64(other.PagefileUsage), Int64(other.PeakPagefileUsage));
    return extra ? text + *extra : text;
}

void debugMemUsage() {}

void dumpMemoryStats(const AString* extra) {
    // Figures are not worth a failure.
    ignoreFailure([&] {
        // Looked up once, so that the head and both rows speak of the same process. The handle
        // stays open until the last row is made.
        const platform::OwnedHandle renderer(findRenderer());
        FYI::fyiComment(getMemoryStatsTableFormat(renderer != nullptr));
        FYI::fyiComment(getRAMStats(renderer.get()));
        FYI::fyiComment(getVMStats(renderer.get(), extra));
    });
}

AutoMemoryStatistics::AutoMemoryStatistics(const AString& label, bool enabled)
    : m_label(label), m_isEnabled(enabled) {
    if (!m_isEnabled) return;
    FYI::fyiComment(u"Before : " + m_label);
    dumpMemoryStats();
}

AutoMemoryStatistics::~AutoMemoryStatistics() {
    if (!m_isEnabled) return;
    ignoreFailure([&] {
        FYI::fyiComment(u"After : " + m_label);
        dumpMemoryStats();
    });
}

AutoWarnMemoryUsageBeyondThreshold::AutoWarnMemoryUsageBeyondThreshold(const AString& operation,
                                                                       Int64 threshold)
    : m_operation(operation), m_threshold(threshold), m_before(MemoryFigures::read().vmUsed) {}

AutoWarnMemoryUsageBeyondThreshold::~AutoWarnMemoryUsageBeyondThreshold() {
    // The net change since construction: memory that was taken and freed in between does not
    // count, and a process that has shrunk gives a negative growth.
    const Int64 growth = MemoryFigures::read().vmUsed - m_before;
    if (growth <= m_threshold) return;
    ignoreFailure([&] {
        FYI::fyiComment(AString().format("NOTE!!! %s used %8I64d KB memory", m_operation, inKB(growth)));
    });
}

bool SysUtil::checkForExcessivePaging() {
    constexpr Int64 allowanceKB = 30 * 1024;
    const MemoryFigures now = MemoryFigures::read();
    // With 8000 MB of RAM and 8030 MB in use, 8,222,720 - 30,720 = 8,192,000 KB equals the
    // physical size and is not yet excessive; one KB more is.
    const Int64 sizeKB = inKB(now.vmUsed) - allowanceKB, physicalKB = inKB(now.ramTotal);
    const bool isExcessive = sizeKB > physicalKB;
    const bool isDiagnosed = DebugModes::LowPhysicalMemoryDialogDiagnostics.isSet();
    if (isDiagnosed) {
        // The diagnostic mode writes the figures in any case; this heading marks those that are no
        // warning.
        if (!isExcessive) FYI::fyiComment("Memory Usage Debug Info");
        FYI::fyiComment(AString().format("PageFileUsage (Bytes) :\t%I64d", now.vmUsed));
    }
    if (isDiagnosed || isExcessive)
        FYI::fyiComment(AString().format("Memory usage:\n"
                                         "Approximate VM Size (KB) :\t%I64d\n"
                                         "Total Physical Memory: (KB) \t%I64d",
                                         sizeKB, physicalKB));
    return isExcessive;
}

int SysUtil::enumerateProcessModules(unsigned filter, const char* title) {
    // One enabled kind among those in `filter` is enough. The test stands before the modules are
    // gathered, so an unwanted list costs nothing more.
    if (!(FYI::g_FyiFilter & filter)) return -1;
    FYI::fyiComment(title, true);
    std::vector<platform::LoadedModule> modules = platform::loadedModules();
    std::sort(modules.begin(), modules.end(), [](const auto& a, const auto& b) { return a.base < b.base; });
    for (const platform::LoadedModule& module : modules)
        FYI::fyiWithThread(AString().format(
            "%p-%p \"%s\"", module.base, static_cast<const char*>(module.base) + module.size, module.path));
    return int(modules.size());
}
