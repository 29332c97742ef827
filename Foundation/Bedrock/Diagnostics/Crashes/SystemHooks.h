// The state of a process that is ending, shared by the crash protection and fatal diagnostics. See
// ManageSystemHooks for the sequence.
#pragma once

#include <functional>

using ExitCode = int;

namespace SystemHooks {

enum : ExitCode { WarningFailedTheRun = 101, FatalDiagnostic = 102, Crash = 106 };

// Set while a fatal diagnostic or a soft exit runs, by the thread that runs it.
bool inDbgCrash();
void inDbgCrash(bool on);
bool isThisThreadInDbgCrash();

// Set while the crash sequence runs.
bool inMiddleOfCrashProtection();
void inMiddleOfCrashProtection(bool on);

bool dumpReportIsGenerated();
void dumpReportIsGenerated(bool on);

// The first nonzero code becomes the exit code of the process; later ones are ignored. Returns that code.
ExitCode latchExitCode(ExitCode code);

// Runs a step of the crash sequence, which may write to the journal. The next step can do so as well,
// whatever happens to this one: see platform::tryStep.
void tryStep(const std::function<void()>& step);

// Marks a scope in which the calling thread handles its own crashes.
class InTryBlockSwapper {
public:
    InTryBlockSwapper();
    ~InTryBlockSwapper();
    InTryBlockSwapper(const InTryBlockSwapper&) = delete;
    InTryBlockSwapper& operator=(const InTryBlockSwapper&) = delete;
    static bool inTryBlock();

private:
    bool m_before;
};

} // namespace SystemHooks
