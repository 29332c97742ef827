#include "Bedrock/Tasks/Pool/TaskFileExists.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Files/CFile.h"

CostAccumulator& TaskFileExists::getCostAccumulator() const { return costAccumulator<"bTaskFileExists">(); }

unsigned TaskFileExists::produceResults() {
    constexpr int longestPath = 259;
    if (m_path.getLength() > longestPath)
        dbgWarn(__LINE__, u"TaskFileExists",
                AString().format("Invalid path detected in file exists task: %s", m_path),
                DbgWarnSeverity::Info);
    else
        m_exists = CFile::GetStatus(m_path, m_status);
    return m_exists;
}
