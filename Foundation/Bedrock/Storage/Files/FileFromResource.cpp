/*
 * Writes the resource out in the constructor and records the path only after the write succeeded,
 * so an empty path stands for every way it can fail, from an empty file name to a failed write.
 * Copies share one File through the shared_ptr, so a change made through persists() on one copy
 * holds for all.
 */
#include "Bedrock/Storage/Files/FileFromResource.h"

#include "Bedrock/Storage/Resources/ResourceSelector.h"
#include "Platform/Files/FileSystem.h"

struct FileUtil::FileFromResource::File {
    ~File() {
        // After a failed write the path is empty, so nothing is deleted under that name.
        if (!persists && !path.isEmpty()) DeleteFileW(path);
    }

    AString path;
    bool persists = false;
};

FileUtil::FileFromResource::FileFromResource(const ResourceId& id, const AString& fileName, PathKind folder)
    : m_file(std::make_shared<File>()) {
    m_file->persists = folder != PathKind::Temporary;
    if (fileName.isEmpty()) return;
    int size = 0;
    const unsigned char* const data = ResourceSelector::loadResourceDataFile(id, &size);
    if (size == 0) return;
    AString directory = getPathKindPathPure(folder);
    if (directory.isEmpty()) return;
    const AString path = directory.trimRight(u'\\') + u"\\" + fileName;
    if (!failed(memoryToFile(path, data, size))) m_file->path = path;
}

Err FileUtil::FileFromResource::getFullPath(AString* path) const {
    if (m_file->path.isEmpty()) return Err::Failure;
    *path = m_file->path;
    return Err::Success;
}

bool FileUtil::FileFromResource::persists() const { return m_file->persists; }
void FileUtil::FileFromResource::persists(bool persists) { m_file->persists = persists; }
