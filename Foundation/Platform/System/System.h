// Figures of the machine and of this process: processors, memory, times, the processes around it.
#pragma once

#include "Platform/Base/Text.h"

#include <vector>

struct SYSTEM_INFO {
    WORD wProcessorArchitecture;
    DWORD dwPageSize;
    DWORD dwNumberOfProcessors;
    DWORD dwProcessorType;
    DWORD dwAllocationGranularity;
};
void GetSystemInfo(SYSTEM_INFO* info);

// The version that the program was written for, not the system's own.
struct OSVERSIONINFOW {
    DWORD dwOSVersionInfoSize;
    DWORD dwMajorVersion, dwMinorVersion, dwBuildNumber;
    DWORD dwPlatformId;
    TCHAR szCSDVersion[128];
};
struct OSVERSIONINFOEXW : OSVERSIONINFOW {
    WORD wServicePackMajor, wServicePackMinor, wSuiteMask;
    BYTE wProductType, wReserved;
};
BOOL GetVersionExW(OSVERSIONINFOW* version); // also fills the longer record when its size is set

struct MEMORYSTATUSEX {
    DWORD dwLength;
    DWORD dwMemoryLoad; // percent
    UInt64 ullTotalPhys, ullAvailPhys;
    UInt64 ullTotalPageFile, ullAvailPageFile;
    UInt64 ullTotalVirtual, ullAvailVirtual;
};

// Of a process, in bytes. The page-file usage is what it holds itself, in memory or swapped out.
struct PROCESS_MEMORY_COUNTERS {
    UInt64 WorkingSetSize, PeakWorkingSetSize;
    UInt64 PagefileUsage, PeakPagefileUsage;
};

// Opens another process for `GetProcessMemoryInfo`; null if there is none with this id.
HANDLE OpenProcess(DWORD id);
// The system keeps no peak of what another process holds itself: this one includes its files in memory.
BOOL GetProcessMemoryInfo(HANDLE process, PROCESS_MEMORY_COUNTERS* counters);

// Of this process; the exit time is 0.
BOOL GetProcessTimes(FILETIME* creation, FILETIME* exit, FILETIME* kernel, FILETIME* user);
// One bit for each of the first 64 processors.
BOOL GetProcessAffinityMask(UInt64* process, UInt64* system);

namespace platform {

struct Process {
    DWORD id, parent;
    CString name; // of its file
};
std::vector<Process> processes();

struct LoadedModule {
    const void* base;
    UInt64 size;
    CString path;
};
std::vector<LoadedModule> loadedModules();

// A test may put its own in place.
using MemoryStatus = BOOL (*)(MEMORYSTATUSEX*);
using ProcessMemory = BOOL (*)(PROCESS_MEMORY_COUNTERS*);
extern MemoryStatus memoryStatus;
extern ProcessMemory processMemory;

} // namespace platform

inline BOOL GlobalMemoryStatusEx(MEMORYSTATUSEX* status) { return platform::memoryStatus(status); }
inline BOOL GetProcessMemoryInfo(PROCESS_MEMORY_COUNTERS* counters) {
    return platform::processMemory(counters);
}
