/*
 * Gives an id to each distinct call stack and lets derived classes react to it. A capture looks
 * the stack up by its contents, then calls one hook for a known stack or another for a new one.
 * Printing calls a third hook ahead of each stack.
 */
#include "Bedrock/Diagnostics/Stacks/UniqueCallStackCaptor.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"

UniqueCallStackCaptor::CallStackId UniqueCallStackCaptor::captureUniqueCallStack() {
    const Owner<CallStackInfo> info = CallStackUtil::snapCallStack(false, m_numLevels);
    if (const auto known = m_stacks.find(*info); known != m_stacks.end()) {
        const CallStackId id = known->second;
        processExistingStack(known->first, id);
        return id;
    }
    const CallStackId id = getNextCallStackId();
    // Stored before the hook runs, so the hook already finds the stack in getUniqueStacks().
    m_stacks.insert({*info, id});
    processNewUniqueStack(*info, id);
    return id;
}

void UniqueCallStackCaptor::printCallStacks(const CallStackOptions& options) {
    for (const auto& [info, id] : m_stacks) {
        printCallStackData(id);
        FYI::fyiComment(CallStackUtil::getCallStackString(info, options));
    }
}

void UniqueCallStackCounter::printCallStackData(CallStackId id) {
    FYI::fyiComment(AString().format("Call Count: %d", m_counts[id]));
}

void UniqueCallStackJournalCaptor::processNewUniqueStack(const CallStackInfo& info, CallStackId) {
    FYI::fyiComment(CallStackUtil::getCallStackString(info, m_options));
}
