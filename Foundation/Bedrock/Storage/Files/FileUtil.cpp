/*
 * Answers questions about files and folders, and creates, renames, lists and deletes them, through
 * Win32 and CFile. Listing is built in layers: listFileNames runs the search, listFiles puts the
 * folder in front of each name, entriesOf separates files from sub-folders, and listTree descends.
 * The checks for an empty folder and for a drive, and the deletion of files, rest on the same
 * search. These listing functions append to the caller's arrays, and the current folder they may
 * depend on is shared by the whole process.
 */
#include "Bedrock/Storage/Files/FileUtil.h"

#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/TaskFileExists.h"
#include "Bedrock/Tasks/Timing/ModelIOTimer.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/Modules.h"

#include <algorithm>
#include <filesystem>
#include <vector>

namespace {

// Does not create the pool: the bootstrap looks for files before any manager exists.
bool isPoolOpen() {
    const ManageThreadPool* const pool = ManageThreadPool::singletonIfExists();
    return pool && pool->isOpen();
}

bool isDotName(const AString& name) { return name == u"." || name == u".."; }

// The names of the files, or of the sub-folders, that match.
enum class EntryKind { File, Folder };
Arr<AString> entriesOf(const AString& folder, const AString& pattern, EntryKind kind) {
    Arr<AString> names, entries;
    Arr<DWORD> attributes;
    // Both arrays start empty and are filled in step, so attributes[i] belongs to names[i].
    FileUtil::listFileNames(folder, pattern, names, &attributes);
    for (int i = 0; i < names.size(); ++i) {
        const bool isFolder = attributes[i] & FILE_ATTRIBUTE_DIRECTORY;
        if (!isDotName(names[i]) && isFolder == (kind == EntryKind::Folder)) entries.appendOne(names[i]);
    }
    return entries;
}

// Lists one folder, then goes into its sub-folders. `wayDown` holds the real paths from the start
// of the walk down to this folder. If C:\a\link leads back to C:\a, its canonical path is already
// there and the walk turns back. Because the entry is popped on the way out, a folder reached
// through two separate branches is listed twice. A folder whose real path cannot be found is
// skipped without a report.
void listTree(const AString& folder, const AString& pattern, Arr<AString>& paths,
              std::vector<std::filesystem::path>& wayDown) {
    std::error_code error;
    const std::filesystem::path real = std::filesystem::canonical(platform::toNative(folder), error);
    if (error || std::ranges::find(wayDown, real) != wayDown.end()) return;
    wayDown.push_back(real);
    FileUtil::listFiles(folder, pattern, paths);
    // Descends with its own pattern: with the caller's, say *.txt, sub-folders whose names do not
    // match would never be entered.
    for (const AString& name : entriesOf(folder, u"*.*", EntryKind::Folder))
        listTree(folder + u"\\" + name, pattern, paths, wayDown);
    wayDown.pop_back();
}

} // namespace

// Lets a pool worker read the status and waits for it, or reads it on this thread when the pool is
// missing, closed or full, or while a module is being loaded. Either way the call blocks until the
// answer is there.
bool FileUtil::fileExists(const AString& path, CFileStatus* status, bool* isFolder) {
    const ModelIOTimer timer(ModelIOTimer::TestPathExists);
    const ClockSample start;
    CFileStatus own;
    // The folder test below needs the attributes even when the caller wants no status.
    CFileStatus& found = status ? *status : own;
    // Asked first, so that the pool's singleton is used only once it is known to exist.
    const bool isEnabled = isPoolOpen();
    bool exists = false, isThreaded = false;
    // A worker may need the linker, which is locked while a module is loaded.
    if (isEnabled && !ManageThreadPool::singleton().isFull() && !platform::isLoadingModule()) {
        TaskFileExists task(path, found);
        task.launchAnywhere();
        task.awaitResults();
        exists = task.exists();
        isThreaded = task.allowDiffThread();
    } else {
        exists = TaskFileExists::readStatus(path, found);
    }
    // The attributes count only when the path was found, so `exists` has to be tested first.
    const bool isDirectory = exists && (found.m_attribute & CFile::directory);
    if (isFolder) *isFolder = isDirectory;
    if (const double seconds = start.measureElapsed(ClockSample()); seconds >= 2)
        FYI::fyiComment(AString().format(
            "Threaded version of fileExists is %s. %.3f seconds elapsed for %s fileExists %s",
            isEnabled ? "enabled" : "not enabled", seconds, isThreaded ? "threaded" : "unthreaded", path));
    return exists && !isDirectory;
}

bool FileUtil::fileIsMarkedReadOnly(const AString& path) {
    CFileStatus status;
    return CFile::GetStatus(path, status) && (status.m_attribute & CFile::readOnly);
}

void FileUtil::markFileReadOnly(const AString& path, bool readOnly) {
    // Either constant replaces the whole set of attributes, so flags such as hidden or archive do
    // not survive the call.
    if (!SetFileAttributesW(path, readOnly ? FILE_ATTRIBUTE_READONLY : FILE_ATTRIBUTE_NORMAL))
        CFileException::ThrowOsError(LONG(GetLastError()), path);
}

bool FileUtil::fileIsWritable(const AString& path) {
    // Without modeCreate a missing file is not made and an existing one is not truncated. The
    // temporary CFile closes the file again at the end of the statement.
    return CFile().Open(path, CFile::modeWrite | CFile::shareDenyWrite);
}

