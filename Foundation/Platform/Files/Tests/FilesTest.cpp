/*
 * Tests Windows file calls on Linux: opening with sharing modes, range locks, attributes, copies,
 * moves and searches. Most cases prepare files in the test folder, make a call and check its
 * result, the error code and the content that is left. The flock and chmod defined here take the
 * place of the C library's in this program and obey two globals, so that a case can act as if it
 * ran on another kind of volume.
 */
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/IniFile.h"
#include "Platform/Values/Calendar.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <functional>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr DWORD readWrite = GENERIC_READ | GENERIC_WRITE;
constexpr DWORD shareAll = FILE_SHARE_READ | FILE_SHARE_WRITE;

// The code of opening, ERROR_SUCCESS when it worked.
DWORD tryOpen(const TCHAR* path, DWORD access, DWORD sharing, DWORD disposition = OPEN_EXISTING) {
    const HANDLE file = CreateFileW(path, access, sharing, disposition);
    if (file == INVALID_HANDLE_VALUE) return GetLastError();
    // Closed at once, so that a successful try leaves no sharing mode behind for the next one.
    CloseHandle(file);
    return ERROR_SUCCESS;
}

// What flock below imitates: the kernel's own answers, a volume that grants exclusive locks only
// to descriptors that may write, or one that grants none.
enum class Locks { OfLocalVolumes, OfNfs, None };
constinit Locks g_locks = Locks::OfLocalVolumes;
// While true, chmod below acts like a volume that can't tell the write bits of owner, group and
// others apart.
constinit bool g_hasOneWriteBit = false;

} // namespace

// These two stand in for the C library's, to behave as on other volumes.
int flock(int descriptor, int operation) noexcept {
    // NFS turns flock into a range lock over the whole file, and an exclusive one needs a
    // descriptor open for writing. That is why the access mode matters here.
    const bool onlyReads = (fcntl(descriptor, F_GETFL) & O_ACCMODE) == O_RDONLY;
    if (g_locks == Locks::None || (g_locks == Locks::OfNfs && onlyReads && (operation & LOCK_EX))) {
        errno = g_locks == Locks::None ? ENOLCK : EBADF;
        return -1;
    }
    // The system call is made directly, because a call of flock would end up in this function
    // again.
    return int(syscall(SYS_flock, descriptor, operation));
}

// Drops a change that sets some write bits but not all, and still reports success. 0664 has the
// write bits 0220 and is ignored; 0444 with none and 0666 with 0222 go through. fchmodat does the
// work, since chmod would call itself.
int chmod(const char* path, mode_t mode) noexcept {
    const mode_t writing = mode & 0222;
    const bool isIgnored = g_hasOneWriteBit && writing != 0 && writing != 0222;
    return isIgnored ? 0 : fchmodat(AT_FDCWD, path, mode, /*flags=*/0);
}

TEST(Files, AreReadFromVolumesWithOtherLocksOrNone) {
    const CString path = inTestFolder(u"model");
    writeContent(path, "model");
    for (const Locks locks : {Locks::OfNfs, Locks::None}) {
        g_locks = locks;
        // Sharing nothing calls for an exclusive lock, but a descriptor that only reads can't get
        // one under OfNfs, and none can under None. Opening has to work all the same.
        EXPECT_EQ(tryOpen(path, GENERIC_READ, 0), ERROR_SUCCESS);
        EXPECT_EQ(tryOpen(path, GENERIC_WRITE, 0), ERROR_SUCCESS);
        EXPECT_TRUE(MoveFileExW(path, path, MOVEFILE_REPLACE_EXISTING));
    }
}

