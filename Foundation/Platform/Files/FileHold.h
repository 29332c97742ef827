// Keeps openers away from a file while it is deleted, moved, replaced, emptied or copied, and is refused when
// the file is open with a sharing mode that forbids this (see Files.h). Whoever has such a file open would
// otherwise write on into a file that no longer has a name.
#pragma once

#include "Platform/Files/Descriptor.h"
#include "Platform/Files/FileLock.h"

#include <string>

namespace platform {

class FileHold {
public:
    enum class Purpose {
        Read,   // follows a link, and shares the file with readers
        Empty,  // follows a link, and shares the file with nobody
        Remove, // takes the name itself
    };

    // Takes a native path. What is missing or is no regular file needs no hold, and is not refused.
    FileHold(const std::string& path, Purpose purpose);

    // False, with errno set to EWOULDBLOCK, when refused.
    explicit operator bool() const { return !m_file || m_lock; }

private:
    const Descriptor m_file;
    const FileLock m_lock;
};

} // namespace platform
