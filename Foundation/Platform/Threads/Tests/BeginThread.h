// Runs a callable on a thread of its own.
#pragma once

#include "Platform/Threads/Threads.h"

#include <functional>

inline platform::OwnedHandle beginThread(std::function<UINT()> body) {
    return AfxBeginThread(
        [](void* argument) -> UINT {
            const std::unique_ptr<std::function<UINT()>> call(static_cast<std::function<UINT()>*>(argument));
            return (*call)();
        },
        new std::function<UINT()>(std::move(body)));
}
