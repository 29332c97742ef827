#include "Bedrock/Diagnostics/Measures/MemoryStatistics.h"

#include "Bedrock/Diagnostics/Measures/MemoryFigures.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/TraceProvider.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>

namespace {

// One line of the table, which is also an event for tracing tools.
AString line(const char* title, const char* event, Int64 available, Int64 total, Int64 used, Int64 peak) {
    if (g_traceProvider.isEnabled(VerboseTraces))
        g_traceProvider.write(VerboseTraces, event,
                              {{"Task", "MemoryStatistics"},
                               {"Available", UInt64(inMB(available))},
                               {"Total", UInt64(inMB(total))},
                               {"OstinInUse", UInt64(inMB(used))},
                               {"OstinPeak", UInt64(inMB(peak))}});
    return AString().format("%s Statistics: %8I64d / %8I64d  %8I64d=InUse %8I64d=Peak ", title,
                            inMB(available), inMB(total), inMB(used), inMB(peak));
}

} // namespace

AString getMemoryStatsTableFormat() {
    return "  System (MB) [Available /  Total ]  [Ostin Memory Usage (MB)   ]";
}

AString getRAMStats() {
    const MemoryFigures now = MemoryFigures::read();
    return line("RAM", "MemoryStatisticsRam", now.ramAvailable, now.ramTotal, now.ramUsed, now.ramPeak);
}

AString getVMStats(const AString* extra) {
    const MemoryFigures now = MemoryFigures::read();
    const AString text =
        line("VM ", "MemoryStatisticsVm", now.vmAvailable, now.vmTotal, now.vmUsed, now.vmPeak);
    return extra ? text + *extra : text;
}

void dumpMemoryStats(const AString* extra) {
    // Figures are not worth a failure.
    ignoreFailure([&] {
        FYI::fyiComment(getMemoryStatsTableFormat());
        FYI::fyiComment(getRAMStats());
        FYI::fyiComment(getVMStats(extra));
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
    const Int64 growth = MemoryFigures::read().vmUsed - m_before;
    if (growth <= m_threshold) return;
    ignoreFailure([&] {
        FYI::fyiComment(AString().format("NOTE!!! %s used %8I64d KB memory", m_operation, inKB(growth)));
    });
}

bool SysUtil::checkForExcessivePaging() {
    constexpr Int64 allowanceKB = 30 * 1024;
    const MemoryFigures now = MemoryFigures::read();
    const Int64 sizeKB = inKB(now.vmUsed) - allowanceKB, physicalKB = inKB(now.ramTotal);
    const bool isExcessive = sizeKB > physicalKB;
    const bool isDiagnosed = DebugModes::LowPhysicalMemoryDialogDiagnostics.isSet();
    if (isDiagnosed) {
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
    if (!(FYI::g_FyiFilter & filter)) return -1;
    FYI::fyiComment(title, true);
    std::vector<platform::LoadedModule> modules = platform::loadedModules();
    std::sort(modules.begin(), modules.end(), [](const auto& a, const auto& b) { return a.base < b.base; });
    for (const platform::LoadedModule& module : modules)
        FYI::fyiWithThread(AString().format(
            "%p-%p \"%s\"", module.base, static_cast<const char*>(module.base) + module.size, module.path));
    return int(modules.size());
}
