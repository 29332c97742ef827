// Readings of the clock and of this process's memory, taken now and compared with later ones.
//
//     const ClockSample start;
//     import(model);
//     const double seconds = start.measureElapsed(ClockSample());
#pragma once

#include "Platform/Values/Calendar.h"

inline double ticksToSeconds(Int64 ticks) { return double(ticks) / platform::ticksPerSecond; }

class ClockSample {
public:
    ClockSample() { sampleNow(); }

    void sampleNow() { m_isAvailable = QueryPerformanceCounter(&m_ticks); }
    bool clockAvailable() const { return m_isAvailable; }
    double measureElapsed(const ClockSample& later) const {
        return m_isAvailable ? ticksToSeconds(later.m_ticks - m_ticks) : 0;
    }

    // Ticks between two samples less than 214 seconds apart; 0 when the time between them is longer or
    // negative.
    friend LONG operator-(const ClockSample& later, const ClockSample& earlier) {
        const LONG ticks = LONG(DWORD(later.m_ticks) - DWORD(earlier.m_ticks));
        return ticks > 0 ? ticks : 0;
    }

private:
    Int64 m_ticks = 0;
    bool m_isAvailable = false;
};

class VirtualMemorySample {
public:
    VirtualMemorySample() { sampleNow(); }

    void sampleNow();
    bool virtualMemoryAvailable() const { return m_isAvailable; }
    LONG measureVmChange(const VirtualMemorySample& later) const { // in KB
        return m_isAvailable ? LONG(later.m_usage - m_usage) : 0;
    }

private:
    Int64 m_usage = 0; // in KB
    bool m_isAvailable = false;
};
