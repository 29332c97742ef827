/*
 * Journals how much memory the process has committed, now and at its peak. The debug mode gates
 * the whole path: the figures come from Windows, are scaled to kilobytes and go into a short-lived
 * record, which names each of its values by an attribute when it is serialized.
 */
#include "Bedrock/Journal/Records/VMCheck.h"

#include "Bedrock/Diagnostics/Measures/MemoryFigures.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Bedrock/Options/Folders/AutoName.h"

JournalDataClass VMCheck::s_class(newJournalData<VMCheck>, "VMCheck", "1.805", true, true, false);

void VMCheck::recordVMUsage() {
    if (!DebugModes::RecordVMUsageOnEachEvent.isSet()) return;
    PROCESS_MEMORY_COUNTERS process;
    // Without figures only a warning goes out, and no record is made.
    if (!GetProcessMemoryInfo(&process)) return dbgWarn("Failed to get virtual memory usage information");
    const AString version =
        AString().format("%s(%s)", AutoName::getProductReleaseNumber(true), AutoName::vmkVersionString());
    // An int of kilobytes reaches just under 2 TB.
    VMCheck(version, int(inKB(process.PagefileUsage)), int(inKB(process.PeakPagefileUsage))).dropDirective();
}

void VMCheck::serialize(JournalEntryWrapper& entry) {
    entry.transfer(InvolvementStringAttributes::UserName, m_version);
    entry.transfer(InvolvementIntAttributes::VMSize, m_usageKB);
    entry.transfer(InvolvementIntAttributes::PeekVMSize, m_peakKB);
}
