// An ini file (see IniFile.h) that holds keys or passwords. It is only read, and leaves no copy of its text
// in freed memory.
#pragma once

#include "Platform/Base/Types.h"
#include "Platform/Base/WipingAllocator.h"

#include <string_view>

class SecretIniFile {
public:
    // Returns false, with the last error set, when the file cannot be read; the object is then empty.
    BOOL read(const TCHAR* path);

    // Returns the first value of the name without enclosing quotes, or an empty view. The view is valid until
    // the object is read again or destroyed.
    std::u16string_view find(const TCHAR* section, const TCHAR* name) const;

private:
    platform::WipedVector<TCHAR> m_text;
};
