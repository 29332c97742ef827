// Paths in memory have the form C:\folder\file, where C: is the root of the file system. Everything in this
// library that takes a path also takes C:/folder, \folder, /folder and \\?\C:\folder; other drives and
// \\server\… name nothing. Call toNative to pass a path to a library that opens files itself, and fromNative
// for a path that such a library returns.
#pragma once

#include "Platform/Base/Text.h"

#include <string>

inline constexpr int MAX_PATH = 260; // with the terminating zero

namespace platform {

// An existing path is found in any letter case; of one that does not exist yet, the folders that do. Empty
// for a path that can name nothing, which every system call refuses as not found.
std::string toNative(const TCHAR* path);

CString fromNative(const std::string& path);

// Returns the error code for errno after a call on a native path failed. It distinguishes a missing folder
// from a missing file.
DWORD errorOfPath(const std::string& path);

} // namespace platform

// With drive and without "." and "..", whether or not it exists. Empty, with the last error set, for an empty
// path.
CString GetFullPathNameW(const TCHAR* path);

CString GetCurrentDirectoryW();
BOOL SetCurrentDirectoryW(const TCHAR* folder);

// The folder for temporary files, with a trailing '\': that of TMP, TEMP or TMPDIR, the first where this user
// can make files, else one that only this user can enter.
CString GetTempPathW();

// A file name in the folder that begins with the whole prefix. With the number 0 a free one is picked and the
// empty file made; any other number only becomes part of the name. Empty, with the last error set, when the
// folder takes no file.
CString GetTempFileNameW(const TCHAR* folder, const TCHAR* prefix, UINT number);

// A path in the folder whose name begins with the whole prefix, that no file has and that this process has
// not returned before. Nothing is created. Freed with free(); null, with the last error set, without such a
// folder.
TCHAR* _wtempnam(const TCHAR* folder, const TCHAR* prefix);
