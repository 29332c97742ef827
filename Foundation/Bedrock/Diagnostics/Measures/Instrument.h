// Times of this process and of the world, in 100 ns steps; points in time count from 1601, UTC.
#pragma once

#include "Platform/Base/Types.h"

namespace Instrument {

// Warns and leaves the values alone when the system does not tell.
bool getProcessTimes(Int64* creation, Int64* exit, Int64* kernel, Int64* user);
Int64 getSystemTime();

} // namespace Instrument
