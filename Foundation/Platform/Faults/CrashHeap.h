// Memory for the thread that handles a crash. The fault may have hit inside malloc, whose lock that thread
// then holds, and damaged lists are often what the crash is about: while a scope lives, its thread allocates
// from elsewhere, and leaves alone what came from malloc.
#pragma once

namespace platform {

class CrashHeapScope {
public:
    CrashHeapScope();
    ~CrashHeapScope();
    CrashHeapScope(const CrashHeapScope&) = delete;
    CrashHeapScope& operator=(const CrashHeapScope&) = delete;

private:
    bool m_isUser = false; // one thread at a time
};

// Where that memory begins: a dump leaves it out. Null before the first crash.
const void* crashHeap();

} // namespace platform
