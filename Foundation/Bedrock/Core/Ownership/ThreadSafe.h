// A value with the lock that guards it. Hold a `CSingleLock` on `lock` while using `value`.
#pragma once

#include "Platform/Threads/Threads.h"

template <class T> struct ThreadSafe {
    CCriticalSection lock;
    T value{};
};
