#include "Platform/Files/FileReplacement.h"

#include "Platform/Base/Utf8.h"
#include "Platform/Files/AccessRights.h"
#include "Platform/Files/Descriptor.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileHold.h"
#include "Platform/Files/FileLock.h"
#include "Platform/Files/Paths.h"

#include <cerrno>
#include <climits>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

// Some file systems have nothing to flush, and say so.
bool flush(int descriptor) { return fdatasync(descriptor) == 0 || errno == EINVAL || errno == EROFS; }

// Has the content on disk before a rename that follows. The logs of ext4 and XFS record the size of a file
// when its data is written, and whatever comes later, such as the rename, behind that. So the data is enough
// there, and the log can wait.
bool writeBeforeRename(int descriptor) {
    constexpr unsigned writeAndWait =
        SYNC_FILE_RANGE_WAIT_BEFORE | SYNC_FILE_RANGE_WRITE | SYNC_FILE_RANGE_WAIT_AFTER;
    struct statfs volume;
    const bool hasSuchLog = fstatfs(descriptor, &volume) == 0 &&
                            (volume.f_type == EXT4_SUPER_MAGIC || volume.f_type == XFS_SUPER_MAGIC);
    return hasSuchLog ? sync_file_range(descriptor, 0, 0, writeAndWait) == 0 : flush(descriptor);
}

// Who writes a temporary file has it locked. This is no FileLock, which readers would meet once the file has
// taken its place.
bool lockWhole(int descriptor) {
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    return fcntl(descriptor, F_OFD_SETLK, &lock) == 0;
}

// A separate file, or the folder that hides it.
std::string separateNameOf(const std::string& temporary) { return temporary + "~"; }

// True if there is none.
bool removeSeparate(const std::string& temporary) {
    std::error_code error;
    std::filesystem::remove_all(separateNameOf(temporary), error);
    return !error;
}

// Removes a temporary file whose writer has been killed.
bool removeAbandoned(const std::string& temporary) {
    const Descriptor file(open(temporary.c_str(), O_RDWR | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    if (!file || !lockWhole(file.get()) || !isNamed(file.get(), temporary)) return false;
    return removeSeparate(temporary) && unlink(temporary.c_str()) == 0;
}

// Makes the first temporary file that is free in the folder. Returns its descriptor, or -1 with errno set.
// Each machine has names of its own: on some network folders it does not see the locks of the others.
int makeTemporary(const std::string& folder, mode_t mode, std::string& path) {
    const std::string begin = folder + ".ostin." + utf8(GetComputerNameW().GetString()) + ".new";
    const auto numbered = [&](int number) { return begin + std::to_string(number); };
    for (int number = 1;;) {
        path = numbered(number);
        const int descriptor = open(path.c_str(), O_CREAT | O_EXCL | O_CLOEXEC | O_RDWR, mode);
        if (descriptor < 0) {
            if (errno != EEXIST) return -1;
            if (!removeAbandoned(path)) ++number;
            continue;
        }
        // Before it was locked, somebody else may have taken it for abandoned.
        const bool isOurs = lockWhole(descriptor) || errno != EAGAIN;
        if (isOurs && isNamed(descriptor, path)) {
            // Processes that were killed together have left several.
            do ++number;
            while (removeAbandoned(numbered(number)));
            return descriptor;
        }
        close(descriptor);
    }
}

} // namespace

bool refusesAsTooLong(const TCHAR* path) {
    constexpr std::size_t longestPath = MAX_PATH - 1;
    if (!path || wcslen(path) <= longestPath) return false;
    SetLastError(ERROR_FILENAME_EXCED_RANGE);
    return true;
}

bool renameFile(const std::string& from, const std::string& to, bool mayReplace) {
    if (mayReplace) {
        const FileHold target(to, FileHold::Purpose::Remove);
        return target && rename(from.c_str(), to.c_str()) == 0;
    }
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
    if (errno != EINVAL) return false;
    // This file system cannot refuse an existing target by itself.
    if (faccessat(AT_FDCWD, to.c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0) {
        errno = EEXIST;
        return false;
    }
    return rename(from.c_str(), to.c_str()) == 0;
}

bool flushToDisk(const std::string& path) {
    struct stat status;
    if (lstat(path.c_str(), &status) != 0 || (!S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode)))
        return true;
    const Descriptor opened(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    return opened ? flush(opened.get()) : errno == EACCES;
}

bool flushFolderOf(const std::string& path) {
    const std::string folder = path.substr(0, path.find_last_of('/') + 1);
    return flushToDisk(folder.empty() ? "." : folder);
}

FileReplacement::FileReplacement(const std::string& path) : m_target(path) {
    char real[PATH_MAX];
    if (realpath(path.c_str(), real)) m_target = real;
    struct stat old;
    const bool exists = stat(m_target.c_str(), &old) == 0;
    if (exists && (!S_ISREG(old.st_mode) || !isWritable(m_target, old))) {
        errno = EACCES;
        return;
    }
    const std::string folder = m_target.substr(0, m_target.find_last_of('/') + 1);
    std::string temporary;
    m_descriptor = makeTemporary(folder, /*mode=*/exists ? 0600 : 0666, temporary);
    if (m_descriptor < 0) return;
    m_temporary = temporary;
    if (exists) takeAccessRights(m_temporary, m_target); // it may have moved away at the end
}

FileReplacement::~FileReplacement() { removeTemporary(); }

void FileReplacement::removeTemporary() {
    if (!m_separate.empty()) removeSeparate(m_temporary);
    m_separate.clear();
    if (!m_temporary.empty()) unlink(std::exchange(m_temporary, {}).c_str());
    // Only now, or the name might already be that of another writer.
    if (m_descriptor >= 0) close(std::exchange(m_descriptor, -1));
}

bool FileReplacement::write(std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = ::write(m_descriptor, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return false;
        content.remove_prefix(size_t(written));
    }
    return m_descriptor >= 0;
}

const std::string& FileReplacement::separateFile() {
    if (!m_separate.empty() || m_temporary.empty() || !removeSeparate(m_temporary)) return m_separate;
    const std::string name = separateNameOf(m_temporary);
    struct stat old;
    const bool isPrivate = stat(m_target.c_str(), &old) == 0 && !(old.st_mode & S_IROTH);
    if (!isPrivate)
        m_separate = name;
    else if (mkdir(name.c_str(), 0700) == 0) // takes some milliseconds on a large volume
        m_separate = name + "/new";
    return m_separate;
}

bool FileReplacement::commit(bool mayReplace) {
    if (m_descriptor < 0) return false;
    const bool replaces = access(m_target.c_str(), F_OK) == 0;
    const bool isSafe = !replaces || (m_separate.empty() ? flush(m_descriptor) : flushToDisk(m_separate));
    return isSafe && replace(mayReplace);
}

bool FileReplacement::commitQuickly() {
    return m_descriptor >= 0 && writeBeforeRename(m_descriptor) && replace(/*mayReplace=*/true);
}

bool FileReplacement::replace(bool mayReplace) {
    // Some file systems tell only when a file is closed that the disk is full. The lock has to stay.
    const int copy = dup(m_descriptor);
    if (copy >= 0 && close(copy) != 0) return false;
    const std::string& written = m_separate.empty() ? m_temporary : m_separate;
    if (!m_separate.empty()) takeAccessRights(m_separate, m_temporary);
    if (!takeAccessRights(written, m_target) || !renameFile(written, m_target, mayReplace)) return false;
    if (m_separate.empty()) m_temporary.clear();
    removeTemporary();
    return true;
}

} // namespace platform
