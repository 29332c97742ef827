/*
 * Turns each step of the life cycle into one broadcast and moves the process-wide flags around it.
 * A step out of turn draws a warning but is still carried out.
 */
#include "Bedrock/Managers/Life/ManageManagers.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"

void ManageManagers::initAll() {
    if (m_isInitFinished || m_isExitBegun) dbgWarn("untimely initialization of Managers");
    m_isInitFinished = true;
    BroadcastManagerStateChange(ManagerState::InitManagers).broadcast();
    // Cleared only after the broadcast, so managers still find `preThreading()` true while they
    // are being initialized.
    getMainThreadInfo().preThreading() = false;
}

void ManageManagers::initDesktop() { BroadcastManagerStateChange(ManagerState::DesktopOpen).broadcast(); }

void ManageManagers::exitAll() {
    if (!m_isInitFinished || m_isExitBegun) dbgWarn("untimely completion of Managers");
    BroadcastManagerStateChange(ManagerState::ExitManagers).broadcast();
    // Set last, so receivers of ExitManagers still see false and those of AfterExitManagers see
    // true.
    m_isExitBegun = true;
}

void ManageManagers::afterExitAll() {
    BroadcastManagerStateChange(ManagerState::AfterExitManagers).broadcast();
}
