/*
 * Writes minidumps and reads them back as raw bytes, by the offsets of the file format, so that a
 * mistake in the writer's layout cannot cancel itself out in the reader. `stream` finds a part of
 * the file through its directory and `at` picks numbers out of it. One dump comes from a process
 * that really crashes and is read by its parent; the others are written by the living test
 * process.
 */
#include "Platform/Faults/DumpFile.h"

#include "Platform/Faults/CrashHeap.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Threads/Tests/BeginThread.h"
#include "Testing/DeliberateFaults.h"
#include "Testing/FileContent.h"

#include <gtest/gtest.h>

#include <atomic>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <string>
#include <sys/stat.h>
#include <thread>

namespace {

// CREATE_NEW refuses a file that exists, so whoever writes to the same path again has to delete it
// first.
void writeDump(const CString& path, DWORD type, const EXCEPTION_POINTERS* exception) {
    const HANDLE file = CreateFileW(path, GENERIC_READ | GENERIC_WRITE, 0, CREATE_NEW);
    EXPECT_TRUE(MiniDumpWriteDump(file, type, exception));
    CloseHandle(file);
}

// Gives zero beyond the end, so a dump cut short fails an expectation instead of reading outside
// the string. The copy allows for offsets that are not aligned.
template <class T> T at(const std::string& bytes, std::size_t offset) {
    T value = {};
    if (offset + sizeof value <= bytes.size()) std::memcpy(&value, bytes.data() + offset, sizeof value);
    return value;
}

// The header has the number of streams at 8 and the offset of their directory at 12. An entry is
// 12 bytes: type, size, offset. Without a stream of this type the result is empty.
std::string stream(const std::string& bytes, DWORD type) {
    for (DWORD i = 0, count = at<DWORD>(bytes, 8), entry = at<DWORD>(bytes, 12); i < count; ++i, entry += 12)
        if (at<DWORD>(bytes, entry) == type)
            return bytes.substr(at<DWORD>(bytes, entry + 8), at<DWORD>(bytes, entry + 4));
    return {};
}

} // namespace

TEST(DumpFileDeathTest, ReportsWhatFailedAndWhere) {
    const CString path = inTestFolder(u"crash.dmp");
    const auto crash = [&] {
        // Static, because the filter is a plain function pointer and can capture nothing.
        static CString s_path = path;
        SetUnhandledExceptionFilter([](EXCEPTION_POINTERS* exception) -> LONG {
            writeDump(s_path, MiniDumpNormal, exception);
            TerminateProcess(6);
        });
        writeToNull();
    };
    EXPECT_EXIT(crash(), testing::ExitedWithCode(6), "");

    const std::string bytes = contentOf(path);
    EXPECT_EQ(bytes.substr(0, 4), "MDMP");
    EXPECT_EQ(at<UInt64>(bytes, 24), 0u);
    const std::string exception = stream(bytes, 6);
    EXPECT_EQ(at<DWORD>(exception, 8), DWORD(SIGSEGV)) << "debuggers wait for ever at what is no signal";
    EXPECT_EQ(at<DWORD>(exception, 12), EXCEPTION_ACCESS_VIOLATION);
    // 8 bytes for the thread id and padding, 152 for the exception record, 8 for the place of the
    // context.
    EXPECT_EQ(exception.size(), 168u);
    const std::string text = stream(bytes, 10);
    EXPECT_EQ(text.rfind("EXCEPTION_ACCESS_VIOLATION (0xC0000005) at ", 0), 0u) << text;
    EXPECT_NE(text.find(", writing (nil)\n"), text.npos) << text;
    // The first empty line after the registers is where the stack begins. The failing function has
    // to be named within the next 200 characters, so frames of the fault handling must not come
    // before it.
    const std::size_t blank = text.find("\n\n", text.find("rip"));
    EXPECT_NE(text.substr(blank, 200).find("writeToNull  \\source\\Foundation\\Testing\\DeliberateFaults.h:"),
              text.npos)
        << "the stack begins at the fault:\n"
        << text;
    EXPECT_EQ(bytes.find("PLATFORM_STATE="), bytes.npos) << "the environment may hold passwords";
    struct stat status;
    stat(platform::toNative(path).c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0600u) << "a dump holds what the user works on";
}

TEST(DumpFile, HoldsTheStacksOfThreadsThatWait) {
    const CString path = inTestFolder(u"threads.dmp");
    CEvent end;
    std::atomic<DWORD> id = 0;
    const auto waiting = beginThread([&] {
        id = GetCurrentThreadId();
        return UINT(end.Lock());
    });
    const auto isInDump = [&] {
        DeleteFileW(path);
        writeDump(path, MiniDumpNormal, nullptr);
        const std::string threads = stream(contentOf(path), 3);
        bool isFound = false;
        for (DWORD i = 0; i < at<DWORD>(threads, 0); ++i) {
            // After a count of 4 bytes come entries of 48, with the size of the saved stack at 32.
            // The second thread is thus at 52 and its stack size at 84.
            const DWORD entry = 4 + 48 * i, thread = at<DWORD>(threads, entry);
            if (thread == id) isFound = at<DWORD>(threads, entry + 32) > 0;
            EXPECT_EQ(thread == GetCurrentThreadId(), i == 0) << "the failed thread comes first, and once";
        }
        return isFound;
    };
    while (!isInDump()) std::this_thread::yield(); // it has not come to wait yet
    end.SetEvent();
    WaitForSingleObject(waiting.get(), INFINITE);
}

TEST(DumpFile, HoldsAllWritableMemoryWhenAsked) {
#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
    GTEST_SKIP() << "terabytes belong to the sanitizer";
#endif
    const CString path = inTestFolder(u"full.dmp");
    const std::string secret = "needle " + std::to_string(std::rand());
    {
        const platform::CrashHeapScope heap; // as it is in a crash
        writeDump(path, MiniDumpWithFullMemory, nullptr);
    }
    const std::string bytes = contentOf(path);
    EXPECT_EQ(at<UInt64>(bytes, 24), 2u);
    EXPECT_TRUE(stream(bytes, 6).empty());
    const std::string memory = stream(bytes, 9);
    const auto address = reinterpret_cast<std::uintptr_t>(secret.data());
    // The regions lie in the file one after the other from this offset on, and their entries hold
    // only address and size. The place of a region is therefore the sum of the sizes before it:
    // after regions of 0x1000 and 0x2000 bytes, the third begins 0x3000 further on.
    UInt64 offset = at<UInt64>(memory, 8);
    for (UInt64 i = 0; i < at<UInt64>(memory, 0); ++i) {
        const UInt64 start = at<UInt64>(memory, 16 + i * 16), size = at<UInt64>(memory, 24 + i * 16);
        if (address >= start && address < start + size) {
            EXPECT_EQ(bytes.substr(offset + (address - start), secret.size()), secret);
            return;
        }
        offset += size;
    }
    FAIL() << "the region of the text is not there";
}
