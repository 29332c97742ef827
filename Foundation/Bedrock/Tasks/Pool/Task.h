// One piece of work, which may run on a worker of the pool, on a thread of its own or on the calling thread.
// Other threads follow it through three events: its results are available, it was jostled (asked to stop),
// and "ready", whose meaning the task defines.
//
//     #include "Bedrock/Tasks/Timing/CostAccumulation.h"
//
//     class Survey final : public Task {
//     public:
//         ~Survey() override { awaitResults(); }
//         unsigned produceResults() override { return measureRooms(); }
//         CostAccumulator& getCostAccumulator() const override { return costAccumulator<"fSurvey">(); }
//     };
//     Survey survey;
//     survey.launchAnywhere();
//     drawProgress();
//     survey.awaitResults();
//
// Every task class must wait in its own destructor, as here: the work needs the whole object.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Threads/Threads.h"

#include <atomic>
#include <mutex>

class CostAccumulator;

// How a run was asked to end.
enum class TaskEndStatus : std::int32_t {
    Running = 0x1000,
    Jostled = 0x4000,
    NotJostled = 0x8000, // the time to wait for it ran out
    PassedOn = 0x10000,  // a jostle that the task must distinguish from others
};

enum class WaitDisposition : std::int32_t { Message = 2, TimedOut = 3, Finished = 4, Failed = 6 };

class Task {
public:
    enum LaunchFlags : int {
        OwnsItself = 1, // deleted after its run: nobody may touch it once it is launched
        Internal = 2,   // its thread gets no tag
        Crashed = 0x20000,
    };

    Task(const Task&) = delete;
    Task& operator=(const Task&) = delete;
    virtual ~Task();

    virtual unsigned produceResults() { return 0; } // the work
    virtual CostAccumulator& getCostAccumulator() const = 0;

    // On a worker when the pool takes it, else on the calling thread.
    void launchAnywhere();
    // Returns, or throws what the work threw, when the work is done.
    void launchSameThread(int flags = 0);
    // Returns false, with a warning, if the pool did not take the task; the work has then not run.
    bool tryLaunchBackgroundThread(int flags = 0);

    // The waits return the index of the signalled object; the number of objects if a message of the kinds in
    // `wakeMask` arrived; WAIT_TIMEOUT; or WAIT_FAILED. Timeouts are in milliseconds.
    static DWORD awaitEvent(CEvent& event, DWORD timeout = INFINITE, DWORD wakeMask = 0);
    static DWORD awaitEvents(DWORD count, CSyncObject* const objects[], DWORD timeout = INFINITE,
                             DWORD wakeMask = 0);
    static DWORD awaitAllEvents(DWORD count, CSyncObject* const objects[], DWORD timeout = INFINITE,
                                DWORD wakeMask = 0);
    static DWORD awaitSomeTaskReady(DWORD count, Task* const tasks[], DWORD timeout = INFINITE,
                                    DWORD wakeMask = 0);
    DWORD awaitResults(DWORD timeout = INFINITE, DWORD wakeMask = 0);
    DWORD awaitResultsOrEvent(CEvent& other, DWORD timeout = INFINITE, DWORD wakeMask = 0); // 0: the other
    DWORD awaitReady(DWORD timeout = INFINITE, DWORD wakeMask = 0);
    DWORD awaitJostled(DWORD timeout = INFINITE, DWORD wakeMask = 0);
    DWORD awaitReadyOrJostled(DWORD timeout = INFINITE, DWORD wakeMask = 0);
    // For a thread that has windows: sent messages are delivered when it returns early.
    WaitDisposition peekAndWaitForProgress(DWORD timeout);

    // Asks a launched task to stop, even if its run has not begun yet.
    void jostle(TaskEndStatus status);
    // Only for the task itself, while it runs.
    TaskEndStatus waitToBeJostled(DWORD timeout);

    static void signalEvent(CEvent& event, bool on);
    void signalReady(bool on) { signalEvent(m_ready, on); }
    void signalJostled(bool on) { signalEvent(m_jostled, on); }

    bool taskCrashed() const { return m_launchFlags & Crashed; }
    // Returns at once unless the task has crashed. Then the main thread serves its messages until it receives
    // WM_QUIT, so that the crash can be handled there; any other thread blocks for good.
    void checkCrashHandling() const;
    bool isInternalTask() const { return m_launchFlags & Internal; }
    bool shouldAcquireTaskOwnership() const { return m_launchFlags & OwnsItself; }
    DWORD taskThreadIdIfActive() const { return m_activeThreadId; } // 0 while the task does not run
    AString getTaskName() const;
    // Whether the latest launch was to another thread.
    bool allowDiffThread() const { return m_isOnOtherThread; }

    static void setThreadName(const char* name);

protected:
    explicit Task(bool isReadyEventManual = false);

private:
    friend class ManageThreadPool;
    // A launch is `expectRun`, then `run` and `finish` on the thread that does the work, or `withdraw` when
    // no thread takes it. A waiter may destroy the task as soon as `finish` has signalled the results.
    void expectRun(int flags, bool onOtherThread);
    void withdraw();
    void run();
    void finish();
    void signalResults();
    void produceResultsIfNoFatalException();

    CEvent m_results{true, true};
    CEvent m_jostled;
    CEvent m_ready;

    std::mutex m_statusMutex;
    TaskEndStatus m_endStatus{}; // 0 while the task is not launched

    std::atomic<int> m_launchFlags = 0;
    std::atomic<bool> m_isSerialOptionSupplied = false;
    std::atomic<bool> m_isOnOtherThread = false;
    std::atomic<DWORD> m_activeThreadId = 0;
};
