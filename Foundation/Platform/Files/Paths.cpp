/*
 * Turns paths with drive and backslashes into native ones and back, and builds the functions for
 * folders and temporary files on that. toNative first translates the spelling alone; only if
 * nothing exists under it does foundInAnyCase go through the path name by name, with
 * entryInAnyCase asking the folder index or reading the folder itself. A path that cannot be
 * translated becomes empty, which system calls report as not found. Errors are taken from errno,
 * so it must be read before another call changes it.
 */
#include "Platform/Files/Paths.h"

#include "Platform/Base/Utf8.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FolderIndex.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <string_view>
#include <unistd.h>

namespace {

constexpr bool isSeparator(TCHAR unit) { return unit == u'\\' || unit == u'/'; }

// The path in native form, as it is spelled.
std::string translated(std::u16string_view path) {
    // Tested before the server form, which begins with the same two backslashes. "\\?\C:\a" and
    // "c:/a" give "/a", "C:" gives "/", and "C:a" gives "a", which is relative to the current
    // folder.
    const bool extended = path.starts_with(u"\\\\?\\");
    if (extended) path.remove_prefix(4);
    if (!extended && path.starts_with(u"\\\\")) return {};
    if (path.size() >= 2 && path[1] == u':') {
        if (foldCase(path[0]) != u'c') return {};
        path.remove_prefix(2);
        if (path.empty()) return "/";
    } else if (extended) {
        return {};
    }
    std::string native = platform::utf8(path);
    // The bytes of a multi-byte UTF-8 character are all above 7F, so none is mistaken for a
    // backslash.
    for (char& byte : native)
        if (byte == '\\') byte = '/';
    return native;
}

bool exists(const std::string& path) {
    // A link counts even if its target is missing. Errors such as a refused permission count as
    // existing too, so the path keeps its spelling.
    return faccessat(AT_FDCWD, path.c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0 ||
           (errno != ENOENT && errno != ENAMETOOLONG);
}

// The least entry of the folder whose name differs at most in case; empty when there is none.
std::string entryInAnyCase(const std::string& folder, const std::string& name) {
    const auto isSameByte = [](char a, char b) { return foldCase(BYTE(a)) == foldCase(BYTE(b)); };
    const bool isAscii = std::none_of(name.begin(), name.end(), [](char byte) { return byte & 0x80; });
    const CString wanted = platform::fromNative(name);
    std::string found;
    const auto consider = [&](std::string_view candidate) {
        // A name that is not UTF-8 is shorter than its spelling in UTF-8.
        const bool isSame = candidate.size() == name.size()
                                ? std::equal(name.begin(), name.end(), candidate.begin(), isSameByte)
                                : !isAscii && candidate.size() < name.size() &&
                                      platform::fromNative(std::string(candidate)).CompareNoCase(wanted) == 0;
        // Taking the least makes the result independent of the order in which the folder lists its
        // entries: for "foo", "FOO" wins over "Foo".
        if (isSame && (found.empty() || candidate < found)) found = candidate;
    };

    const std::string path = folder.empty() ? "." : folder;
    if (const auto remembered = platform::FolderIndex::entriesLike(path, name)) {
        // `folder` must be empty or end with a slash, as foundInAnyCase builds it.
        for (const std::string& entry : *remembered)
            if (exists(folder + entry)) consider(entry);
        // An empty answer settles that there is no such name. If there were entries but all have
        // gone, the folder itself is read.
        if (!found.empty() || remembered->empty()) return found;
    }
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(path.c_str()), closedir);
    if (!entries) return found;
    std::size_t count = 0;
    for (; const dirent* const entry = readdir(entries.get()); ++count) consider(entry->d_name);
    if (count >= platform::FolderIndex::fewestEntries) platform::FolderIndex::remember(entries.get());
    return found;
}

std::string foundInAnyCase(const std::string& path) {
    std::string found;
    for (size_t start = 0; start < path.size();) {
        if (path[start] == '/') {
            found += path[start++];
            continue;
        }
        const size_t end = std::min(path.find('/', start), path.size());
        std::string name = path.substr(start, end - start);
        if (!exists(found + name)) name = entryInAnyCase(found, name);
        // The first name not found ends the search, and the rest stays as asked: where only
        // "/Data" exists, "/data/new/x" becomes "/Data/new/x".
        if (name.empty()) return found + path.substr(start);
        found += name;
        start = end;
    }
    return found;
}

} // namespace

std::string platform::toNative(const TCHAR* path) {
    const std::string native = translated(path ? path : u"");
    return exists(native) ? native : foundInAnyCase(native);
}

CString platform::fromNative(const std::string& path) {
    CString text(path.c_str(), int(path.size()));
    text.Replace(u'/', u'\\');
    return path.starts_with('/') ? u"C:" + text : text;
}

