// The name of a file that must not outlive its owner, nor the process, however that ends short of being killed.
#pragma once

#include <string>

namespace platform {

class TemporaryName {
public:
    explicit TemporaryName(const std::string& nativePath);
    ~TemporaryName(); // removes the name; whoever has the file open can go on using it
    TemporaryName(const TemporaryName&) = delete;
    TemporaryName& operator=(const TemporaryName&) = delete;

    // Removes all names of this process, which is about to end. Safe in a signal handler.
    static void removeAll();

    struct Slot;

private:
    Slot* m_slot;
};

} // namespace platform
