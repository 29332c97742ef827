/*
 * Links the open timers of the main thread into a stack through m_below and charges their time to
 * stages. Beginning a timer stops the one beneath it, and ending it starts that one again, so that
 * just the top of the stack runs. A timer that ends on another thread or out of order makes the
 * stack unusable: from then on nothing is timed, and report() says so instead of giving figures.
 */
#include "Bedrock/Tasks/Timing/ModelIOTimer.h"

#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Threads/Threads.h"

#include <atomic>
#include <utility>

namespace {

struct Stage {
    double seconds = 0;
    int hits = 0;
};

// The main thread's, but for the flag.
constinit Stage g_stages[ModelIOTimer::s_stageCount];
constinit ModelIOTimer* g_top = nullptr;
constinit std::atomic<bool> g_isUnreliable = false; // for good, once timers ended out of order

void warnOfUnreliability(const AString& text, SourcePlace place = SourcePlace::current()) {
    // From here on the constructor and done() return before they look at g_top, which may point at
    // a timer that is gone.
    g_isUnreliable = true;
    dbgWarn(text, DbgWarnSeverity::Warn, place);
}

bool isVerbose() { return DebugModes::ModelIOTimer_Verbose.isSet(); }

} // namespace

ModelIOTimer::ModelIOTimer(MIOT_Stage stage) : m_stage(stage) {
    if (g_isUnreliable || !getMainThreadInfo().isInMainThread()) return;
    if (g_top) g_top->stop();
    m_below = std::exchange(g_top, this);
    m_isPushed = true;
    start();
}

void ModelIOTimer::done() noexcept {
    // The exchange lets the destructor do nothing after an explicit done(), and likewise for a
    // timer that was never pushed.
    if (!std::exchange(m_isPushed, false) || g_isUnreliable) return;
    // done() is noexcept, so an exception that left it would end the program.
    ignoreFailure([this] {
        if (!getMainThreadInfo().isInMainThread())
            return warnOfUnreliability(AString().format(
                "ModelTimer %s started in main thread %d but finished in thread %d", getDebugName(),
                getMainThreadInfo().getMainThreadId(), GetCurrentThreadId()));
        if (g_top != this)
            return warnOfUnreliability(AString().format("ModelIOTimer %s != top of the stack %s",
                                                        getDebugName(),
                                                        g_top ? g_top->getDebugName() : AString("null")));
        g_top = m_below;
        stop();
        // As unsigned, a negative stage becomes a large number, so one comparison covers both
        // ends: -1 turns into 4294967295 and is charged as Unspecified.
        Stage& stage = g_stages[unsigned(m_stage) < s_stageCount ? m_stage : Unspecified];
        ++stage.hits;
        stage.seconds += ticksToSeconds(m_elapsed);
        if (g_top) g_top->start();
    });
}

void ModelIOTimer::start() {
    m_isActive = true;
    if (isVerbose()) FYI::fyiComment(u"> ModelIOTimer " + getDebugName());
    // Read after the verbose line is written, while stop() reads the clock before writing its own,
    // so that the stage is not charged for them.
    m_start = platform::steadyTime();
}

void ModelIOTimer::stop() {
    // Adds to what earlier stretches gave. A timer that runs 2 s, pauses for an inner one of 3 s
    // and runs 1 s more ends with 3 s and one hit.
    m_elapsed += platform::steadyTime() - m_start;
    m_isActive = false;
    if (isVerbose()) FYI::fyiComment(u"< ModelIOTimer " + getDebugName());
}

const char* ModelIOTimer::getStageName(int stage) {
    static constexpr const char* names[s_stageCount] = {
        "MIOT upgrade or regen",        "MIOT unspecified",     "MIOT model I/O", "MIOT keynote table I/O",
        "MIOT editing permissions I/O", "MIOT test path exists"};
    return unsigned(stage) < s_stageCount ? names[stage] : "MIOT UNKNOWN MODEL I/O STAGE";
}

AString ModelIOTimer::getDebugName() const {
    return AString().format("MIOT 0x%p %s", this, getStageName(m_stage));
}

void ModelIOTimer::clear() {
    for (Stage& stage : g_stages) stage = {};
}

void ModelIOTimer::report() {
    if (g_isUnreliable) return FYI::fyiComment("Measured model I/O time is unreliable due to code unsafety");
    double total = 0;
    for (int i = 0; i < s_stageCount; ++i) {
        const auto [seconds, hits] = g_stages[i];
        // Also keeps the average below from dividing by 0.
        if (!hits) continue;
        FYI::fyiComment(
            AString().format("Journal Timer: %s used %f seconds averaging %f seconds/hit for %d hits.",
                             getStageName(i), seconds, seconds / hits, hits));
        if (i >= ModelIO) total += seconds;
    }
    FYI::fyiComment(AString().format("Measured model I/O took a total of %f seconds.", total));
}
