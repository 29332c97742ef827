// The libraries that are loaded into the process, and the program's command line.
#pragma once

#include "Platform/Text.h"

#include <vector>

// The loaded library of that file name, in any letter case and without its ending; the program itself for
// null.
HMODULE GetModuleHandleW(const TCHAR* name);
CString GetModuleFileNameW(HMODULE module); // the full path, the program's for null

namespace platform {

// The arguments, the program first. Known before `main` runs; a test may put a function of its own in place.
using CommandLine = std::vector<CString> (*)();
extern CommandLine commandLine;

} // namespace platform
