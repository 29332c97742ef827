/*
 * Checks how a process ends, and what it leaves behind, after faults, uncaught exceptions, fatal
 * diagnostics and soft exits. A CrashesDeathTest runs its statement in a child process and judges
 * it from outside: by exit code or signal, by the comments in the shared journal and by the number
 * of dump files. The tests on Crashes itself work in the test's own process. The fixture directs
 * the journal to the temporary folder and logs the crash statuses as they are broadcast, so that a
 * test can check their order.
 */
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Exceptions/StructuredException.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Threads/Messages.h"
#include "Platform/Threads/Tests/BeginThread.h"
#include "Testing/DeliberateFaults.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/MainWindow.h"
#include "Testing/PrintText.h"

#include <csignal>
#include <cstring>
#include <set>
#include <sstream>
#include <stdexcept>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

void throwText() { throw std::runtime_error("no wall"); }
// A default-constructed iterator points to no node, so the increment faults inside the library's
// function, not in this one. Storing the result in g_zero keeps the expression in use.
void passTheEnd() { g_zero = *++std::set<int>::iterator(); }
void failAssertion() { dbgAssertionFailed(12, u"Walls"); }
// The text needs five characters with its terminator and the buffer has two, so the check in
// wcscpy_s fails before anything could be written past the end.
void copyTooMuch() {
    TCHAR target[2];
    wcscpy_s(target, 2, u"wall");
}

// Each test ends programs of its own: the same executable, started again, runs the statement only.
class Crashes : public testing::Test {
protected:
    // The threadsafe style starts the executable again and runs the test anew up to the statement,
    // so this constructor sets up the child as well as the parent. Both use the same journal name,
    // which lets the parent read what the child wrote.
    Crashes() {
        testing::FLAGS_gtest_death_test_style = "threadsafe";
        getMainThreadInfo().bootstrap();
        AutoName::setJournalHomeDirectory(GetTempPathW());
        logging().recordingJournalFilename(journal());
        // Shared with the program that the test starts.
        ManageLogging::changeActiveLog(makeOwner<CStdioFile>(
            journal(), CFile::modeCreate | CFile::modeWrite | CFile::shareDenyNone | CFile::typeText));
        // Turns each status broadcast into a journal line such as "status 6". The tests compare
        // these lines to see which stages ran and in which order.
        BroadcastType::addCallee(BroadcastCrashStatus::s_name, [](BroadcastType& notice) -> unsigned {
            const auto& crash = static_cast<BroadcastCrashStatus&>(notice);
            FYI::fyiComment(AString().format("status %d", int(crash.crashStatus())));
            return 0;
        });
    }

    static AString journal() { return AString(inTestFolder(u"journal.0042.txt")); }
    // The comments in the journal, without what stands before each.
    static std::string takeNotes() {
        std::istringstream lines(contentOf(journal()));
        std::string notes;
        for (std::string line; std::getline(lines, line);) {
            // For a line of blanks only, the search returns npos, and npos + 1 wraps to 0, so the
            // whole line is erased.
            line.erase(line.find_last_not_of(" \r") + 1);
            // A line that ends in ":< status 6" becomes "status 6"; a line without the mark is
            // kept whole.
            const std::size_t prefix = line.find(":< ");
            notes += line.substr(prefix == line.npos ? 0 : prefix + 3) + '\n';
        }
        // Empties the journal so that the next program's notes are not mixed with these. A second
        // call would therefore find nothing: keep the result if several checks need it.
        writeContent(journal(), "");
        return notes;
    }
    // Counts the dumps of all programs that the test has run so far, as nothing here deletes them.
    // Callers compare with a running total or with a count taken before.
    static int countDumps() {
        Arr<AString> files;
        FileUtil::listFileNames(GetTempPathW(), u"journal.0042.*.dmp", files);
        return files.size();
    }
    // noexcept: the test framework would catch the exception.
    static void failOn(bool worker, void (*fails)()) noexcept {
        // On the main thread the failure is expected to end the program right here; the thread
        // below is meant for the worker case.
        if (!worker) fails();
        // Waits without a limit, so that the program cannot end normally before the worker has
        // failed and its crash has been dealt with.
        WaitForSingleObject(beginThread([=] {
                                fails();
                                return 0u;
                            }).get(),
                            INFINITE);
    }
};
using CrashesDeathTest = Crashes;

} // namespace

