/*
 * Keeps a list of the live registers and calls their functions together, either to report or just
 * to clear. Registers enter and leave the list under a mutex, on whatever thread they are made or
 * destroyed. The model timer's figures follow only when callAll() has found itself on the main
 * thread.
 */
#include "Bedrock/Tasks/Timing/JournalTimerDetailAccumulatorReportingRegister.h"

#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Timing/ModelIOTimer.h"
#include "Platform/Base/NeverDestroyed.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

using Register = JournalTimerDetailAccumulatorReportingRegister;

namespace {

// Never destroyed: libraries register theirs at any time.
struct Registry {
    std::mutex mutex;
    std::vector<const Register*> registers;
};

Registry& registry() {
    static NeverDestroyed<Registry> all;
    return *all;
}

constinit std::atomic<bool> g_status = false;

} // namespace

Register::JournalTimerDetailAccumulatorReportingRegister(ReportFunction function) : m_function(function) {
    const std::lock_guard lock(registry().mutex);
    registry().registers.push_back(this);
}

Register::~JournalTimerDetailAccumulatorReportingRegister() {
    const std::lock_guard lock(registry().mutex);
    std::erase(registry().registers, this);
}

bool Register::callAll(bool doReport) {
    if (!getMainThreadInfo().assertMainThread("ViewOpenAccumulatorReportingRegister")) return false;
    std::vector<ReportFunction> functions;
    {
        // The functions are copied under the lock but run without it, so that one of them may
        // create or destroy a register. That locks the same mutex, which a thread must not do
        // twice.
        const std::lock_guard lock(registry().mutex);
        for (const Register* const each : registry().registers) functions.push_back(each->m_function);
    }
    for (const ReportFunction function : functions) function(doReport);
    return true;
}

void Register::report() {
    if (callAll(true)) ModelIOTimer::report();
}

void Register::clear() {
    if (callAll(false)) ModelIOTimer::clear();
}

bool Register::getJournalTimerStatus() { return g_status; }
void Register::setJournalTimerStatus(bool status) { g_status = status; }
