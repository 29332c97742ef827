/*
 * Compares the calling thread with the recorded main and drawing threads, and reports operations
 * that break a thread rule. Both thread checks go through threadWarning(), which can throw; the
 * checks of scope and start-up go through assertCondition(). Work for the main thread is kept in a
 * locked map under its address, while a window message carries only that address. The window's
 * procedure hands the address back to receiveFunctorFromMainWindow(), which takes the functor out
 * of the map and runs or drops it.
 */
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"

#include "Bedrock/Diagnostics/Crashes/SystemHooks.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Events/WindowMessages.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"
#include "Platform/Faults/Faults.h"
#include "Platform/Threads/Messages.h"
#include "Platform/Threads/Threads.h"

#include <cstdlib>
#include <map>
#include <mutex>

namespace {

const TCHAR* const s_file = u"MainThreadInfo";

// What waits for the main window's procedure, by address: a message may bring any number.
struct PostedFunctors {
    // Guards the map, which any posting thread fills and the receiving thread empties.
    std::mutex mutex;
    std::map<Int64, Owner<QueuedFunctor>> functors;
};

PostedFunctors& postedFunctors() { return sharedInstance<PostedFunctors>(); }

unsigned queuedFunctionMessage() {
    static const unsigned message = SystemHooks::_registerWindowMessage("VMKM_QueuedFunction");
    return message;
}

DbgWarnSeverity severityOf(bool serious) {
    return serious ? DbgWarnSeverity::FatalError : DbgWarnSeverity::Warn;
}

// Hands the condition back, so that callers can return it directly. The text is formatted only if
// the rule is broken.
bool assertCondition(bool condition, Fmt<AString> warning, const AString& name, bool serious,
                     SourcePlace place) {
    if (!condition) dbgWarn(AString().format(warning, name), severityOf(serious), place);
    return condition;
}

// False, since the rule is broken.
bool threadWarning(const AString& name, bool serious, Fmt<AString, DWORD, AString> warning,
                   const char* exceptionText, SourcePlace place) {
    // Comes before the warning: while an add-in's call is served, the caller gets the exception
    // and nothing is reported here.
    if (manageAPICallDepth().isOstinInAPIMode())
        throw InvalidOperationException(FunctionId(s_file, __LINE__, "MainThreadInfo::threadWarning"),
                                        exceptionText);
    dbgWarn(AString().format(warning, name, GetCurrentThreadId(), tasking().getThreadTagForPrint()),
            severityOf(serious), place);
    return false;
}

class AdHocClosure final : public QueuedFunctor {
public:
    AdHocClosure(void (*function)(void*), void* context) : m_function(function), m_context(context) {}
    void operator()() const override { m_function(m_context); }

private:
    void (*m_function)(void*);
    // Not owned: it has to stay valid until the function has run, and nothing here frees it if the
    // function never does.
    void* m_context;
};

} // namespace

bool (*MainThreadInfo::s_hasMultiplexingState)() = nullptr;

MainThreadInfo& getMainThreadInfo() { return sharedInstance<MainThreadInfo>(); }

void MainThreadInfo::bootstrap() {
    m_mainThreadId = GetCurrentThreadId();
    queuedFunctionMessage(); // the application looks for it among the registered ones
}

bool MainThreadInfo::isInMainThread() const { return GetCurrentThreadId() == m_mainThreadId; }
bool MainThreadInfo::isInDrawingThread() const { return GetCurrentThreadId() == m_drawThreadId; }

void MainThreadInfo::setDrawThreadId(FriendOf<GIncrementalDrawTask>) {
    m_drawThreadId = GetCurrentThreadId();
    dbgPrintf("\nm_drawThreadId == %8ld\n\n", getDrawThreadId());
}

// Makes the calling thread the main one, after which the former main thread fails
// isInMainThread(). Called on the main thread, it changes nothing.
void MainThreadInfo::resetMainThreadIdDueTo57629() {
    if (isInMainThread()) return;
    dbgWarn("resetMainThreadIdDueTo57629", DbgWarnSeverity::Info);
    bootstrap();
}

