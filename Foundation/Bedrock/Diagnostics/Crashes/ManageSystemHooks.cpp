/*
 * Turns a fatal fault or an ordered exit into a dump, a finished journal and a chosen exit code.
 * The installed handlers lead to unhandledExceptionFilter, which takes the CrashSequence, captures
 * the primary dump, sends RestrictedCleanup and then asks the hooks through
 * doFatalTerminateProgram. A worker's crash is passed to the main thread if that responds.
 * softexit shares the cleanup but has no fault to show. The stages of a crash run as separate
 * steps, so a fault in one does not keep the next from running, and a time limit ends the process
 * if one hangs.
 */
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Measures/MemoryStatistics.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Managers/Settings/Hook.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"
#include "Platform/Base/Exceptions.h"
#include "Platform/Faults/CallStack.h"
#include "Platform/Faults/CrashHeap.h"
#include "Platform/Faults/CrashLog.h"
#include "Platform/Faults/CrashStep.h"
#include "Platform/Files/Registry.h"
#include "Platform/Threads/Threads.h"

#include <atomic>
#include <optional>
#include <unistd.h>
#include <utility>

namespace {

const TCHAR* const s_file = u"Managers\\ManageSystemHooks";
constexpr DWORD ManagedRuntimeException = 0xE0434352;
// Well below the 20 seconds of limitTime, so that a worker whose main thread does not answer can
// still finish the crash itself.
constexpr DWORD MillisecondsForMainThread = 5000;

constinit std::atomic<bool> g_protectWithoutUI = false;

bool isActive() {
    return getManageUI().isUIPresent() || getJournalMgr()->filePlaying() || g_protectWithoutUI;
}

[[noreturn]] void endProcessAtOnce() { TerminateProcess(SystemHooks::latchExitCode(SystemHooks::Crash)); }

void comment(const AString& text) { FYI::fyiComment(text, true); }

// Ends the process when the handling of a crash takes too long: the crash may have hit while its thread held
// a lock that is needed. A dump of the whole memory may take its time.
void limitTime(bool on) {
    const UINT seconds = !on ? 0 : DebugModes::MaxiDump.isSet() ? 600 : 20;
    platform::endProcessWithin(seconds, [] { return SystemHooks::latchExitCode(SystemHooks::Crash); });
}

// For a fault, before the crash sequence begins. Once that runs, the limit is its own.
void limitTimeOfFault(bool on) {
    if (!SystemHooks::inMiddleOfCrashProtection()) limitTime(on);
}

// endingThread keeps who came last. If finishJournal faults and leads the thread back here, the
// journal is not tried again: thread 8 gets 0 from the exchange the first time and 8 the second.
[[noreturn]] void endProcess() {
    static constinit std::atomic<DWORD> endingThread = 0;
    const DWORD self = GetCurrentThreadId();
    if (endingThread.exchange(self) == self) endProcessAtOnce();
    limitTime(true);
    SystemHooks::tryStep([] { ActiveLog::CrashReport().finishJournal(); });
    endProcessAtOnce();
}

// One crash is handled at a time. A thread that crashes meanwhile waits: the process most likely ends. A
// crash of the handling itself, outside its steps, ends it at once.
class CrashSequence {
public:
    CrashSequence() {
        const DWORD self = GetCurrentThreadId();
        // A failed exchange puts the owner's id into `other`, which must be 0 again for the next
        // try. If thread 15 finds 12, it sleeps until s_thread changes; if thread 12 finds 12, it
        // has crashed inside its own handling.
        for (DWORD other = 0; !s_thread.compare_exchange_strong(other, self); other = 0) {
            if (other == self) endProcessAtOnce();
            s_thread.wait(other);
        }
        limitTime(true);
        SystemHooks::inMiddleOfCrashProtection(true);
    }
    ~CrashSequence() {
        // After a handover the limit starts afresh instead of being lifted, so the process still
        // ends if the main thread hangs.
        limitTime(m_isHandedOver);
        // Comes before s_thread is released: the next owner sets this flag to true, and a later
        // reset would wipe that out.
        SystemHooks::inMiddleOfCrashProtection(false);
        s_thread = 0;
        s_thread.notify_all();
    }
    CrashSequence(const CrashSequence&) = delete;
    CrashSequence& operator=(const CrashSequence&) = delete;

