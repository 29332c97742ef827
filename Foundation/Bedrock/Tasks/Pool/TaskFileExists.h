// Reads a file's status on a worker, so that the caller need not wait for a slow drive.
#pragma once

#include "Bedrock/Tasks/Pool/Task.h"

struct CFileStatus;

class TaskFileExists final : public Task {
public:
    // `path` and `status` must outlive the run.
    TaskFileExists(const AString& path, CFileStatus& status) : m_path(path), m_status(status) {}
    ~TaskFileExists() override { awaitResults(); }

    unsigned produceResults() override;
    CostAccumulator& getCostAccumulator() const override;

    bool exists() const { return m_exists; } // files and folders

    // Does the work on the calling thread. Returns whether there is a file or a folder.
    static bool readStatus(const AString& path, CFileStatus& status);

private:
    const AString& m_path;
    CFileStatus& m_status;
    bool m_exists = false;
};
