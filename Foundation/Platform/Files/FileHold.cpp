/*
 * Opens a regular file for reading and puts a flock on it without waiting, shared for Read and
 * exclusive for the other purposes.
 */
#include "Platform/Files/FileHold.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace platform {
namespace {

int openRegularFile(const std::string& path, FileHold::Purpose purpose) {
    struct stat status;
    const int links = purpose == FileHold::Purpose::Remove ? AT_SYMLINK_NOFOLLOW : 0;
    if (fstatat(AT_FDCWD, path.c_str(), &status, links) != 0 || !S_ISREG(status.st_mode)) return -1;
    // O_NONBLOCK keeps this from waiting if a pipe has taken the name since the check.
    return open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
}

} // namespace

FileHold::FileHold(const std::string& path, Purpose purpose)
    : m_file(openRegularFile(path, purpose)),
      m_lock(m_file.get(), (purpose == Purpose::Read ? LOCK_SH : LOCK_EX) | LOCK_NB) {}

} // namespace platform
