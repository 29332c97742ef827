/*
 * Holds the state of an ending process in atomics and two thread-local flags, all initialized at
 * compile time, so that it is usable even before other static objects are constructed.
 */
#include "Bedrock/Diagnostics/Crashes/SystemHooks.h"

#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Platform/Faults/CrashStep.h"

#include <atomic>
#include <utility>

namespace {

constinit std::atomic<bool> g_inDbgCrash = false;
constinit std::atomic<bool> g_inCrashProtection = false;
constinit std::atomic<bool> g_dumpReportIsGenerated = false;
constinit std::atomic<ExitCode> g_exitCode = 0;
[[gnu::tls_model("initial-exec")]] constinit thread_local bool t_inDbgCrash = false;
[[gnu::tls_model("initial-exec")]] constinit thread_local bool t_inTryBlock = false;

} // namespace

namespace SystemHooks {

bool inDbgCrash() { return g_inDbgCrash; }
// Changes the shared flag and the calling thread's own one. Clearing it from another thread would
// leave the first thread's flag set.
void inDbgCrash(bool on) { g_inDbgCrash = t_inDbgCrash = on; }
bool isThisThreadInDbgCrash() { return t_inDbgCrash; }
bool inMiddleOfCrashProtection() { return g_inCrashProtection; }
void inMiddleOfCrashProtection(bool on) { g_inCrashProtection = on; }
bool dumpReportIsGenerated() { return g_dumpReportIsGenerated; }
void dumpReportIsGenerated(bool on) { g_dumpReportIsGenerated = on; }

// After a call with 102, a call with 106 fails the exchange, which loads 102 into latched. A call
// with 0 reads the code without changing it.
ExitCode latchExitCode(ExitCode code) {
    ExitCode latched = 0;
    return g_exitCode.compare_exchange_strong(latched, code) ? code : latched;
}

void tryStep(const std::function<void()>& step) {
    platform::tryStep([&] {
        const ActiveLog::CrashReport report;
        step();
    });
}

InTryBlockSwapper::InTryBlockSwapper() : m_before(std::exchange(t_inTryBlock, true)) {}
InTryBlockSwapper::~InTryBlockSwapper() { t_inTryBlock = m_before; }
bool InTryBlockSwapper::inTryBlock() { return t_inTryBlock; }

} // namespace SystemHooks
