// Windows of a file in memory. A window stays valid after its file is closed or has grown.
//
// Touching a byte beyond the end of the file ends the process with SIGBUS, and so does writing to a part that
// has no disk space yet when the disk is full. So grow a file with `allocateFile`, never with SetEndOfFile,
// and check offsets against its length.
#pragma once

#include "Platform/Base/Types.h"

enum class FileMapAccess {
    Write, // changes go to the file
    Copy,  // changes stay in this window; the file need not be writable
};

// Maps `size` bytes from `offset`, a multiple of the allocation granularity. With a `place`, the window
// starts there or the call fails. Returns null, with the last error set, on failure.
void* MapViewOfFileEx(HANDLE file, FileMapAccess access, UInt64 offset, std::size_t size,
                      void* place = nullptr);
BOOL UnmapViewOfFile(void* window, std::size_t size);

namespace platform {

// Grows the file to at least `length` with zeros, and reserves disk space for them. On failure it sets the
// last error and leaves the file as it was.
BOOL allocateFile(HANDLE file, UInt64 length);

} // namespace platform
