// Drives and their volumes. This system has the one drive C:, which is neither mapped nor substituted. A test
// may put functions of its own in place.
#pragma once

#include "Platform/Base/Text.h"

// Gives \\server\share\… for a path on a mapped network drive; false for any other.
extern bool (*WNetGetUniversalNameW)(const TCHAR* path, CString& universal);
// Gives what stands behind a drive such as "C:": a device, or \??\ and the folder of a substituted drive.
extern bool (*QueryDosDeviceW)(const TCHAR* drive, CString& device);
// Gives the unit of writes that bypass the cache. False, with the last error set, for a root that is not
// there.
extern bool (*GetDiskFreeSpaceW)(const TCHAR* root, DWORD& bytesPerSector);
