// Repairs unit directions that miss a special one by less than 0.2 degrees, as rounding errors leave them: a
// component that is nearly zero, or an angle about a coordinate axis that is nearly a multiple of a step. The
// step is 45 degrees in coarse mode, where a miss below 1e-9 counts as exact, and otherwise 5 degrees with
// 1e-11.
#pragma once

namespace NumericalAccuracyUtil {

void fixInaccurateDirection(double dir[3]); // in coarse mode
// `fixedDir`, if given, receives the direction, repaired or not. It may be `dir`.
bool isDirectionInaccurate(const double dir[3], bool bCoarseMode, double fixedDir[3]);

} // namespace NumericalAccuracyUtil
