// The content of a text file as 8-bit text, with LF where the file has CR LF.
#pragma once

#include "Bedrock/Storage/Files/FileUtil.h"

#include <optional>
#include <string>

class FileUtil::FileInMemory {
public:
    static constexpr UInt64 LargestFile = 30'000'000;

    explicit FileInMemory(const AString& path); // throws CFileException*
    FileInMemory(const FileInMemory&) = delete;
    FileInMemory& operator=(const FileInMemory&) = delete;

    // Zero-terminated; null when the file is too large.
    const char* contents() const { return m_contents ? m_contents->c_str() : nullptr; }
    std::size_t size() const { return m_contents ? m_contents->size() : 0; }

private:
    std::optional<std::string> m_contents;
};
