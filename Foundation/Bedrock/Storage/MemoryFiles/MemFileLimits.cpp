/*
 * Asks the system for its memory and allocation figures on first use, keeps them in function-local
 * statics, and derives the switch-over size.
 */
#include "Bedrock/Storage/MemoryFiles/MemFileLimits.h"

#include <algorithm>

const MEMORYSTATUSEX& MemFileLimits::getMemoryStats() {
    static const MEMORYSTATUSEX snapshot = [] {
        MEMORYSTATUSEX status{};
        // A failed query leaves both figures at their maximum, so the threshold becomes 1 MiB.
        if (!GlobalMemoryStatusEx(&status)) status.ullTotalPhys = status.ullTotalVirtual = ~0ull;
        return status;
    }();
    return snapshot;
}

UINT MemFileLimits::granularity() {
    static const UINT size = [] {
        SYSTEM_INFO system{};
        GetSystemInfo(&system);
        return system.dwAllocationGranularity;
    }();
    return size;
}

UInt64 MemFileLimits::switchOverThreshold() {
    return std::min({getMemoryStats().ullTotalPhys, getMemoryStats().ullTotalVirtual, UInt64(0x100000)});
}
