// A line of source code. As a default argument it names the caller's line:
//
//     void report(const char* message, SourcePlace place = SourcePlace::current());
#pragma once

#include "Platform/Base/Text.h"

struct SourcePlace {
    static constexpr SourcePlace current(const char* path = __builtin_FILE(), int line = __builtin_LINE()) {
        return {path, line};
    }

    // The file's name without folders and extension, as diagnostics show it.
    CString unit() const;

    const char* path;
    int line;
};
