/*
 * Sends the broadcasts that callers need not build themselves, and supplies the state names used
 * when one is logged.
 */
#include "Bedrock/Managers/Life/Broadcasts.h"

AString BroadcastManagerStateChange::formatBroadcastTypeData() const {
    static constexpr const TCHAR* names[] = {u"InitManagers", u"ApplicationOpen", u"DesktopOpen",
                                             u"ExitManagers", u"AfterExitManagers"};
    // Indexed by the enumerator's value, so the names must keep the order of `ManagerState`.
    return names[int(m_state)];
}

bool broadcastPulseDetectEcho(int pulseType) {
    BroadcastHeartbeat heartbeat(pulseType);
    return sendBroadcast(heartbeat);
}

void BroadcastInvolvementStatus::broadcastInvolvementStatus(InvolvementStatus status) {
    BroadcastInvolvementStatus(status).broadcast();
}
