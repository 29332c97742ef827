// Counts how many scopes of one kind the calling thread is in. `Kind::s_warning` is reported, as a warning of
// the line `Kind::s_place`, when a thread leaves more scopes than it entered; its count then stays negative
// until it has entered as many.
#pragma once

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Platform/Base/SourcePlace.h"

void warnOfNegativeDepth(const char* warning, SourcePlace place);

template <class Kind> class ThreadDepth {
public:
    ThreadDepth() { ++count(); }
    ThreadDepth(const ThreadDepth&) = delete;
    ThreadDepth& operator=(const ThreadDepth&) = delete;
    ~ThreadDepth() {
        if (--count() < 0) warnOfNegativeDepth(Kind::s_warning, Kind::s_place);
    }
    static int ofThisThread() { return count(); }

private:
    struct Count {
        int value = 0;
    };
    static int& count() { return ThreadLocal<Count>::ofThisThread().value; }
};
