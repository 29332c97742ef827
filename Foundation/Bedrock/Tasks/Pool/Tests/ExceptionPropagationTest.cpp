/*
 * Checks how ExceptionPropagation treats work that throws: under the Record policy it stores
 * exceptions in a cache that can throw the first one again, and otherwise it calls the callback
 * and lets the exception out. The death test then follows a failing task through the pool to the
 * waiting main thread.
 */
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"

#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/TaskRunHandle.h"
#include "Testing/CommentRecorder.h"
#include "Testing/DeliberateFaults.h"
#include "Testing/MainWindow.h"
#include "Testing/PrintText.h"
#include "TestTask.h"

#include <gmock/gmock.h>

namespace {

// The cache belongs to the propagation object, so what one run records is still there in the next
// run of the same test.
class Recording : public testing::Test {
protected:
    Recording() { propagation.propagationPolicy(ExceptionPropagationPolicy::Record); }
    Err run(const std::function<void()>& work, Err ifUnfinished = Err::Success) {
        const ThreadTaskScope scope(costAccumulator<"fExpandingElements">());
        return propagation.structuredTry(work, {}, ifUnfinished);
    }
    ExceptionPropagation propagation;
    ExceptionCache& cache = propagation.xcache();
};

TEST_F(Recording, CountsAllAndThrowsTheFirstAgain) {
    EXPECT_EQ(run([] {}), Err::Success);
    // Six of the eight runs throw, with causes 1 to 6. The count is therefore 6, and the cause
    // thrown again is 1. The last run throws nothing but still returns Exception.
    for (int cause = 1; cause <= 6; ++cause)
        EXPECT_EQ(run([cause] { throw new CFileException(cause); }), Err::Exception);
    EXPECT_EQ(run([] {}), Err::Exception) << "it still holds exceptions";
    EXPECT_EQ(cache.numFatalExceptions(), 6);
    try {
        cache.propagateExceptions(nullptr);
        ADD_FAILURE();
    } catch (CException* exception) {
        const OwnedException owned(exception);
        EXPECT_EQ(static_cast<CFileException*>(exception)->m_cause, 1);
    }
    propagation.clearExceptions();
    cache.propagateExceptions(nullptr);
}

TEST_F(Recording, NotesWhatHappenedInWhichWork) {
    const CommentRecorder journal;
    run([] { Archive::throwException(Archive::LoadCancelled, 1, "Test", {}, nullptr); });
    run([] { throw 7; }, Err(7));
    run([] { throw std::runtime_error("no such type"); });
    // The record keeps 31 characters of the text, while the journal has it in full. Records do not
    // match runs one to one: the Err=7 of the second run is at index 2.
    EXPECT_EQ(cache.record(0).text, u"E: ExpandingElements user cance");
    EXPECT_EQ(cache.record(1).text, u"CException");
    EXPECT_EQ(cache.record(2).text, u"E: ExpandingElements Err=7");
    for (const char* const text : {"user cancelled", "no such type"})
        EXPECT_THAT(journal.comments, testing::Contains(AString("E: ExpandingElements ") + text));
    // A record marked NoObject holds nothing that could be thrown again, so propagating it raises
    // DbgCrashException instead.
    EXPECT_THROW(
        {
            ExceptionCache withoutObject;
            withoutObject.addRecord(PropagationHint::NoObject, {}, "CException");
            withoutObject.propagateExceptions(nullptr);
        },
        DbgCrashException);
}

// Task relies on this callback to signal its results before an exception leaves the work on
// another thread.
TEST(ExceptionPropagation, ReportsWhatItLetsOut) {
    int told = 0;
    EXPECT_THROW(ExceptionPropagation().structuredTry([] { throw 7; }, [&told] { ++told; }, Err::Success),
                 int);
    EXPECT_EQ(told, 1);
}

// The main thread waits for a task that fails on a worker. It wakes, and ends the process as a crash does.
TEST(TasksDeathTest, ThatCrashLetTheMainThreadHandleIt) {
    SKIP_UNDER_TSAN();
    // In this style the child process runs the test binary afresh instead of continuing from a
    // fork, which matters once threads exist.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    enum class Wait { ByHandle, ForResults, ForResultsOrEvent };
    const auto run = [](Wait wait) {
        getMainThreadInfo().bootstrap();
        getManageUI().onApplicationOpen(true);
        makeMainWindow();
        systemHooks().hookUnhandledExceptions(true);
        ManageThreadPool& pool = ManageThreadPool::singleton();
        pool.onApplicationOpen();
        const auto task = std::make_shared<TestTask>(readNull);
        if (wait == Wait::ByHandle) return TaskRunHandle<TestTask>::makeFromShared(pool, task).destroy();
        task->launchAnywhere();
        // Nothing sets this event, so only the results can end the wait.
        CEvent never;
        if (wait == Wait::ForResults)
            task->awaitResults();
        else
            task->awaitResultsOrEvent(never, INFINITE, 0);
        // Reached only if a wait returns. The exit code is then 0 instead of SystemHooks::Crash,
        // and the expectation fails.
        TerminateProcess(0);
    };
    for (const Wait wait : {Wait::ByHandle, Wait::ForResults, Wait::ForResultsOrEvent})
        EXPECT_EXIT(run(wait), testing::ExitedWithCode(SystemHooks::Crash), "");
}

} // namespace
