/*
 * Looks up whether a path exists and fills in its status, either as a task or directly through
 * readStatus.
 */
#include "Bedrock/Tasks/Pool/TaskFileExists.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/Paths.h"

CostAccumulator& TaskFileExists::getCostAccumulator() const { return costAccumulator<"bTaskFileExists">(); }

unsigned TaskFileExists::produceResults() {
    m_exists = readStatus(m_path, m_status);
    return m_exists;
}

bool TaskFileExists::readStatus(const AString& path, CFileStatus& status) {
    // MAX_PATH is 260 and includes the terminating null, so 259 characters pass and 260 are
    // refused, with the status left untouched.
    if (path.getLength() < MAX_PATH) return CFile::GetStatus(path, status);
    dbgWarn(AString().format("Invalid path detected in file exists task: %s", path), DbgWarnSeverity::Info);
    return false;
}
