// The debug modes that this library registers while it loads, each an object of its name:
//
//     if (DebugModes::Robotic.isSet()) ...
//
// Most are for the library alone: other libraries ask for those with `DebugModes::isDebugModeSet`.
#pragma once

#include "Bedrock/Diagnostics/Modes/DebugMode.h"

namespace DebugModes {

#define EXPORTED_MODE(name, category, description) extern DebugMode name;
#define LIBRARY_MODE(name, category, description) extern DebugMode name [[gnu::visibility("hidden")]];
#include "Bedrock/Diagnostics/Modes/DebugModeTable.def"
#undef EXPORTED_MODE
#undef LIBRARY_MODE

} // namespace DebugModes
