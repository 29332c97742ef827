#include "Bedrock/Journal/Records/DebugModeRecords.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"

using DebugModes::DebugModeManager;

JournalDataClass JournalDataDebugMode::s_class(newJournalData<JournalDataDebugMode>, "DebugMode", "1.364",
                                               true, true, true);

void JournalDataDebugMode::serialize(JournalEntryWrapper& entry) {
    entry.transfer(InvolvementStringAttributes::TaskName, m_modeName);
    entry.transfer(InvolvementBoolAttributes::Enable, m_on);
}

void JournalDataDebugMode::executeDirective() { DebugModeManager::getInstance().setMode(m_modeName, m_on); }

void ReceiverForDebugModeManager::establishPrecursors() {
    BroadcastType::addReceiver<&ReceiverForDebugModeManager::processBroadcastJournalStatus>();
}

unsigned ReceiverForDebugModeManager::processBroadcastJournalStatus(BroadcastJournalStatus& notice) {
    if (!notice.areSummariesDue()) return 0;
    DebugModeManager::getInstance().dumpStatus();
    return 1;
}
