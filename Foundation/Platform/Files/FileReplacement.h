// Writes a file anew beside the old one and puts it in its place when it is complete and on disk: a full
// disk, a crash or a power cut leaves the old file as it was. A link is followed, and the access rights are
// kept. What a killed process leaves goes with the next replacement in the folder from the same machine.
#pragma once

#include "Platform/Base/Types.h"

#include <string>
#include <string_view>

namespace platform {

// Whether a path has MAX_PATH characters or more; then the last error is set. No file can be opened there, so
// none may be written there either.
bool refusesAsTooLong(const TCHAR* path);

// Within one volume. False, with errno set, when it fails; a target that is open with a sharing mode is not
// replaced.
bool renameFile(const std::string& from, const std::string& to, bool mayReplace);

// Bring the content of a file, or the names in its folder, to disk. False, with errno set, when that fails.
// What is no file or folder, or may not be read, is passed over.
bool flushToDisk(const std::string& path);
bool flushFolderOf(const std::string& path);

class FileReplacement {
public:
    // Takes a native path. If nothing can be written there, descriptor() is -1 and errno is set.
    explicit FileReplacement(const std::string& path);
    ~FileReplacement();
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    int descriptor() const { return m_descriptor; }
    bool write(std::string_view content);
    // For a writer that makes its file itself: returns a path where there is none yet, or an empty one on
    // failure. That file then counts instead of the descriptor.
    const std::string& separateFile();

    // After a power cut there is either the old or the new content. A file that replaces none does not wait
    // for the disk.
    bool commit(bool mayReplace = true);
    // For a file that changes often: takes a fraction of the time, but a power cut within the next seconds
    // may bring the whole old content back.
    bool commitQuickly();

private:
    bool replace(bool mayReplace);
    void removeTemporary();

    std::string m_target;
    std::string m_temporary;
    std::string m_separate;
    int m_descriptor = -1;
};

} // namespace platform
