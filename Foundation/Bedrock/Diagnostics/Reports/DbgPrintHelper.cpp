/*
 * Prints a debug text to the chosen dump contexts; a once-only helper first looks the text up in a
 * process-wide set.
 */
#include "Bedrock/Diagnostics/Reports/DbgPrintHelper.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"
#include "Platform/Base/NeverDestroyed.h"

#include <mutex>

namespace {

constinit std::mutex g_lock;

// All helpers share the set, so a text that another once-only helper printed counts as seen.
bool isFirst(const AString& text) {
    static NeverDestroyed<vmk::Set<AString>> s_strings;
    const std::lock_guard lock(g_lock);
    return s_strings->insert(text).second;
}

} // namespace

void DbgPrintHelper::print(const AString& text) const {
    if (m_once && !isFirst(text)) return;
    ADumpContext& out = dbgOut(m_outputCode);
    if (m_prefix)
        out.printf("%s: %s", m_prefix, text);
    else
        out.print(text);
}
