/*
 * Carries out Win32 calls for files, folders, searches and volumes with POSIX calls. Paths are
 * turned into native form, and failures mostly become the last error through `answer`. A copy is
 * written through a FileReplacement, so its target changes only once the content is complete. A
 * move tries a rename first and falls back to such a copy between volumes; copy, move and delete
 * keep a FileHold on the source until they return. A search lists and sorts its names once, then
 * reads the data of each file when its turn comes.
 */
#include "Platform/Files/FileSystem.h"

#include "Platform/Base/LastError.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/AccessRights.h"
#include "Platform/Files/Descriptor.h"
#include "Platform/Files/FileHold.h"
#include "Platform/Files/FileReplacement.h"
#include "Platform/Files/Paths.h"
#include "Platform/Values/Calendar.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <linux/magic.h>
#include <memory>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>
#include <unistd.h>
#include <vector>

using platform::refuse;

using platform::FileHold;

namespace {

BOOL answer(bool done, const std::string& path) {
    if (!done) SetLastError(platform::errorOfPath(path));
    return done;
}

// FILE_ATTRIBUTE_NORMAL stands only alone: a file with mode 0644 gets it, while a folder with mode
// 0555 gets the marks for directory and read-only.
DWORD attributesOf(const struct stat& status) {
    DWORD marks = 0;
    if (S_ISDIR(status.st_mode)) marks |= FILE_ATTRIBUTE_DIRECTORY;
    if (!(status.st_mode & S_IWUSR)) marks |= FILE_ATTRIBUTE_READONLY;
    return marks ? marks : DWORD(FILE_ATTRIBUTE_NORMAL);
}

// Compares the entries themselves: two hard links are the same file, a link and its target are
// not. A missing path equals nothing.
bool isSameFile(const std::string& a, const std::string& b) {
    struct stat first, second;
    return lstat(a.c_str(), &first) == 0 && lstat(b.c_str(), &second) == 0 && first.st_dev == second.st_dev &&
           first.st_ino == second.st_ino;
}

// A folder, or a file that is neither written nor deleted, not even by the superuser.
bool isProtected(const std::string& path) {
    // A link is judged by itself, not by its target, and is not protected. Neither is a missing
    // path.
    struct stat status;
    return lstat(path.c_str(), &status) == 0 &&
           (S_ISDIR(status.st_mode) || (!S_ISLNK(status.st_mode) && !(status.st_mode & S_IWUSR)));
}

bool copyContent(int from, int to) {
    char block[65536];
    for (;;) {
        // With null offsets both file positions move along, so the loop below goes on where the
        // kernel stopped, even in the middle of the file.
        const ssize_t copied = copy_file_range(from, nullptr, to, nullptr, 1 << 30, 0);
        if (copied == 0) return true;
        if (copied < 0 && errno != EINTR) break;
    }
    // Between some file systems the kernel does not copy.
    for (;;) {
        const ssize_t count = read(from, block, sizeof block);
        if (count <= 0) return count == 0;
        // A write may take less than it was given: of 65536 bytes it may take 40000, and the next
        // round writes the other 25536 from block + 40000.
        for (ssize_t done = 0; done < count;) {
            const ssize_t written = write(to, block + done, size_t(count - done));
            if (written < 0) return false;
            done += written;
        }
    }
}

bool copyFile(const std::string& from, const std::string& to, bool mayReplace) {
    const platform::Descriptor source(open(from.c_str(), O_RDONLY | O_CLOEXEC));
    if (!source) return false;
    struct stat status;
    if (fstat(source.get(), &status) != 0) return false;
    // A folder opens for reading without an error, so it is turned away here, with errno set by
    // hand for the caller.
    if (!S_ISREG(status.st_mode)) {
        errno = EACCES;
        return false;
    }
    // From here on, an early return leaves the old target alone, and the destructor removes the
    // temporary file.
    platform::FileReplacement target(to);
    if (target.descriptor() < 0) return false;
    // Only a new file gets the rights of the source; for an existing target, FileReplacement deals
    // with the rights itself. The owner may write until the end: a source with 0444 is passed on
    // as 0644, and the read-only mark follows after the commit.
    if (access(to.c_str(), F_OK) != 0)
        platform::copyAccessRights(source.get(), target.descriptor(), (status.st_mode & 0777) | S_IWUSR);
    if (!copyContent(source.get(), target.descriptor())) return false;
    // Set after the content, since each write would renew the time. The access time is left out,
    // and a failure does not spoil the copy.
    const timespec times[] = {{0, UTIME_OMIT}, status.st_mtim};
    futimens(target.descriptor(), times);
    const bool isReadOnly = !(status.st_mode & S_IWUSR);
    return target.commit(mayReplace) &&
           (!isReadOnly || SetFileAttributesW(platform::fromNative(to), FILE_ATTRIBUTE_READONLY));
}

// '*' stands for any text, '?' for one character.
bool matches(const TCHAR* name, const TCHAR* pattern) {
    // `star` is the pattern behind the last '*', `resumed` the place in the name where its text
    // was last tried. On a mismatch that '*' takes one more character and the rest is tried again.
    // With "*ab" and "aab", 'b' fails against the second 'a'; the '*' then takes the first 'a',
    // and "ab" fits. Earlier stars need no second try.
    const TCHAR* star = nullptr;
    const TCHAR* resumed = nullptr;
    while (*name) {
        if (*pattern == u'*') {
            star = ++pattern;
            resumed = name;
        } else if (*pattern == u'?' || (*pattern && foldCase(*pattern) == foldCase(*name))) {
            ++pattern;
            ++name;
        } else if (star) {
            pattern = star;
            name = ++resumed;
        } else {
            return false;
        }
    }
    while (*pattern == u'*') ++pattern;
    // The name is used up, so whatever is left of the pattern besides '*' would need more
    // characters.
    return !*pattern;
}

// The superuser may list any folder; here the owner's read bit decides for him too.
DIR* openFolder(const std::string& path) {
    // The caller has to close the folder that is returned. On failure the last error is already
    // set.
    DIR* const entries = opendir(path.c_str());
    struct stat status;
    if (entries && fstat(dirfd(entries), &status) == 0 && (status.st_mode & S_IRUSR)) return entries;
    SetLastError(entries           ? ERROR_ACCESS_DENIED
                 : errno == ENOENT ? ERROR_PATH_NOT_FOUND
                                   : platform::errorFromErrno(errno));
    if (entries) closedir(entries);
    return nullptr;
}

// The time of the last write on a file system that keeps no time of creation.
FILETIME creationTimeOf(const std::string& path, const struct stat& status) {
    struct statx more;
    // statx may succeed without knowing the time of creation, so the mask has to be asked as well.
    if (statx(AT_FDCWD, path.c_str(), 0, STATX_BTIME, &more) == 0 && (more.stx_mask & STATX_BTIME))
        return platform::fileTimeOf(more.stx_btime.tv_sec, more.stx_btime.tv_nsec);
    return platform::fileTimeOf(status.st_mtim.tv_sec, status.st_mtim.tv_nsec);
}

// The state of a search between calls. The names are fixed when the search begins, so files made
// later are not reported. `next` only grows, and each name is looked at once.
struct Search final : HandleRecord {
    CString folder; // with its '\\'
    std::vector<CString> names;
    std::size_t next = 0;

