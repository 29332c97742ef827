/*
 * Answers Windows-style questions about the machine and its processes from /proc, system calls and
 * the dynamic linker's list. bytesOf and statFields take the text of /proc apart, and the public
 * functions turn the values into bytes, file times or bit masks. GlobalMemoryStatusEx and the
 * GetProcessMemoryInfo without a handle go through two replaceable function pointers, which start
 * with the readers defined here. A handle from OpenProcess carries just an id, so each query reads
 * /proc afresh.
 */
#include "Platform/System/System.h"

#include "Platform/Files/Paths.h"
#include "Platform/System/SystemFiles.h"
#include "Platform/Threads/Handles.h"
#include "Platform/Values/Calendar.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <iterator>
#include <link.h>
#include <memory>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>

using platform::contentOf;

namespace {

// A line "Name:  123 kB" of what the system tells in /proc.
UInt64 bytesOf(const std::string& content, const std::string& name) {
    std::size_t start = 0;
    // Compares at line starts and with the colon, so a longer name that begins alike does not fit.
    while (content.compare(start, name.size() + 1, name + ":") != 0) {
        // After the last line find gives npos, and adding 1 wraps it to 0, which means that the
        // name is absent.
        start = content.find('\n', start) + 1;
        if (start == 0) return 0;
    }
    // The number ends at the blank before "kB": "123 kB" gives 123 * 1024 = 125952.
    return std::strtoull(content.c_str() + start + name.size() + 1, nullptr, 10) * 1024;
}

BOOL readMemoryStatus(MEMORYSTATUSEX* status) {
    const std::string machine = contentOf("/proc/meminfo");
    const UInt64 total = bytesOf(machine, "MemTotal"), available = bytesOf(machine, "MemAvailable");
    // Also keeps the division below from dividing by 0.
    if (!total) return false;
    status->ullTotalPhys = total;
    status->ullAvailPhys = available;
    // Multiplied before the integer division, which would otherwise give 0: with 16 GB in total
    // and 4 GB available, 12 * 100 / 16 = 75.
    status->dwMemoryLoad = DWORD((total - available) * 100 / total);
    status->ullTotalPageFile = total + bytesOf(machine, "SwapTotal");
    status->ullAvailPageFile = available + bytesOf(machine, "SwapFree");
    status->ullTotalVirtual = UInt64(128) << 40;
    status->ullAvailVirtual = status->ullTotalVirtual - bytesOf(contentOf("/proc/self/status"), "VmSize");
    return true;
}

// `process` is "self" or an id. The peak of the page-file usage is that of the working set.
BOOL readMemoryOf(const std::string& process, PROCESS_MEMORY_COUNTERS* counters) {
    const std::string status = contentOf("/proc/" + process + "/status");
    counters->WorkingSetSize = bytesOf(status, "VmRSS");
    counters->PeakWorkingSetSize = bytesOf(status, "VmHWM");
    counters->PagefileUsage = bytesOf(status, "RssAnon") + bytesOf(status, "VmSwap");
    // Swapped memory counts as usage but not as working set, so the current usage can exceed that
    // peak.
    counters->PeakPagefileUsage = std::max(counters->PeakWorkingSetSize, counters->PagefileUsage);
    return !status.empty();
}

struct OtherProcess final : HandleRecord {
    explicit OtherProcess(DWORD process) : id(process) {}
    const DWORD id;
};

BOOL readProcessMemory(PROCESS_MEMORY_COUNTERS* counters) {
    const BOOL isRead = readMemoryOf("self", counters);
    static constinit std::atomic<UInt64> highest = 0; // the system keeps none
    UInt64 peak = highest;
    // A failed exchange reloads `peak`, and the loop ends once another thread has stored as much
    // or more. After a success `peak` still holds the old value, hence the max below: with 50
    // stored and 80 in use, 80 is stored and max(50, 80) is reported. Usage that rose and fell
    // between two calls goes unseen.
    while (peak < counters->PagefileUsage && !highest.compare_exchange_weak(peak, counters->PagefileUsage)) {}
    counters->PeakPagefileUsage = std::max(peak, counters->PagefileUsage);
    return isRead;
}

FILETIME durationOf(const timeval& time) {
    // A file time counts steps of 100 ns, so a microsecond is 10 of them.
    return platform::fileTimeOf(time.tv_sec * platform::ticksPerSecond + time.tv_usec * 10);
}

constexpr Int64 nanosecondsPerSecond = 1'000'000'000;

Int64 nanosecondsOf(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return time.tv_sec * nanosecondsPerSecond + time.tv_nsec;
}

// The numbers behind the name in /proc/PID/stat, which may hold blanks and parentheses; the first is field 3,
// the state.
std::vector<std::string> statFields(const std::string& content) {
    std::vector<std::string> fields;
    // The last parenthesis ends the name even if the name holds some: "7 (a) b) S 1" gives "S" and
    // "1".
    std::size_t start = content.rfind(')');
    while (start != content.npos && (start = content.find_first_not_of(") \n", start)) != content.npos) {
        // Behind the last field this is npos; substr then takes the rest, and the loop ends.
        const std::size_t end = content.find(' ', start);
        fields.push_back(content.substr(start, end - start));
        start = end;
    }
    return fields;
}

} // namespace

void GetSystemInfo(SYSTEM_INFO* info) {
    constexpr WORD Amd64 = 9;
    *info = {Amd64, 4096, DWORD(sysconf(_SC_NPROCESSORS_ONLN)), 8664, 65536};
}

