// Call stacks and their source locations. Capturing is fast; the first lookup in a module reads its debug
// information.
#pragma once

#include "Platform/Base/Text.h"

#include <string_view>

// Captures the return addresses of the calling thread, the caller's own frame first. Returns their number.
WORD RtlCaptureStackBackTrace(DWORD skip, DWORD count, void* frames[], DWORD* hash);

namespace platform {

// Return addresses from the caller outwards, as far as the stack is sound.
int walkStack(void* frames[], int size);
// For the fault handler: if the fault occurred in a stack walk, ends that walk and does not return.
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
