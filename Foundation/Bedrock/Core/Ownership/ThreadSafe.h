// A value beside the lock that guards it: whoever uses the value holds a `CSingleLock` on the lock.
#pragma once

#include "Platform/Threads/Threads.h"

template <class T> struct ThreadSafe {
    CCriticalSection lock;
    T value{};
};
