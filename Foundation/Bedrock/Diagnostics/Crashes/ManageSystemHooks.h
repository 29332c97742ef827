// The crash protection. What nobody handled ends here: managers save what they can, the journal and a dump
// file tell what happened, the application's hooks are asked, and the process ends with an exit code that
// means something. It is active in a run with a user interface, while a journal is played, and after
// hookUnhandledExceptionsInUIless().
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Diagnostics/Exceptions/VectoredExceptionHandler.h"

class BroadcastManagerStateChange;

// What the managed runtime tells of its exception before it reaches native code.
struct ManagedExceptionInfo {
    AString first, second;
};

class ManageSystemHooks : public Published<ManageSystemHooks, Manage> {
public:
    ~ManageSystemHooks() override;
    const char* getManagerName() const override { return "ManageSystemHooks"; }
    static void establishPrecursors();

    void hookUnhandledExceptions(bool install);
    void hookUnhandledExceptionsInUIless();
    void maskGPFault();

    // Does not return in a run without a user. Answers EXCEPTION_EXECUTE_HANDLER on a worker thread whose
    // crash goes on on the main thread, else EXCEPTION_CONTINUE_SEARCH.
    LONG unhandledExceptionFilter(EXCEPTION_POINTERS* exception);

    int broadcastCrashStatus(CrashStatus status, CrashSeverity severity);
    void doAbortProgramNotifications(RestrictedCleanup& cleanup);
    int doFatalTerminateProgram();
    void doSoftExitHookNotifications();

    [[noreturn]] void softexit(ExitCode code);  // in order, with notices
    void crashexit(ExitCode code);              // by DbgCrashException
    void fatalForRegressionTest(ExitCode code); // ends a run that a test harness drives

    bool shouldDoctorWatson() const; // leave the crash to the system's debugger
    void trackManagedException(const ManagedExceptionInfo& info);

    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& notice);
    unsigned processRestrictedCleanup(RestrictedCleanup& cleanup);

private:
    bool m_areHooksInstalled = false;
};

inline ManageSystemHooks& systemHooks() { return ManageSystemHooks::singleton(); }

// Receivers of RestrictedCleanup refuse work then that needs the main thread alone.
bool isOffMainThreadOrMultithreaded();

// Provokes a crash, of the kind that the debug modes ask for.
void makeAnException();

// Writes a dump of the first access violation in the process, handled or not, while it lives.
class CreateMiniDumpOnException {
public:
    CreateMiniDumpOnException();

private:
    VectoredExceptionHandler m_handler;
};
