#include "Platform/Files/FileReplacement.h"

#include "Platform/Files/Descriptor.h"
#include "Platform/Files/FileHold.h"

#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <fcntl.h>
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

} // namespace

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
    static constinit std::atomic<unsigned> s_next = 0;
    char real[PATH_MAX];
    if (realpath(path.c_str(), real)) m_target = real;
    struct stat old;
    const bool exists = stat(m_target.c_str(), &old) == 0;
    if (exists && (!S_ISREG(old.st_mode) || !(old.st_mode & S_IWUSR))) {
        errno = EACCES;
        return;
    }
    const std::string folder = m_target.substr(0, m_target.find_last_of('/') + 1);
    std::string temporary;
    do { // a process of the same id may have been killed here
        temporary = folder + ".new" + std::to_string(getpid()) + "." + std::to_string(++s_next);
        m_descriptor = open(temporary.c_str(), O_CREAT | O_EXCL | O_CLOEXEC | O_RDWR, 0666);
    } while (m_descriptor < 0 && errno == EEXIST);
    if (m_descriptor < 0) return;
    m_temporary = temporary;
    if (!exists) return;
    const bool hasOldOwner = fchown(m_descriptor, old.st_uid, old.st_gid) == 0;
    fchmod(m_descriptor, old.st_mode & (hasOldOwner ? 07777 : 0777));
}

FileReplacement::~FileReplacement() {
    if (m_descriptor >= 0) close(m_descriptor);
    if (!m_temporary.empty()) unlink(m_temporary.c_str());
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

bool FileReplacement::commit(bool mayReplace) {
    return m_descriptor >= 0 && flush(m_descriptor) && replace(mayReplace);
}

bool FileReplacement::commitQuickly() {
    return m_descriptor >= 0 && writeBeforeRename(m_descriptor) && replace(/*mayReplace=*/true);
}

bool FileReplacement::replace(bool mayReplace) {
    // Some file systems tell only now that the disk is full.
    if (close(std::exchange(m_descriptor, -1)) != 0) return false;
    if (!renameFile(m_temporary, m_target, mayReplace)) return false;
    m_temporary.clear();
    return true;
}

} // namespace platform
