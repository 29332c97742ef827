// The libraries that are loaded into the process, and the program's command line.
#pragma once

#include "Platform/Base/Text.h"

#include <vector>

// The loaded library of that file name, in any letter case and without its ending; the program itself for
// null.
HMODULE GetModuleHandleW(const TCHAR* name);
CString GetModuleFileNameW(HMODULE module); // the full path, the program's for null

// A bare name is looked for beside the program and where the system keeps libraries, never in the current
// folder, where anybody may have left one. Null, with the last error set, when there is none or it does not
// load.
HMODULE LoadLibraryW(const TCHAR* name);
BOOL FreeLibrary(HMODULE module);
using FARPROC = void (*)(); // cast it to what the function is
FARPROC GetProcAddress(HMODULE module, const char* name);

namespace platform {

// As LoadLibraryW. Of a library that is there and does not load, `problem` gets the reason, such as
// "undefined symbol: startRails".
HMODULE loadLibrary(const TCHAR* name, CString& problem);

// The address of anything that the module, or a library that it needs, exports under the name.
void* symbolOf(HMODULE module, const char* name);

bool isLoaded(HMODULE module); // also for a module that may have been unloaded

HMODULE moduleAt(const void* address); // null for memory that no module brought along
// Whether the module was linked to the program, and so is never unloaded.
bool cameWithProgram(HMODULE module);
// Keeps the module loaded until the process ends, whoever frees it. Does not wait for a thread that loads.
void keepLoaded(HMODULE module);

// Says that the calling thread ends the process, and waits for a load or free in progress. From then on
// LoadLibraryW fails and FreeLibrary does nothing on other threads. Called by itself when `main` returns.
void endLoading();
bool isLoadingOver();   // for the calling thread
bool isEndingProcess(); // whether that was the calling thread

// Whether the calling thread is inside LoadLibraryW or FreeLibrary, where it must not wait for another.
bool isLoadingModule();

// The arguments, the program first. Known before `main` runs; a test may put a function of its own in place.
using CommandLine = std::vector<CString> (*)();
extern CommandLine commandLine;

} // namespace platform
