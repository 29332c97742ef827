/*
 * Points the three replaceable volume functions at their usual implementations. The pointers are
 * set at compile time, so initializers of globals in other files can already call through them.
 */
#include "Platform/Files/Volumes.h"

#include "Platform/Files/FileSystem.h"

constinit decltype(WNetGetUniversalNameW) WNetGetUniversalNameW = [](const TCHAR*, CString&) {
    return false;
};

constinit decltype(QueryDosDeviceW) QueryDosDeviceW = [](const TCHAR* drive, CString& device) {
    if (_wcsicmp(drive, u"C:") != 0) return false;
    device = u"\\Device\\Root";
    return true;
};

constinit decltype(GetDiskFreeSpaceW) GetDiskFreeSpaceW = [](const TCHAR* root, DWORD& bytesPerSector) {
    if (GetFileAttributesW(root) == INVALID_FILE_ATTRIBUTES) return false;
    bytesPerSector = 512;
    return true;
};
