// Functions that fail, for tests of what happens then. Sanitizers leave them alone.
#pragma once

#define FAILS [[gnu::noinline, gnu::no_sanitize("address", "undefined")]] inline

inline volatile int g_zero = 0;

FAILS void readNull() { g_zero = *static_cast<volatile int*>(nullptr); }
FAILS void writeToNull() {
    *static_cast<volatile int*>(nullptr) = 1;
    asm volatile("");
}
FAILS void divideByZero() { g_zero = 1 / g_zero; }
FAILS void divideFloatByZero() {
    volatile double zero = 0;
    zero = 1 / zero;
}
FAILS void callNull() {
    reinterpret_cast<void (*)()>(g_zero)();
    asm volatile("");
}
FAILS void overwriteStack() {
    const auto frame = static_cast<volatile char*>(__builtin_frame_address(0));
    for (int i = 0; i < 256; ++i) frame[i] = 'x';
}
FAILS int sink(int depth) {
    volatile char frame[4096];
    frame[depth % 4096] = char(depth);
    return depth < 0 ? 0 : sink(depth + 1) + frame[0];
}
FAILS void overflowStack() { g_zero = sink(0); }

#undef FAILS

// The thread sanitizer runs fault handlers within its own frames: no exception leaves them, and a fault of
// their own is the end.
#ifdef __SANITIZE_THREAD__
#define SKIP_UNDER_TSAN() GTEST_SKIP() << "the sanitizer stands round fault handlers"
#else
#define SKIP_UNDER_TSAN() static_cast<void>(0)
#endif
