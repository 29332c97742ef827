/*
 * Defines one mode object for each row of the table and connects the strings to one of them. The
 * order matters: the modes stand first, so they exist before the connection is made and until it
 * is undone.
 */
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"

namespace DebugModes {

#define EXPORTED_MODE(name, category, description)                                                           \
    DebugMode name(#name, DebugModeCategory::category, description);
#define LIBRARY_MODE EXPORTED_MODE
#include "Bedrock/Diagnostics/Modes/DebugModeTable.def"

namespace {

// Strings are used before and after there are modes.
struct StringSharing {
    // Strings get the address of the flag, not its value, so they see later switching without
    // being told.
    StringSharing() : m_former(AString::s_isSharingDisabled.exchange(&DisableStringSharing.flag())) {}
    ~StringSharing() { AString::s_isSharingDisabled = m_former; }
    const std::atomic<bool>* m_former;
} const g_stringSharing;

} // namespace

} // namespace DebugModes
