/*
 * Implements files by handle on top of POSIX descriptors. CreateFileW turns access, sharing and
 * disposition into open flags and a lock, and hands out a File record as the HANDLE; the other
 * calls by handle get the descriptor back through descriptorOf and turn errno into the last error
 * through answer. Reads and writes go through one loop, transfer, either at the file's own
 * position or at the offset of an OVERLAPPED. Handles made by duplicateFile share the open file,
 * its position and a count of sharers, so that its locks last until the final handle goes.
 */
#include "Platform/Files/Files.h"

#include "Platform/Base/Utf8.h"
#include "Platform/Files/FileHold.h"
#include "Platform/Files/FileLock.h"
#include "Platform/Files/Paths.h"
#include "Platform/Threads/Threads.h"
#include "Platform/Values/Calendar.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <memory>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// A lock of the open file, not of the process: those would vanish when any other handle to the file closes. A
// count of 0 reaches to the end.
bool setRangeLock(int descriptor, short type, UInt64 offset, UInt64 count) {
    // F_OFD_SETLK demands that l_pid is 0, which the empty braces see to. It does not wait: a
    // range that another open file has locked makes it fail at once.
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = off_t(offset);
    lock.l_len = off_t(count);
    return fcntl(descriptor, F_OFD_SETLK, &lock) == 0;
}

// The record behind a file's HANDLE; it owns the descriptor. It must live on the heap, since
// close() deletes it.
struct File final : HandleRecord {
    explicit File(int descriptor) : descriptor(descriptor) {}
    File(const File& other, int descriptor) : descriptor(descriptor), sharers(other.sharers) { ++*sharers; }
    ~File() override { release(); }
    // Unlike the destructor, this passes on an error of ::close. The destructor then calls
    // release() again, which finds -1 and does nothing.
    DWORD close() override {
        const DWORD error = release();
        delete this;
        return error;
    }

    int descriptor;

private:
    DWORD release() {
        if (descriptor < 0) return ERROR_SUCCESS;
        // Closing alone would not end the locks while a forked child still has the inherited
        // descriptor, so they are released by name. The other way round, a child that did this
        // would take them from its parent, as both refer to the same open file.
        if (--*sharers == 0 && opener == getpid()) { // a forked child leaves its parent's locks
            platform::unlockFile(descriptor);
            setRangeLock(descriptor, F_UNLCK, /*offset=*/0, /*count=*/0);
        }
        const int failed = ::close(descriptor);
        // Keeps a second release() from lowering the count again and from closing a number that
        // another thread may have been given since.
        descriptor = -1;
        return failed ? platform::errorFromErrno(errno) : ERROR_SUCCESS;
    }

    // The handles to one opened file have its locks in common: only the last of them may end these.
    std::shared_ptr<std::atomic<int>> sharers = std::make_shared<std::atomic<int>>(1);
    const pid_t opener = getpid();
};

// Call it right after the system call, before anything else can change errno. Success leaves the
// last error as it was.
BOOL answer(bool done) {
    if (!done) SetLastError(platform::errorFromErrno(errno));
    return done;
}

HANDLE refuse(DWORD error) {
    SetLastError(error);
    return INVALID_HANDLE_VALUE;
}

// What an opener denies to others, as a lock that they meet: a reader who denies writing shares with other
// readers.
int lockFor(DWORD access, DWORD sharing) {
    // Sharing both takes no lock. Otherwise, reading with FILE_SHARE_READ gives LOCK_SH; writing
    // with FILE_SHARE_READ, or a sharing of 0, gives LOCK_EX. FILE_SHARE_DELETE has no influence.
    if ((sharing & FILE_SHARE_READ) && (sharing & FILE_SHARE_WRITE)) return 0;
    return (access & GENERIC_WRITE) || !(sharing & FILE_SHARE_READ) ? LOCK_EX : LOCK_SH;
}

