// Reads a file's status on a worker, for a caller that has something else to do while a drive takes its time.
#pragma once

#include "Bedrock/Tasks/Pool/Task.h"

struct CFileStatus;

class TaskFileExists final : public Task {
public:
    // Both live until the task has ended.
    TaskFileExists(const AString& path, CFileStatus& status) : m_path(path), m_status(status) {}
    ~TaskFileExists() override { awaitResults(); }

    unsigned produceResults() override;
    CostAccumulator& getCostAccumulator() const override;

    bool exists() const { return m_exists; } // files and folders

private:
    const AString& m_path;
    CFileStatus& m_status;
    bool m_exists = false;
};
