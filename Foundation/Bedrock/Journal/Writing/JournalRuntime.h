// One stopwatch and one reading of memory, for the scripts of journals. Both run from the library's start on.
// The arguments say nothing: there is one of each.
#pragma once

#include "Platform/Base/Types.h"

namespace JournalRuntime {

void startTimer(int);
void stopTimer(int);
double readTimer(int); // seconds from the start to the last stop

void startVmSample(int);
void stopVmSample(int);
LONG readVmDelta(int); // KB

} // namespace JournalRuntime
