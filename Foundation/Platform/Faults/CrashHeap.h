// Memory for the time in which a crash is handled. The fault may have hit inside malloc, whose lock the
// thread then holds, and damaged lists are often what the crash is about. While a scope lives, all threads
// allocate from elsewhere and leave alone what came from malloc: the handling needs their locks, and may go
// on on the main thread.
#pragma once

namespace platform {

class CrashHeapScope {
public:
    CrashHeapScope();
    ~CrashHeapScope();
    CrashHeapScope(const CrashHeapScope&) = delete;
    CrashHeapScope& operator=(const CrashHeapScope&) = delete;
};

// Where that memory begins: a dump leaves it out. Null before the first crash.
const void* crashHeap();

} // namespace platform
