// What exists on disk: attributes, copies, moves, folders, searches, free space.
#pragma once

#include "Platform/Base/Text.h"
#include "Platform/Files/Files.h"

inline constexpr DWORD INVALID_FILE_ATTRIBUTES = ~DWORD(0);

DWORD GetFileAttributesW(const TCHAR* path);
BOOL SetFileAttributesW(const TCHAR* path, DWORD attributes); // only "read-only" is kept

// What replaces a file is on disk before it takes the name, so that a power cut leaves the old or the new
// content. A target with a path of MAX_PATH characters or more is refused, a source is not.

// The copy appears whole or not at all, with the time and attributes of the source. Where it replaces a file,
// the same people may read and write it as before. A new one has the source's access control list, unless its
// folder gives one to new files.
BOOL CopyFileW(const TCHAR* from, const TCHAR* to, BOOL failIfExists);
// Refuses an existing target. A file may move to another volume, a folder not.
BOOL MoveFileW(const TCHAR* from, const TCHAR* to);
inline constexpr DWORD MOVEFILE_REPLACE_EXISTING = 1;
BOOL MoveFileExW(const TCHAR* from, const TCHAR* to, DWORD flags);
BOOL DeleteFileW(const TCHAR* path); // refuses read-only files, also for the superuser
BOOL CreateDirectoryW(const TCHAR* path);
BOOL RemoveDirectoryW(const TCHAR* path);

struct WIN32_FIND_DATAW {
    DWORD dwFileAttributes;
    FILETIME ftCreationTime, ftLastAccessTime, ftLastWriteTime;
    DWORD nFileSizeHigh, nFileSizeLow;
    TCHAR cFileName[260];
};

// Walks the entries that match folder\pattern: "." and ".." first, then by name, whatever the case. '*'
// stands for any text, '?' for one character, "*.*" for every name. INVALID_HANDLE_VALUE when there is none;
// end with FindClose. Names that contain a backslash are left out.
HANDLE FindFirstFileW(const TCHAR* pattern, WIN32_FIND_DATAW* found);
BOOL FindNextFileW(HANDLE search, WIN32_FIND_DATAW* found);
BOOL FindClose(HANDLE search);

// Bytes of the volume that holds the folder; each pointer may be null.
BOOL GetDiskFreeSpaceExW(const TCHAR* folder, UInt64* available, UInt64* total, UInt64* free);

namespace platform {

// "FAT32" where files end at 4 GiB, else "NTFS": all that callers ask the name for.
CString fileSystemName(const TCHAR* folder);

// Returns a number that identifies the disk of a path, which may be still to be made, or -1 if it is on no
// disk (a network folder).
int diskNumber(const TCHAR* path);

// Restricts a file or folder to its owner, like the content of a user's profile.
void makePrivate(const TCHAR* path);

} // namespace platform
