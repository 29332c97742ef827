// Reads the small text files in which the system reports its figures; most are generated when they are read.
#pragma once

#include <fstream>
#include <string>

namespace platform {

inline std::string contentOf(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    std::string content;
    for (char block[4096]; file.read(block, sizeof block), file.gcount() > 0;)
        content.append(block, std::size_t(file.gcount()));
    return content;
}

} // namespace platform
