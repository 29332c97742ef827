#pragma once

#include <cstdint>
#include <sys/resource.h>

// The most memory that this process has had resident so far.
inline std::int64_t peakMemoryKB() {
    rusage usage = {};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}
