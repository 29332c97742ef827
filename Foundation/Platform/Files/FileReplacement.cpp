#include "Platform/Files/FileReplacement.h"

#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {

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
    m_temporary = folder + ".new" + std::to_string(getpid()) + "." + std::to_string(++s_next);
    m_descriptor = open(m_temporary.c_str(), O_CREAT | O_EXCL | O_CLOEXEC | O_RDWR, 0666);
    if (m_descriptor >= 0 && exists) fchmod(m_descriptor, old.st_mode & 07777);
}

FileReplacement::~FileReplacement() {
    if (m_descriptor < 0) return;
    close(m_descriptor);
    unlink(m_temporary.c_str());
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
    if (m_descriptor < 0) return false;
    const unsigned flags = mayReplace ? 0 : RENAME_NOREPLACE;
    if (renameat2(AT_FDCWD, m_temporary.c_str(), AT_FDCWD, m_target.c_str(), flags) != 0) return false;
    const int descriptor = m_descriptor;
    m_descriptor = -1;
    return close(descriptor) == 0;
}

} // namespace platform
