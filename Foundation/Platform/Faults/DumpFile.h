// Writes what is known of the process into a file at the moment of a crash: the exception, the stacks of the
// calling thread and of those that wait, the loaded modules, and the same as text for a person. Debuggers
// that read minidumps open it: lldb -c crash.dmp
#pragma once

#include "Platform/Faults/Faults.h"

#include <string>

enum : DWORD { MiniDumpNormal = 0, MiniDumpWithFullMemory = 2 };

// To be called on the thread that failed; `exception` may be null. The file becomes readable for its owner
// only.
BOOL MiniDumpWriteDump(HANDLE file, DWORD type, const EXCEPTION_POINTERS* exception);

namespace platform {

// Returns a text such as "EXCEPTION_ACCESS_VIOLATION (0xC0000005) at 0x5581, reading (nil)"; for a thrown
// object, its type and message.
std::string describeFault(const EXCEPTION_RECORD& record);

} // namespace platform
