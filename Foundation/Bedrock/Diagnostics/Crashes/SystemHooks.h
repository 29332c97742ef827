// How the process is ending, if it is: state that the crash protection, fatal diagnostics and whoever takes
// part in them share. See ManageSystemHooks for what happens then.
#pragma once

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

// The first code other than 0 is the one that the process will end with, whatever is asked for later. Answers
// that code.
ExitCode latchExitCode(ExitCode code);

// While it lives, the thread runs a block that handles its own crashes.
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
