// The first words about a crash. They are written with plain system calls, without a lock or anything that
// lies on the heap: whatever the crash has damaged, the reason is told.
#pragma once

#include "Platform/Base/Types.h"

#include <string_view>

namespace platform {

// The file that receives them, besides the terminal, until another one is named; null for none. Each line
// begins with `prefix`, which is a literal.
void setCrashLog(HANDLE file, const char* prefix);

// Adds a line. Does not wait for a terminal that takes nothing.
void writeToCrashLog(std::string_view line);

} // namespace platform
