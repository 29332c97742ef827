/*
 * Runs tasks on worker threads that are kept and used again. A launch passes a Job to
 * inhabitWorker, which gives it to an idle worker or hires a new one; the worker runs it, lists
 * itself as idle and sleeps until it gets another job or is dismissed. The Crew holds the mutex,
 * the state and both lists of workers, and its threads share it, so it can outlive the pool. In a
 * debug mode, tasks offered to the pool get a thread of their own and bypass the crew.
 */
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"
#include "Bedrock/Tasks/Pool/Task.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include <chrono>
#include <condition_variable>
#include <vector>

using std::chrono::steady_clock;

namespace {

// With 51 slots, up to 50 workers are hired without delay; further ones come after a wait in
// inhabitWorker.
constexpr int slotCount = 51; // the first stands for the thread that offers a task
constexpr std::chrono::milliseconds patience(3), patienceOfOthers(2000); // of workers, and of other threads

constinit thread_local bool t_isWorker = false;

bool startsThreadForEachTask() { return DebugModes::RunTasksInShortLivedThreads.isSet(); }

} // namespace

// What a thread is to do for a task.
struct ManageThreadPool::Job {
    Task* task = nullptr;
    std::shared_ptr<Task> owner = {};
    std::shared_ptr<CEvent> completion = {};

    // Calls `beforeLastWord` before the last thing that others learn of the task.
    template <class Call> void run(const Call& beforeLastWord) {
        const platform::FaultScope crash(tellOfCrash, completion.get());
        // Read before finish, because afterwards a waiter may have destroyed the task, or the task
        // may have deleted itself.
        const bool endsWithResults = !completion && !task->shouldAcquireTaskOwnership();
        task->run();
        if (endsWithResults) beforeLastWord();
        task->finish();
        if (endsWithResults) return;
        // Released before the event is set, so that the task's destructor cannot run on this
        // thread once the waiter has gone on.
        owner.reset();
        beforeLastWord();
        if (completion) completion->SetEvent();
    }

    static bool startThread(Job job) {
        auto argument = std::make_unique<Job>(std::move(job));
        const auto body = [](void* own) -> UINT {
            std::unique_ptr<Job>(static_cast<Job*>(own))->run([] {});
            return 0;
        };
        if (!AfxBeginThread(body, argument.get())) return false;
        static_cast<void>(argument.release()); // the thread's now
        return true;
    }

private:
    static void tellOfCrash(void* completion, EXCEPTION_POINTERS*) {
        if (completion) static_cast<CEvent*>(completion)->SetEvent();
    }
};

struct ManageThreadPool::Worker {
    Job job; // the next one
    std::condition_variable hasJob = {};
    platform::OwnedHandle thread = {};
};

// Everything in it is guarded by the mutex: a task is handed to a worker, or refused, in one step.
struct ManageThreadPool::Crew : std::enable_shared_from_this<Crew> {
    // The order matters: the state changes by taking the maximum, so it never goes back. Closed
    // stops new tasks but leaves idle workers asleep; Dismissed also ends them.
    enum class State { NotOpenYet, Open, Closed, Dismissed };

    std::mutex mutex;
    State state = State::NotOpenYet;
    std::vector<Owner<Worker>> workers;
    std::vector<Worker*> idle;
    std::condition_variable someoneIsIdle; // or the pool was closed

    Crew() {
        workers.reserve(slotCount);
        idle.reserve(slotCount);
    }
    bool hire(Job job);
    void work(Worker& self);
    void close(State how);
};

