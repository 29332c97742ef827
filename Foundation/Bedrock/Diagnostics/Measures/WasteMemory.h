// For tests that must run short of memory.
#pragma once

#include "Platform/Base/Types.h"

// Takes that much physical memory from the machine for as long as the process lives. Ends early, with a
// warning, when the system refuses; what was taken by then stays taken.
void wastePhysicalMemory(UInt64 megabytes);
