// Measures how many times per second something happens, such as a check for the user's cancel. Any thread may
// call `sampleNow`; one thread calls `measureNow` periodically.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Measures/Samples.h"

#include <atomic>

class MeasureSampleRate {
public:
    explicit MeasureSampleRate(const AString& name) : m_name(name) {}

    void sampleNow() { m_events.fetch_add(1, std::memory_order_relaxed); }
    bool hasSamples() const { return m_events != 0; }

    // Reports the rate and starts anew, once more than a second has passed since the start.
    void measureNow();
    // Counts the rate as too low, nominal or too high in the log summary.
    void report(double rate) const;

private:
    AString m_name;
    ClockSample m_start;
    std::atomic<UInt64> m_events = 0;
};