    bool tell(WIN32_FIND_DATAW& found) {
        while (next < names.size()) {
            const CString& name = names[next++];
            struct stat status;
            const std::string path = platform::toNative(folder + name);
            // A link is reported with the data of its target, or with its own if the target is
            // missing.
            if (stat(path.c_str(), &status) != 0 && lstat(path.c_str(), &status) != 0)
                continue; // gone meanwhile
            found = {};
            found.dwFileAttributes = attributesOf(status);
            found.ftCreationTime = creationTimeOf(path, status);
            found.ftLastWriteTime = platform::fileTimeOf(status.st_mtim.tv_sec, status.st_mtim.tv_nsec);
            found.ftLastAccessTime = platform::fileTimeOf(status.st_atim.tv_sec, status.st_atim.tv_nsec);
            // The size is split into two halves: 5 GiB, or 5368709120 bytes, gives 1 in the high
            // part and 1073741824 in the low one.
            const UInt64 size = S_ISDIR(status.st_mode) ? 0 : UInt64(status.st_size);
            found.nFileSizeHigh = DWORD(size >> 32);
            found.nFileSizeLow = DWORD(size);
            wcscpy_s(found.cFileName, std::size(found.cFileName), name);
            return true;
        }
        SetLastError(ERROR_NO_MORE_FILES);
        return false;
    }
};

// Puts "." and ".." first, then sorts without regard to letter case. Names that differ only in
// case are ordered by their exact characters, or their order would be left to chance.
bool comesBefore(const CString& a, const CString& b) {
    const auto rank = [](const CString& name) { return name == u"." ? 0 : name == u".." ? 1 : 2; };
    if (rank(a) != rank(b)) return rank(a) < rank(b);
    const int order = a.CompareNoCase(b);
    return order ? order < 0 : a < b;
}

} // namespace

