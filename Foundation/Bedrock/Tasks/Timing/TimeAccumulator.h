// Adds the time of the rest of the scope to a sum, for blocks that run too often to be reported one by one.
// Any number of threads may share one pair of counters.
//
//     std::atomic<UInt64> g_ticks, g_hits;
//     const TimeAccumulator timer(g_ticks, g_hits, isTimed);
//     ...
//     reportAccumulation(g_ticks, g_hits, "Regenerated for %f seconds, %f each of %d times", true);
#pragma once

#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Tasks/Timing/BlockTimer.h"

class TimeAccumulator {
public:
    BEDROCK_CLASS_ALLOCATION

    TimeAccumulator(std::atomic<UInt64>& ticks, std::atomic<UInt64>& hits, bool active) {
        if (!active || !BlockTimerCtrl::isEnabled()) return;
        m_ticks = &ticks;
        m_start = platform::steadyTime();
        ++hits;
    }
    TimeAccumulator(const TimeAccumulator&) = delete;
    TimeAccumulator& operator=(const TimeAccumulator&) = delete;
    ~TimeAccumulator() {
        if (m_ticks) *m_ticks += UInt64(platform::steadyTime() - m_start);
    }

private:
    std::atomic<UInt64>* m_ticks = nullptr; // null when nothing is timed
    Int64 m_start;
};

// Clears both counters. If asked to, notes them in the journal first: the format takes the seconds, their
// average over the hits, and the hits.
void reportAccumulation(std::atomic<UInt64>& ticks, std::atomic<UInt64>& hits,
                        const Fmt<double, double, UInt64>& format, bool doReport);
