#include "Platform/Files/FileMapping.h"

#include "Platform/Files/Files.h"

#include <cerrno>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

void* MapViewOfFileEx(HANDLE file, FileMapAccess access, UInt64 offset, std::size_t size, void* place) {
    const int descriptor = platform::descriptorOf(file);
    if (descriptor < 0) return nullptr;
    // Without MAP_NORESERVE a private window takes memory for all its pages, though only changed ones need
    // it.
    const int sharing = access == FileMapAccess::Write ? MAP_SHARED : MAP_PRIVATE | MAP_NORESERVE;
    // The place is only passed as a hint, which can never replace another mapping.
    void* const window = mmap(place, size, PROT_READ | PROT_WRITE, sharing, descriptor, off_t(offset));
    if (window == MAP_FAILED) {
        SetLastError(platform::errorFromErrno(errno));
        return nullptr;
    }
    if (!place || window == place) return window;
    munmap(window, size);
    SetLastError(ERROR_INVALID_PARAMETER);
    return nullptr;
}

BOOL UnmapViewOfFile(void* window, std::size_t size) {
    if (munmap(window, size) == 0) return true;
    SetLastError(platform::errorFromErrno(errno));
    return false;
}

BOOL platform::allocateFile(HANDLE file, UInt64 length) {
    Int64 former = 0;
    if (!GetFileSizeEx(file, &former)) return false;
    if (length <= UInt64(former)) return true;
    const int descriptor = descriptorOf(file);
    int error = EINTR;
    while (error == EINTR) error = posix_fallocate(descriptor, former, off_t(length - former));
    if (error == 0) return true;
    // A refused request may keep what it got, which leaves the disk full even for a smaller one.
    [[maybe_unused]] const int ignored = ftruncate(descriptor, former);
    SetLastError(errorFromErrno(error));
    return false;
}
