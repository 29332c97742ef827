/*
 * Carries a task through one launch: expectRun resets its events, run does the work on the chosen
 * thread, and finish or withdraw signals the results. Waiters block on the events and, once they
 * wake, check whether the task crashed. The status mutex orders launch, jostle and end, so that a
 * jostle takes effect only between the launch and the signal of the results.
 */
#include "Bedrock/Tasks/Pool/Task.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"
#include "Bedrock/Tasks/Pool/ExceptionPropagation.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Threads/Messages.h"

#include <optional>

Task::Task(bool isReadyEventManual) : m_ready(false, isReadyEventManual) {}

// The results event starts out set, so a task that was not launched is destroyed without waiting.
Task::~Task() { awaitResults(); }

AString Task::getTaskName() const { return getCostAccumulator().getTaskName(); }

void Task::setThreadName(const char* name) { platform::setThreadName(name); }

void Task::launchAnywhere() {
    // Set before the launch: it silences the warning about a missing serial option and lets a full
    // pool refuse a calling worker at once.
    m_isSerialOptionSupplied = true;
    if (DebugModes::RunTasksInShortLivedThreads.isSet() || !tryLaunchBackgroundThread()) launchSameThread();
}

void Task::launchSameThread(int flags) {
    expectRun(flags, false);
    struct Finish {
        Task& task;
        ~Finish() { task.finish(); }
    } const finish{*this}; // also when the work throws
    run();
}

bool Task::tryLaunchBackgroundThread(int flags) {
    // Must precede the offer, as a worker may start at once. After a successful launch no member
    // is touched, because the task may already be gone. A refused task is not deleted, even with
    // OwnsItself.
    expectRun(flags, true);
    if (ManageThreadPool::singleton().launchTask(this)) return true;
    if (!m_isSerialOptionSupplied)
        dbgWarn("no serial option was supplied for task which could not be run in parallel",
                DbgWarnSeverity::Info);
    withdraw();
    return false;
}

// Replacing the flags also clears Crashed from an earlier run. The ready event keeps its state.
void Task::expectRun(int flags, bool onOtherThread) {
    const std::lock_guard lock(m_statusMutex);
    m_results.ResetEvent();
    m_jostled.ResetEvent();
    m_endStatus = TaskEndStatus::Running;
    m_launchFlags = flags;
    m_isOnOtherThread = onOtherThread;
}

void Task::withdraw() {
    m_isOnOtherThread = false;
    signalResults();
}

void Task::run() {
    struct Activity {
        std::atomic<DWORD>& threadId;
        ~Activity() { threadId = 0; }
    } const activity{m_activeThreadId};
    m_activeThreadId = GetCurrentThreadId();

    std::optional<ThreadTagScope> tag;
    if (!isInternalTask()) tag.emplace(getTaskName());
    const ThreadTaskScope cost(getCostAccumulator());
    produceResultsIfNoFatalException();
}

void Task::produceResultsIfNoFatalException() {
    if (!m_isOnOtherThread) {
        produceResults();
        return;
    }
    // Nobody on this thread handles what leaves the work: those who wait are told before it ends the process.
    const auto onCrash = [this] {
        // The flag is set before the signal, so that a waiter who wakes finds it in
        // checkCrashHandling.
        m_launchFlags |= Crashed;
        signalResults();
    };
    ExceptionPropagation()
        .taskCleanup(TaskCleanupPolicy::LeaveCrash)
        .structuredTry([this] { produceResults(); }, onCrash, Err::Success);
}

void Task::finish() {
    // Ownership is read before the signal, after which a waiter may destroy a task that does not
    // own itself. One that does is deleted on return, when its destructor finds the results
    // already signalled.
    const Owner<Task> doomed(shouldAcquireTaskOwnership() ? this : nullptr);
    signalResults();
}

void Task::signalResults() {
    {
        // Unlocked before the event is set, since a woken waiter may destroy the task together
        // with this mutex.
        const std::lock_guard lock(m_statusMutex);
        m_endStatus = {};
    }
    m_results.SetEvent();
}

DWORD Task::awaitEvent(CEvent& event, DWORD timeout, DWORD wakeMask) {
    CSyncObject* const objects[] = {&event};
    return awaitEvents(1, objects, timeout, wakeMask);
}

