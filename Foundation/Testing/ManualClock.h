// Replaces the steady clock with one that moves only when the test says so. It starts at zero.
#pragma once

#include "Platform/Values/Calendar.h"

#include <atomic>

inline std::atomic<Int64> g_manualTime = 0;

inline void useManualClock() {
    platform::steadyTime = [] { return g_manualTime.load(); };
}

inline void letPass(double seconds) { g_manualTime += Int64(seconds * platform::ticksPerSecond); }
