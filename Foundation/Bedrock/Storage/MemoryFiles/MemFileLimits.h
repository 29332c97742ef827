// Figures of the machine that shape memory files. Each is read once.
#pragma once

#include "Platform/System/System.h"

namespace MemFileLimits {

const MEMORYSTATUSEX& getMemoryStats();
// The size of one chunk of a ChunkyMemFile; a power of two.
UINT granularity();
// A contiguous buffer stays below this size: 1 MiB, or less on a machine with less memory.
UInt64 switchOverThreshold();

} // namespace MemFileLimits
