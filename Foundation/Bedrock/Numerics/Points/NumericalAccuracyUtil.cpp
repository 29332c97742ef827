/*
 * Snaps a unit direction to nearby special ones. Each axis is handled in turn on the result of the
 * previous one: a tiny component becomes zero, then the angle from that axis is rounded to a
 * multiple of the mode's step. The public functions differ only in how they choose the mode and
 * return the result.
 */
#include "Bedrock/Numerics/Points/NumericalAccuracyUtil.h"

#include "Bedrock/Geometry/Vectors/LinesAndPlanes.h"
#include "Bedrock/Geometry/Vectors/VecUtil.h"
#include "Bedrock/Geometry/Vectors/XYZ.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"

namespace NumericalAccuracyUtil {
namespace {

// Both values are in radians where they apply to angles. A miss up to `zeroTolerance` is left
// alone.
struct Mode {
    double zeroTolerance;
    double stepAngle;
};
constexpr Mode coarse = {.zeroTolerance = 1e-9, .stepAngle = 0.7853981633974475};
constexpr Mode fine = {.zeroTolerance = 1e-11, .stepAngle = 0.08726646259971639};
constexpr double angleTolerance = 0.0034906585039886557;

// Snaps the angle from axis `k` to the direction, about the next axis. Returns whether it did.
bool snapAngle(XYZ& direction, int k, const Mode& mode) {
    XYZ from, about;
    from[k] = 1;
    about[(k + 1) % 3] = 1;
    const double angle = vecAngle(from, direction, about);
    // `miss` is the signed distance to the nearest step. In coarse mode 45.1 degrees misses by 0.1
    // and is turned to 45, while 45.3 misses by 0.3 and stays.
    const double miss = putInRange(angle, 0, mode.stepAngle);
    if (!(std::fabs(miss) > mode.zeroTolerance && std::fabs(miss) < angleTolerance)) return false;

    rotatePtAboutAxis(XYZ(direction), about, XYZ(), miss, direction);
    const double snapped = vecAngle(from, direction, about);
    // Adding the miss back must give the old angle, up to a full turn. A mismatch is only logged;
    // the turned direction is kept.
    const double undone = snapped + miss;
    if (!almostEqual(undone, angle) && !almostEqual(undone + TwoPi, angle) &&
        !almostEqual(undone - TwoPi, angle))
        dbgOut(ADumpContext::Debugger | ADumpContext::Journal)
            .printf("AVD_INACC something is wrong: Inaccuracy found: %d old %g, new %g, testangle %g\n", k,
                    angle, snapped, miss);
    return true;
}

bool adjustDirection(XYZ& direction, const Mode& mode) {
    bool changed = false;
    for (int k = 0; k < 3; ++k) {
        if (std::fabs(direction[k]) <= mode.zeroTolerance) continue;
        if (std::fabs(direction[k]) < std::tan(angleTolerance)) {
            direction[k] = 0;
            vecUnit(direction, direction);
            changed = true;
        }
        changed |= snapAngle(direction, k, mode);
    }
    return changed;
}

} // namespace

void fixInaccurateDirection(double dir[3]) { isDirectionInaccurate(dir, /*bCoarseMode=*/true, dir); }

bool isDirectionInaccurate(const double dir[3], bool bCoarseMode, double fixedDir[3]) {
    // Working on a copy lets `fixedDir` be the same array as `dir`.
    XYZ direction(dir);
    const bool changed = direction.isFinite() && adjustDirection(direction, bCoarseMode ? coarse : fine);
    direction.copyTo(fixedDir);
    return changed;
}

} // namespace NumericalAccuracyUtil