// Runs each kind of failure on the main thread and on a worker, each time in a new program. The
// failed assertion ends with 102 and not 106, because it is a fatal diagnostic whose code is
// latched first.
TEST_F(CrashesDeathTest, EndWithAnExitCodeADumpAndNotesOnEveryThread) {
    const struct {
        void (*fails)();
        int exitCode;
        const char* note;
    } cases[] = {
        {readNull, 106, "EXCEPTION_ACCESS_VIOLATION"},
        {divideByZero, 106, "in divideByZero ("},
        {callNull, 106, "executing (nil) in callNull ("},
        {overflowStack, 106, "ExceptionCode=0xc00000fd"},
        {throwText, 106, ": std::runtime_error: no wall in (anonymous namespace)::throwText ("},
        {passTheEnd, 106, " in std::_Rb_tree_increment"}, // of a library without debug information
        {failAssertion, 102, "Assertion failed: line 12 of Walls"},
        {copyTooMuch, 106, "Failed condition the text fits into the buffer in function wcscpy_s"},
    };
    // Rises by one with each program: the two runs of readNull must bring the count to 1 and 2,
    // those of divideByZero to 3 and 4. A second dump from one crash would fail the check as
    // surely as a missing one.
    int dumps = 0;
    for (const auto& c : cases) {
        for (const bool worker : {false, true}) {
            // The inner parentheses make the comma expression a single macro argument. The
            // protection has to be activated in the child, since what the parent does is not
            // carried over to a program started afresh.
            EXPECT_EXIT((systemHooks().hookUnhandledExceptionsInUIless(), failOn(worker, c.fails)),
                        testing::ExitedWithCode(c.exitCode), "");
            const std::string notes = takeNotes();
            EXPECT_NE(notes.find(c.note), notes.npos) << notes;
            EXPECT_NE(notes.find("status 6\n"), notes.npos) << notes;
            // The three lines must follow each other directly, so another comment written between
            // these stages breaks the test.
            EXPECT_NE(notes.find("status 4\nstatus 5\nstatus 2\n"), notes.npos) << notes;
            EXPECT_EQ(notes.find("non-main thread") != notes.npos, worker) << notes;
            EXPECT_EQ(countDumps(), ++dumps) << c.note;
        }
    }
}

TEST_F(CrashesDeathTest, AreReportedThoughTheStackIsDamaged) {
    SKIP_UNDER_TSAN();
    EXPECT_EXIT((systemHooks().hookUnhandledExceptionsInUIless(), overwriteStack()),
                testing::ExitedWithCode(106), "");
    const std::string notes = takeNotes();
    EXPECT_NE(notes.find(" in overwriteStack ("), notes.npos) << notes;
    EXPECT_EQ(countDumps(), 1);
}

