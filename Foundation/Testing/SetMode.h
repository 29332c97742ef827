#pragma once

#include "Bedrock/Diagnostics/Modes/DebugMode.h"

// Switches a debug mode on for the rest of the test.
inline void setMode(const char* name) {
    DebugModes::DebugModeManager::getInstance().setMode(name, /*on=*/true);
}
