// The crash protection, which receives every unhandled exception and fault. Managers save what they can, the
// journal and a dump file record what happened, the application's hooks are called, and the process ends with
// a meaningful exit code. It is active in a run with a user interface, while a journal is played, and after
// hookUnhandledExceptionsInUIless().
//
// Being active installs no handlers. With a user interface, call hookUnhandledExceptions(true) after
// ManageUI::onApplicationOpen(true); until then a fault ends the process with its plain signal.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Diagnostics/Exceptions/VectoredExceptionHandler.h"

class BroadcastManagerStateChange;

// The managed runtime's description of its exception, given before the exception reaches native code.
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

    // Does not return in an unattended run. Returns EXCEPTION_EXECUTE_HANDLER on a worker thread whose crash
    // is continued on the main thread, otherwise EXCEPTION_CONTINUE_SEARCH.
    LONG unhandledExceptionFilter(EXCEPTION_POINTERS* exception);

    int broadcastCrashStatus(CrashStatus status, CrashSeverity severity);
    void doAbortProgramNotifications(RestrictedCleanup& cleanup);
    int doFatalTerminateProgram();
    void doSoftExitHookNotifications();

    [[noreturn]] void softexit(ExitCode code);  // an orderly exit, with notifications
    void crashexit(ExitCode code);              // throws DbgCrashException
    void fatalForRegressionTest(ExitCode code); // ends a run that a test harness drives

    bool shouldDoctorWatson() const; // leave the crash to the system's debugger
    void trackManagedException(const ManagedExceptionInfo& info);

    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& notice);
    unsigned processRestrictedCleanup(RestrictedCleanup& cleanup);

private:
    bool m_areHooksInstalled = false;
};

inline ManageSystemHooks& systemHooks() { return ManageSystemHooks::singleton(); }

// Receivers of RestrictedCleanup skip work that needs the main thread alone when this is true.
bool isOffMainThreadOrMultithreaded();

// Provokes a crash, of the kind that the debug modes ask for.
void makeAnException();

// During its lifetime, writes a dump of the first access violation in the process, handled or not.
class CreateMiniDumpOnException {
public:
    CreateMiniDumpOnException();

private:
    VectoredExceptionHandler m_handler;
};
