/*
 * Empties a pair of shared counters by atomic exchange, whether or not they are reported, and
 * gives 0 as the average of no hits.
 */
#include "Bedrock/Tasks/Timing/TimeAccumulator.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"

void reportAccumulation(std::atomic<UInt64>& ticks, std::atomic<UInt64>& hits,
                        const Fmt<double, double, UInt64>& format, bool doReport) {
    const double seconds = ticksToSeconds(Int64(ticks.exchange(0)));
    const UInt64 count = hits.exchange(0);
    if (doReport)
        FYI::fyiComment(AString().format(format, seconds, count ? seconds / double(count) : 0.0, count));
}
