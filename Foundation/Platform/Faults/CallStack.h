// The functions that are being executed, and where their source stands. Capturing is quick; naming a frame
// reads the debug information of its module the first time.
#pragma once

#include "Platform/Base/Text.h"

#include <string_view>

// Return addresses of the calling thread, the caller's own frame first. Answers how many there are.
WORD RtlCaptureStackBackTrace(DWORD skip, DWORD count, void* frames[], DWORD* hash);

namespace platform {

// Return addresses from the caller outwards, as far as the stack is sound.
int walkStack(void* frames[], int size);
// For the handler of faults: a walk that met one ends there, and this does not return.
void endWalkThatFaulted();

struct CodeLocation {
    CString function; // with its namespace and class, without parameters; empty when not known
    CString file;     // below \source\ for this library's own files; empty when not known
    int line = 0;
    CString module; // the full path
};
CodeLocation locate(const void* returnAddress);

// Whether the module that holds the address was linked with this library, and so was built to let exceptions
// out of any instruction.
bool isOwnCode(const void* address);

// The function's qualified name in a signature as `abi::__cxa_demangle` writes it.
std::string_view nameOfSignature(std::string_view signature);

} // namespace platform
