/*
 * Decides how far element expansion may run in parallel. One shared monitor reads the limits from
 * settings and counts the threads that are admitted or reverted; the controllers use it for all
 * flavours and add a test of debug modes for two of them.
 */
#include "Bedrock/Tasks/Parallel/ExpansionController.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"

#include <algorithm>

ExpansionMonitor& getExpansionMonitor() { return sharedInstance<ExpansionMonitor>(); }

void ExpansionMonitor::loadPrivateProfileSettings() {
    ThreadMonitor::loadPrivateProfileSettings();
    m_usesConcurrentMap = instance().elemTable == ElemTable::Concurrent;
    const int tasks = getIniLongValue(m_numTasksSetting);
    // A setting below 1 means the full 8, not serial; 3 stays 3 and 20 is cut to 8.
    m_numTasks = tasks < 1 ? s_mostTasks : std::min(tasks, s_mostTasks);
}

void ExpansionMonitor::fyiConfiguration() const {
    FYI::fyiComment(AString().format("num expansion tasks=%d", m_numTasks));
}

bool ExpansionMonitor::qualifyThread(const TCHAR* name) const {
    const bool mayExpand = getMainThreadInfo().assertOstinMainChannelAccess(name, true);
    if (mayExpand) ++accessThreadedExpansions();
    return mayExpand;
}

void ExpansionMonitor::notifyThreadExpansionReverted() const { ++accessRevertedThreadedExpansions(); }

// The two modes work in opposite senses: an opening view is parallel unless its mode is set, an
// opening file only if its mode is set.
bool ExpansionController::okParallelForFlavor(ExpansionFlavor flavor) {
    switch (flavor) {
    case ExpansionFlavor::ElementsOfOpeningView:
        return !DebugModes::DisableParallelElementExpansionInViewOpen.isSet();
    case ExpansionFlavor::ContentDocsOfOpeningFile:
        return DebugModes::FamSepFileOpen_DoParallel.isSet();
    default:
        return true;
    }
}
