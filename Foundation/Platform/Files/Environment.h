// The environment of the process, and the folders and names that the system knows for the user. Names of
// variables are found in any letter case. PATH is shown with ';' and paths of the form C:\folder.
#pragma once

#include "Platform/Base/Text.h"

#include <string>

// False when there is no such variable. TEMP and TMP always exist.
BOOL GetEnvironmentVariableW(const TCHAR* name, CString& value);
BOOL SetEnvironmentVariableW(const TCHAR* name, const TCHAR* value); // a null value removes the variable
CString ExpandEnvironmentStringsW(const TCHAR* text); // %NAME% of an unknown variable stays as it is

enum SpecialFolder {
    CSIDL_PERSONAL = 5,
    CSIDL_APPDATA = 26,
    CSIDL_LOCAL_APPDATA = 28,
    CSIDL_COMMON_APPDATA = 35,
    CSIDL_PROGRAM_FILES_COMMON = 43,
};
// False for any other folder, and for one that does not exist and is not to be created.
BOOL SHGetSpecialFolderPathW(CString& path, int folder, BOOL create);

CString GetSystemDirectoryW();
CString GetWindowsDirectoryW();
CString GetUserNameW();
CString GetComputerNameW();

namespace platform {

// For GetTempPathW, which adds the trailing '\'.
CString usableTemporaryFolder();

// Where settings and per-user data are kept between runs: $PLATFORM_STATE, or ~/.local/share/Ostin. Native
// form; the folder is there after the call, readable by its owner only.
const std::string& stateFolder();

} // namespace platform
