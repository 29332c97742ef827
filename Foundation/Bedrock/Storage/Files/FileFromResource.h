// Writes a data resource to a real file, for code that can only read files. Copies share the file, which is
// deleted with the last of them unless it persists.
#pragma once

#include "Bedrock/Storage/Files/FileUtil.h"

#include <memory>

class FileUtil::FileFromResource {
public:
    // `folder` is Temporary, or Installation, where the file persists. Does not throw: see `getFullPath`.
    FileFromResource(const ResourceId& id, const AString& fileName, PathKind folder);
    virtual ~FileFromResource() = default;
    FileFromResource(const FileFromResource&) = default;
    FileFromResource& operator=(const FileFromResource&) = default;

    Err getFullPath(AString* path) const; // fails when no file was written
    bool persists() const;
    void persists(bool persists);

private:
    struct File;
    std::shared_ptr<File> m_file;
};