DWORD platform::errorOfPath(const std::string& path) {
    // errno must still be that of the failed call; exists below may overwrite it.
    const DWORD error = errorFromErrno(errno);
    const size_t name = path.find_last_of('/');
    const bool hasFolder = name != path.npos && name > 0;
    return error == ERROR_FILE_NOT_FOUND && hasFolder && !exists(path.substr(0, name)) ? ERROR_PATH_NOT_FOUND
                                                                                       : error;
}

CString GetFullPathNameW(const TCHAR* path) {
    std::u16string_view rest(path ? path : u"");
    if (rest.empty()) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return CString();
    }
    if (rest.starts_with(u"\\\\?\\"))
        rest.remove_prefix(4);
    else if (rest.starts_with(u"\\\\"))
        return path;

    CString drive(u"C:");
    if (rest.size() >= 2 && rest[1] == u':') {
        drive = CString(rest.data(), 2);
        rest.remove_prefix(2);
    }
    std::u16string whole(rest);
    if (rest.empty() || !isSeparator(rest[0])) {
        const CString current = GetCurrentDirectoryW();
        // Mid(2) drops the drive of the current folder, so "D:x" is joined to that folder but
        // keeps "D:".
        whole = std::u16string(current.Mid(2)) + u'\\' + whole;
    }

    // Each name is stored with a backslash before it, so ".." cuts from the last backslash and
    // does nothing at the root. For "C:\a\b\..\c" it grows as \a, \a\b, \a, \a\c.
    std::u16string full;
    for (size_t start = 0; start < whole.size();) {
        const size_t end = std::min(whole.find_first_of(u"\\/", start), whole.size());
        const std::u16string_view name = std::u16string_view(whole).substr(start, end - start);
        if (name == u"..")
            full.erase(full.empty() ? 0 : full.rfind(u'\\'));
        else if (!name.empty() && name != u".")
            (full += u'\\') += name;
        start = end + 1;
    }
    // A closing separator is kept, and a path that came down to nothing becomes the root.
    if (full.empty() || isSeparator(whole.back())) full += u'\\';
    return drive + full.c_str();
}

CString GetCurrentDirectoryW() {
    const std::unique_ptr<char, void (*)(void*)> folder(getcwd(nullptr, 0), free);
    if (folder) return platform::fromNative(folder.get());
    SetLastError(platform::errorFromErrno(errno));
    return {};
}

BOOL SetCurrentDirectoryW(const TCHAR* folder) {
    if (chdir(platform::toNative(folder).c_str()) == 0) return true;
    SetLastError(platform::errorFromErrno(errno));
    return false;
}

CString GetTempPathW() {
    const CString folder = GetFullPathNameW(platform::usableTemporaryFolder());
    return folder.Right(1) == u"\\" ? folder : folder + u"\\";
}

CString GetTempFileNameW(const TCHAR* folder, const TCHAR* prefix, UINT number) {
    static constinit std::atomic<unsigned> s_next = 0;
    CString start(folder);
    if (!start.IsEmpty() && !isSeparator(start[start.GetLength() - 1])) start += u"\\";
    start += prefix;
    for (;;) {
        // Process 0x1234 begins with 0x12341235, so processes tend to start from different marks.
        const unsigned mark = number ? number : unsigned(getpid()) * 0x10001u + ++s_next;
        char name[16];
        snprintf(name, sizeof name, "%x.tmp", mark);
        const CString path = start + CString(name);
        if (number) return path;
        // O_EXCL tests and creates in one step, so no two processes get the same file; a taken
        // name leads to the next mark.
        const int file =
            open(platform::toNative(path).c_str(), O_CREAT | O_EXCL | O_CLOEXEC | O_WRONLY, 0600);
        if (file >= 0) {
            close(file);
            return path;
        }
        if (errno == EEXIST) continue;
        SetLastError(platform::errorFromErrno(errno));
        return {};
    }
}

TCHAR* _wtempnam(const TCHAR* folder, const TCHAR* prefix) {
    // Other processes count from other numbers.
    static const UINT s_first = arc4random();
    static constinit std::atomic<UINT> s_next = 0;
    // The added slash makes the test fail for a file that is no folder.
    if (access((platform::toNative(folder) + "/").c_str(), F_OK) != 0) {
        SetLastError(ERROR_PATH_NOT_FOUND);
        return nullptr;
    }
    for (;;) {
        const UINT number = s_first + s_next++;
        // The number 0 would make GetTempFileNameW pick a name itself and create the file.
        if (number == 0) continue;
        const CString path = GetTempFileNameW(folder, prefix, number);
        if (faccessat(AT_FDCWD, platform::toNative(path).c_str(), F_OK, AT_SYMLINK_NOFOLLOW) != 0)
            return _wcsdup(path);
    }
}
