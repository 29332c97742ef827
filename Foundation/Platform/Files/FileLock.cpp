#include "Platform/Files/FileLock.h"

#include <cerrno>

bool platform::lockFile(int descriptor, int operation) {
    if (descriptor < 0) return false;
    while (flock(descriptor, operation) != 0) {
        if (errno == EINTR) continue;
        if (errno != EBADF || !(operation & LOCK_EX)) return errno == ENOLCK || errno == EOPNOTSUPP;
        operation ^= LOCK_EX | LOCK_SH;
    }
    return true;
}
