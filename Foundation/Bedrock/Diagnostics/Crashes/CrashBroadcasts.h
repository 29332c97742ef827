// The notifications that the crash protection sends to the managers while the process ends.
#pragma once

#include "Bedrock/Core/Life/BroadcastType.h"
#include "Bedrock/Diagnostics/Crashes/SystemHooks.h"
#include "Platform/Faults/Faults.h"

enum class CrashStatus : int {
    Entered = 0, // a fatal diagnostic enters the crash path, or shows its box
    BoxClosed = 1,
    Ending = 2, // the last notice
    SoftExit = 3,
    Terminating = 4, // after a crash
    AskingHooks = 5, // whether to terminate
    CleanedUp = 6,   // RestrictedCleanup has been sent
};

enum class CrashSeverity : int { Plain = 0, Fatal = 1 };

class BroadcastCrashStatus final : public Broadcast<BroadcastCrashStatus> {
public:
    static constexpr char s_name[] = "BroadcastCrashStatus";
    BroadcastCrashStatus(CrashStatus status, CrashSeverity severity)
        : m_status(status), m_severity(severity) {}

    CrashStatus crashStatus() const { return m_status; }
    CrashSeverity crashSeverity() const { return m_severity; }
    int returnStatus() const { return m_returnStatus; }
    void setReturnStatus(int status) { m_returnStatus = status; }
    [[noreturn]] void abortNowWithoutFurtherAdo() { TerminateProcess(SystemHooks::latchExitCode(0)); }

private:
    CrashStatus m_status;
    CrashSeverity m_severity;
    int m_returnStatus = 0;
};

// The last chance to save data. The process may be damaged, so receivers should do as little as possible.
class RestrictedCleanup final : public Broadcast<RestrictedCleanup> {
public:
    static constexpr char s_name[] = "RestrictedCleanup";
    explicit RestrictedCleanup(ExitCode exitCode, EXCEPTION_POINTERS* exception = nullptr,
                               const AString* managedText = nullptr)
        : Broadcast(NeverLog), exitCode(exitCode), exception(exception), managedText(managedText) {}

    const ExitCode exitCode;
    EXCEPTION_POINTERS* const exception; // null for an ordered exit
    const AString* const managedText;    // of an exception of the managed runtime; else null
    bool consumed = false;               // set by a receiver that takes the exception over
};
