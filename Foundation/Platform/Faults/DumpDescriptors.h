// File descriptors that are kept for writing a dump: that a process has used up all others may be what the
// crash is about.
#pragma once

namespace platform {

// Lets them go for its lifetime.
class DumpDescriptors {
public:
    static void keep();
    DumpDescriptors();
    ~DumpDescriptors();
    DumpDescriptors(const DumpDescriptors&) = delete;
    DumpDescriptors& operator=(const DumpDescriptors&) = delete;
};

} // namespace platform
