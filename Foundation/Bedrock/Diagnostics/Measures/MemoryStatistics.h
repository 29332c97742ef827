// Notes about the memory of the machine and of this process.
#pragma once

#include "Bedrock/Core/Text/AString.h"

// Writes a table of physical and virtual memory into the journal; `extra` ends its last line. The renderer's
// is beside this process's, if this one has started it.
void dumpMemoryStats(const AString* extra = nullptr);
// Its lines, with two more figures each if a renderer is given.
AString getMemoryStatsTableFormat(bool withRenderer);
AString getRAMStats(HANDLE renderer);
AString getVMStats(HANDLE renderer, const AString* extra);

void debugMemUsage(); // does nothing

// Writes the table before and after a scope.
class AutoMemoryStatistics {
public:
    AutoMemoryStatistics(const AString& label, bool enabled);
    ~AutoMemoryStatistics();
    AutoMemoryStatistics(const AutoMemoryStatistics&) = delete;
    AutoMemoryStatistics& operator=(const AutoMemoryStatistics&) = delete;

private:
    AString m_label;
    bool m_isEnabled;
};

// Notes an operation that leaves more memory in use than a threshold of bytes.
class AutoWarnMemoryUsageBeyondThreshold {
public:
    AutoWarnMemoryUsageBeyondThreshold(const AString& operation, Int64 threshold);
    ~AutoWarnMemoryUsageBeyondThreshold();
    AutoWarnMemoryUsageBeyondThreshold(const AutoWarnMemoryUsageBeyondThreshold&) = delete;
    AutoWarnMemoryUsageBeyondThreshold& operator=(const AutoWarnMemoryUsageBeyondThreshold&) = delete;

    void setOperation(const AString& operation) { m_operation = operation; }

private:
    AString m_operation;
    Int64 m_threshold;
    Int64 m_before;
};

namespace SysUtil {

// Whether the process holds clearly more memory than the machine has.
bool checkForExcessivePaging();

// Lists the loaded modules by address under `title` and returns their number, or -1 if none of the kinds of
// note in `filter` is enabled (see FYI::g_FyiFilter).
int enumerateProcessModules(unsigned filter, const char* title);

} // namespace SysUtil
