// Who runs on which worker, and what becomes of the tasks when the process or the managers end.
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Tasks/Pool/BackgroundTask.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/TaskRunHandle.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/System/Modules.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "TestTask.h"

#include <gmock/gmock.h>

#include <set>
#include <thread>

namespace {

using testing::ElementsAre;
using testing::ExitedWithCode;

ManageThreadPool& openPool() {
    ManageThreadPool& pool = ManageThreadPool::singleton();
    pool.onApplicationOpen();
    return pool;
}

// The set needs no lock: each task is destroyed, and so awaited, before the next one starts. One
// id after 1000 tasks means that the same worker was reused.
TEST(ThreadPool, KeepsItsWorkersForTheNextTasks) {
    openPool();
    std::set<DWORD> workers;
    for (int i = 0; i < 1000; ++i) {
        TestTask task([&] { workers.insert(GetCurrentThreadId()); });
        task.launchAnywhere();
    }
    EXPECT_EQ(workers.size(), 1u);
}

// The offer may find all fifty workers held, in which case it has to block until mayEnd frees one,
// and not be refused. The caller's task is awaited by its destructor, so runs is final after the
// join.
TEST(ThreadPool, MakesTheCallerWaitWhenAllWorkersAreBusy) {
    ReportRecorder reports;
    FullPool pool;
    std::atomic<bool> isOffered = false;
    int runs = 0;
    std::thread caller([&] {
        isOffered = true;
        TestTask task([&runs] { ++runs; });
        EXPECT_TRUE(task.tryLaunchBackgroundThread());
    });
    while (!isOffered) std::this_thread::yield();
    pool.mayEnd.SetEvent();
    caller.join();
    EXPECT_EQ(runs, 1);
}

TEST(ThreadPool, LetsNoCallerWaitForEver) {
    const ReportRecorder reports;
    // Its event is set only by its destructor, which runs after that of the task below. The wait
    // must therefore succeed without a worker becoming free.
    const FullPool pool; // ends when the caller has its results, as tasks do that need a lock of the caller's
    TestTask task([] {});
    task.launchAnywhere();
    task.awaitResults();
}

TEST(ThreadPool, AWorkerGetsAFurtherThreadOnlyForATaskThatItCannotRunItself) {
    const ReportRecorder reports;
    openPool();
    int runs = 0;
    CEvent isFull;
    TestTask outer([&] {
        // Holds the outer task until 49 others have joined it, so that what it launches meets a
        // full pool of fifty.
        Task::awaitEvent(isFull);
        TestTask inner([&runs] { ++runs; });
        inner.launchAnywhere();
        // The worker ran the inner task itself, since a caller that accepts any thread needs no
        // further one. The next task insists on another thread and must get it.
        EXPECT_FALSE(inner.allowDiffThread());
        TestTask background([&runs] { ++runs; });
        EXPECT_TRUE(background.tryLaunchBackgroundThread());
    });
    outer.launchAnywhere();
    // A manual-reset event, so that one SetEvent() lets all 49 go. It is declared before the tasks
    // because their destructors wait for bodies that use it.
    CEvent mayEnd(false, true);
    std::vector<std::unique_ptr<TestTask>> others;
    for (int i = 0; i < 49; ++i) {
        others.push_back(std::make_unique<TestTask>([&mayEnd] { Task::awaitEvent(mayEnd); }));
        others.back()->launchAnywhere();
    }
    isFull.SetEvent();
    outer.awaitResults();
    EXPECT_EQ(runs, 2);
    mayEnd.SetEvent();
}

// A background task whose work can start further steps, which it then owns. Destroying a step thus
// waits for the whole tree below it.
class Step final : public BackgroundTask {
public:
    explicit Step(std::function<void(Step&)> work)
        : Initialisable(typeid(Step)), BackgroundTask(false, false, 0), m_work(std::move(work)) {
        CheckForInitialise();
    }
    // The wait must come before the members go, because the running work may still append to
    // steps. The steps are destroyed afterwards, and each waits in its turn.
    ~Step() override { awaitResults(); }
    void start(std::function<void(Step&)> work) { steps.push_back(std::make_unique<Step>(std::move(work))); }
    std::vector<std::unique_ptr<Step>> steps;

private:
    void executeTask() override { m_work(*this); }
    std::function<void(Step&)> m_work;
};

// Every step above the lowest level starts four more, so four levels below the root give 1 + 4 +
// 16 + 64 + 256 = 341 runs. In the first pass a step leaves its children to its destructor; in the
// second it blocks its own thread until they are done.
TEST(ThreadPool, RunsBackgroundTasksAtAllLevelsThoughAllWorkersAreBusy) {
    openPool();
    for (const bool waits : {false, true}) {
        std::atomic<int> runs = 0;
        const std::function<void(Step&, int)> branch = [&](Step& self, int levels) {
            for (int i = 0; i < 4 && levels; ++i)
                self.start([&branch, levels](Step& next) { branch(next, levels - 1); });
            for (const auto& step : self.steps)
                if (waits) step->waitTillTaskCompleted();
            std::this_thread::sleep_for(std::chrono::milliseconds(1)); // the work, which keeps the pool full
            ++runs;
        };
        {
            const Step root([&branch](Step& self) { branch(self, 4); });
        } // waits for all
        EXPECT_EQ(runs, 341);
    }
}

TEST(ThreadPool, RunsWhatItsWorkersWaitFor) {
    openPool();
    std::atomic<int> uses = 0;
    {
        std::vector<std::unique_ptr<Step>> documents;
        // Sixty documents are more than the fifty workers, so the pool is full while the inner
        // steps are being started.
        for (int i = 0; i < 60; ++i)
            documents.push_back(std::make_unique<Step>([&uses](Step& document) {
                document.start([&uses](Step&) {
                    CEvent isMade;
                    const Step maker([&isMade](Step&) { isMade.SetEvent(); });
                    // Destroyed, and so awaited, before maker. The user blocks until maker has
                    // run, although nobody is waiting for maker itself yet, so the pool has to run
                    // it unasked.
                    const Step user([&](Step&) {
                        Task::awaitEvent(isMade);
                        ++uses;
                    });
                });
            }));
    }
    EXPECT_EQ(uses, 60);
}

TEST(ThreadPool, RunsOrRefusesWhatIsOfferedWhileTheManagersExit) {
    openPool();
    manageManagers().initAll();
    std::atomic<int> offered = 0, runs = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            // A thread goes on until one of its tasks ran on the thread itself, which shows that
            // the pool no longer accepts work. That last task counts as offered and as run, like
            // the others.
            for (bool wasElsewhere = true; wasElsewhere;) {
                TestTask task([&runs] { ++runs; });
                ++offered;
                task.launchAnywhere();
                wasElsewhere = task.allowDiffThread();
            }
        });
    while (offered < 1000) std::this_thread::yield();
    // At least 1000 offers have been made by now and the threads keep offering, so the exit falls
    // into the midst of launches.
    manageManagers().exitAll();
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(runs, offered);
    EXPECT_EQ(ManageThreadPool::singleton().getSlotCount(), 0);
}

