/*
 * Takes flock locks with retries, and compares device and inode to tell whether a path still leads
 * to the open file.
 */
#include "Platform/Files/FileLock.h"

#include <cerrno>
#include <sys/stat.h>

bool platform::lockFile(int descriptor, int operation) {
    if (descriptor < 0) return false;
    while (flock(descriptor, operation) != 0) {
        if (errno == EINTR) continue;
        if (errno != EBADF || !(operation & LOCK_EX)) return errno == ENOLCK || errno == EOPNOTSUPP;
        // LOCK_EX | LOCK_NB becomes LOCK_SH | LOCK_NB. With LOCK_EX gone, a second EBADF ends the
        // loop.
        operation ^= LOCK_EX | LOCK_SH;
    }
    return true;
}

bool platform::isNamed(int descriptor, const std::string& path) {
    struct stat opened, named;
    return fstat(descriptor, &opened) == 0 && stat(path.c_str(), &named) == 0 &&
           opened.st_dev == named.st_dev && opened.st_ino == named.st_ino;
}