    // Another thread goes on with it, soon.
    void handOver() { m_isHandedOver = true; }

private:
    bool m_isHandedOver = false;
    static constinit std::atomic<DWORD> s_thread;
};
constinit std::atomic<DWORD> CrashSequence::s_thread = 0;

// What happened, and the place when it is known, for a person to read.
AString reasonOf(const EXCEPTION_RECORD& record) {
    AString text(platform::describeFault(record).c_str());
    const platform::CodeLocation place = platform::locate(static_cast<char*>(record.ExceptionAddress) + 1);
    if (!place.function.IsEmpty()) text += AString().format(" in %s", place.function);
    if (place.line) text += AString().format(" (%s:%d)", place.file, place.line);
    return text;
}

AString textOfManagedException() {
    // trackManagedException stored the text for this thread, so this must run on the thread that
    // crashed. Neither result is empty, because unhandledExceptionFilter takes an empty text as
    // the sign that there was no managed exception.
    const ManagedExceptionInfo& info = ThreadLocal<ManagedExceptionInfo>::ofThisThread();
    if (info.first.isEmpty()) return u"\n********Unknown Managed Exception Occurred**************";
    return AString().format("\n%s\n%s\n%s", "********Managed Exception Occurred**************", info.first,
                            info.second);
}

void removeHandlers() {
    platform::lockUnhandledExceptionFilter(false);
    SetUnhandledExceptionFilter(nullptr);
    _set_purecall_handler(nullptr);
    _set_invalid_parameter_handler(nullptr);
    platform::setFaultTimeLimit(nullptr);
}

// Carries a worker's crash on, on the main thread. The worker stays where it is, so the process cannot go on.
class GoToCrashProtection final : public QueuedFunctor {
public:
    // False when the main thread does not come: it may be waiting for this very worker.
    static bool post() {
        Owner<QueuedFunctor> functor(new GoToCrashProtection);
        getMainThreadInfo().postFunctorToMainWindow(functor);
        return WaitForSingleObject(arrival(), MillisecondsForMainThread) == WAIT_OBJECT_0;
    }
    void operator()() const override {
        // Answers the worker before the long part, or its five seconds could run out during the
        // crash handling. The null exception further down does no harm to the primary dump: one
        // that the worker has captured is kept.
        SetEvent(arrival());
        const ActiveLog::CrashReport report;
        FYI::fyiComment("Got a message. Go to the crash protection!");
        systemHooks().unhandledExceptionFilter(nullptr);
        endProcess();
    }

private:
    static HANDLE arrival() {
        static const HANDLE event = CreateEventW(nullptr, true, false, nullptr);
        return event;
    }
};

// An exception out of a receiver must not unwind into the code that crashed: it ends in a second crash, which
// ends the process.
LONG topLevelExceptionFilter(EXCEPTION_POINTERS* exception) noexcept {
    const LONG answer = systemHooks().unhandledExceptionFilter(exception);
    if (answer != EXCEPTION_CONTINUE_SEARCH) return answer;
    // Nobody comes after this filter but the system's debugger.
    bool isForDebugger = false;
    // If this step faults, isForDebugger stays false and the process ends here.
    SystemHooks::tryStep([&] { isForDebugger = !isActive() || systemHooks().shouldDoctorWatson(); });
    if (!isForDebugger) endProcess();
    return answer;
}

void purecallHandler() {
    const platform::CrashHeapScope heap; // the object has most likely been freed
    platform::writeToCrashLog("Pure Virtual Function Call!!!");
    SystemHooks::tryStep([] { comment("Pure Virtual Function Call!!! Go to crash protection."); });
    topLevelExceptionFilter(nullptr);
}

void invalidParameterHandler(const TCHAR* expression, const TCHAR* function, const TCHAR* file, UINT line,
                             std::uintptr_t) {
    const ActiveLog::CrashReport report;
    platform::writeToCrashLog("Invalid Parameter!!!");
    const auto textOf = [](const TCHAR* text) { return text ? text : u""; };
    AString detail = "<Need debug version of CRT library for more information>";
    if (expression || function || file)
        detail.format("Failed condition %s in function %s at line %d in file %s.", textOf(expression),
                      textOf(function), line, textOf(file));
    comment(AString().format("Invalid Parameter!!!  %s  Go to crash protection.", detail));
    // Unlike purecallHandler this calls the inner filter, so if that returns, control goes back to
    // the CRT function that was given the bad argument.
    systemHooks().unhandledExceptionFilter(nullptr);
}

LONG dumpFirstAccessViolation(EXCEPTION_POINTERS* exception) {
    static constinit std::atomic<bool> hasDumped = false;
    // The exchange comes last in the condition, so that other exceptions do not use up the single
    // dump. The search goes on in either case, and the program's own handlers still get the
    // exception.
    if (exception->ExceptionRecord->ExceptionCode == EXCEPTION_ACCESS_VIOLATION &&
        !hasDumped.exchange(true)) {
        AString path;
        ManageDumpFiles::createMiniDump(path, MiniDumpNormal, exception);
    }
    return EXCEPTION_CONTINUE_SEARCH;
}

} // namespace

