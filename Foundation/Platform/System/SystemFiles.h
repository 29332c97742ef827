// Reads the small text files in which the system reports its figures; most are generated when they are read.
// Uses plain system calls, since a crash may have damaged the C library's list of open files.
#pragma once

#include "Platform/Files/Descriptor.h"

#include <fcntl.h>
#include <string>

namespace platform {

inline std::string contentOf(const std::string& path) {
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    std::string content;
    char block[4096];
    for (ssize_t count; (count = read(file.get(), block, sizeof block)) > 0;)
        content.append(block, std::size_t(count));
    return content;
}

} // namespace platform
