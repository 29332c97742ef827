// One stopwatch and one memory reading for journal scripts. Both run from the library's start. The arguments
// are ignored.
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
