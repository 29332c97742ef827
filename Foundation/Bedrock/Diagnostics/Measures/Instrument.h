// Process and wall-clock times, in units of 100 ns; points in time count from 1601, UTC.
#pragma once

#include "Platform/Base/Types.h"

namespace Instrument {

// On failure warns, returns false and leaves the outputs unchanged.
bool getProcessTimes(Int64* creation, Int64* exit, Int64* kernel, Int64* user);
Int64 getSystemTime();

} // namespace Instrument
