// Notes in the journal when the memory of the process or of the machine has changed by 10 MB or more.
#pragma once

namespace SysUtil {

// Cheap enough for every event; does nothing on other threads than the main thread. `force` writes the line
// also when little has changed.
void checkMemoryDeltas(bool force);

} // namespace SysUtil

void dumpUserActionData();

// The number of the user's actions, which each line names.
void incrementUserActionCounter();
int getUserActionCounter();
