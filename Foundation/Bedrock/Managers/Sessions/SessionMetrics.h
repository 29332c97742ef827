// How many sessions the user has started, closed and lost to crashes, and how long they ran. The figures are
// kept between sessions for crash reports. Only the application itself is counted; in other programs these
// functions return 0 or false and store nothing.
#pragma once

#include "Platform/Base/Types.h"

class AString;

namespace SessionMetrics {

bool& areMetricsNeeded(); // set while the library is loaded
bool isSessionOver();

void onStartedSession();
void onClosedSession(); // counts once
void onCrashedSession();
void recordUptimes(); // adds this session's times once

// Counts by name: "SessionStart", "CleanClose", and "Count" for crashes.
int incrementMetricCount(const AString& name);
int getMetricCount(const AString& name);

// Sums over all sessions in steps of 100 ns: of processor time and of time on the clock. What was never
// stored leaves its output alone, here and below.
bool getUptimes(Int64& processor, Int64& calendar);
void getCrashStatistics(int* crashes, Int64* processor, Int64* calendar);

// For the crash report, as decimal numbers. `calendar` is the time of this session alone.
bool getSessionCountStrings(AString* started, AString* closed, AString* calendar);
bool getUptimeValueStrings(AString* processor, AString* calendar);

} // namespace SessionMetrics
