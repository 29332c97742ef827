// What the streams do where an exception may not leave: in destructors, and in Abort.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/Exceptions.h"

namespace StreamFailure {

// Runs the operation and drops whatever it throws. Returns whether it succeeded.
template <class Operation> bool ignore(Operation operation) {
    try {
        operation();
        return true;
    } catch (CException* failure) {
        const OwnedException owned(failure);
    } catch (...) {
    }
    return false;
}

// The same for a close that the stream's user left to the destructor: a failure becomes a warning.
template <class Operation> bool closeInDestructor(const char* streamClass, Operation close) {
    if (ignore(close)) return true;
    ignore([&] { dbgWarn(formatText("%s failed to close its file while being destroyed", streamClass)); });
    return false;
}

} // namespace StreamFailure
