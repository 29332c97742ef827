/*
 * Keeps one starting sample and one finished result for each measurement in variables that callers
 * share. Starting replaces the sample, stopping compares it with a fresh one, and reading returns
 * the stored result, zero before the first stop.
 */
#include "Bedrock/Journal/Writing/JournalRuntime.h"

#include "Bedrock/Diagnostics/Measures/Samples.h"

namespace {

ClockSample g_timerStart;
double g_elapsed = 0;
VirtualMemorySample g_memoryStart;
LONG g_memoryChange = 0;

} // namespace

void JournalRuntime::startTimer(int) { g_timerStart.sampleNow(); }
void JournalRuntime::stopTimer(int) { g_elapsed = g_timerStart.measureElapsed(ClockSample()); }
double JournalRuntime::readTimer(int) { return g_elapsed; }

void JournalRuntime::startVmSample(int) { g_memoryStart.sampleNow(); }
void JournalRuntime::stopVmSample(int) {
    g_memoryChange = g_memoryStart.measureVmChange(VirtualMemorySample());
}
LONG JournalRuntime::readVmDelta(int) { return g_memoryChange; }
