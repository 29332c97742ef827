#pragma once

#include "Platform/Files/CFile.h"

// Reads from a file that may deliver in pieces. Returns fewer than `count` bytes only at the end of the file.
inline UINT readFully(CFile& file, BYTE* target, UINT count) {
    UINT done = 0;
    while (done < count) {
        const UINT arrived = file.Read(target + done, count - done);
        if (arrived == 0) break;
        done += arrived;
    }
    return done;
}