bool MainThreadInfo::assertMainThread(const AString& name, bool serious, SourcePlace place) const {
    return isInMainThread() ||
           threadWarning(name, serious,
                         "%s must be run in main thread - instead it was run in (id = %d, tag = %s).",
                         "This operation must be run in the main thread.", place);
}

bool MainThreadInfo::assertMainOrDrawingThread(const AString& name, bool serious, SourcePlace place) const {
    return isInMainOrDrawingThread() ||
           threadWarning(
               name, serious,
               "%s must be run in main or drawing thread - instead it was run in (id = %d, tag = %s).",
               "This operation must be run in the main or drawing thread.", place);
}

// Needs both a multi-threaded scope and the thread's own state. The function pointer starts as
// null and is called unchecked, so it has to be filled before this runs within such a scope;
// assertOstinMainChannelAccess() needs it in any case.
bool MainThreadInfo::assertMultiThreadedScope(const AString& name, bool serious, SourcePlace place) const {
    return assertCondition(isMultithreadedScope() && s_hasMultiplexingState(),
                           "%s is only allowed to run in multi-threaded scope", name, serious, place);
}

bool MainThreadInfo::assertNonMultiThreadedScope(const AString& name, bool serious, SourcePlace place) const {
    return assertCondition(!isMultithreadedScope(), "%s is not allowed to run in multi-threaded scope", name,
                           serious, place);
}

bool MainThreadInfo::assertPreThreading(const AString& name, bool serious, SourcePlace place) const {
    return assertCondition(preThreading(), "%s is not allowed to run after app has started threading", name,
                           serious, place);
}

bool MainThreadInfo::assertOstinMainChannelAccess(const AString& name, bool serious,
                                                  SourcePlace place) const {
    return assertCondition(s_hasMultiplexingState(),
                           "%s is only allowed when it has access to shared exception cache", name, serious,
                           place);
}

void MainThreadInfo::postFunctorToMainWindow(Owner<QueuedFunctor>& functor, unsigned flags, int exitCode) {
    if (!functor) return dbgWarn("NULL QueuedFunctor to postFunctorToMainWindow");
    functor->m_flags = flags;
    functor->m_exitCode = exitCode;
    // Read once, so that the test and the post use the same window even if another thread changes
    // it in between.
    const HWND window = m_mainWindow;
    const Int64 address = Int64(functor.get());
    PostedFunctors& posted = postedFunctors();
    // Held across both the post and the insertion. The main thread may get the message at once,
    // and without the lock it could look for the functor before it is in the map.
    const std::lock_guard lock(posted.mutex);
    // The functor is moved only after a successful post; otherwise the caller still owns it, with
    // its flags and exit code already set.
    if (window && PostMessageW(window, queuedFunctionMessage(), flags, address))
        posted.functors[address] = std::move(functor);
}

void MainThreadInfo::receiveFunctorFromMainWindow(QueuedDeferralStatus status, Int64 address) {
    if (!address) return dbgWarn("NULL QueuedFunctor to receiveFunctorFromMainWindow");
    Owner<QueuedFunctor> functor;
    {
        PostedFunctors& posted = postedFunctors();
        const std::lock_guard lock(posted.mutex);
        // The number from the message is only looked up, never used as a pointer. Extracting the
        // entry also means that a repeated message finds nothing and cannot run the functor twice.
        if (auto found = posted.functors.extract(address)) functor = std::move(found.mapped());
    }
    if (!functor) return dbgWarn("A message brought a functor that nobody posted");
    // Runs after the lock is released, because the functor may itself post another one, and
    // locking the same std::mutex again would deadlock.
    if (status == QueuedDeferralStatus::Delivered || functor->m_flags & QueuedFunctor::RunAlsoWhenDiscarded)
        (*functor)();
    // Does not depend on the status. With flags 2 a discarded functor is not run, yet the process
    // ends; with flags 3 it runs first.
    if (functor->m_flags & QueuedFunctor::EndProcess)
        TerminateProcess(SystemHooks::latchExitCode(functor->m_exitCode));
}

void postQueuedFunction(void (*function)(void*), void* context) {
    Owner<QueuedFunctor> functor(new AdHocClosure(function, context));
    // If the post fails, the closure stays with the local owner and goes when this function
    // returns, without having run.
    getMainThreadInfo().postFunctorToMainWindow(functor);
}