ManageSystemHooks::~ManageSystemHooks() {
    if (m_areHooksInstalled) removeHandlers();
}

void ManageSystemHooks::establishPrecursors() {
    BroadcastType::addReceiver<&ManageSystemHooks::processBroadcastManagerStateChange>();
    BroadcastType::addReceiver<&ManageSystemHooks::processRestrictedCleanup>();
}

// While isActive is false this does nothing, whichever way `install` points. Otherwise the present
// handlers are removed first, so installing twice leaves one set.
void ManageSystemHooks::hookUnhandledExceptions(bool install) {
    if (!isActive()) return;
    removeHandlers();
    m_areHooksInstalled = install;
    if (!install) return;
    SetUnhandledExceptionFilter(topLevelExceptionFilter);
    platform::lockUnhandledExceptionFilter(true);
    platform::setFaultTimeLimit(limitTimeOfFault);
    ManageDumpFiles::prepareForCrash();
    _set_purecall_handler(purecallHandler);
    _set_invalid_parameter_handler(invalidParameterHandler);
}

void ManageSystemHooks::hookUnhandledExceptionsInUIless() {
    // Has to come first: while isActive is false, the call below would return without installing
    // anything.
    g_protectWithoutUI = true;
    hookUnhandledExceptions(true);
}

// SetErrorMode returns the former mode, so the inner call reads it by setting 0 for a moment. A
// former mode of 1 ends as 1 | 2 = 3.
void ManageSystemHooks::maskGPFault() { SetErrorMode(SetErrorMode(0) | SEM_NOGPFAULTERRORBOX); }

// Whatever a step finds damaged, the next one comes: above all the dump, and the end with the right code.
LONG ManageSystemHooks::unhandledExceptionFilter(EXCEPTION_POINTERS* exception) {
    // True until proven otherwise: if isActive itself faults, the crash is still handled.
    bool isProtected = true;
    SystemHooks::tryStep([&] { isProtected = isActive(); });
    if (!isProtected) return EXCEPTION_CONTINUE_SEARCH;
    std::optional<CrashSequence> sequence(std::in_place);
    SystemHooks::latchExitCode(SystemHooks::Crash);
    // First of all: who is told may crash as well. The stack that shows what happened is this thread's.
    platform::tryStep([&] { ManageDumpFiles::capturePrimaryMiniDumpUnlessExistsAlready(exception); });

    // These values remain where the step below faults before it sets them: no user is assumed, and
    // no handover to the main thread is tried.
    bool isInteractive = false, isInMainThread = true, hasMainWindow = false, isKnown = false;
    AString managedText;
    SystemHooks::tryStep([&] {
        isInteractive = ManageDumpFiles::isInteractive();
        isInMainThread = getMainThreadInfo().isInMainThread();
        hasMainWindow = getMainThreadInfo().getMainWnd();
        if (!exception) return;
        const EXCEPTION_RECORD& record = *exception->ExceptionRecord;
        if (record.ExceptionCode == ManagedRuntimeException) managedText = textOfManagedException();
        // `second` is false for a code and address that this thread has handled before. The fault
        // then passes on without another round of notices.
        isKnown = !exceptionRecords().insert({record.ExceptionCode, record.ExceptionAddress}).second;
    });
    if (isKnown) return EXCEPTION_CONTINUE_SEARCH;
    RestrictedCleanup cleanup(SystemHooks::Crash, exception, managedText.isEmpty() ? nullptr : &managedText);
    doAbortProgramNotifications(cleanup);

    if (!isInMainThread) {
        SystemHooks::tryStep([] {
            FYI::fyiComment(AString().format(
                "unhandledExceptionFilter is executed in a non-main thread (id = %d, tag = %s).",
                GetCurrentThreadId(), tasking().getThreadTagForPrint()));
        });
        // A receiver has taken the fault over, so the process may go on: this return ends the
        // sequence, which also lifts the time limit. On the main thread `consumed` is not looked
        // at.
        if (cleanup.consumed) {
            SystemHooks::tryStep([&] { ManageDumpFiles::releasePrimaryMiniDump(exception); });
            return EXCEPTION_EXECUTE_HANDLER;
        }
        if (isInteractive && hasMainWindow) {
            // The sequence is given up before the post, because the main thread's own call of this
            // filter has to acquire it. If the main thread does not come, this thread takes it
            // again and finishes the crash itself.
            sequence->handOver();
            sequence.reset();
            bool isTakenOver = false;
            SystemHooks::tryStep([&] { isTakenOver = GoToCrashProtection::post(); });
            if (isTakenOver) return EXCEPTION_EXECUTE_HANDLER;
            sequence.emplace();
        }
    }

    const int answer = doFatalTerminateProgram();
    platform::tryStep([&] { ManageDumpFiles::releasePrimaryMiniDump(exception); });
    bool isForDebugger = false;
    SystemHooks::tryStep([&] { isForDebugger = !isInteractive && shouldDoctorWatson(); });
    if (isForDebugger) return EXCEPTION_CONTINUE_SEARCH;
    // -1 is also what doFatalTerminateProgram returns when the hook faults. After another answer
    // in an interactive run the search goes on, and topLevelExceptionFilter decides about the end.
    if (!isInteractive || answer == -1) {
        maskGPFault();
        endProcess();
    }
    return EXCEPTION_CONTINUE_SEARCH;
}