TEST(TaskRunHandle, WaitsForItsTaskOrAsksItToStop) {
    ManageThreadPool& pool = openPool();
    bool isDone = false;
    auto shared = std::make_shared<TestTask>([&isDone] { isDone = true; });
    // Destroying the handle has to wait for the task and then give up its share, which leaves the
    // use count at 1.
    TaskRunHandle<TestTask>::makeFromShared(pool, shared).destroy();
    EXPECT_TRUE(isDone);
    EXPECT_EQ(shared.use_count(), 1);

    TaskEndStatus heard{};
    auto endless =
        std::make_shared<TestTask>([&heard](TestTask& self) { heard = self.waitToBeJostled(INFINITE); });
    // This body would wait for ever unless jostled, so destroy() can return only if the handle
    // asks the task to stop.
    AutoCancelTaskHandle<TestTask>::makeFromShared(pool, endless).destroy();
    EXPECT_EQ(heard, TaskEndStatus::Jostled);

    EXPECT_FALSE(TaskRunHandle<TestTask>::makeFromShared(pool, nullptr));
    // With no workers left, the handle must come back empty with a warning. The endless body must
    // not run on the calling thread, where nobody would jostle it.
    pool.fireAllWorkers(INFINITE);
    ReportRecorder reports;
    EXPECT_FALSE(TaskRunHandle<TestTask>::makeFromShared(pool, endless));
    EXPECT_THAT(reports.warnings, ElementsAre(AString("task could not be run in parallel")));
}

// Shows by its output whether singletons were destroyed: EXPECT_EXIT runs its statement in a child
// process and matches what that writes to stderr.
class Loud : public Published<Loud> {
public:
    ~Loud() override { std::fputs("destroyed", stderr); }
};

TEST(Ending, DestroysTheSingletonsWhenTheWorkersHaveLeft) {
    EXPECT_EXIT(
        {
            openPool();
            Loud::singleton();
            TestTask task([] {});
            task.launchAnywhere();
            task.awaitResults();
            std::exit(3);
        },
        ExitedWithCode(3), "^destroyed$");
}

// The tasks never end, so the singletons must stay undestroyed, hence the empty output. The
// counter is a local, but std::exit() does not unwind the stack, so the workers can go on using
// it.
TEST(Ending, KeepsItsExitCodeThoughWorkersStayBusy) {
    EXPECT_EXIT(
        {
            openPool();
            Loud::singleton();
            std::atomic<int> runs = 0;
            const auto busy = [&runs] {
                for (;;) {
                    // Entering and leaving the scope changes the thread's tag, which takes the
                    // lock of the tag map, so the process may end while a worker holds it.
                    const ThreadTagScope tag("busy");
                    ++runs;
                }
            };
            for (int i = 0; i < 8; ++i) (new TestTask(busy))->tryLaunchBackgroundThread(Task::OwnsItself);
            while (runs < 1000) std::this_thread::yield();
            std::exit(7);
        },
        ExitedWithCode(7), "^$");
}

TEST(Ending, KeepsItsExitCodeThoughAWorkerLoadsLibraries) {
    EXPECT_EXIT(
        {
            openPool();
            std::atomic<int> loads = 0;
            const auto load = [&loads] {
                // Keeps the worker inside the library loader nearly all the time, so that the exit
                // is likely to begin while it is there.
                for (;; ++loads) FreeLibrary(LoadLibraryW(u"Importer.dll")); // which needs Bedrock
            };
            (new TestTask(load))->tryLaunchBackgroundThread(Task::OwnsItself);
            while (loads < 10) std::this_thread::yield();
            std::exit(7);
        },
        ExitedWithCode(7), "^$");
}

} // namespace