// A writer that denies nothing keeps no lock, so it meets those of others only while it opens the file.
// Unless it empties the file it asks for a shared one: several such writers may be opening at once.
platform::FileHold holdForSharingWriter(const std::string& path, bool truncates) {
    using enum platform::FileHold::Purpose;
    return {path, truncates ? Empty : Read};
}

// Runs `step(done)` until all is moved, nothing more comes, or it fails; returns whether it did not fail.
template <class Step> bool transfer(DWORD count, DWORD& done, Step step) {
    // One system call may move less than was asked, as from a pipe: of 10000 bytes, 4096 may come
    // first, and the next step then starts at 4096 for the other 5904. `done` is also right after
    // a failure, and errno is still that of the failed step.
    done = 0;
    while (done < count) {
        const ssize_t moved = step(done);
        if (moved < 0 && errno == EINTR) continue;
        if (moved <= 0) return moved == 0;
        done += DWORD(moved);
    }
    return true;
}

// A null time becomes UTIME_OMIT, which leaves that time of the file alone. Ticks are 100 ns since
// 1601, and seconds and remainder are split before the epoch is moved, so the nanoseconds stay
// positive before 1970 too: half a second before it gives -1 s and 500000000 ns.
timespec timeOf(const FILETIME* time) {
    if (!time) return {0, UTIME_OMIT};
    const Int64 second = platform::ticksPerSecond, ticks = platform::ticksOf(*time);
    return {ticks / second - platform::from1601To1970 / second, ticks % second * 100};
}

} // namespace

