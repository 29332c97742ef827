/*
 * Raises the working set limits of the process by the requested amount, then allocates and locks
 * one megabyte at a time. The first failing call ends the work, and its name travels back for the
 * warning.
 */
#include "Bedrock/Diagnostics/Measures/WasteMemory.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/System/Memory.h"

#include <algorithm>

namespace {

constexpr std::size_t megabyte = 1 << 20;

// The call that failed; null when all succeeded.
const char* waste(UInt64 megabytes) {
    // At most 2^40 megabytes of 2^20 bytes make 2^60, which fits in 64 bits.
    const std::size_t bytes = std::min<UInt64>(megabytes, 1ull << 40) * megabyte; // without an overflow
    std::size_t minimum, maximum;
    if (!GetProcessWorkingSetSize(&minimum, &maximum)) return "GetProcessWorkingSetSize";
    // Must precede the locking, since a process can lock only about as much as its minimum working
    // set allows.
    if (!SetProcessWorkingSetSize(minimum + bytes, maximum + bytes)) return "SetProcessWorkingSetSize";
    for (; megabytes; --megabytes) {
        void* const block = VirtualAlloc(megabyte);
        if (!block) return "VirtualAlloc";
        if (!VirtualLock(block, megabyte)) return "VirtualLock";
    }
    return nullptr;
}

} // namespace

void wastePhysicalMemory(UInt64 megabytes) {
    if (const char* const failed = waste(megabytes))
        dbgWarn(AString().format("wastePhysicalMemory: %s failed", failed));
}
