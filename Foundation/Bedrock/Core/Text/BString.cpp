/*
 * Copies a text into a COM string and empties its slot before a call refills it.
 */
#include "Bedrock/Core/Text/BString.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <utility>

BString::BString(const AString& text) : m_text(SysAllocString(text)) {
    if (!m_text) dbgAssertionFailed();
}

BSTR* BString::addr() {
    SysFreeString(std::exchange(m_text, nullptr));
    return &m_text;
}
