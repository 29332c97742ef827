#pragma once

#include <cstdint>
#include <sys/resource.h>

// The most memory that this process has had resident so far. 0 under the thread sanitizer, which keeps a
// history of every byte.
inline std::int64_t peakMemoryKB() {
#ifdef __SANITIZE_THREAD__
    return 0;
#else
    rusage usage = {};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
#endif
}