bool FileUtil::getUTCFileTime(const AString& path, Int64* created, Int64* accessed, Int64* written) {
    CFile file;
    FILETIME creation, access, write;
    if (!file.Open(path, CFile::modeRead | CFile::shareDenyWrite) ||
        !GetFileTime(file.m_hFile, &creation, &access, &write)) {
        // Taken before anything else runs, because building the message could change the thread's
        // last error.
        const DWORD error = GetLastError();
        dbgWarn(AString().format("Couldn't obtain time/date stamp for %s so that cannot correct file "
                                 "create/access/modify time!, the GetLastError is %ld",
                                 path, error));
        return false;
    }
    if (created) *created = platform::ticksOf(creation);
    if (accessed) *accessed = platform::ticksOf(access);
    if (written) *written = platform::ticksOf(write);
    return true;
}

void FileUtil::rename(const AString& from, const AString& to) { CFile::Rename(from, to); }

Err FileUtil::renameGentle(const AString& from, const AString& to) {
    return MoveFileW(from, to) ? Err::Success : Err::Failure;
}

AString FileUtil::formatSysError(DWORD error) { return systemMessage(error); }

bool FileUtil::dirExists(const AString& path) {
    const ModelIOTimer timer(ModelIOTimer::TestPathExists);
    const DWORD attributes = GetFileAttributesW(path);
    // INVALID_FILE_ATTRIBUTES has all bits set, so without the first test a missing path would
    // pass for a folder.
    return attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY);
}

bool FileUtil::dirIsEmpty(const AString& path) {
    Arr<AString> names;
    listFileNames(path, u"*.*", names);
    return std::ranges::all_of(names, isDotName);
}

bool FileUtil::driveExists(const AString& path) {
    const AString drive = AString(path).trimRight(u"\\/");
    Arr<AString> names;
    // "C:\" is trimmed to "C:" and searched as "C:\*". The drive counts as existing when that
    // finds at least one entry; anything but a letter and a colon is refused without a search.
    if (drive.getLength() == 2 && iswalpha(drive[0]) && drive[1] == u':') listFileNames(drive, u"*", names);
    return !names.empty();
}

void FileUtil::createDirectory(const AString& path) {
    const AString folder = path == u"/" ? path : AString(path).trimRight(u"\\/");
    // Makes at most two attempts. For C:\a\b without C:\a, the first fails with
    // ERROR_PATH_NOT_FOUND, the recursive call makes C:\a, and the second makes b. Any other
    // error, or a second failure, throws, so the loop cannot go on for ever. The recursion climbs
    // one folder per level until a parent exists or no separator is left.
    for (bool hasParent : {false, true}) {
        if (CreateDirectoryW(folder)) return;
        // Must be saved before dirExists, whose own system call can overwrite it.
        const DWORD error = GetLastError();
        if (dirExists(folder)) return; // asked last: another process may create it just now
        if (error != ERROR_PATH_NOT_FOUND || hasParent) CFileException::ThrowOsError(LONG(error), path);
        const int separator = std::max(folder.reverseFind(u'\\'), folder.reverseFind(u'/'));
        if (separator < 0) CFileException::ThrowOsError(-1, path);
        createDirectory(folder.left(separator));
    }
}

bool FileUtil::createDirectoryIfPossible(const AString& path) {
    try {
        createDirectory(path);
        return true;
    } catch (CFileException* failure) {
        const OwnedException owned(failure);
        if (failure->m_lOsError == ERROR_FILENAME_EXCED_RANGE)
            dbgWarn(AString().format("The path name - %s - is too long.", path));
        return false;
    }
}

bool FileUtil::dirDeleteFilesIn(const AString& folder, const TCHAR* pattern) {
    if (!dirExists(folder)) return false;
    bool areAllDeleted = true;
    // The names are all collected before the first deletion, so the search does not run over a
    // changing folder. One file that cannot be deleted does not stop the others.
    for (const AString& name : entriesOf(folder, pattern ? pattern : u"*.*", EntryKind::File))
        if (!DeleteFileW(folder + u"\\" + name)) areAllDeleted = false;
    return areAllDeleted;
}

bool FileUtil::listFileNames(const AString& folder, const AString& pattern, Arr<AString>& names,
                             Arr<DWORD>* attributes) {
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW(folder + u"\\" + pattern, &found);
    // A missing folder or a pattern without a match is also a success, with nothing appended. A
    // caller that must tell a missing folder apart asks dirExists first, as dirDeleteFilesIn does.
    if (search == INVALID_HANDLE_VALUE) return GetLastError() != ERROR_ACCESS_DENIED;
    do {
        names.appendOne(found.cFileName);
        if (attributes) attributes->appendOne(found.dwFileAttributes);
    } while (FindNextFileW(search, &found));
    FindClose(search);
    return true;
}

bool FileUtil::listFiles(const AString& folder, const AString& pattern, Arr<AString>& paths,
                         Arr<DWORD>* attributes) {
    // A separate array, so that the folder is put in front of the new names only and earlier
    // entries in `paths` stay as they are.
    Arr<AString> names;
    if (!listFileNames(folder, pattern, names, attributes)) return false;
    for (const AString& name : names) paths.appendOne(folder + u"\\" + name);
    return true;
}

void FileUtil::listFilesRecursively(const AString& folder, const AString& pattern, Arr<AString>& paths) {
    std::vector<std::filesystem::path> wayDown;
    listTree(folder, pattern, paths, wayDown);
}

AString FileUtil::currentDirectory() { return GetCurrentDirectoryW(); }
void FileUtil::currentDirectory(const AString& folder) { SetCurrentDirectoryW(folder); }
void FileUtil::currentDirectoryFromFile(const AString& path) { currentDirectory(directoryFromFile(path)); }

AString FileUtil::directoryFromFile(const AString& path) {
    const Split parts(unrelativizePath(path, currentDirectory()));
    return parts.drive + parts.folder;
}