TEST(Files, DispositionsDecideAboutOldContent) {
    // The first error is for a path without a file, the second for one that holds "old". The
    // content is what the second opening leaves.
    const struct {
        DWORD disposition, errorWhenMissing, errorWhenThere;
        const char* content;
    } cases[] = {
        {CREATE_NEW, ERROR_SUCCESS, ERROR_FILE_EXISTS, "old"},
        {CREATE_ALWAYS, ERROR_SUCCESS, ERROR_SUCCESS, ""},
        {OPEN_EXISTING, ERROR_FILE_NOT_FOUND, ERROR_SUCCESS, "old"},
        {OPEN_ALWAYS, ERROR_SUCCESS, ERROR_SUCCESS, "old"},
        {TRUNCATE_EXISTING, ERROR_FILE_NOT_FOUND, ERROR_SUCCESS, ""},
    };
    const CString path = inTestFolder(u"file");
    for (const auto& [disposition, errorWhenMissing, errorWhenThere, content] : cases) {
        // Each case starts without a file. In the first round there is nothing to delete, so the
        // result is not checked.
        DeleteFileW(path);
        EXPECT_EQ(tryOpen(path, GENERIC_WRITE, 0, disposition), errorWhenMissing) << disposition;
        // The opening before may have created an empty file; this gives the second one something
        // to keep or to empty.
        writeContent(path, "old");
        EXPECT_EQ(tryOpen(path, GENERIC_WRITE, 0, disposition), errorWhenThere) << disposition;
        EXPECT_EQ(contentOf(path), content) << disposition;
    }
    // A missing folder is told apart from a missing file, which gives ERROR_FILE_NOT_FOUND above.
    EXPECT_EQ(tryOpen(inTestFolder(u"none\\file"), GENERIC_READ, 0), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(tryOpen(GetTempPathW(), GENERIC_READ, 0), ERROR_ACCESS_DENIED);
    // A device has no old content to remove, and CREATE_ALWAYS must not fail over that.
    EXPECT_EQ(tryOpen(u"/dev/null", GENERIC_WRITE, 0, CREATE_ALWAYS), ERROR_SUCCESS);
}

TEST(Files, SharingModesHoldAgainstOtherOpeners) {
    const CString path = inTestFolder(u"shared");
    writeContent(path, "kept");
    // Two openers get along only if each one's sharing allows the other's access. In the fourth
    // case the writer lets others read, and the reader, with shareAll, puts up with a writer.
    const struct {
        DWORD access, sharing, otherAccess, otherSharing, error;
    } cases[] = {
        {GENERIC_READ, FILE_SHARE_READ, GENERIC_READ, FILE_SHARE_READ, ERROR_SUCCESS},
        {GENERIC_READ, FILE_SHARE_READ, GENERIC_WRITE, FILE_SHARE_READ, ERROR_SHARING_VIOLATION},
        {GENERIC_WRITE, FILE_SHARE_READ, GENERIC_WRITE, FILE_SHARE_READ, ERROR_SHARING_VIOLATION},
        {GENERIC_WRITE, FILE_SHARE_READ, GENERIC_READ, shareAll, ERROR_SUCCESS},
        {GENERIC_READ, 0, GENERIC_READ, FILE_SHARE_READ, ERROR_SHARING_VIOLATION},
    };
    for (const auto& [access, sharing, otherAccess, otherSharing, error] : cases) {
        const HANDLE file = CreateFileW(path, access, sharing, OPEN_EXISTING);
        EXPECT_EQ(tryOpen(path, otherAccess, otherSharing), error);
        CloseHandle(file);
    }
    // Who is refused has not emptied the file.
    const HANDLE writer = CreateFileW(path, readWrite, FILE_SHARE_READ, OPEN_EXISTING);
    // CREATE_ALWAYS empties a file, but may do so only after the sharing check; emptying as part
    // of the system's open would come too early.
    EXPECT_EQ(tryOpen(path, GENERIC_WRITE, 0, CREATE_ALWAYS), ERROR_SHARING_VIOLATION);
    CloseHandle(writer);
    EXPECT_EQ(contentOf(path), "kept");
}

// Plain POSIX range locks belong to the process: two handles of one process would not exclude each
// other, and closing any descriptor of the file would drop them all. The test checks for both.
TEST(Files, RangesAreLockedForOneHandle) {
    const CString path = inTestFolder(u"ranges");
    writeContent(path, "0123456789");
    const HANDLE first = CreateFileW(path, readWrite, shareAll, OPEN_EXISTING);
    const HANDLE second = CreateFileW(path, readWrite, shareAll, OPEN_EXISTING);
    const HANDLE reader = CreateFileW(path, GENERIC_READ, shareAll, OPEN_EXISTING);
    // Locks four bytes from offset 2, that is 2 to 5. Byte 5 is therefore refused to the others
    // below, while byte 6 is free.
    EXPECT_TRUE(LockFile(first, 2, 4));
    // Opens and closes the file once more, which must not end the lock of first.
    EXPECT_EQ(tryOpen(path, GENERIC_READ, shareAll), ERROR_SUCCESS);
    for (const HANDLE other : {second, reader}) {
        EXPECT_FALSE(LockFile(other, 5, 1)) << "the lock outlives handles that close";
        EXPECT_EQ(GetLastError(), ERROR_LOCK_VIOLATION);
        EXPECT_TRUE(LockFile(other, 6, 1) && UnlockFile(other, 6, 1));
    }
    EXPECT_TRUE(UnlockFile(first, 2, 4));
    // A handle that may only read can lock too, and its lock holds against one that may write.
    EXPECT_TRUE(LockFile(reader, 5, 1));
    EXPECT_FALSE(LockFile(second, 5, 1));
    for (const HANDLE file : {first, second, reader}) CloseHandle(file);
}

TEST(Files, ReadOnlyFilesStayAsTheyAreForTheSuperuserToo) {
    const CString path = inTestFolder(u"protected");
    writeContent(path, "old");
    ASSERT_TRUE(SetFileAttributesW(path, FILE_ATTRIBUTE_READONLY));
    EXPECT_EQ(GetFileAttributesW(path), FILE_ATTRIBUTE_READONLY);
    // The superuser passes over permission bits, so the refusal can't be left to the system's
    // open.
    EXPECT_EQ(tryOpen(path, GENERIC_WRITE, 0), ERROR_ACCESS_DENIED);
    // On Linux deleting depends on the rights to the folder, not on the file's mode, so this too
    // needs a check of the attribute.
    EXPECT_FALSE(DeleteFileW(path));
    EXPECT_FALSE(CopyFileW(u"C:\\etc\\passwd", path, false));
    const CString other = inTestFolder(u"other");
    writeContent(other, "new");
    EXPECT_FALSE(MoveFileExW(other, path, MOVEFILE_REPLACE_EXISTING));
    EXPECT_EQ(contentOf(path), "old");
    // With the mark gone the same deletion works, so nothing else stood in its way.
    ASSERT_TRUE(SetFileAttributesW(path, FILE_ATTRIBUTE_NORMAL));
    EXPECT_TRUE(DeleteFileW(path));
}

// As a process that another thread is starting does until its exec.
class SharingChild {
public:
    // The child gets a copy of each descriptor open at this moment, so the object must be created
    // after the files that it is to share.
    SharingChild() : m_process(fork()) {
        // Keeps the child from running on into the test; it waits here until the destructor kills
        // it.
        if (m_process == 0) pause();
    }
    ~SharingChild() {
        kill(m_process, SIGKILL);
        // Collects the dead child, which would otherwise remain as a zombie.
        waitpid(m_process, nullptr, 0);
    }

private:
    const pid_t m_process;
};

TEST(Files, OnlyClosingTheLastHandleEndsTheLockThoughAChildHasTheFileToo) {
    const CString path = inTestFolder(u"file");
    // A flock lock belongs to the open file description, which duplicated and inherited
    // descriptors share.
    const HANDLE first = CreateFileW(path, readWrite, 0, CREATE_NEW), second = platform::duplicateFile(first);
    EXPECT_TRUE(LockFile(first, 0, 1));
    const SharingChild child;
    EXPECT_TRUE(CloseHandle(first));
    EXPECT_EQ(tryOpen(path, GENERIC_READ, 0), ERROR_SHARING_VIOLATION);
    // The child still holds the description open, so closing alone would not free the file. The
    // last handle of this process has to unlock explicitly.
    EXPECT_TRUE(CloseHandle(second));
    EXPECT_EQ(tryOpen(path, GENERIC_READ, 0), ERROR_SUCCESS);
    const HANDLE third = CreateFileW(path, readWrite, 0, OPEN_EXISTING);
    // Byte 0 was locked through first, so this also shows that the range lock has ended in spite
    // of the child.
    EXPECT_TRUE(LockFile(third, 0, 1));

    const pid_t other = fork();
    // Closing in a forked process must not unlock, because that would take the lock from the
    // parent as well.
    if (other == 0) _exit(CloseHandle(third) ? 0 : 1);
    waitpid(other, nullptr, 0);
    EXPECT_EQ(tryOpen(path, GENERIC_READ, 0), ERROR_SHARING_VIOLATION);
    CloseHandle(third);
}

TEST(Files, TemporaryFilesHaveNoName) {
    const CString path = inTestFolder(u"scratch");
    for (const DWORD sharing : {DWORD(0), shareAll}) {
        const HANDLE file = CreateFileW(path, readWrite, sharing, CREATE_ALWAYS, FILE_FLAG_DELETE_ON_CLOSE);
        ASSERT_NE(file, INVALID_HANDLE_VALUE);
        // The file has no name even while it is open.
        EXPECT_EQ(GetFileAttributesW(path), INVALID_FILE_ATTRIBUTES);
        // Writing at 100,000 in an empty file leaves a gap that reads as zeros, hence the substr
        // below.
        OVERLAPPED request = {.offset = 100'000};
        EXPECT_TRUE(WriteFile(file, "tile", 4, request));
        char block[8];
        // Asks for 8 bytes where 4 are left: a short read succeeds, and transferred tells how many
        // came.
        EXPECT_TRUE(ReadFile(file, block, 8, request));
        EXPECT_EQ(std::string(block, request.transferred), "tile");
        EXPECT_EQ(contentOf(platform::pathWhileOpen(file)).substr(100'000), "tile");
        // Now 100,004, exactly the end. A read that gets nothing fails with ERROR_HANDLE_EOF
        // instead of giving 0 bytes.
        request.offset += 4;
        EXPECT_FALSE(ReadFile(file, block, 8, request));
        EXPECT_EQ(GetLastError(), ERROR_HANDLE_EOF);
        EXPECT_TRUE(CloseHandle(file));
    }
}

TEST(Files, AFullDiskFailsTheWriteAndKeepsTheOldFile) {
    const CString source = inTestFolder(u"large"), target = inTestFolder(u"target");
    writeContent(source, std::string(100'000, 'x'));
    writeContent(target, "old");
    // Comes after the files are prepared, because the source with its 100,000 bytes would not fit
    // under the limit.
    const FullDisk disk(50'000);

    const HANDLE file = CreateFileW(inTestFolder(u"new"), GENERIC_WRITE, 0, CREATE_NEW);
    DWORD written = 0;
    EXPECT_FALSE(WriteFile(file, std::string(60'000, 'y').data(), 60'000, &written));
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    // Of 60,000 bytes 50,000 fit. The call fails, yet the count tells how far it came.
    EXPECT_EQ(written, 50'000u);
    CloseHandle(file);

    EXPECT_FALSE(CopyFileW(source, target, false));
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    // The copy ran out of space halfway, so the old content survives only if the target is not
    // written in place.
    EXPECT_EQ(contentOf(target), "old");
}

TEST(FileSystem, CopiesShutNobodyOutOfTheFileThatTheyReplace) {
    const CString source = inTestFolder(u"source"), target = inTestFolder(u"target");
    writeContent(source, "new");
    writeContent(target, "old");
    // Source and target now differ in their rights, so the check for 0664 shows whose rights the
    // copy took.
    platform::makePrivate(source);
    chmod(platform::toNative(target).c_str(), 0664);
    EXPECT_TRUE(CopyFileW(source, target, /*failIfExists=*/false));
    EXPECT_EQ(contentOf(target), "new");
    struct stat status;
    EXPECT_TRUE(stat(platform::toNative(target).c_str(), &status) == 0 && (status.st_mode & 0777) == 0664);
    SetFileAttributesW(source, FILE_ATTRIBUTE_READONLY);
    EXPECT_TRUE(CopyFileW(source, target, /*failIfExists=*/false));
    // Unlike the other rights, the read-only mark comes from the source.
    EXPECT_EQ(GetFileAttributesW(target), FILE_ATTRIBUTE_READONLY);
    EXPECT_EQ(_wfopen(target, u"a"), nullptr);
    SetFileAttributesW(target, FILE_ATTRIBUTE_NORMAL);
    // Lifting the mark gives back the group's write bit too; restoring only the owner's would end
    // at 0644.
    EXPECT_TRUE(stat(platform::toNative(target).c_str(), &status) == 0 && (status.st_mode & 0777) == 0664);
}

TEST(FileSystem, ReadOnlyIsAMarkAlsoWhereFilesHaveOneWriteBitForAll) {
    const CString path = inTestFolder(u"shared");
    writeContent(path, "model");
    chmod(platform::toNative(path).c_str(), 0666);
    g_hasOneWriteBit = true;
    // The mark is set first and then lifted. On such a volume a change to 0644 would report
    // success and do nothing, so the attributes are read back each time.
    for (const DWORD attributes : {FILE_ATTRIBUTE_READONLY, FILE_ATTRIBUTE_NORMAL}) {
        EXPECT_TRUE(SetFileAttributesW(path, attributes));
        EXPECT_EQ(GetFileAttributesW(path), attributes);
    }
}

TEST(FileSystem, CopiesAreForThoseWhomTheAccessListOfTheSourceNames) {
    const CString source = inTestFolder(u"source"), target = inTestFolder(u"target");
    writeContent(source, "for one colleague");
    // Beyond the owner only user 1002 may read and write. Mode bits alone can't say that, so the
    // list itself has to be copied.
    const struct {
        posix_acl_xattr_header header = {POSIX_ACL_XATTR_VERSION};
        posix_acl_xattr_entry entries[5] = {{ACL_USER_OBJ, 6, 0},
                                            {ACL_USER, 6, 1002},
                                            {ACL_GROUP_OBJ, 0, 0},
                                            {ACL_MASK, 6, 0},
                                            {ACL_OTHER, 0, 0}};
    } list;
    constexpr const char* name = "system.posix_acl_access";
    if (setxattr(platform::toNative(source).c_str(), name, &list, sizeof list, 0) != 0)
        GTEST_SKIP() << "This file system has no such lists.";
    EXPECT_TRUE(CopyFileW(source, target, /*failIfExists=*/true));
    const auto listOf = [&](const CString& path) {
        // Has just the size of the list: 4 bytes of header and 5 entries of 8, so 44. A longer
        // list makes getxattr fail and a shorter one returns less, and both miss the expected
        // size.
        std::string found(sizeof list, '\0');
        EXPECT_EQ(getxattr(platform::toNative(path).c_str(), name, found.data(), found.size()), found.size());
        return found;
    };
    EXPECT_EQ(listOf(target), listOf(source));
}

TEST(FileSystem, MovesNeverOverwriteUnlessAskedTo) {
    const CString from = inTestFolder(u"from"), to = inTestFolder(u"to");
    writeContent(from, "new");
    writeContent(to, "old");
    EXPECT_FALSE(MoveFileW(from, to));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(contentOf(to), "old");
    EXPECT_FALSE(MoveFileW(from, inTestFolder(u"none\\to")));
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);
    EXPECT_TRUE(MoveFileExW(from, to, MOVEFILE_REPLACE_EXISTING));
    EXPECT_EQ(contentOf(to), "new");
    EXPECT_EQ(contentOf(from), "(none)");

    EXPECT_TRUE(MoveFileW(to, inTestFolder(u"TO"))); // the letter case alone may change
    // The path asks for "to" but comes back with "TO", since toNative finds the existing name
    // whatever its letter case.
    EXPECT_EQ(platform::toNative(inTestFolder(u"to")), platform::toNative(GetTempPathW()) + "TO");
}

TEST(FileSystem, SearchesListMatchingNamesInOrder) {
    const CString folder = inTestFolder(u"found");
    ASSERT_TRUE(CreateDirectoryW(folder));
    for (const TCHAR* name : {u"journal.0002.txt", u"Journal.0001.TXT", u"journal.txt", u"b", u"A"})
        writeContent(folder + u"\\" + name, "12345");
    // Joins the found names, each followed by a space, in the order in which the search gives
    // them.
    const auto list = [&](const TCHAR* pattern) {
        CString names;
        WIN32_FIND_DATAW found;
        const HANDLE search = FindFirstFileW(folder + u"\\" + pattern, &found);
        if (search == INVALID_HANDLE_VALUE) return CString(u"none");
        do (names += found.cFileName) += u" ";
        while (FindNextFileW(search, &found));
        FindClose(search);
        return names;
    };
    // "*.*" also takes names without a dot, and the order ignores letter case.
    EXPECT_EQ(list(u"*.*"), u". .. A b Journal.0001.TXT journal.0002.txt journal.txt ");
    // Each question mark stands for one character, so journal.txt doesn't match.
    EXPECT_EQ(list(u"journal.????.txt"), u"Journal.0001.TXT journal.0002.txt ");
    EXPECT_EQ(list(u"*1*t"), u"Journal.0001.TXT ");
    EXPECT_EQ(list(u"B"), u"b ");
    EXPECT_EQ(list(u"*.png"), u"none");
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST(FileSystem, LeavesAHeldFileWhereItIs) {
    const CString held = inTestFolder(u"held"), other = inTestFolder(u"other");
    // Each attempt runs twice: while another handle holds the file it must fail, and after that
    // handle closes it must succeed. The second run proves that only the handle was in the way.
    const struct {
        const char* name;
        std::function<bool()> attempt;
    } cases[] = {
        {"copy onto", [&] { return CopyFileW(other, held, /*failIfExists=*/false); }},
        {"copy from", [&] { return CopyFileW(held, other, /*failIfExists=*/false); }},
        {"delete", [&] { return DeleteFileW(held); }},
        {"move", [&] { return MoveFileW(held, inTestFolder(u"moved")); }},
        {"move onto", [&] { return MoveFileExW(other, held, MOVEFILE_REPLACE_EXISTING); }},
        {"write a setting", [&] { return WritePrivateProfileStringW(u"A", u"b", u"c", held); }},
        {"create a temporary file",
         [&] {
             const HANDLE file = CreateFileW(held, readWrite, 0, CREATE_ALWAYS, FILE_FLAG_DELETE_ON_CLOSE);
             // When the file could not be opened, CloseHandle is skipped and the error code stays
             // for the check.
             return file != INVALID_HANDLE_VALUE && CloseHandle(file);
         }},
    };
    for (const auto& c : cases) {
        // Both files are written anew in each round, because the successful attempt before may
        // have changed, moved or deleted them.
        writeContent(held, "model");
        writeContent(other, "other");
        const HANDLE file = CreateFileW(held, readWrite, 0, OPEN_EXISTING);
        EXPECT_FALSE(c.attempt()) << c.name;
        EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION) << c.name;
        EXPECT_EQ(contentOf(held) + contentOf(other), "modelother") << c.name;
        CloseHandle(file);
        EXPECT_TRUE(c.attempt()) << c.name;
    }
}

TEST(FileSystem, SearchesStayInTheirFolder) {
    ASSERT_TRUE(CreateDirectoryW(inTestFolder(u"folder")));
    writeContent(inTestFolder(u"victim"), "");
    // A backslash is an ordinary character in Linux names, so this creates a file inside the
    // folder that is called "..\victim". Listed under that name, it would lead a caller who joins
    // folder and name to the victim outside.
    std::ofstream(platform::toNative(inTestFolder(u"folder")) + "/..\\victim");
    WIN32_FIND_DATAW found;
    EXPECT_EQ(FindFirstFileW(inTestFolder(u"folder\\*m"), &found), INVALID_HANDLE_VALUE);
}

TEST(FileSystem, SearchesGiveTheTimeOfCreation) {
    const HANDLE file = CreateFileW(inTestFolder(u"file"), readWrite, 0, CREATE_NEW);
    // Used as the time of the last write, far from the creation, so that a search which mixes up
    // the two is noticed.
    const FILETIME longAgo = platform::fileTimeOf(1'000'000, 0);
    FILETIME created;
    ASSERT_TRUE(SetFileTime(file, nullptr, nullptr, &longAgo) &&
                GetFileTime(file, &created, nullptr, nullptr));
    CloseHandle(file);
    WIN32_FIND_DATAW found;
    FindClose(FindFirstFileW(inTestFolder(u"file"), &found));
    EXPECT_EQ(platform::ticksOf(found.ftCreationTime), platform::ticksOf(created));
}