// Call it with the mutex held: the new thread blocks on it in work until the worker is in the
// list. The job is in place before the thread starts, so this worker needs no notification.
bool ManageThreadPool::Crew::hire(Job job) {
    struct Start {
        std::shared_ptr<Crew> crew;
        Worker& worker;
    };
    const auto body = [](void* start) -> UINT {
        const std::unique_ptr<Start> own(static_cast<Start*>(start));
        own->crew->work(own->worker);
        return 0;
    };
    // Room is made before the thread exists, so that push_back cannot run out of memory later,
    // here or in work. One idle entry per worker is enough.
    workers.reserve(workers.size() + 1);
    idle.reserve(workers.size() + 1);
    Owner<Worker> worker(new Worker{std::move(job)});
    std::unique_ptr<Start> start(new Start{shared_from_this(), *worker});
    worker->thread = AfxBeginThread(body, start.get());
    if (!worker->thread) return false;
    static_cast<void>(start.release()); // the thread's now
    workers.push_back(std::move(worker));
    return true;
}

void ManageThreadPool::Crew::work(Worker& self) {
    t_isWorker = true;
    const ThreadTaskScope cost(costAccumulator<"bWorker">());
    std::unique_lock lock(mutex);
    // The loop ends on an empty job, not on the state, so a job handed over before the dismissal
    // is still run.
    while (self.job.task) {
        Job job = std::exchange(self.job, {});
        lock.unlock();
        job.run([&] { // whoever waits for the task finds this worker idle
            const std::lock_guard relock(mutex);
            idle.push_back(&self);
            someoneIsIdle.notify_one();
        });
        lock.lock();
        // Once listed as idle, this worker may get a job before it sleeps. The condition is tested
        // under the lock first, so that job is not missed.
        self.hasJob.wait(lock, [&] { return self.job.task || state == State::Dismissed; });
    }
}

void ManageThreadPool::Crew::close(State how) {
    const std::lock_guard lock(mutex);
    state = std::max(state, how);
    someoneIsIdle.notify_all();
    if (state == State::Dismissed)
        for (const Owner<Worker>& worker : workers) worker->hasJob.notify_one();
}

void ManageThreadPool::establishPrecursors() {
    managePrivateProfiles();
    BroadcastType::addReceiver<&ManageThreadPool::processBroadcastManagerStateChange>();
    BroadcastType::addReceiver<&ManageThreadPool::processRestrictedCleanup>();
}

ManageThreadPool::ManageThreadPool() : m_crew(std::make_shared<Crew>()) {}
// Does not wait for the workers: each holds the crew through its Start until it has left work.
ManageThreadPool::~ManageThreadPool() { m_crew->close(Crew::State::Dismissed); }

void ManageThreadPool::onApplicationOpen() {
    std::unique_lock lock(m_crew->mutex);
    if (m_crew->state != Crew::State::NotOpenYet) return;
    // Released while the scheduler starts. If the pool is closed in the meantime, the maximum
    // below keeps it closed.
    lock.unlock();
    getThreadPoolMonitor().startTaskScheduler();
    lock.lock();
    m_crew->state = std::max(m_crew->state, Crew::State::Open);
}

bool ManageThreadPool::isOpen() const {
    const std::lock_guard lock(m_crew->mutex);
    return m_crew->state == Crew::State::Open;
}

bool ManageThreadPool::isFull() const {
    const std::lock_guard lock(m_crew->mutex);
    return m_crew->idle.empty() && int(m_crew->workers.size()) + 1 >= slotCount;
}

int ManageThreadPool::getSlotCount() const {
    const std::lock_guard lock(m_crew->mutex);
    return m_crew->state < Crew::State::Closed ? slotCount : 0;
}

bool ManageThreadPool::launchTask(Task* task) {
    if (!task) {
        dbgCrash("A null task was offered to the thread pool.\n");
        return false;
    }
    return startsThreadForEachTask() ? Job::startThread({task}) : inhabitWorker({task});
}

bool ManageThreadPool::tryInhabitWorker(std::shared_ptr<Task> task, std::shared_ptr<CEvent> completion) {
    Task& offered = *task;
    // Comes before the hand-over, since a worker may run and finish the task before inhabitWorker
    // returns.
    offered.expectRun(0, true);
    // The pool gets a copy of this job. The original keeps the task alive, so that withdraw can
    // still touch it after a refusal.
    const Job job{&offered, std::move(task), std::move(completion)};
    if (startsThreadForEachTask() ? Job::startThread(job) : inhabitWorker(job)) return true;
    dbgWarn("task could not be run in parallel", DbgWarnSeverity::Info);
    offered.withdraw();
    return false;
}

