// The encodings and lines of ini files. IniFile.h describes the format.
#pragma once

#include "Platform/Base/Types.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/Files.h"

#include <span>
#include <string_view>

namespace platform::ini {

enum class Encoding { Bytes, Utf16, Utf16Swapped };

struct Beginning {
    Encoding encoding;
    std::string_view mark; // the byte-order mark, or empty
};
Beginning beginningOf(std::string_view content);

// The size without zeros and half a character at the end, which is what a crash of the system leaves there.
std::size_t soundSize(std::string_view text, Encoding encoding);

void swapBytes(std::span<char> units);

struct Line {
    enum class Kind { Nothing, Heading, Entry };
    Kind kind = Kind::Nothing;
    std::u16string_view name, value; // in the parsed text, without the blanks around them
};
// A line with a null character is damaged: an entry counts as nothing, a heading as one without a name.
Line parseLine(std::u16string_view text);

std::u16string_view withoutQuotes(std::u16string_view value);

// Appends the file to a string or vector of `char`. Returns false with the last error set.
template <class Bytes> BOOL readWhole(const TCHAR* path, Bytes& content) {
    constexpr DWORD step = 65536;
    CFileException error;
    CFile file;
    if (!file.Open(path, CFile::modeRead | CFile::shareDenyNone, &error)) {
        SetLastError(DWORD(error.m_lOsError));
        return false;
    }
    for (DWORD count = 1; count > 0;) {
        const std::size_t size = content.size();
        content.resize(size + step);
        if (!ReadFile(file.m_hFile, content.data() + size, step, &count)) return false;
        content.resize(size + count);
    }
    return true;
}

} // namespace platform::ini
