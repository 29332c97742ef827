/*
 * Reads the process's page file usage in KB; a failed reading keeps the previous figure.
 */
#include "Bedrock/Diagnostics/Measures/Samples.h"

#include "Platform/System/System.h"

void VirtualMemorySample::sampleNow() {
    PROCESS_MEMORY_COUNTERS memory;
    m_isAvailable = GetProcessMemoryInfo(&memory);
    if (m_isAvailable) m_usage = Int64(memory.PagefileUsage >> 10);
}
