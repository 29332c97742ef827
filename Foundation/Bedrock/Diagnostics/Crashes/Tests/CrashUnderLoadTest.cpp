// Crashes that meet other threads: writers of the journal, holders of its lock, and a damaged heap.
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Bedrock/Managers/Settings/Hook.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/Tests/TestTask.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Threads/Messages.h"
#include "Testing/DeliberateFaults.h"
#include "Testing/FileContent.h"
#include "Testing/MainWindow.h"
#include "Testing/PrintText.h"

#include <fcntl.h>
#include <latch>
#include <sstream>
#include <thread>
#include <unistd.h>

// Not local to this file, or the optimiser would know the only override and call that.
struct CallsPureVirtual {
    // While this constructor runs, the object is still a CallsPureVirtual, whatever class is being
    // built. The virtual call in call() therefore finds no body for pure(), even if the derived
    // class overrides it.
    CallsPureVirtual() { call(); }
    virtual ~CallsPureVirtual() = default;
    [[gnu::noinline]] void call() {
        // The volatile pointer has to be read again for the call, so the compiler can't settle the
        // target from what it knows of `this` and goes through the virtual table.
        CallsPureVirtual* volatile self = this;
        self->pure();
    }
    virtual void pure() = 0;
};

namespace {

using testing::ExitedWithCode;
using Failure = void (*)();

#ifdef __SANITIZE_ADDRESS__
// The address sanitizer brings its own allocator and catches a double free itself, so the cases
// built on freeTwice() would not meet a locked heap there.
constexpr bool canDamageHeap = false;
#else
constexpr bool canDamageHeap = true;
#endif

void failAssertion() { dbgAssertionFailed(12, u"Walls"); }

// Aborts within free(), with the heap locked.
void freeTwice() {
    // Volatile keeps the compiler from dropping allocations whose content is not used. Blocks 59
    // and 61 stay allocated, so block 60 isn't joined with either of them before it is freed
    // again.
    void* volatile blocks[64];
    for (void* volatile& block : blocks) block = std::malloc(5000);
    std::free(blocks[60]);
    std::free(blocks[60]);
}

void callPureVirtual() {
    // The override only makes the class complete. The failure comes earlier, from the base
    // constructor, so this body isn't reached.
    struct Derived final : CallsPureVirtual {
        void pure() override {}
    } derived;
}

void copyTooMuch() {
    // "wall" takes five characters with its terminator and two fit, so wcscpy_s calls the invalid
    // parameter handler.
    TCHAR target[2];
    wcscpy_s(target, 2, u"wall");
}

// noexcept: the test framework would catch the exception.
void onThisThread(Failure fail) noexcept { fail(); }
// Joins, so the calling thread stays blocked, with any scope it holds, for as long as the failing
// thread lives.
void onPlainThread(Failure fail) { std::thread(fail).join(); }
// The failure happens inside the pool's task handling while the caller waits in awaitResults().
// That is why the heap case expects another text in the journal than on a plain thread.
void inTask(Failure fail) {
    TestTask task(fail);
    task.launchAnywhere();
    task.awaitResults();
}
// The failing thread itself holds the archive here, so reporting the crash has to cope with a
// journal that its own thread was using.
void withinEntry(Failure fail) noexcept {
    const SafeArchiveScope archive;
    fail();
}

// Writes one entry in two pieces, so that text from another thread could get between them. "wall"
// must come out as the single line "Jrn.Command wall , end". The entry is declared after the scope
// and so is finished before the scope ends.
void writeEntry(const char* text) {
    const SafeArchiveScope archive;
    JournalEntryWrapper entry(archive(), InvolvementWaypoints::Command, /*spaceAfter=*/true, /*usage=*/false);
    entry.addFormatting(text);
    entry.addFormatting(" , end");
}

// Returns when the writers have written more comments than the journal takes at once.
void startEightWriters() {
    // Static, because the detached threads go on counting after this function has returned.
    static std::atomic<int> comments = 0;
    for (int i = 0; i < 8; ++i)
        std::thread([] {
            // The counter moves once a round, after the comment. Entries, written in rounds 0, 4,
            // 8 and so on, are not counted.
            for (int round = 0;; ++round, ++comments) {
                if (round % 4 == 0) writeEntry("wall");
                FYI::fyiComment("busy");
            }
        }).detach();
    while (comments < 6000) std::this_thread::yield();
}

// What is written there next, such as the heap's own last words, has to wait for a moment.
void readStandardErrorLate() {
    // Buffer and pipe are static because the detached reader uses them after the return.
    static char text[4096];
    static int ends[2];
    // Non-blocking for now, so that the loop filling the pipe stops when it is full instead of
    // hanging.
    ASSERT_EQ(pipe2(ends, O_NONBLOCK), 0);
    while (write(ends[1], text, sizeof text) > 0) {}
    // Blocking again: from here on, a write to the full pipe waits until the reader has made room.
    for (const int end : ends) fcntl(end, F_SETFL, 0);
    dup2(ends[1], STDERR_FILENO);
    std::thread([] {
        // For these 100 ms whoever writes to standard error is stuck, along with any lock it
        // holds.
        usleep(100'000);
        while (read(ends[0], text, sizeof text) > 0) {}
    }).detach();
}

// Needs memory and the journal, as saving a model does.
struct SavingHook : Hook {
    int handleTerminateProgram(CrashSeverity, bool*) override {
        // Too long for the string's internal buffer, so it must come from the heap, which the
        // failed thread may have left locked. Its first four characters give the entry "xxxx" that
        // expectReport() looks for.
        const std::string model(5000, 'x');
        writeEntry(model.substr(0, 4).c_str());
        // Both texts begin with "saved", so expectReport() accepts either, while a test that cares
        // about the thread can ask for the longer one.
        FYI::fyiComment(getMainThreadInfo().isInMainThread() ? "saved on the main thread" : "saved");
        return -1;
    }
};

// Each test ends programs of its own: the same executable, started again, runs the statement only.
class CrashUnderLoadDeathTest : public testing::Test {
protected:
    CrashUnderLoadDeathTest() {
        // This style starts the executable afresh instead of only forking, so the constructor runs
        // in the started program too and prepares the main thread and journal folder there.
        testing::FLAGS_gtest_death_test_style = "threadsafe";
        getMainThreadInfo().bootstrap();
        AutoName::setJournalHomeDirectory(GetTempPathW());
    }
    void SetUp() override { SKIP_UNDER_TSAN(); }

    // Belongs inside the statement given to EXPECT_EXIT, since it changes the state of the whole
    // process. modeCreate empties the journal, so what is read afterwards comes from the last
    // program alone.
    static void startProgram() {
        ManageLogging::changeActiveLog(
            makeOwner<CStdioFile>(inTestFolder(u"journal.txt"), CFile::modeCreate | CFile::modeWrite));
        ManageThreadPool::singleton().onApplicationOpen();
        systemHooks().hookUnhandledExceptionsInUIless();
        // Not deleted, so that the hook still exists when the program fails.
        new SavingHook;
    }

    // Counts every dump in the temporary folder, whoever wrote it. A test therefore needs a folder
    // without dumps at its start.
    static int countDumps() {
        Arr<AString> files;
        FileUtil::listFileNames(GetTempPathW(), u"*.dmp", files);
        return files.size();
    }

    // These are about the program that has just ended.
    void expectReport(const char* reason) {
        const std::string journal = contentOf(inTestFolder(u"journal.txt"));
        // This entry comes from SavingHook, and the line break shows that it was finished. The
        // comment checked next follows it in the hook, so the hook got past its entry.
        EXPECT_NE(journal.find("Jrn.Command xxxx , end\n"), journal.npos);
        EXPECT_NE(journal.find(":< saved"), journal.npos);
        expectReason(reason);
    }
    void expectReason(const char* reason) {
        const std::string journal = contentOf(inTestFolder(u"journal.txt"));
        EXPECT_NE(journal.find(reason), journal.npos) << reason;
        // A missing line break at the end would mean that the last write was cut short.
        EXPECT_TRUE(journal.ends_with('\n'));
        std::istringstream lines(journal);
        // Every line must be a whole entry, a comment or empty. A comment with "Jrn." in it is
        // refused, because there an entry has run into the comment's line.
        for (std::string line; std::getline(lines, line);) {
            const bool isEntry = line == "Jrn.Command wall , end" || line == "Jrn.Command xxxx , end";
            const bool isComment = line.starts_with('\'') && line.find("Jrn.") == line.npos;
            ASSERT_TRUE(isEntry || isComment || line.empty()) << line;
        }
        // Each program must add exactly one dump: after the third case of a loop the folder has to
        // hold three. A line refused above leaves the function early, and then the count doesn't
        // advance.
        EXPECT_EQ(countDumps(), ++m_dumps);
    }

    // Dumps expected so far in this test. Each test has a fixture object of its own and starts
    // from zero.
    int m_dumps = 0;
};

// One way to fail: `where` picks the thread and the surroundings and calls `fail` there. The
// journal must then contain `reason`, and the process must end with `exitCode`.
struct Case {
    const char* name;
    void (*where)(Failure);
    Failure fail;
    const char* reason;
    int exitCode = SystemHooks::Crash;
};

// The writers are in full swing when the failure comes, so the report has to stop or outlast them
// without leaving half a line.
TEST_F(CrashUnderLoadDeathTest, LeavesAWholeJournalWhileEightThreadsWrite) {
    const Case cases[] = {
        {"main thread", onThisThread, writeToNull, "EXCEPTION_ACCESS_VIOLATION"},
        {"assertion", onPlainThread, failAssertion, "Assertion failed", SystemHooks::FatalDiagnostic},
        {"heap, plain thread", onPlainThread, freeTwice, "ExceptionCode=0x40000015"},
        {"heap, task", inTask, freeTwice, "captureTryCrash 0x40000015"},
        {"heap, within an entry", withinEntry, freeTwice, "ExceptionCode=0x40000015"},
    };
    for (const Case& c : cases) {
        // Skipping is harmless to the dump count, which moves only in expectReason().
        if (c.fail == freeTwice && !canDamageHeap) continue;
        SCOPED_TRACE(c.name);
        const auto run = [&c] {
            startProgram();
            startEightWriters();
            c.where(c.fail);
        };
        EXPECT_EXIT(run(), ExitedWithCode(c.exitCode), "");
        expectReport(c.reason);
    }
}

TEST_F(CrashUnderLoadDeathTest, IsReportedThoughTheJournalsWriterWaitsForTheThread) {
    const Case cases[] = {
        {"assertion", onPlainThread, failAssertion, "Assertion failed", SystemHooks::FatalDiagnostic},
        {"pure call", onPlainThread, callPureVirtual, "Pure Virtual Function Call"},
        {"invalid parameter", onPlainThread, copyTooMuch, "Invalid Parameter"},
        {"task", inTask, writeToNull, "EXCEPTION_ACCESS_VIOLATION"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const auto run = [&c] {
            startProgram();
            // Held until `where` returns, and that waits for the failing thread. A report that
            // insisted on getting the journal first would leave both threads waiting for each
            // other.
            const SafeArchiveScope journal;
            c.where(c.fail);
        };
        EXPECT_EXIT(run(), ExitedWithCode(c.exitCode), "");
        expectReport(c.reason);
    }
}

TEST_F(CrashUnderLoadDeathTest, OfAWorkerIsReportedThoughTheMainThreadEndsTheProcess) {
    const Case cases[] = {
        {"fault", onThisThread, writeToNull, "EXCEPTION_ACCESS_VIOLATION"},
        {"assertion", onThisThread, failAssertion, "Assertion failed", SystemHooks::FatalDiagnostic},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const auto run = [&c] {
            startProgram();
            // Ensures that the worker is running before the process begins to exit. std::exit
            // doesn't unwind this stack, so the worker's references to the latch and the case stay
            // valid.
            std::latch isFailing(1);
            std::thread([&] {
                isFailing.count_down();
                c.where(c.fail);
            }).detach();
            isFailing.wait();
            // Asks for exit code 0 while the test expects the failure's code, so the worker's
            // report has to win over the ordinary exit.
            std::exit(0);
        };
        EXPECT_EXIT(run(), ExitedWithCode(c.exitCode), "");
        expectReason(c.reason); // the hook that saves may have gone before the worker got to fail
    }
}

TEST_F(CrashUnderLoadDeathTest, InsideTheJournalsOwnCodeIsReported) {
    struct FailingFile final : CStdioFile {
        using CStdioFile::CStdioFile;
        // Fails whenever the journal flushes, including while the crash is being reported. The
        // reason and the hook's entry must still reach this same file.
        void Flush() override { writeToNull(); }
    };
    const auto run = [] {
        startProgram();
        // The journal from startProgram() is closed first, and the file is opened again without
        // modeCreate, so it isn't emptied.
        ActiveLog::close();
        ManageLogging::changeActiveLog(
            Owner<CStdioFile>(new FailingFile(inTestFolder(u"journal.txt"), CFile::modeWrite)));
        writeEntry("wall");
    };
    EXPECT_EXIT(run(), ExitedWithCode(SystemHooks::Crash), "");
    expectReport("EXCEPTION_ACCESS_VIOLATION");
}

TEST_F(CrashUnderLoadDeathTest, OfEightAssertionsAtOnceIsAFatalDiagnostic) {
    const auto run = [] {
        startProgram();
        // Holds the eight threads until the last has arrived, so that they fail as nearly together
        // as possible. Declared before the threads, it outlives them: their destructors join
        // first.
        std::latch start(8);
        std::jthread threads[8];
        for (std::jthread& thread : threads)
            thread = std::jthread([&start] {
                start.arrive_and_wait();
                failAssertion();
            });
    };
    // Which thread comes first differs from run to run, hence five programs. Each must leave one
    // dump and one exit code, though eight threads failed.
    for (int i = 0; i < 5; ++i) {
        EXPECT_EXIT(run(), ExitedWithCode(SystemHooks::FatalDiagnostic), "");
        expectReport("Assertion failed");
    }
}

TEST_F(CrashUnderLoadDeathTest, InAWorkersHeapLetsTheUserSave) {
    if (!canDamageHeap) GTEST_SKIP() << "the sanitizer has a heap of its own";
    const auto run = [] {
        // The window and user interface must exist before the crash, because the main thread is to
        // run the hook from its message loop.
        getManageUI().onApplicationOpen(true);
        makeMainWindow();
        startProgram();
        // The block comes from the main thread's part of the heap, which the worker then leaves locked.
        static void* volatile blocks[64];
        for (void* volatile& block : blocks) block = std::malloc(5000);
        // Keeps the worker from damaging the heap until the main thread has finished its
        // preparations.
        static std::latch isLooping(1);
        std::thread([] {
            isLooping.wait();
            std::free(blocks[60]);
            std::free(blocks[60]);
        }).detach();
        MSG message;
        // Done while the heap still works, so that whatever the first look at the queue needs is
        // not left for later.
        PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE);
        readStandardErrorLate();
        for (int i = 0; i < 64; ++i)
            blocks[0] = std::malloc(8); // none is left that needs no lock of the heap
        isLooping.count_down();
        // The worker gets 50 ms to fail and block on the full pipe. The reader wakes about 100 ms
        // after it was started, so the main thread enters its loop while the heap is still locked.
        usleep(50'000);
        while (GetMessageW(&message, nullptr, 0, 0)) DispatchMessageW(&message);
    };
    EXPECT_EXIT(run(), ExitedWithCode(SystemHooks::Crash), "");
    expectReport("saved on the main thread");
}

TEST_F(CrashUnderLoadDeathTest, GetsADumpOfItsOwnAfterExceptionsThatWereCaught) {
    const auto run = [] {
        startProgram();
        // The same exception twice, each time passed on by structuredTry and caught. With the
        // crash that follows, two dumps are expected: one for the crash, which leaves one for both
        // exceptions together.
        for (int i = 0; i < 2; ++i)
            EXPECT_THROW(ExceptionPropagation().structuredTry([] { throw 7; }, {}, Err::Success), int);
        writeToNull();
    };
    EXPECT_EXIT(run(), ExitedWithCode(SystemHooks::Crash), "");
    EXPECT_EQ(countDumps(), 2);
}

} // namespace