DWORD GetFileAttributesW(const TCHAR* path) {
    const std::string native = platform::toNative(path);
    struct stat status;
    return answer(stat(native.c_str(), &status) == 0, native) ? attributesOf(status)
                                                              : INVALID_FILE_ATTRIBUTES;
}

// Only the read-only mark is looked at; other attributes are ignored without an error.
BOOL SetFileAttributesW(const TCHAR* path, DWORD attributes) {
    const std::string native = platform::toNative(path);
    const bool isReadOnly = attributes & FILE_ATTRIBUTE_READONLY;
    struct stat status;
    if (!answer(stat(native.c_str(), &status) == 0, native)) return false;
    // Others keep their right for the time after the mark: until then nobody writes a file that its owner may
    // not write (see isWritable). Windows shares and FAT volumes know only one right for all, and ignore a
    // change of the owner's alone.
    for (const mode_t rights : {mode_t(S_IWUSR), mode_t(0222)}) {
        // Ends at once when the mark is already as wanted. 0666 becomes 0466 in the first round,
        // and that is enough. Where the volume ignored this, `status` still shows 0666, and the
        // second round asks for 0444.
        if (!(status.st_mode & S_IWUSR) == isReadOnly) break;
        const mode_t mode = isReadOnly ? status.st_mode & ~rights : status.st_mode | rights;
        // The file is asked again because chmod may report success without a change. The mask
        // takes the file type out of st_mode.
        const bool isSet = chmod(native.c_str(), mode & 07777) == 0 && stat(native.c_str(), &status) == 0;
        if (!answer(isSet, native)) return false;
    }
    return true;
}

BOOL CopyFileW(const TCHAR* from, const TCHAR* to, BOOL failIfExists) {
    if (platform::refusesAsTooLong(to)) return false;
    const std::string target = platform::toNative(to);
    const std::string source = platform::toNative(from);
    // Comes before the hold and the copy, so a file is never replaced by a copy of itself under
    // the same name.
    if (isSameFile(source, target)) return refuse(ERROR_SHARING_VIOLATION);
    const FileHold hold(source, FileHold::Purpose::Read);
    return answer(hold && copyFile(source, target, !failIfExists), target);
}

BOOL MoveFileW(const TCHAR* from, const TCHAR* to) { return MoveFileExW(from, to, 0); }

