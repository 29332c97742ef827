// Checkpoints of the process's memory in the journal.
#pragma once

#include "Bedrock/Core/Text/AString.h"

// Writes how much memory the process holds, and how long after the start of the sequence of such notes.
void journalStats(const AString& label, bool startSequence);

AString processMemoryInfo(); // " (PageFileUsage:     123456 bytes)"
