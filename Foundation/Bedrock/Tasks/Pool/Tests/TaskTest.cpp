/*
 * Pins down where a task runs and when it counts as over: on a pool worker, on the calling thread,
 * or nowhere if the pool refuses it. The bodies given to TestTask and Background write to locals
 * of the test, which are therefore declared before the task, whose destructor waits for the run.
 * Events hold a body back where the order of steps matters. The background tasks are launched and
 * awaited in several ways, and one run each must come of it.
 */
#include "Bedrock/Tasks/Pool/BackgroundTask.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/TaskFileExists.h"
#include "Platform/Files/CFile.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "TestTask.h"

#include <gmock/gmock.h>

#include <latch>
#include <thread>

namespace {

using testing::ElementsAre;

// Eight threads with 1250 tasks each make the 10'000 runs. The counter own is a plain int, so it
// may be read only after awaitResults(), while the two shared counters are atomic. A true
// allowDiffThread() adds 1 to elsewhere, so the last check demands that no task fell back to its
// caller.
TEST(Task, RunsEachOfTenThousandFromEightThreadsOnce) {
    ManageThreadPool::singleton().onApplicationOpen();
    std::vector<std::thread> threads;
    std::atomic<int> runs = 0, elsewhere = 0;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            for (int j = 0; j < 1250; ++j) {
                int own = 0;
                TestTask task([&] { ++own, ++runs; });
                task.launchAnywhere();
                task.awaitResults();
                EXPECT_EQ(own, 1);
                elsewhere += task.allowDiffThread();
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(runs, 10'000);
    EXPECT_EQ(elsewhere, 10'000);
}

// Nothing here opens the pool, and the expectations hold only while it is closed.
TEST(Task, RunsOnTheCallingThreadWhileThePoolIsClosed) {
    ReportRecorder reports;
    const std::thread::id here = std::this_thread::get_id();
    int runs = 0;
    TestTask task([&] {
        ++runs;
        EXPECT_EQ(std::this_thread::get_id(), here);
    });
    // A refused launch leaves the task idle: the wait with timeout 0 succeeds at once because no
    // run is pending, and the work has not been done.
    EXPECT_FALSE(task.tryLaunchBackgroundThread());
    EXPECT_EQ(task.awaitResults(0), WAIT_OBJECT_0);
    EXPECT_EQ(runs, 0);
    EXPECT_THAT(reports.warnings,
                ElementsAre(AString("no serial option was supplied for task which could not be "
                                    "run in parallel")));
    task.launchAnywhere();
    EXPECT_EQ(runs, 1);
    EXPECT_FALSE(task.allowDiffThread());
    // The count is still 1, so falling back to the calling thread in launchAnywhere() must not
    // warn a second time.
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(Task, LetsItsExceptionOutOnTheCallingThreadAndIsOverThen) {
    struct OwnsItself final : Task {
        explicit OwnsItself(bool& destroyed) : destroyed(destroyed) {}
        ~OwnsItself() override { destroyed = true; }
        unsigned produceResults() override { throw 7; }
        CostAccumulator& getCostAccumulator() const override { return costAccumulator<"fTest">(); }
        // Refers to a flag outside the object, since the object is gone by the time the test
        // looks.
        bool& destroyed;
    };
    bool destroyed = false;
    EXPECT_THROW((new OwnsItself(destroyed))->launchSameThread(Task::OwnsItself), int);
    EXPECT_TRUE(destroyed);
    TestTask task([] { throw 7; });
    EXPECT_THROW(task.launchSameThread(), int);
    // The throwing run must count as finished, or this wait would time out and the destructor of
    // TestTask would never return.
    EXPECT_EQ(task.awaitResults(0), WAIT_OBJECT_0);
}

TEST(Task, SeesThatItIsJostledAlsoBeforeItsRunBegins) {
    ManageThreadPool::singleton().onApplicationOpen();
    TaskEndStatus heard{}, heardAfterwards{};
    CEvent mayBegin;
    TestTask task([&](TestTask& self) {
        // Keeps the body from waiting for a jostle until the test has sent one, so the jostle must
        // be remembered from the launch onwards.
        Task::awaitEvent(mayBegin);
        heard = self.waitToBeJostled(INFINITE);
        heardAfterwards = self.waitToBeJostled(0);
    });
    task.jostle(TaskEndStatus::PassedOn); // nobody runs: forgotten
    ASSERT_TRUE(task.tryLaunchBackgroundThread());
    task.jostle(TaskEndStatus::Jostled);
    mayBegin.SetEvent();
    task.awaitResults();
    EXPECT_EQ(heard, TaskEndStatus::Jostled);
    // The first wait used up the jostle, so a second look finds none.
    EXPECT_EQ(heardAfterwards, TaskEndStatus::NotJostled);
}

TEST(Task, ReportsHowAWaitForItEnded) {
    ManageThreadPool::singleton().onApplicationOpen();
    CEvent mayEnd;
    TestTask task([&] { Task::awaitEvent(mayEnd); });
    task.launchAnywhere();
    EXPECT_EQ(task.peekAndWaitForProgress(0), WaitDisposition::TimedOut);
    // Set from the start, so the wait below ends through this event while the task is still held
    // by mayEnd.
    CEvent other(true);
    EXPECT_EQ(task.awaitResultsOrEvent(other), 0u);
    // Has to come before the end of the test, since the task's destructor waits for a body that
    // waits for this event.
    mayEnd.SetEvent();
    EXPECT_EQ(task.peekAndWaitForProgress(INFINITE), WaitDisposition::Finished);
}

class Background final : public BackgroundTask {
public:
    Background(int& runs, bool immediately, bool disabled)
        : Initialisable(typeid(Background)), BackgroundTask(immediately, disabled, 0), m_runs(runs) {
        // Stands in the constructor's body because the task may run from here on: m_runs is bound
        // by now, and a virtual call reaches executeTask() of this class.
        CheckForInitialise();
    }
    // Waits while this part of the object still exists, since executeTask() uses m_runs.
    ~Background() override { awaitResults(); }

private:
    void executeTask() override { ++m_runs; }
    int& m_runs;
};

TEST(BackgroundTask, RunsOnceHoweverItIsLaunched) {
    int runs = 0;
    {
        const ReportRecorder reports;
        Background refused(runs, false, false);
        EXPECT_EQ(runs, 0);
        refused.waitTillTaskCompleted();
        // A second wait must not run the work again, nor may the destructor at the end of the
        // block.
        refused.waitTillTaskCompleted();
        EXPECT_EQ(runs, 1);
    }
    const Background immediate(runs, true, true);
    EXPECT_EQ(runs, 2);
    Background whenAwaited(runs, false, true);
    EXPECT_EQ(runs, 2);
    whenAwaited.waitTillTaskCompleted();
    EXPECT_EQ(runs, 3);
    // From here on a worker can take the task; the destructor in the next line waits for it, which
    // makes runs safe to read.
    ManageThreadPool::singleton().onApplicationOpen();
    { const Background onWorker(runs, false, false); }
    EXPECT_EQ(runs, 4);
}

TEST(BackgroundTask, RunsOnceThoughSeveralThreadsWait) {
    for (int round = 0; round < 300; ++round) {
        int runs = 0;
        Background task(runs, /*immediately=*/false, /*disabled=*/true);
        // Lets both threads go at the same moment, so that they compete to run the task. One round
        // may miss the critical interleaving, hence the 300.
        std::latch start(2);
        const auto wait = [&] {
            start.arrive_and_wait();
            task.waitTillTaskCompleted();
        };
        std::thread other(wait);
        wait();
        other.join();
        ASSERT_EQ(runs, 1);
    }
}

TEST(TaskFileExists, RefusesPathsThatAreTooLong) {
    ReportRecorder reports;
    for (const auto& [path, exists] :
         {std::pair{AString("C:\\tmp"), true}, {"C:\\no such file", false}, {AString(u'x', 260), false}}) {
        CFileStatus status;
        TaskFileExists task(path, status);
        task.launchAnywhere();
        EXPECT_EQ(task.exists(), exists) << readable(path);
    }
    // Three paths but one warning: the missing file is an ordinary false, and only the path of 260
    // characters is reported.
    EXPECT_EQ(reports.warnings.size(), 1u);
}

} // namespace
