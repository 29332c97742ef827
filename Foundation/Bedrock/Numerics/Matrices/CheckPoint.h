// The callback through which a caller interrupts a long computation. The computation calls it between its
// steps and returns any result but Success at once, leaving its outputs as far as they got. It may be null.
// It may itself solve other systems.
#pragma once

#include "Bedrock/Core/Containers/Closure.h"
#include "Bedrock/Core/Values/Err.h"

using CheckPoint = vmk::Closure0<Err>;

inline Err passCheckPoint(const CheckPoint* checkPoint) {
    return checkPoint ? (*checkPoint)() : Err::Success;
}
