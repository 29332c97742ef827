/*
 * Turns the events counted since the last report into a rate per second and files it.
 */
#include "Bedrock/Diagnostics/Measures/MeasureSampleRate.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Platform/Threads/Threads.h"

void MeasureSampleRate::measureNow() {
    const ClockSample now;
    const double seconds = m_start.measureElapsed(now);
    if (seconds <= 1.0) return;
    // Reads and clears in one step, so that an event from another thread falls into this period or
    // the next.
    report(double(m_events.exchange(0)) / seconds);
    m_start = now;
}

void MeasureSampleRate::report(double rate) const {
    ++(rate < 0.25 ? _countTooLow() : rate > 10000.0 ? _countTooHigh() : _countNominal());
    if (DebugModes::MeasureSampleRate.isSet())
        FYI::fyiComment(AString().format("[thread=%08x] \"%s\" %5.5f", GetCurrentThreadId(), m_name, rate),
                        true);
}
