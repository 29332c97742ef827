#include "Bedrock/Tasks/Pool/TaskFileExists.h"

#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

CostAccumulator& TaskFileExists::getCostAccumulator() const { return costAccumulator<"bTaskFileExists">(); }

unsigned TaskFileExists::produceResults() {
    bool isFolder = false;
    m_exists = FileUtil::fileExists(m_path, &m_status, &isFolder) || isFolder;
    return m_exists;
}