int ManageSystemHooks::broadcastCrashStatus(CrashStatus status, CrashSeverity severity) {
    BroadcastCrashStatus notice(status, severity);
    sendBroadcast(notice);
    return notice.returnStatus();
}

// The order matters: the open journal entry is cut off before receivers write their own, and the
// files are flushed last, so that this covers what the receivers logged.
void ManageSystemHooks::doAbortProgramNotifications(RestrictedCleanup& cleanup) {
    SystemHooks::tryStep([] { ActiveLog::CrashReport().cutOffEntry(); });
    SystemHooks::tryStep([&] { sendBroadcast(cleanup); });
    SystemHooks::tryStep([&] { broadcastCrashStatus(CrashStatus::CleanedUp, CrashSeverity::Plain); });
    SystemHooks::tryStep([] { logging().flushFilesAfterCrash(); });
}

int ManageSystemHooks::doFatalTerminateProgram() {
    const auto notify = [&](CrashStatus status, CrashSeverity severity) {
        SystemHooks::tryStep([&] { broadcastCrashStatus(status, severity); });
    };
    notify(CrashStatus::Terminating, CrashSeverity::Plain);
    notify(CrashStatus::AskingHooks, CrashSeverity::Fatal);
    int answer = -1;
    SystemHooks::tryStep([&] {
        if (ManageDumpFiles::isInteractive()) limitTime(false); // the user is asked, and may take long
        answer = Hook::onTerminateProgram(CrashSeverity::Fatal);
    });
    // Only within a crash sequence, as its destructor is what lifts the limit again.
    if (SystemHooks::inMiddleOfCrashProtection()) limitTime(true);
    notify(CrashStatus::Ending, CrashSeverity::Fatal);
    return answer;
}

void ManageSystemHooks::doSoftExitHookNotifications() {
    broadcastCrashStatus(CrashStatus::SoftExit, CrashSeverity::Plain);
    broadcastCrashStatus(CrashStatus::Ending, CrashSeverity::Plain);
}

void ManageSystemHooks::softexit(ExitCode code) {
    SystemHooks::inDbgCrash(true);
    const ActiveLog::CrashReport report;
    code = SystemHooks::latchExitCode(code);
    RestrictedCleanup cleanup(code);
    doAbortProgramNotifications(cleanup);
    doSoftExitHookNotifications();
    maskGPFault();
    // On Linux gettid() equals getpid() on the main thread alone. TerminateProcess skips the exit
    // handlers, so a forced end has to finish the journal here too.
    const bool isForced = DebugModes::ForceTerminateProcessOnSoftExit.isSet();
    // Only the main thread ends the process in order, which closes the journal.
    if (isForced || gettid() != getpid()) report.finishJournal();
    if (isForced) TerminateProcess(code);
    ExitProcess(code);
}

// Latches the code before anyone is told, so that it is in place if a receiver ends the process.
// With DisableCrashProtection set, nothing is sent or thrown, and the breakpoint gives a debugger
// control at this spot.
void ManageSystemHooks::crashexit(ExitCode code) {
    SystemHooks::latchExitCode(code);
    if (!DebugModes::DisableCrashProtection.isSet())
        broadcastCrashStatus(CrashStatus::Entered, CrashSeverity::Fatal);
    if (!DebugModes::DisableCrashProtection.isSet())
        throw DbgCrashException(); // a receiver may have set it meanwhile
    DebugBreak();
}

