// What the streams do in their destructors, which no exception may leave.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/IgnoreFailure.h"

namespace StreamFailure {

// Runs a close that the stream's user left to the destructor: a failure becomes a warning. Returns whether it
// succeeded.
template <class Operation> bool closeInDestructor(const char* streamClass, Operation close) {
    if (ignoreFailure(close)) return true;
    ignoreFailure(
        [&] { dbgWarn(formatText("%s failed to close its file while being destroyed", streamClass)); });
    return false;
}

} // namespace StreamFailure
