// As long as it lives, this process gets only that many more bytes. Not for the sanitizers: they need the
// whole address space.
#pragma once

#include <fstream>
#include <sys/resource.h>
#include <unistd.h>

class ScarceMemory {
public:
    explicit ScarceMemory(rlim_t bytes) {
        getrlimit(RLIMIT_AS, &m_before);
        rlim_t pages = 0;
        std::ifstream("/proc/self/statm") >> pages;
        const rlimit limit = {pages * rlim_t(getpagesize()) + bytes, m_before.rlim_max};
        setrlimit(RLIMIT_AS, &limit);
    }
    ~ScarceMemory() { setrlimit(RLIMIT_AS, &m_before); }
    ScarceMemory(const ScarceMemory&) = delete;
    ScarceMemory& operator=(const ScarceMemory&) = delete;

private:
    rlimit m_before = {};
};
