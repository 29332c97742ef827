// The memory figures that this room's reports are made from.
#pragma once

#include "Platform/System/System.h"

// In bytes. Virtual memory in use is what the process holds itself, in memory or swapped out.
struct MemoryFigures {
    Int64 vmUsed, vmPeak, vmAvailable, vmTotal;
    Int64 ramUsed, ramPeak, ramAvailable, ramTotal;

    static MemoryFigures read() {
        PROCESS_MEMORY_COUNTERS process = {};
        GetProcessMemoryInfo(&process);
        MEMORYSTATUSEX system = {};
        system.dwLength = sizeof system;
        GlobalMemoryStatusEx(&system);
        return {Int64(process.PagefileUsage),  Int64(process.PeakPagefileUsage),
                Int64(system.ullAvailVirtual), Int64(system.ullTotalVirtual),
                Int64(process.WorkingSetSize), Int64(process.PeakWorkingSetSize),
                Int64(system.ullAvailPhys),    Int64(system.ullTotalPhys)};
    }
};

constexpr Int64 inMB(Int64 bytes) { return bytes >> 20; }
constexpr Int64 inKB(Int64 bytes) { return bytes >> 10; }