DWORD Task::awaitEvents(DWORD count, CSyncObject* const objects[], DWORD timeout, DWORD wakeMask) {
    return CMultiLock(objects, count).Lock(timeout, false, wakeMask);
}

DWORD Task::awaitAllEvents(DWORD count, CSyncObject* const objects[], DWORD timeout, DWORD wakeMask) {
    return CMultiLock(objects, count).Lock(timeout, true, wakeMask);
}

DWORD Task::awaitSomeTaskReady(DWORD count, Task* const tasks[], DWORD timeout, DWORD wakeMask) {
    std::vector<CSyncObject*> events;
    for (DWORD i = 0; i < count; ++i) events.push_back(&tasks[i]->m_ready);
    return awaitEvents(count, events.data(), timeout, wakeMask);
}

DWORD Task::awaitResults(DWORD timeout, DWORD wakeMask) {
    const DWORD result = awaitEvent(m_results, timeout, wakeMask);
    checkCrashHandling();
    return result;
}

DWORD Task::awaitResultsOrEvent(CEvent& other, DWORD timeout, DWORD wakeMask) {
    // The other event comes first because the lowest index is reported when both are signalled.
    CSyncObject* const objects[] = {&other, &m_results};
    const DWORD result = awaitEvents(2, objects, timeout, wakeMask);
    checkCrashHandling();
    return result;
}

DWORD Task::awaitReady(DWORD timeout, DWORD wakeMask) { return awaitEvent(m_ready, timeout, wakeMask); }

DWORD Task::awaitJostled(DWORD timeout, DWORD wakeMask) { return awaitEvent(m_jostled, timeout, wakeMask); }

DWORD Task::awaitReadyOrJostled(DWORD timeout, DWORD wakeMask) {
    CSyncObject* const objects[] = {&m_ready, &m_jostled};
    return awaitEvents(2, objects, timeout, wakeMask);
}

void Task::signalEvent(CEvent& event, bool on) { on ? event.SetEvent() : event.ResetEvent(); }

WaitDisposition Task::peekAndWaitForProgress(DWORD timeout) {
    const bool robotic = ManageWorkstationInput::robotic();
    // With one object, an arriving sent message gives WAIT_OBJECT_0 + 1, which ends up as Message
    // below. The robotic wait has neither timeout nor wake mask, so it ends with the results or a
    // failure.
    const DWORD result = robotic ? awaitResults() : awaitResults(timeout, QS_SENDMESSAGE);
    if (result == WAIT_FAILED) return WaitDisposition::Failed;
    if (result == WAIT_OBJECT_0) return WaitDisposition::Finished;

    if (robotic) dbgWarn("Violation of robotic() protocol in Task::peekAndWaitForProgress");
    MSG message;
    PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE); // delivers sent messages
    ++_countPeeks();
    return result == WAIT_TIMEOUT ? WaitDisposition::TimedOut : WaitDisposition::Message;
}

void Task::checkCrashHandling() const {
    if (!taskCrashed()) return;
    do {
        MSG message;
        while (GetMessageW(&message, nullptr, 0, 0)) DispatchMessageW(&message);
    } while (!getMainThreadInfo().isInMainThread());
}

void Task::jostle(TaskEndStatus status) {
    const std::lock_guard lock(m_statusMutex);
    // The status is 0 before a launch and after the end, so a jostle then leaves no signal behind.
    if (m_endStatus == TaskEndStatus{}) return;
    m_endStatus = status;
    m_jostled.SetEvent();
}

TaskEndStatus Task::waitToBeJostled(DWORD timeout) {
    if (taskThreadIdIfActive() != GetCurrentThreadId()) {
        dbgCrash("Only a running task can wait to be jostled.\n");
        return TaskEndStatus::NotJostled;
    }
    const DWORD result = awaitJostled(timeout);
    const std::lock_guard lock(m_statusMutex);
    // PassedOn is taken from the status, even if the wait timed out. Otherwise the event decides:
    // if signalJostled set it while the status is still Running, the answer is Jostled.
    if (m_endStatus == TaskEndStatus::PassedOn) return TaskEndStatus::PassedOn;
    return result == WAIT_TIMEOUT ? TaskEndStatus::NotJostled : TaskEndStatus::Jostled;
}