// Prepares a hostile state in the child and then crashes it with the same simple fault, so that
// any difference in the result comes from the preparation.
TEST_F(CrashesDeathTest, AreReportedWhateverElseIsWrong) {
    SKIP_UNDER_TSAN();
    const struct {
        const char* name;
        void (*prepare)();
        bool isRoomOnDisk;
    } cases[] = {
#ifndef __SANITIZE_ADDRESS__ // it ends the process at the first call of a damaged object
        {"damaged managers",
         [] {
             // Overwrites live objects with the byte 0x78. Pointers read from them are then
             // unusable, so crash code that relies on these managers faults again and has to get
             // past that.
             std::memset(static_cast<void*>(&logging()), 'x', sizeof(ManageLogging));
             std::memset(static_cast<void*>(&autoName()), 'x', sizeof(AutoName));
             std::memset(static_cast<void*>(&getManageUI()), 'x', sizeof(ManageUI));
         },
         true},
#endif
        {"no file descriptor",
         [] {
             // Lowers the limit first so that the loop ends soon: dup takes the lowest free
             // descriptor and fails once 0 to 199 are in use. Nothing closes them, so the crash
             // sequence finds none left.
             const rlimit few = {200, 200};
             setrlimit(RLIMIT_NOFILE, &few);
             while (dup(0) >= 0) {}
         },
         true},
        {"full disk",
         [] {
             // Static, because a local object would be destroyed when the lambda returns, before
             // the crash. The comments come to 200 times 41 characters, or 8200, well above the
             // 4096 given to the disk.
             static const FullDisk disk(4096);
             for (int i = 0; i < 200; ++i) FYI::fyiComment("A comment among those that fill the disk.");
         },
         false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const int before = countDumps();
        // The last argument is matched against the child's standard error output, so the report
        // has to appear there even when the journal cannot take it.
        EXPECT_EXIT((systemHooks().hookUnhandledExceptionsInUIless(), c.prepare(), readNull()),
                    testing::ExitedWithCode(106), "EXCEPTION_ACCESS_VIOLATION");
        const std::string notes = takeNotes();
        EXPECT_TRUE(!c.isRoomOnDisk || notes.find("EXCEPTION_ACCESS_VIOLATION") != notes.npos) << notes;
        // The flag converts to the expected number of new dumps: 1 with room on the disk, 0
        // without. The journal check above is skipped for the full disk, as its text may not have
        // fitted.
        EXPECT_EQ(countDumps() - before, c.isRoomOnDisk);
    }
}

// The main thread holds the scope while it waits for the worker, and the worker crashes meanwhile.
// If the report waited for the scope to end, neither thread could go on and the test would hang.
TEST_F(CrashesDeathTest, AreReportedThoughTheWriterOfTheJournalWaitsForTheThread) {
    const auto run = [] {
        systemHooks().hookUnhandledExceptionsInUIless();
        const SafeArchiveScope journal;
        failOn(true, readNull);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(106), "");
    const std::string notes = takeNotes();
    EXPECT_NE(notes.find("EXCEPTION_ACCESS_VIOLATION"), notes.npos) << notes;
}

TEST_F(CrashesDeathTest, LoseNothingThatWasDumped) {
    // Nothing flushes or closes the stream after the text, so the crash sequence has to bring it
    // into the file before the process ends.
    EXPECT_EXIT((systemHooks().hookUnhandledExceptionsInUIless(), stdOut(true) << "12 walls", readNull()),
                testing::ExitedWithCode(106), "");
    EXPECT_EQ(contentOf(inTestFolder(u"dump.0001.txt")), "12 walls");
}

TEST_F(CrashesDeathTest, OfReceiversLetTheOthersBeNotified) {
    SKIP_UNDER_TSAN();
    const auto run = [] {
        systemHooks().hookUnhandledExceptionsInUIless();
        // The first receiver faults and the second throws something that is not a std::exception.
        // The third shows by its comment that neither failure stopped the broadcast, and the
        // statuses show that the later stages ran too.
        const BroadcastType::Callee receivers[] = {[](BroadcastType&) -> unsigned {
                                                       readNull();
                                                       return 0;
                                                   },
                                                   [](BroadcastType&) -> unsigned { throw 1; },
                                                   [](BroadcastType&) -> unsigned {
                                                       FYI::fyiComment("the last receiver");
                                                       return 0;
                                                   }};
        for (const BroadcastType::Callee receiver : receivers)
            BroadcastType::addCallee(RestrictedCleanup::s_name, receiver);
        readNull();
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(106), "");
    const std::string notes = takeNotes();
    EXPECT_NE(notes.find("the last receiver\n"), notes.npos) << notes;
    EXPECT_NE(notes.find("status 4\nstatus 5\nstatus 2\n"), notes.npos) << notes;
    EXPECT_EQ(countDumps(), 1) << "of the first crash";
}

TEST_F(CrashesDeathTest, OfAWorkerGoOnOnTheMainThreadWhenAUserIsThere) {
    const auto run = [] {
        // The user interface must be open before the hooks are requested, since no other call here
        // makes the protection active.
        getManageUI().onApplicationOpen(true);
        makeMainWindow();
        systemHooks().hookUnhandledExceptions(true);
        const auto worker = beginThread([] {
            readNull();
            return 0u;
        });
        // The main thread has to keep taking messages, because the worker's crash is handed to it
        // as one. If it waited for the worker instead, the crash could not continue here.
        for (MSG message; GetMessageW(&message, nullptr, 0, 0);) DispatchMessageW(&message);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(106), "");
    const std::string notes = takeNotes();
    EXPECT_NE(notes.find("Got a message. Go to the crash protection!\n"), notes.npos) << notes;
    EXPECT_EQ(countDumps(), 1);
}

// Covers two ways to end with the plain signal. In the first program there is no user interface
// and no request for protection without one, so asking for hooks has no effect and the journal
// stays empty. In the second the protection is active, but the debug mode leaves the crash to the
// system; a single dump exists after both.
TEST_F(CrashesDeathTest, AreLeftToTheSystemWithoutProtection) {
    EXPECT_EXIT((systemHooks().hookUnhandledExceptions(true), readNull()), testing::KilledBySignal(SIGSEGV),
                "");
    EXPECT_EQ(takeNotes(), "");
    const auto forDebugger = [] {
        DebugModes::DebugModeManager::getInstance().setMode(u"ForceDebugOnCrash", true);
        systemHooks().hookUnhandledExceptionsInUIless();
        readNull();
    };
    EXPECT_EXIT(forDebugger(), testing::KilledBySignal(SIGSEGV), "");
    EXPECT_EQ(countDumps(), 1);
}

TEST_F(CrashesDeathTest, OfARunThatAHarnessDrivesEndInOrder) {
    const auto run = [](bool worker) {
        getManageUI().onApplicationOpen(true);
        // The accessor returns a reference, so this assignment changes the state of the run
        // itself. It must precede the failure, which would otherwise be treated as that of an
        // interactive run.
        getMainThreadInfo().isNonInteractive() = true;
        failOn(worker, failAssertion);
    };
    for (const bool worker : {false, true}) {
        EXPECT_EXIT(run(worker), testing::ExitedWithCode(102), "");
        const std::string notes = takeNotes();
        EXPECT_NE(notes.find("Assertion failed: line 12 of Walls"), notes.npos) << notes;
        // An orderly end goes through status 3, where a crash goes through 4 and 5. The dump count
        // is 1 after the first run and 2 after the one with the worker.
        EXPECT_NE(notes.find("\nstatus 6\nstatus 3\nstatus 2\n"), notes.npos) << notes;
        EXPECT_EQ(countDumps(), 1 + worker);
    }
}

TEST_F(CrashesDeathTest, OfTheManagedRuntimeAreReportedInItsWords) {
    const auto run = [] {
        systemHooks().hookUnhandledExceptionsInUIless();
        // The description has to be stored before the filter runs, because the exception record
        // built below carries only a code and no text.
        systemHooks().trackManagedException({u"A reference is null", u"at Walls.Join()"});
        EXCEPTION_RECORD record{.ExceptionCode = 0xE0434352};
        EXCEPTION_POINTERS exception = {&record, nullptr};
        // Calls the filter directly, with a null context record, so no real exception is needed.
        // In this unattended run the call does not return; it ends the program with 106.
        systemHooks().unhandledExceptionFilter(&exception);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(106), "");
    const std::string notes = takeNotes();
    for (const char* text : {"Managed exception occurred:", "A reference is null", "at Walls.Join()"})
        EXPECT_NE(notes.find(text), notes.npos) << notes;
}

TEST_F(CrashesDeathTest, AreReportedFromASoftExit) {
    EXPECT_EXIT(systemHooks().softexit(7), testing::ExitedWithCode(7), "");
    const std::string notes = takeNotes();
    EXPECT_NE(notes.find("softexit nCode = 7\nBC: 0,0,1\n"), notes.npos) << notes;
    EXPECT_NE(notes.find("\nstatus 6\nstatus 3\nstatus 2\n"), notes.npos) << notes;
    // A code latched earlier wins over the argument: the program ends with 101 although softexit
    // is given 7.
    EXPECT_EXIT((SystemHooks::latchExitCode(101), systemHooks().softexit(7)), testing::ExitedWithCode(101),
                "");
}

TEST_F(Crashes, OfAFatalDiagnosticCanBeCaught) {
    EXPECT_THROW(failAssertion(), DbgCrashException);
    EXPECT_THROW(failAssertion(), DbgCrashException) << "the next one is reported as well";
    // Passing 0 reads the latched code without setting one. Nothing resets the latch, so 102 stays
    // in place for the rest of this process, and the 106 below is ignored.
    EXPECT_EQ(SystemHooks::latchExitCode(0), 102);
    EXPECT_EQ(SystemHooks::latchExitCode(106), 102);
}

TEST_F(Crashes, HaveOnePrimaryDump) {
    ManageDumpFiles& dumps = dumpFiles();
    // Occupies number 7, so the new dump must take 8 and leave the earlier file alone.
    writeContent(inTestFolder(u"journal.0042.0007.dmp"), "of an earlier run");
    const auto capture = [&dumps] {
        EXPECT_EQ(dumps.capturePrimaryMiniDumpUnlessExistsAlready(nullptr), Err::Success);
    };
    // The vector belongs to the loop, so its threads are joined when the loop ends and the count
    // below sees their finished work. All eight calls must succeed although only one dump is
    // added, which makes two files with the earlier one.
    for (std::vector<std::jthread> threads; threads.size() < 8;) threads.emplace_back(capture);
    EXPECT_EQ(countDumps(), 2);
    EXPECT_TRUE(FileUtil::fileExists(inTestFolder(u"journal.0042.0008.dmp")));
    // No crash-report program is installed, so an attempt to send the dump fails.
    EXPECT_EQ(dumps.releasePrimaryMiniDump(nullptr), Err::Success) << "there is no user to ask";
    getManageUI().onApplicationOpen(true);
    EXPECT_EQ(dumps.releasePrimaryMiniDump(nullptr), Err::Failure);
    // Removes only the dump of this run; the file with number 7 is the one that remains.
    dumps.cancelPrimaryMiniDump();
    EXPECT_EQ(countDumps(), 1);
}

TEST_F(Crashes, OnAFullDiskLeaveNoPartOfADump) {
    const FullDisk disk(4096);
    AString path;
    EXPECT_EQ(ManageDumpFiles::createMiniDump(path, MiniDumpNormal, nullptr), Err::Failure);
    EXPECT_EQ(countDumps(), 0);
}

TEST_F(Crashes, ThatAreHandledLeaveADumpOfTheFirstOnDemand) {
    SKIP_UNDER_TSAN();
    const CreateMiniDumpOnException dumps;
    // Turns the fault into a C++ exception that the test can catch, so the process survives. The
    // dump is still expected, as its handler also acts on faults that are handled later; the
    // second fault must add none.
    const StructuredExceptionTranslator translator;
    for (int i = 0; i < 2; ++i) EXPECT_THROW(readNull(), StructuredException);
    EXPECT_EQ(countDumps(), 1);
}
