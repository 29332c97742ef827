/*
 * Recomputes the filter of notes from two debug modes when the broadcast of their initialisation
 * arrives.
 */
#include "Bedrock/Diagnostics/Reports/ReceiverForFyiPlus.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"

void ReceiverForFyiPlus::establishPrecursors() {
    BroadcastType::addReceiver<&ReceiverForFyiPlus::processBroadcastDebugModesInitialized>();
}

unsigned ReceiverForFyiPlus::processBroadcastDebugModesInitialized(BroadcastDebugModesInitialized&) {
    // The mask is assigned whole, so earlier bits are lost. JournalFilterComments puts Filtered in
    // the place of Notes.
    FYI::g_FyiFilter = (DebugModes::VerboseJournal.isSet() ? FYI::VerboseNotes : 0u) |
                       (DebugModes::JournalFilterComments.isSet() ? FYI::Filtered : FYI::Notes);
    return 1;
}
