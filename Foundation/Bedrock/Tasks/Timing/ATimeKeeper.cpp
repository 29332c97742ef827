/*
 * Measures how long named watches run and prints each as seconds, share of a window and number of
 * runs. An id is an index into the timer array, so a watch is created before it is started, and
 * the common pointer lets scope objects reach the registered keeper. Counted starts and stops
 * share one counter, from which a report derives both the runs and the cost of the timing itself.
 */
#include "Bedrock/Tasks/Timing/ATimeKeeper.h"

#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>

void ATimeInfo::startTimer() {
    // Three nested starts raise the depth to 3 but read the clock and the call counter once.
    if (m_nesting++) return;
    m_start = platform::steadyTime();
    ++m_numCalls;
}

void ATimeInfo::stopTimer() {
    // A stop without a start is ignored, which keeps the unsigned depth from wrapping.
    if (!m_nesting || --m_nesting) return;
    m_fullTime += platform::steadyTime() - m_start;
    ++m_numCalls;
}

void ATimeInfo::resetTimer() {
    m_fullTime = 0;
    // A running watch keeps 1 for its pending start, so the coming stop makes 2, which is one run.
    m_numCalls = m_nesting > 0; // a run goes on as if it began now
    m_start = platform::steadyTime();
}

constinit ATimeKeeper* ATimeKeeper::m_pCommonTimeKeeper = nullptr;

ATimeKeeper::ATimeKeeper() {
    if (m_pCommonTimeKeeper) {
        dbgAssertionFailed();
        return;
    }
    ATimeInfo scratch;
    const ClockSample start;
    for (int i = 0; i < 10'000; ++i) {
        scratch.startTimer();
        scratch.stopTimer();
    }
    // The loop makes 20,000 calls, so 0.002 s elapsed would mean 1e-7 s per call. The floor keeps
    // the overhead above zero.
    m_overhead = std::max(start.measureElapsed(ClockSample()), 1e-7) / double(scratch.getNumCalls());
    m_pCommonTimeKeeper = this;
}

ATimeKeeper::~ATimeKeeper() {
    if (m_pCommonTimeKeeper == this) m_pCommonTimeKeeper = nullptr;
}

int ATimeKeeper::createTimer(const AString& name) {
    m_timers.appendOne(ATimeInfo(name));
    return m_timers.size() - 1;
}

ATimeInfo* ATimeKeeper::find(int id) {
    if (id >= 0 && id < m_timers.size()) return &m_timers[id];
    showWarn(id);
    return nullptr;
}

void ATimeKeeper::showWarn(int id) {
    dbgWarn(AString().format("Invalid name [%d] of the timer in ATimeKeeper.", id));
}

void ATimeKeeper::startTimer(int id) {
    if (ATimeInfo* const timer = find(id)) timer->startTimer();
}

void ATimeKeeper::stopTimer(int id) {
    if (ATimeInfo* const timer = find(id)) timer->stopTimer();
}

void ATimeKeeper::resetTimer(int id) {
    if (ATimeInfo* const timer = find(id)) timer->resetTimer();
}

void ATimeKeeper::beginKeeping() { m_begin = platform::steadyTime(); }
void ATimeKeeper::endKeeping() { m_end = platform::steadyTime(); }

AString ATimeKeeper::getTimeInfo(int id, bool secondsOnly) const {
    if (id < 0 || id >= m_timers.size()) return "?";
    const ATimeInfo& timer = m_timers[id];
    const double overhead = double(timer.getNumCalls()) * m_overhead;
    const double seconds = ticksToSeconds(timer.getFullTime()) - overhead;
    const double window = ticksToSeconds(m_end - m_begin) - overhead;
    // 34 calls are 17 runs; the odd call of a watch that still runs is dropped.
    const Int64 runs = timer.getNumCalls() / 2;
    if (secondsOnly && runs == 1) return AString().format("%.3lf seconds", seconds);
    // The window is not positive until keeping has begun and ended.
    const AString percent = window > 0 ? AString().format("%.1lf", seconds * 100 / window) : AString("?");
    return AString().format("%s: %.3lf(%s%%)%I64d", timer.getName(), seconds, percent, runs);
}

Arr<AString> ATimeKeeper::getAllTimeInfo() const {
    Arr<AString> lines;
    for (int id = 0; id < m_timers.size(); ++id)
        if (m_timers[id].getNumCalls() > 0) lines.appendOne(getTimeInfo(id));
    return lines;
}