// Goes on to the dump and the exit only with a user interface and a non-interactive main thread.
// Elsewhere it latches the code and returns, so callers must be ready to continue.
void ManageSystemHooks::fatalForRegressionTest(ExitCode code) {
    SystemHooks::latchExitCode(code);
    if (!getManageUI().isUIPresent() || !getMainThreadInfo().isNonInteractive()) return;
    dumpFiles().capturePrimaryMiniDumpUnlessExistsAlready(nullptr); // the stack tells who failed the run
    softexit(code);
}

bool ManageSystemHooks::shouldDoctorWatson() const {
    if (DebugModes::ForceDebugOnCrash.isSet()) return true;
    HKEY key;
    if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, u"Software\\Microsoft\\Windows NT\\CurrentVersion\\AeDebug",
                      KEY_READ, &key))
        return false;
    std::string value;
    const DWORD error = RegQueryValueExW(key, u"Debugger", nullptr, &value);
    RegCloseKey(key);
    // The registry gives bytes, two for each UTF-16 unit, so 16 bytes make 8 characters. Comparing
    // just the first 8 lets arguments follow: "DRWTSN32 -p" matches, but a name with a folder in
    // front does not.
    const CString debugger(reinterpret_cast<const TCHAR*>(value.data()), int(value.size() / sizeof(TCHAR)));
    return !error && debugger.Left(8).CompareNoCase(u"drwtsn32") == 0;
}

// Must be called on the thread of the exception, since textOfManagedException reads that thread's
// copy. A later call replaces the text.
void ManageSystemHooks::trackManagedException(const ManagedExceptionInfo& info) {
    ThreadLocal<ManagedExceptionInfo>::ofThisThread() = info;
}

unsigned ManageSystemHooks::processBroadcastManagerStateChange(BroadcastManagerStateChange& notice) {
    if (notice.state() != ManagerState::InitManagers) return 0;
    const Latch<AString>& problem = bootstrapInfo().startupProblem;
    if (problem.isLatched()) dbgWarn(72, s_file, problem.get());
    return 1;
}

unsigned ManageSystemHooks::processRestrictedCleanup(RestrictedCleanup& cleanup) {
    ++logging()._countUnhandled();
    logging().flushComments(); // what led here, and room for what follows
    AString closing;
    if (cleanup.exception) {
        if (!cleanup.managedText)
            comment("Exception occurred");
        else if (cleanup.managedText->isEmpty())
            comment("Unknown Managed exception occurred.");
        else
            comment(u"Managed exception occurred:" + *cleanup.managedText);
        const EXCEPTION_RECORD& record = *cleanup.exception->ExceptionRecord;
        closing.format("ExceptionCode=0x%08x ExceptionFlags=0x%08x ExceptionAddress=%p", record.ExceptionCode,
                       record.ExceptionFlags, record.ExceptionAddress);
    } else if (cleanup.exitCode != SystemHooks::Crash) {
        closing.format("softexit nCode = %d", cleanup.exitCode);
    }
    // softexit(3) gives "softexit nCode = 3" if the latch returns 3. A crash without a record, as
    // after a pure virtual call, leaves this text empty.
    comment(closing);
    // Follows the bare numbers because it has to look up the place in the code: if that faults,
    // the code and address have already been passed on.
    if (cleanup.exception) comment(reasonOf(*cleanup.exception->ExceptionRecord));
    logging().flushMiniSummary();
    dumpMemoryStats();
    return 1;
}

bool isOffMainThreadOrMultithreaded() {
    return !getMainThreadInfo().isInMainThread() || isMultithreadedScope();
}

// Raises one test fault, chosen by debug mode: the bad assignment takes precedence, then the user
// interrupt, and a memory exception is the default. `volatile` is there to keep the compiler from
// dropping the write.
void makeAnException() {
    if (DebugModes::ForceBadAssignment.isSet()) {
        comment("Debug: Intentionally execute bad assigmment:");
        *static_cast<volatile int*>(nullptr) = 1;
        comment("Impossible! We survived a bad assignment");
        return;
    }
    if (DebugModes::ForceUserInterrupt.isSet()) {
        comment("Debug: Intentionally throw CArchiveException to simulate user cancelled");
        Archive::throwException(Archive::LoadCancelled, 465, "Managers\\ManageSystemHooks", AString(),
                                nullptr);
    }
    comment("Debug: Intentionally throw CMemoryException");
    AfxThrowMemoryException();
}

// The flag that allows a single dump is static in dumpFirstAccessViolation, so all objects of this
// class share one dump per process.
CreateMiniDumpOnException::CreateMiniDumpOnException() : m_handler(dumpFirstAccessViolation, false) {}
