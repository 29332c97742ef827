/*
 * Compares the figures and lists that the platform reports with what the system calls tell, and
 * watches debug output, message boxes and trace events through functions installed for the
 * purpose. Where the true value cannot be known, the tests check limits or the relation between
 * two readings. The installed functions are shared by the whole process, so they affect whatever
 * runs after them.
 */
#include "Platform/System/System.h"

#include "Platform/Faults/Debugger.h"
#include "Platform/Faults/Tracing.h"
#include "Platform/System/Memory.h"
#include "Platform/Values/Calendar.h"
#include "Testing/PrintText.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <ctime>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

TEST(System, FiguresFitTheMachineAndTheProcess) {
    MEMORYSTATUSEX machine;
    PROCESS_MEMORY_COUNTERS before, after;
    ASSERT_TRUE(GlobalMemoryStatusEx(&machine));
    EXPECT_GT(machine.ullTotalPhys, machine.ullAvailPhys);
    EXPECT_GT(machine.ullAvailPhys, 0u);
    ASSERT_TRUE(GetProcessMemoryInfo(&before));
    constexpr std::size_t Size = 32 << 20;
    void* const pages = VirtualAlloc(Size);
    // Linux gives fresh pages memory when they are first written, so without this the second
    // reading might not rise by 32 MiB.
    std::memset(pages, 'x', Size);
    ASSERT_TRUE(GetProcessMemoryInfo(&after));
    EXPECT_GE(after.PagefileUsage, before.PagefileUsage + Size);
    VirtualFree(pages);
    // The third reading reuses the first one's variable: usage has fallen, but the peak stays at
    // the second reading.
    GetProcessMemoryInfo(&before);
    EXPECT_LT(before.PagefileUsage, after.PagefileUsage);
    EXPECT_EQ(before.PeakPagefileUsage, after.PagefileUsage);

    FILETIME created, exited, kernel, user;
    SYSTEMTIME start, now;
    ASSERT_TRUE(GetProcessTimes(&created, &exited, &kernel, &user));
    FileTimeToSystemTime(&created, &start);
    GetSystemTime(&now);
    EXPECT_EQ(start.wYear, now.wYear);

    OSVERSIONINFOEXW version = {};
    version.dwOSVersionInfoSize = sizeof version;
    EXPECT_TRUE(GetVersionExW(&version));
    EXPECT_EQ(version.dwMajorVersion, 10u);
}

TEST(System, KnowsWhenTheProcessStarted) {
    const auto now = [] {
        timespec time;
        clock_gettime(CLOCK_REALTIME, &time);
        return platform::ticksOf(platform::fileTimeOf(time.tv_sec, time.tv_nsec));
    };
    const Int64 before = now();
    // The fork is a new process, so its start has to lie between this clock reading and one taken
    // in the child.
    const pid_t child = fork();
    if (child == 0) {
        FILETIME created, exited, kernel, user;
        GetProcessTimes(&created, &exited, &kernel, &user);
        // A fiftieth of a second, 20 ms, is allowed because the kernel counts start times in
        // hundredths and drops the rest.
        constexpr Int64 precision = platform::ticksPerSecond / 50;
        // Ends with 1 if the time is out of range, else 0. _exit skips the exit handlers and the
        // buffered output copied from the parent.
        _exit(platform::ticksOf(created) < before - precision || platform::ticksOf(created) > now());
    }
    // Not 0, so that a failing waitpid does not pass for success.
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST(System, ListsProcessesAndModules) {
    const auto processes = platform::processes();
    const auto self = std::find_if(processes.begin(), processes.end(),
                                   [](const auto& one) { return one.id == DWORD(getpid()); });
    ASSERT_NE(self, processes.end());
    EXPECT_EQ(self->parent, DWORD(getppid()));
    // The kernel's short process name ends after 15 characters, so these 20 cannot come from
    // there.
    EXPECT_EQ(self->name, u"PlatformSystem_tests");

    const auto modules = platform::loadedModules();
    EXPECT_EQ(modules.front().path.Right(21), u"\\PlatformSystem_tests");
    EXPECT_TRUE(std::any_of(modules.begin(), modules.end(), [](const auto& module) {
        return module.path.Right(12) == u"\\Platform.so" && module.base && module.size > 100'000;
    }));
}

TEST(MessageBox, WithoutAScreenReturnsTheDefaultButtonAndReportsTheDebugger) {
    // Static, so that the lambda can use it without a capture.
    static CString told;
    platform::setDebugOutput([](const TCHAR* text) { told += text; });
    // 7 is IDNO, the second of the two buttons and here the default.
    EXPECT_EQ(MessageBoxW(nullptr, u"Save?", u"Model", MB_YESNO | MB_DEFBUTTON2), 7);
    EXPECT_EQ(told, u"Model: Save?\n");
    // From here on the installed function answers, and nothing more goes to the debug output.
    platform::setMessageBox([](const TCHAR*, const TCHAR*, UINT) { return 6; });
    EXPECT_EQ(AfxMessageBox(u"Save?", MB_YESNO | MB_DEFBUTTON2), 6);
    EXPECT_EQ(told, u"Model: Save?\n");
}

TEST(Tracing, EventsReachTheListenerUpToItsLevel) {
    static constexpr platform::TraceProvider provider("Tests", GUID{1, 2, 3, {}});
    static std::string seen;
    EXPECT_FALSE(provider.isEnabled(1));
    platform::setTraceSink(
        [](const platform::TraceProvider& from, int, const char* event,
           std::initializer_list<platform::TraceField> fields) {
            seen += std::string(from.name) + ":" + event;
            // A field whose text is null carries a number.
            for (const auto& field : fields) seen += field.text ? field.text : std::to_string(field.number);
        },
        4);
    // Level 4 equals the limit and passes, while 5 is dropped. Name, event and both values join to
    // Tests:LoadedModel12.
    provider.write(4, "Loaded", {{"Task", "Model"}, {"Bytes", 12}});
    provider.write(5, "Detail", {});
    EXPECT_EQ(seen, "Tests:LoadedModel12");
    platform::setTraceSink(nullptr, 0);
    EXPECT_FALSE(provider.isEnabled(1));
}
