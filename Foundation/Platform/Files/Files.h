// Files by handle: open, read, write, lock. For most callers CFile is more convenient; come here for sharing
// modes, requests at an offset, and files that vanish when they are closed.
//
// Files without the owner's write bit cannot be opened for writing, not even by the superuser. A sharing mode
// holds against other openers in this and other processes, with two exceptions for openers that deny nothing,
// as
// `_wfopen` does: they can always read, and they can write to, but not empty, a file that only readers hold.
// A file that is open with reading or writing denied cannot be deleted, moved or replaced, and can be copied
// only if it is open for reading and shared with readers: the attempt fails with ERROR_SHARING_VIOLATION.
#pragma once

#include "Platform/Base/Text.h"
#include "Platform/Threads/Handles.h"

#include <cstdio>

enum : DWORD {
    GENERIC_READ = 0x80000000,
    GENERIC_WRITE = 0x40000000,

    FILE_SHARE_READ = 1,
    FILE_SHARE_WRITE = 2,
    FILE_SHARE_DELETE = 4,

    CREATE_NEW = 1,
    CREATE_ALWAYS = 2,
    OPEN_EXISTING = 3,
    OPEN_ALWAYS = 4,
    TRUNCATE_EXISTING = 5,

    FILE_ATTRIBUTE_READONLY = 0x01,
    FILE_ATTRIBUTE_DIRECTORY = 0x10,
    FILE_ATTRIBUTE_NORMAL = 0x80,
    FILE_ATTRIBUTE_TEMPORARY = 0x100,

    FILE_FLAG_WRITE_THROUGH = 0x80000000,
    FILE_FLAG_OVERLAPPED = 0x40000000,
    FILE_FLAG_NO_BUFFERING = 0x20000000,
    FILE_FLAG_RANDOM_ACCESS = 0x10000000,
    FILE_FLAG_SEQUENTIAL_SCAN = 0x08000000,
    // The name is gone at once, so that nothing stays however the process ends. See pathWhileOpen.
    FILE_FLAG_DELETE_ON_CLOSE = 0x04000000,

    FILE_BEGIN = 0,
    FILE_CURRENT = 1,
    FILE_END = 2,
};

// A request at an explicit offset. It completes before the call returns; GetOverlappedResult returns its
// outcome.
struct OVERLAPPED {
    DWORD error = ERROR_SUCCESS;
    DWORD transferred = 0;
    UInt64 offset = 0;
    HANDLE hEvent = nullptr; // set when the request is done
};

// INVALID_HANDLE_VALUE, with the last error set, on failure. After CREATE_ALWAYS and OPEN_ALWAYS the last
// error is ERROR_ALREADY_EXISTS when the file was there before.
HANDLE CreateFileW(const TCHAR* path, DWORD access, DWORD sharing, DWORD disposition,
                   DWORD attributesAndFlags = FILE_ATTRIBUTE_NORMAL);

// A read stops early only at the end of the file, which is not an error. A write that does not fit fails, and
// sets `written` to the bytes that were stored.
BOOL ReadFile(HANDLE file, void* buffer, DWORD count, DWORD* read);
BOOL WriteFile(HANDLE file, const void* data, DWORD count, DWORD* written);

// These leave the file's position alone. A read that begins at the end of the file fails with
// ERROR_HANDLE_EOF.
BOOL ReadFile(HANDLE file, void* buffer, DWORD count, OVERLAPPED& request);
BOOL WriteFile(HANDLE file, const void* data, DWORD count, OVERLAPPED& request);
BOOL GetOverlappedResult(const OVERLAPPED& request, DWORD* transferred);
inline BOOL CancelIo(HANDLE) { return true; } // no request is ever pending

BOOL SetFilePointerEx(HANDLE file, Int64 distance, Int64* position, DWORD from);
BOOL SetEndOfFile(HANDLE file); // at the current position
BOOL GetFileSizeEx(HANDLE file, Int64* size);
BOOL FlushFileBuffers(HANDLE file);
BOOL LockFile(HANDLE file, UInt64 offset, UInt64 count);
BOOL UnlockFile(HANDLE file, UInt64 offset, UInt64 count);

// Each pointer may be null.
BOOL GetFileTime(HANDLE file, FILETIME* created, FILETIME* read, FILETIME* written);
BOOL SetFileTime(HANDLE file, const FILETIME* created, const FILETIME* read, const FILETIME* written);

FILE* _wfopen(const TCHAR* path, const TCHAR* mode);

namespace platform {

int descriptorOf(HANDLE file); // -1 for a handle that is no file's

// Returns a second handle with the same position and sharing mode, which ends with the last of them. On
// failure it returns INVALID_HANDLE_VALUE, with the last error set.
HANDLE duplicateFile(HANDLE file);

// A path by which the user's processes can open the file as long as this handle is open, even if it has no
// name.
CString pathWhileOpen(HANDLE file);

} // namespace platform