HANDLE CreateFileW(const TCHAR* path, DWORD access, DWORD sharing, DWORD disposition,
                   DWORD attributesAndFlags) {
    const std::string native = platform::toNative(path);
    const bool writes = access & GENERIC_WRITE;
    const bool mayCreate =
        disposition == CREATE_NEW || disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS;
    const bool truncates = disposition == CREATE_ALWAYS || disposition == TRUNCATE_EXISTING;
    const bool isTemporary = mayCreate && (attributesAndFlags & FILE_FLAG_DELETE_ON_CLOSE);

    // This look at the path may be outdated by the time of the open. O_EXCL and the check of the
    // name after locking are there for what changes in between.
    struct stat before;
    const bool existed = stat(native.c_str(), &before) == 0;
    if (existed && disposition == CREATE_NEW) return refuse(ERROR_FILE_EXISTS);
    if (existed && S_ISDIR(before.st_mode)) return refuse(ERROR_ACCESS_DENIED);
    // The mode is tested here because open() would let the superuser write regardless of it.
    if (existed && (writes || truncates) && !(before.st_mode & S_IWUSR)) return refuse(ERROR_ACCESS_DENIED);
    // A name in a common folder may be guessed: a file meant to vanish is always a new one, for its owner
    // only.
    if (existed && isTemporary && disposition == CREATE_ALWAYS) {
        // The hold is a variable of this block so that it lasts until the name is removed.
        const platform::FileHold hold(native, platform::FileHold::Purpose::Remove);
        if (!hold) return refuse(ERROR_SHARING_VIOLATION);
        unlink(native.c_str());
    }

    int flags = O_CLOEXEC | (!writes ? O_RDONLY : access & GENERIC_READ ? O_RDWR : O_WRONLY);
    // ftruncate needs a descriptor that is open for writing, even if the caller asked only to
    // read.
    if (truncates && !writes) flags = O_CLOEXEC | O_RDWR;
    if (mayCreate) flags |= O_CREAT;
    // For a temporary file the old name has just been removed; if someone puts another file there
    // first, the open fails instead of using it.
    if (disposition == CREATE_NEW || (isTemporary && disposition == CREATE_ALWAYS)) flags |= O_EXCL;
    if (attributesAndFlags & FILE_FLAG_WRITE_THROUGH) flags |= O_DSYNC;
    // The mode counts for later openers: with 0444, this handle can still write the file that it
    // creates. The umask may take further bits away.
    const mode_t mode = isTemporary ? 0600 : attributesAndFlags & FILE_ATTRIBUTE_READONLY ? 0444 : 0666;
    const int descriptor = open(native.c_str(), flags, mode);
    if (descriptor < 0 && errno == EEXIST) return refuse(ERROR_FILE_EXISTS); // it has just come
    if (descriptor < 0) return refuse(platform::errorOfPath(native));

    // From here on a refusal also closes the descriptor, through the destructor of the record.
    auto file = std::make_unique<File>(descriptor);
    // Devices and pipes are nobody's alone, and have nothing to empty.
    const bool isRegular = !existed || S_ISREG(before.st_mode);
    const int lock = isRegular ? lockFor(access, sharing) : 0;
    if (lock && !platform::lockFile(descriptor, lock | LOCK_NB))
        return refuse(platform::errorFromErrno(errno));
    // Opening and locking are two steps. In between, the name may have passed to another file, and
    // the writer would then change one that the path no longer leads to.
    if (lock && writes && !platform::isNamed(descriptor, native)) return refuse(ERROR_SHARING_VIOLATION);
    const bool isSharingWriter = !lock && existed && (writes || truncates);
    if (isSharingWriter && !holdForSharingWriter(native, truncates)) return refuse(ERROR_SHARING_VIOLATION);
    // Emptied only under the lock: who is refused must not have changed the file.
    if (truncates && isRegular && ftruncate(descriptor, 0) != 0)
        return refuse(platform::errorFromErrno(errno));
    // The content lives on until the last descriptor to it is closed. This applies to files that
    // were merely opened, too.
    if (attributesAndFlags & FILE_FLAG_DELETE_ON_CLOSE) unlink(native.c_str());
    if (attributesAndFlags & FILE_FLAG_RANDOM_ACCESS) posix_fadvise(descriptor, 0, 0, POSIX_FADV_RANDOM);
    if (attributesAndFlags & FILE_FLAG_SEQUENTIAL_SCAN)
        posix_fadvise(descriptor, 0, 0, POSIX_FADV_SEQUENTIAL);
    // Set on success as well, because callers tell a new file from an old one by it. `existed`
    // dates from before the removal above, so a replaced temporary file counts as one that was
    // there.
    SetLastError(mayCreate && existed ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
    return file.release();
}

// `read` must not be null, as the loop counts in it. At the end of the file the result is true
// with a smaller count, or 0.
BOOL ReadFile(HANDLE file, void* buffer, DWORD count, DWORD* read) {
    const int descriptor = platform::descriptorOf(file);
    const auto step = [&](DWORD done) {
        return ::read(descriptor, static_cast<char*>(buffer) + done, count - done);
    };
    return descriptor >= 0 && answer(transfer(count, *read, step));
}

BOOL WriteFile(HANDLE file, const void* data, DWORD count, DWORD* written) {
    const int descriptor = platform::descriptorOf(file);
    const auto step = [&](DWORD done) {
        return ::write(descriptor, static_cast<const char*>(data) + done, count - done);
    };
    return descriptor >= 0 && answer(transfer(count, *written, step));
}

// pread takes its own offset, so requests on one handle do not disturb each other's position. In a
// file of 100 bytes, 50 bytes from offset 60 succeed with 40 transferred, while from offset 100
// they fail with ERROR_HANDLE_EOF. A request for 0 bytes does not count as reaching the end.
BOOL ReadFile(HANDLE file, void* buffer, DWORD count, OVERLAPPED& request) {
    const int descriptor = platform::descriptorOf(file);
    const bool isRead = descriptor >= 0 && answer(transfer(count, request.transferred, [&](DWORD done) {
                            return pread(descriptor, static_cast<char*>(buffer) + done, count - done,
                                         off_t(request.offset + done));
                        }));
    if (isRead && count > 0 && request.transferred == 0) SetLastError(ERROR_HANDLE_EOF);
    request.error = isRead && (count == 0 || request.transferred > 0) ? ERROR_SUCCESS : GetLastError();
    // Signalled last, and after failures too: a thread that wakes up must find the outcome in the
    // request.
    if (request.hEvent) SetEvent(request.hEvent);
    return request.error == ERROR_SUCCESS;
}

BOOL WriteFile(HANDLE file, const void* data, DWORD count, OVERLAPPED& request) {
    const int descriptor = platform::descriptorOf(file);
    const bool isWritten = descriptor >= 0 && answer(transfer(count, request.transferred, [&](DWORD done) {
                               return pwrite(descriptor, static_cast<const char*>(data) + done, count - done,
                                             off_t(request.offset + done));
                           }));
    request.error = isWritten ? ERROR_SUCCESS : GetLastError();
    if (request.hEvent) SetEvent(request.hEvent);
    return isWritten;
}

// Repeats the stored outcome without waiting. The count is given for failures too, since part of a
// write may have been stored.
BOOL GetOverlappedResult(const OVERLAPPED& request, DWORD* transferred) {
    *transferred = request.transferred;
    if (request.error != ERROR_SUCCESS) SetLastError(request.error);
    return request.error == ERROR_SUCCESS;
}

// A `from` other than FILE_BEGIN and FILE_CURRENT counts from the end: -10 in a file of 100 bytes
// leads to 90. Going past the end is allowed and does not itself make the file longer. On failure
// `position` is not touched.
BOOL SetFilePointerEx(HANDLE file, Int64 distance, Int64* position, DWORD from) {
    const int descriptor = platform::descriptorOf(file);
    if (descriptor < 0) return false;
    const off_t reached = lseek(descriptor, distance,
                                from == FILE_BEGIN     ? SEEK_SET
                                : from == FILE_CURRENT ? SEEK_CUR
                                                       : SEEK_END);
    if (position && reached >= 0) *position = reached;
    return answer(reached >= 0);
}

// Cuts or extends: at position 500, a file of 200 bytes grows to 500, with zeros in between. Where
// there is no position, as in a pipe, lseek returns -1 and ftruncate refuses that length.
BOOL SetEndOfFile(HANDLE file) {
    const int descriptor = platform::descriptorOf(file);
    return descriptor >= 0 && answer(ftruncate(descriptor, lseek(descriptor, 0, SEEK_CUR)) == 0);
}

BOOL GetFileSizeEx(HANDLE file, Int64* size) {
    const int descriptor = platform::descriptorOf(file);
    struct stat status;
    if (descriptor < 0 || !answer(fstat(descriptor, &status) == 0)) return false;
    *size = status.st_size;
    return true;
}

// fdatasync writes the content and what is needed to read it back, such as a new size, but may
// leave out the times.
BOOL FlushFileBuffers(HANDLE file) {
    const int descriptor = platform::descriptorOf(file);
    // EINVAL: a device or pipe, which has nothing to flush.
    return descriptor >= 0 && answer(fdatasync(descriptor) == 0 || errno == EINVAL);
}

namespace {

BOOL setLock(HANDLE file, short type, UInt64 offset, UInt64 count) {
    const int descriptor = platform::descriptorOf(file);
    // Who only reads can keep writers out, not other readers.
    const bool onlyReads = (fcntl(descriptor, F_GETFL) & O_ACCMODE) == O_RDONLY;
    // The system refuses a write lock on a descriptor that is open only for reading, so such a
    // handle gets a read lock instead. Unlocking passes through unchanged.
    const short allowed = type == F_WRLCK && onlyReads ? short(F_RDLCK) : type;
    return descriptor >= 0 && answer(setRangeLock(descriptor, allowed, offset, count));
}

} // namespace

// Does not wait for the range to become free. A conflict is renamed so that callers can tell a
// locked range from a file that could not be opened.
BOOL LockFile(HANDLE file, UInt64 offset, UInt64 count) {
    if (setLock(file, F_WRLCK, offset, count)) return true;
    if (GetLastError() == ERROR_SHARING_VIOLATION) SetLastError(ERROR_LOCK_VIOLATION);
    return false;
}

// The range need not match an earlier LockFile: releasing the middle of a locked range leaves both
// ends locked, and releasing bytes that are not locked succeeds.
BOOL UnlockFile(HANDLE file, UInt64 offset, UInt64 count) { return setLock(file, F_UNLCK, offset, count); }

BOOL GetFileTime(HANDLE file, FILETIME* created, FILETIME* read, FILETIME* written) {
    const int descriptor = platform::descriptorOf(file);
    struct statx status;
    if (descriptor < 0 ||
        !answer(statx(descriptor, "", AT_EMPTY_PATH, STATX_BASIC_STATS | STATX_BTIME, &status) == 0))
        return false;
    const auto tell = [](FILETIME* target, const statx_timestamp& time) {
        if (target) *target = platform::fileTimeOf(time.tv_sec, time.tv_nsec);
    };
    // Not every file system records when a file was made; the time of the last change stands in
    // then.
    tell(created, status.stx_mask & STATX_BTIME ? status.stx_btime : status.stx_mtime);
    tell(read, status.stx_atime);
    tell(written, status.stx_mtime);
    return true;
}

// The creation time is accepted but not stored, as futimens sets only the times of access and
// change. A null pointer keeps the time that the file has.
BOOL SetFileTime(HANDLE file, const FILETIME*, const FILETIME* read, const FILETIME* written) {
    const int descriptor = platform::descriptorOf(file);
    const timespec times[] = {timeOf(read), timeOf(written)};
    return descriptor >= 0 && answer(futimens(descriptor, times) == 0);
}

FILE* _wfopen(const TCHAR* path, const TCHAR* mode) {
    const std::string native = platform::toNative(path), narrowMode = platform::utf8(mode);
    // Of the modes, "r" and "rb" only read; "r+" writes without emptying, and a leading 'w'
    // empties.
    const bool writes = narrowMode.find_first_of("wa+") != narrowMode.npos;
    struct stat status;
    // Others than the owner keep their right to write it, and so does the superuser.
    if (writes && stat(native.c_str(), &status) == 0 && !(status.st_mode & S_IWUSR)) {
        SetLastError(ERROR_ACCESS_DENIED);
        // Callers of stdio functions look at errno, others at the last error, so a refusal sets
        // both.
        errno = EACCES;
        return nullptr;
    }
    if (writes && !holdForSharingWriter(native, /*truncates=*/narrowMode[0] == 'w')) {
        SetLastError(ERROR_SHARING_VIOLATION);
        errno = EACCES;
        return nullptr;
    }
    return fopen(native.c_str(), narrowMode.c_str());
}

int platform::descriptorOf(HANDLE file) {
    const File* const record = recordOf<File>(file);
    return record ? record->descriptor : -1;
}

HANDLE platform::duplicateFile(HANDLE file) {
    const File* const record = recordOf<File>(file);
    if (!record) return INVALID_HANDLE_VALUE;
    // The new descriptor refers to the same open file, hence the common position and locks.
    // Opening the path again would give neither. The copied record then raises the count of
    // sharers.
    const int descriptor = fcntl(record->descriptor, F_DUPFD_CLOEXEC, 0);
    return descriptor < 0 ? refuse(errorFromErrno(errno))
                          : std::make_unique<File>(*record, descriptor).release();
}

CString platform::pathWhileOpen(HANDLE file) {
    // Uses the process number instead of "self", so that the path, such as /proc/4711/fd/9, means
    // the same file in other processes. Opening it gives a position of its own. A handle that is
    // no file's yields a path ending in -1, which does not exist.
    return fromNative("/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(descriptorOf(file)));
}
