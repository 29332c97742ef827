// Locks of whole open files, as flock(2) has them. A lock belongs to the open file, which a process that
// another thread is just starting shares until it runs its own program. So closing the file may leave the
// lock for a moment, or for good: end it first.
#pragma once

#include <string>
#include <sys/file.h>

namespace platform {

// Takes LOCK_SH or LOCK_EX, with LOCK_NB without waiting. On failure it returns false with errno set,
// EWOULDBLOCK when another one has the lock; for a descriptor of -1 errno stays as it is. Where a file system
// refuses an exclusive lock to who only reads, as NFS does, it takes a shared one, and where there are no
// locks it returns true.
bool lockFile(int descriptor, int operation);
inline void unlockFile(int descriptor) { flock(descriptor, LOCK_UN); }

// Somebody may have deleted or replaced the file between opening and locking: whether the path still names
// it.
bool isNamed(int descriptor, const std::string& path);

// Holds such a lock until the end of the scope. Declare it after the owner of the descriptor.
class FileLock {
public:
    FileLock(int descriptor, int operation)
        : m_descriptor(descriptor), m_isHeld(lockFile(descriptor, operation)) {}
    ~FileLock() {
        if (m_isHeld) unlockFile(m_descriptor);
    }
    FileLock(const FileLock&) = delete;
    FileLock& operator=(const FileLock&) = delete;
    explicit operator bool() const { return m_isHeld; } // if false, errno was set

private:
    const int m_descriptor;
    const bool m_isHeld;
};

} // namespace platform
