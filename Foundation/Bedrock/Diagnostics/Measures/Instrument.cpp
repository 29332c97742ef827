/*
 * Converts the platform's process times and the current time to 64-bit tick counts. The process
 * times pass through local FILETIMEs and reach the caller's variables only after the query has
 * succeeded.
 */
#include "Bedrock/Diagnostics/Measures/Instrument.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/System/System.h"
#include "Platform/Values/Calendar.h"

bool Instrument::getProcessTimes(Int64* creation, Int64* exit, Int64* kernel, Int64* user) {
    FILETIME times[4];
    if (!GetProcessTimes(&times[0], &times[1], &times[2], &times[3])) {
        dbgWarn("GetProcessTimes failure");
        return false;
    }
    *creation = platform::ticksOf(times[0]);
    *exit = platform::ticksOf(times[1]);
    *kernel = platform::ticksOf(times[2]);
    *user = platform::ticksOf(times[3]);
    return true;
}

Int64 Instrument::getSystemTime() { return platform::currentTime(); }