bool ManageThreadPool::inhabitWorker(Job job) {
    // Whoever asks for a handle does the work if there is none.
    const bool isRefusedAtOnce = t_isWorker && (job.completion || job.task->m_isSerialOptionSupplied);
    steady_clock::time_point start; // of the wait
    std::unique_lock lock(m_crew->mutex);
    for (bool hasWarned = false; m_crew->state == Crew::State::Open;) {
        if (!m_crew->idle.empty()) {
            Worker& worker = *m_crew->idle.back();
            m_crew->idle.pop_back();
            worker.job = std::move(job);
            // Woken under the lock, the worker would only wait for that. Without it, the task may run, and
            // the pool end, at any moment.
            const std::shared_ptr<Crew> crew = m_crew;
            lock.unlock();
            worker.hasJob.notify_one();
            return true;
        }
        // Workers may wait for each other, or for a lock that another caller holds. So each caller starts a
        // further one in the end; workers the later the more there are.
        const int hired = int(m_crew->workers.size()) + 1;
        // With 50 workers hired is 51, so a worker waits 3 ms * (51 + 1 - 51) = 3 ms; with 52
        // workers it is 9 ms. Other threads wait 2000 ms. The end counts only once the warning has
        // set the start.
        const auto end = start + (t_isWorker ? patience * (hired + 1 - slotCount) : patienceOfOthers);
        if (hired < slotCount || (hasWarned && steady_clock::now() >= end)) {
            if (!m_crew->hire(std::move(job))) return false;
            lock.unlock();
            if (FYI::isVerboseFyi())
                FYI::fyiComment(AString().format("thread pool expanded to %d", hired + 1), false, false,
                                JournalCommentOutput::WhenVerbose);
            return true;
        }
        // Comes after the search for an idle worker and for room, so such a caller is refused only
        // when both have failed.
        if (isRefusedAtOnce) return false;
        // The first turn only warns, without the lock, and starts the clock. The next one looks
        // again, as a worker may have become idle meanwhile.
        if (!std::exchange(hasWarned, true)) {
            lock.unlock();
            dbgWarn("thread pool maxed out");
            start = steady_clock::now();
            lock.lock();
        } else {
            m_crew->someoneIsIdle.wait_until(lock, end);
        }
    }
    return false;
}

bool ManageThreadPool::fireAllWorkers(unsigned milliseconds) {
    m_crew->close(Crew::State::Dismissed);
    std::vector<HANDLE> threads;
    for (const Owner<Worker>& worker : m_crew->workers) // none is hired any more
        threads.push_back(worker->thread.get());
    // WaitForMultipleObjects fails for a count of zero, so an empty crew is answered first. A time
    // of 0 only tests whether all have ended.
    return threads.empty() ||
           WaitForMultipleObjects(DWORD(threads.size()), threads.data(), true, milliseconds) == WAIT_OBJECT_0;
}

unsigned ManageThreadPool::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    switch (broadcast.state()) {
    case ManagerState::InitManagers:
        getThreadPoolMonitor().fyiConfiguration();
        return 1;
    case ManagerState::ExitManagers:
        fireAllWorkers(500);
        return 1;
    case ManagerState::AfterExitManagers:
        // Gives workers that outlasted the first 500 ms more time. The scheduler is finished only
        // when none is left.
        if (fireAllWorkers(3000)) getThreadPoolMonitor().finishTaskScheduler(500);
        return 1;
    default:
        return 0;
    }
}

unsigned ManageThreadPool::processRestrictedCleanup(RestrictedCleanup&) {
    if (FYI::isVerboseFyi())
        FYI::fyiWithThread(
            "ManageThreadPool RestrictedCleanup precluding acceptance of any new tasks in thread pool");
    if (getMainThreadInfo().isInMainThread())
        fireAllWorkers(0);
    else
        m_crew->close(Crew::State::Closed);
    return 1;
}
