// For places that no exception may leave: destructors, cleanup after another failure, functions that return
// false.
#pragma once

#include "Platform/Base/Exceptions.h"

// Runs the operation and drops whatever it throws; a CException* is freed. Returns whether the operation ran
// to its end. Its own result is discarded.
template <class Operation> bool ignoreFailure(const Operation& operation) {
    try {
        operation();
        return true;
    } catch (CException* failure) {
        const OwnedException owned(failure);
    } catch (...) {}
    return false;
}