BOOL GetVersionExW(OSVERSIONINFOW* version) {
    const DWORD size = version->dwOSVersionInfoSize;
    if (size != sizeof(OSVERSIONINFOW) && size != sizeof(OSVERSIONINFOEXW)) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return false;
    }
    // Filled as the longer record and copied by the caller's size, so a shorter one is not written
    // past its end.
    OSVERSIONINFOEXW full = {};
    full.dwOSVersionInfoSize = size;
    full.dwMajorVersion = 10;
    full.dwPlatformId = 2;
    full.wProductType = 1;
    std::memcpy(static_cast<void*>(version), &full, size);
    return true;
}

HANDLE OpenProcess(DWORD id) {
    // The handle does not keep the process alive, so a later query can fail once it has ended.
    if (!contentOf("/proc/" + std::to_string(id) + "/stat").empty()) return new OtherProcess(id);
    SetLastError(ERROR_INVALID_PARAMETER);
    return nullptr;
}

BOOL GetProcessMemoryInfo(HANDLE process, PROCESS_MEMORY_COUNTERS* counters) {
    const auto* const other = platform::recordOf<OtherProcess>(process);
    return other && readMemoryOf(std::to_string(other->id), counters);
}

BOOL GetProcessTimes(FILETIME* creation, FILETIME* exit, FILETIME* kernel, FILETIME* user) {
    const std::vector<std::string> fields = statFields(contentOf("/proc/self/stat"));
    rusage usage;
    // The start time is field 22, which is index 19 here.
    if (fields.size() < 20 || getrusage(RUSAGE_SELF, &usage)) return false;
    // Counted from the start of the machine, whose own time the system tells in whole seconds only.
    const Int64 started = std::atoll(fields[19].c_str()) * (nanosecondsPerSecond / sysconf(_SC_CLK_TCK));
    // At 100 clock ticks a second, 250 ticks are 2.5 s after boot. If the machine has run for 10
    // s, the age is 7.5 s, and the creation time is the present less that.
    const Int64 age = nanosecondsOf(CLOCK_BOOTTIME) - started;
    *creation = platform::fileTimeOf(0, nanosecondsOf(CLOCK_REALTIME) - age);
    *exit = {};
    *kernel = durationOf(usage.ru_stime);
    *user = durationOf(usage.ru_utime);
    return true;
}

BOOL GetProcessAffinityMask(UInt64* process, UInt64* system) {
    cpu_set_t set;
    if (sched_getaffinity(0, sizeof set, &set)) return false;
    // Four processors give (1 << 4) - 1 = 15. A shift by all 64 bits is undefined, so a full mask
    // is written out separately.
    const int processors = int(std::min(sysconf(_SC_NPROCESSORS_ONLN), 64L));
    *process = 0;
    for (int i = 0; i < 64; ++i) *process |= UInt64(CPU_ISSET(i, &set) ? 1 : 0) << i;
    *system = processors == 64 ? ~UInt64(0) : (UInt64(1) << processors) - 1;
    return true;
}

namespace platform {

// Both pointers are set before any constructor of a static object runs, so such a constructor can
// already call through them.
constinit MemoryStatus memoryStatus = readMemoryStatus;
constinit ProcessMemory processMemory = readProcessMemory;

std::vector<Process> processes() {
    std::vector<Process> found;
    std::error_code ended; // a process may end while it is looked at
    for (const auto& folder : std::filesystem::directory_iterator("/proc", ended)) {
        // Entries that are not processes, such as "meminfo", give 0 and are passed over.
        const DWORD id = DWORD(std::atoi(folder.path().filename().c_str()));
        if (!id) continue;
        const std::vector<std::string> fields = statFields(contentOf(folder.path() / "stat"));
        if (fields.size() < 2) continue;
        // The short name that the system keeps holds 15 characters only.
        const std::string program = contentOf(folder.path() / "cmdline").c_str();
        // The arguments are separated by zero bytes, so the text above stops after the program.
        // "/usr/bin/top" becomes "top"; without a slash, npos + 1 is 0 and the whole text stays. A
        // kernel thread has no command line and gets an empty name.
        found.push_back({id, DWORD(std::atoi(fields[1].c_str())),
                         CString(program.substr(program.rfind('/') + 1).c_str())});
    }
    return found;
}

std::vector<LoadedModule> loadedModules() {
    std::vector<LoadedModule> modules;
    dl_iterate_phdr(
        [](dl_phdr_info* module, std::size_t, void* context) {
            // The size reaches to the end of the highest loaded segment, gaps included: segments
            // at 0 with 0x1000 bytes and at 0x3000 with 0x500 give 0x3500.
            std::uintptr_t end = 0;
            for (int i = 0; i < module->dlpi_phnum; ++i) {
                const ElfW(Phdr)& part = module->dlpi_phdr[i];
                if (part.p_type == PT_LOAD) end = std::max<std::uintptr_t>(end, part.p_vaddr + part.p_memsz);
            }
            // The linker lists the program itself with an empty name.
            const char* const path = *module->dlpi_name ? module->dlpi_name : "/proc/self/exe";
            // Null for a module without a file, such as the kernel's vDSO, which then keeps the
            // name it is listed under.
            const std::unique_ptr<char, void (*)(void*)> real(realpath(path, nullptr), std::free);
            static_cast<std::vector<LoadedModule>*>(context)->push_back(
                {reinterpret_cast<const void*>(module->dlpi_addr), end,
                 fromNative(real ? real.get() : path)});
            // Anything but 0 would end the walk at this module.
            return 0;
        },
        &modules);
    return modules;
}

} // namespace platform
