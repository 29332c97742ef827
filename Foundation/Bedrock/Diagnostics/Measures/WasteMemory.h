// For tests that must run short of memory.
#pragma once

#include "Platform/Base/Types.h"

// Occupies that much physical memory for the rest of the process. Stops with a warning when the system
// refuses; what was allocated by then is kept.
void wastePhysicalMemory(UInt64 megabytes);