BOOL MoveFileExW(const TCHAR* from, const TCHAR* to, DWORD flags) {
    if (platform::refusesAsTooLong(to)) return false;
    const std::string source = platform::toNative(from);
    std::string target = platform::toNative(to);
    const bool mayReplace = flags & MOVEFILE_REPLACE_EXISTING;
    const FileHold hold(source, FileHold::Purpose::Remove);
    if (!hold) return refuse(ERROR_SHARING_VIOLATION);
    // Both paths lead to the same entry, so the last name is taken again as `to` spells it: if
    // both are /x/a.txt and `to` ends in A.txt, the target becomes /x/A.txt.
    if (isSameFile(source, target)) {
        // Only the letter case of the name changes.
        const CString full = GetFullPathNameW(to);
        const CString name = full.Mid(full.ReverseFind(u'\\') + 1);
        target.replace(target.find_last_of('/') + 1, target.npos, platform::utf8(name.GetString()));
    }
    // A rename asks for rights to the folder, not to the file it replaces, so a read-only target
    // has to be refused here.
    if (mayReplace && isProtected(target)) return refuse(ERROR_ACCESS_DENIED);
    // Still the same file under the new spelling, so there is nothing to move.
    if (mayReplace && isSameFile(source, target)) return true;
    // Before the rename, or a power cut might leave the new name with content that never reached
    // the disk.
    if (!platform::flushToDisk(source)) return answer(false, source);
    if (platform::renameFile(source, target, mayReplace)) return true;
    if (errno != EXDEV) {
        // The rename may have failed for either path. The source gets the blame only if it is
        // gone; otherwise it is the target, for example when its folder is missing.
        const bool isThere = faccessat(AT_FDCWD, source.c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0;
        return answer(false, isThere ? target : source);
    }
    // Another volume: the source goes last, once the copy and its name are on disk. The flush is
    // needed because commit does not wait for the disk when it replaces nothing. Folders cannot be
    // moved this way, as copyFile refuses them.
    const bool isCopied = copyFile(source, target, mayReplace) && platform::flushToDisk(target) &&
                          platform::flushFolderOf(target);
    return answer(isCopied && unlink(source.c_str()) == 0, source);
}

BOOL DeleteFileW(const TCHAR* path) {
    const std::string native = platform::toNative(path);
    // unlink would also remove a write-protected file, as it asks only for rights to the folder.
    if (isProtected(native)) return refuse(ERROR_ACCESS_DENIED);
    const FileHold hold(native, FileHold::Purpose::Remove);
    return answer(hold && unlink(native.c_str()) == 0, native);
}

BOOL CreateDirectoryW(const TCHAR* path) {
    const std::string native = platform::toNative(path);
    if (mkdir(native.c_str(), 0777) == 0) return true;
    // ENOENT here means that the parent is missing: only the last folder of a path is made.
    return refuse(errno == ENOENT ? ERROR_PATH_NOT_FOUND : platform::errorFromErrno(errno));
}

BOOL RemoveDirectoryW(const TCHAR* path) {
    const std::string native = platform::toNative(path);
    return answer(rmdir(native.c_str()) == 0, native);
}

HANDLE FindFirstFileW(const TCHAR* pattern, WIN32_FIND_DATAW* found) {
    const CString whole = GetFullPathNameW(pattern);
    const int separator = whole.ReverseFind(u'\\');
    CString wanted = whole.Mid(separator + 1);
    // In Windows this means every name, but `matches` would insist on a dot and pass over
    // "Makefile".
    if (wanted == u"*.*") wanted = u"*";

    auto search = std::make_unique<Search>();
    search->folder = whole.Left(separator + 1);
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(openFolder(platform::toNative(search->folder)),
                                                      closedir);
    if (!entries) return INVALID_HANDLE_VALUE;
    while (const dirent* const entry = readdir(entries.get())) {
        const CString name(entry->d_name);
        // In a path the backslash would separate, and the name might lead out of the folder.
        if (name.Find(u'\\') < 0 && matches(name, wanted)) search->names.push_back(name);
    }
    // readdir gives the names in no particular order.
    std::sort(search->names.begin(), search->names.end(), comesBefore);
    if (search->tell(*found)) return search.release();
    // Replaces the ERROR_NO_MORE_FILES that `tell` has set, which is meant for later calls.
    SetLastError(ERROR_FILE_NOT_FOUND);
    return INVALID_HANDLE_VALUE;
}

BOOL FindNextFileW(HANDLE search, WIN32_FIND_DATAW* found) {
    Search* const record = platform::recordOf<Search>(search);
    return record && record->tell(*found);
}

BOOL FindClose(HANDLE search) { return CloseHandle(search); }

// `available` leaves out the blocks reserved for the superuser, `free` counts them. Blocks are in
// units of f_frsize: 1000 of 4096 bytes give 4096000. A null pointer skips its value.
BOOL GetDiskFreeSpaceExW(const TCHAR* folder, UInt64* available, UInt64* total, UInt64* free) {
    const std::string native = platform::toNative(folder);
    struct statvfs volume;
    if (!answer(statvfs(native.c_str(), &volume) == 0, native)) return false;
    if (available) *available = UInt64(volume.f_bavail) * volume.f_frsize;
    if (total) *total = UInt64(volume.f_blocks) * volume.f_frsize;
    if (free) *free = UInt64(volume.f_bfree) * volume.f_frsize;
    return true;
}

// Tells only FAT from the rest, which passes for NTFS. Empty when the volume cannot be asked.
CString platform::fileSystemName(const TCHAR* folder) {
    struct statfs volume;
    if (statfs(toNative(folder).c_str(), &volume) != 0) return {};
    return volume.f_type == MSDOS_SUPER_MAGIC ? u"FAT32" : u"NTFS";
}

int platform::diskNumber(const TCHAR* path) {
    std::filesystem::path existing = toNative(path);
    struct stat status;
    while (stat(existing.c_str(), &status) != 0) {
        // A folder that cannot be asked may be on another disk.
        if (errno != ENOENT || !existing.has_relative_path()) return -1;
        // A path need not exist yet: if only /a is there, /a/b/c is asked first, then /a/b, then
        // /a.
        existing = existing.parent_path();
    }
    // Major number 0 belongs to file systems without a block device of their own, such as tmpfs or
    // network folders.
    return major(status.st_dev) != 0 ? int(status.st_dev) : -1;
}

void platform::makePrivate(const TCHAR* path) {
    const std::string native = toNative(path);
    struct stat status;
    if (stat(native.c_str(), &status) != 0) return;
    // A folder needs the execute bit to be entered, a file does not get it. The mode is set as a
    // whole, so a read-only file with 0444 becomes writable for its owner.
    if (S_ISDIR(status.st_mode)) chmod(native.c_str(), 0700);
    if (S_ISREG(status.st_mode)) chmod(native.c_str(), 0600); // a device stays as it is
}
