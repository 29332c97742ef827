/*
 * Judges at exit whether the steps of progressive drawing were put to use during a playback. The
 * counters filled through the header become shares of what was received, and these decide how
 * severe the journal entry is.
 */
#include "Bedrock/Managers/Sessions/ManageProgressiveDisplay.h"

#include "Bedrock/Diagnostics/Reports/JournalError.h"
#include "Bedrock/Journal/Records/JournalData.h"
#include "Bedrock/Managers/Life/Broadcasts.h"

void ManageProgressiveDisplay::establishPrecursors() {
    BroadcastType::addReceiver<&ManageProgressiveDisplay::processBroadcastManagerStateChange>();
}

unsigned
ManageProgressiveDisplay::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    if (broadcast.state() != ManagerState::ExitManagers) return 0;
    checkProgressTargetUse();
    return 1;
}

void ManageProgressiveDisplay::checkProgressTargetUse() const {
    const double drawings = m_drawingsReceived.total, targets = m_targetsReceived;
    // Both totals are divisors below, so there is no report unless drawings and targets were both
    // received.
    if (!JournalData::filePlaying() || !drawings || !targets) return;
    const double drawingsUsed = m_drawingsUsed.total / drawings, targetsUsed = m_targetsUsed / targets,
                 interruptions = m_interruptions / targets;
    // Small samples are not judged: 30 drawings with none used raise no suspicion, while 40 with
    // 12 used give 0.30 and make the report an error.
    const bool isSuspicious = (drawings > 33 && drawingsUsed < 0.33) ||
                              (targets > 33 && (targetsUsed < 0.33 || interruptions < 0.33));
    JournalData::reportError(
        AString().format("ProgressiveDisplay: %.0f drawing requests received, %.0f%% used, %.0f "
                         "progress targets received, %.0f%% used for drawing, %.0f%% used for "
                         "interruptions",
                         drawings, drawingsUsed * 100, targets, targetsUsed * 100, interruptions * 100),
        isSuspicious ? JournalErrorSeverity::Error : JournalErrorSeverity::Plain);
}
