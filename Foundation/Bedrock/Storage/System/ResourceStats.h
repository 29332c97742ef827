// How many graphics objects and windows the process has, of the 10,000 that it may have of each.
#pragma once

#include "Bedrock/Core/Values/Err.h"

namespace SysUtil {

// Writes the counts into the journal. Returns AlreadyRunning when it is called from within the counting.
Err fyiGUIResourceStats();
// Gives each count as a fraction of the capacity, or 1 when it fails. Each output may be null.
Err getGDIAndUserObjectUsagesOverCapacity(double* gdi, double* user);

} // namespace SysUtil
