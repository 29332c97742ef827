/*
 * Checks how Windows-style paths and environment variables are translated for the native system,
 * using real files in a test folder. Several path tests create, rename or remove files natively
 * and then look them up in another letter case, so the answers have to follow changes that the
 * translation did not make itself. One test needs a folder that hangs: the `stat` defined here
 * announces the question through the semaphore, then waits for the mutex that the test holds.
 */
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/FolderIndex.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

#include <fcntl.h>
#include <mutex>
#include <semaphore>
#include <sys/stat.h>
#include <thread>

using platform::fromNative;
using platform::toNative;

namespace {
std::mutex g_silence;
std::counting_semaphore g_questions(0);
} // namespace

// Replaces the C library's: a folder named "server" does not answer while `g_silence` is held.
extern "C" int stat(const char* path, struct stat* status) noexcept {
    if (std::string_view(path).ends_with("/server/")) {
        // Released before the lock is tried, because the test holds the mutex while it waits for
        // this signal. In the other order the signal would come only after the test had given up.
        g_questions.release();
        const std::lock_guard wait(g_silence);
    }
    // With AT_FDCWD and no flags this does what stat does, without calling the replacement again.
    return fstatat(AT_FDCWD, path, status, 0);
}

TEST(Paths, EverySpellingNamesTheSameFile) {
    for (const TCHAR* path :
         {u"C:\\usr\\lib", u"c:/usr/lib", u"\\usr\\lib", u"/usr/lib", u"\\\\?\\C:\\usr\\lib"})
        EXPECT_EQ(toNative(path), "/usr/lib");
    EXPECT_EQ(toNative(u"C:"), "/");
    // Other drives, network shares and the empty path have no native counterpart and give an empty
    // string.
    for (const TCHAR* nothing : {u"D:\\usr\\lib", u"\\\\server\\usr", u"\\\\?\\UNC\\server\\usr", u""})
        EXPECT_EQ(toNative(nothing), "");
    EXPECT_EQ(fromNative("/usr/lib"), u"C:\\usr\\lib");
}

TEST(Paths, AnyLetterCaseFindsWhatExists) {
    const CString folder = inTestFolder(u"Plans");
    ASSERT_TRUE(CreateDirectoryW(folder));
    writeContent(folder + u"\\Tower.txt", "tower");
    EXPECT_EQ(contentOf(inTestFolder(u"PLANS\\tower.TXT")), "tower");

    // A new file goes into the folder that is there, under the name asked for; an exact name wins over a
    // similar one.
    EXPECT_EQ(toNative(inTestFolder(u"plans\\New.txt")), toNative(folder) + "/New.txt");
    std::ofstream(toNative(folder) + "/TOWER.txt") << "other";
    EXPECT_EQ(contentOf(folder + u"\\TOWER.txt"), "other");
    EXPECT_EQ(contentOf(folder + u"\\Tower.txt"), "tower");
}

TEST(Paths, AnyLetterCaseFindsWhatOthersAddToALargeFolder) {
    const std::string folder = toNative(GetTempPathW());
    for (std::size_t i = 0; i < 2 * platform::FolderIndex::fewestEntries; ++i) {
        const std::string name = "Tile" + std::to_string(i);
        const CString otherCase = fromNative(folder + "TILE" + std::to_string(i));
        // Asked before the file exists, so that an answer remembered from this miss would be wrong
        // three lines later.
        ASSERT_EQ(GetFileAttributesW(otherCase), INVALID_FILE_ATTRIBUTES);
        // Odd numbers are created under their final name, even ones are renamed into place: Tile3
        // directly, Tile4 by way of "new". Both kinds of change must be noticed.
        std::ofstream(folder + (i % 2 ? name : "new"));
        if (i % 2 == 0) std::filesystem::rename(folder + "new", folder + name);
        ASSERT_EQ(toNative(otherCase), folder + name);
    }
}

TEST(Paths, ALargeFolderIsReadOnceForNamesInAnyLetterCase) {
    const std::string folder = toNative(GetTempPathW());
    const auto found = [&](const std::string& name) {
        return toNative(fromNative(folder + name)).substr(folder.size());
    };
    for (std::size_t i = 0; i < platform::FolderIndex::fewestEntries; ++i)
        std::ofstream(folder + "Tile" + std::to_string(i));
    EXPECT_EQ(found("TILE1"), "Tile1");
    if (!platform::FolderIndex::entriesLike(folder, "TILE2")) GTEST_SKIP() << "changes go unreported here";

    // The least of several spellings is found, as in a small folder, and what was exchanged is still there.
    std::ofstream(folder + "wall") << "wall";
    std::ofstream(folder + "Wall");
    // No entry is spelled "WALL", so the order decides: 'W' is 0x57 and 'w' is 0x77, which puts
    // "Wall" first.
    EXPECT_EQ(found("WALL"), "Wall");
    std::filesystem::remove(folder + "Wall");
    EXPECT_EQ(found("WALL"), "wall");
    // The exchange replaces both entries in one step, and neither name is ever absent. Treating it
    // as a plain move would lose one of them.
    ASSERT_EQ(
        renameat2(AT_FDCWD, (folder + "wall").c_str(), AT_FDCWD, (folder + "Tile1").c_str(), RENAME_EXCHANGE),
        0);
    EXPECT_EQ(found("WALL"), "wall");
    EXPECT_EQ(found("TILE1"), "Tile1");
}

TEST(Paths, AFolderThatDoesNotAnswerDelaysNoOtherThread) {
    const std::string folder = toNative(GetTempPathW());
    std::filesystem::create_directory(folder + "server");
    for (std::size_t i = 0; i < platform::FolderIndex::fewestEntries; ++i)
        std::ofstream(folder + "Tile" + std::to_string(i));
    EXPECT_EQ(toNative(fromNative(folder + "TILE1")), folder + "Tile1");
    if (!platform::FolderIndex::entriesLike(folder, "TILE2")) GTEST_SKIP() << "changes go unreported here";

    // Declared before the lock so that it is destroyed after it: the mutex is released first, then
    // the thread is joined. The other way round, the join would wait for a thread that waits for
    // this mutex.
    std::jthread waiting;
    const std::lock_guard silence(g_silence);
    waiting = std::jthread([&] { toNative(fromNative(folder + "server/PLAN")); });
    // From here on the other thread is stuck inside `stat`. If it kept a lock that the next call
    // needs, that call would not return.
    ASSERT_TRUE(g_questions.try_acquire_for(std::chrono::seconds(20)));
    EXPECT_TRUE(platform::FolderIndex::entriesLike(folder, "TILE2"));
}

TEST(Paths, NamesThatAreNotUtf8CanBeOpened) {
    std::ofstream(toNative(GetTempPathW()) + "caf\xE9") << "old";
    EXPECT_EQ(contentOf(inTestFolder(u"caf\u00E9")), "old");
    // In UTF-8 this one is longer than a name may be.
    std::ofstream(toNative(GetTempPathW()) + std::string(86, '\x80')) << "euros";
    // The euro sign takes three bytes in UTF-8, so 86 of them make 258, more than the usual limit
    // of 255. As the single byte 0x80 of Windows-1252 they take 86.
    EXPECT_EQ(contentOf(inTestFolder(CString(u'\u20AC', 86))), "euros");
}

TEST(Paths, FullPathsHaveADriveAndNoDots) {
    ASSERT_TRUE(SetCurrentDirectoryW(u"C:\\usr\\lib"));
    // Relative cases start from the current directory set above. A drive letter keeps its case, a
    // final backslash stays, and ".." at the root remains at the root.
    const struct {
        const TCHAR *path, *full;
    } cases[] = {
        {u"/a/b", u"C:\\a\\b"},    {u"C:\\a\\.\\b\\..\\c\\", u"C:\\a\\c\\"},
        {u"..\\x", u"C:\\usr\\x"}, {u"c:x", u"c:\\usr\\lib\\x"},
        {u"\\..\\..", u"C:\\"},    {u"D:\\a", u"D:\\a"},
    };
    for (const auto& [path, full] : cases) EXPECT_EQ(GetFullPathNameW(path), full);
}

TEST(Environment, PathListsAreTranslatedBothWays) {
    ASSERT_TRUE(SetEnvironmentVariableW(u"Path", u"C:\\usr\\bin;C:\\bin"));
    EXPECT_STREQ(getenv("PATH"), "/usr/bin:/bin");
    // A name is found in any letter case; an unknown name and a single percent sign are left as
    // they stand.
    EXPECT_EQ(ExpandEnvironmentStringsW(u"<%path%> %NO_SUCH_NAME% 100%"),
              u"<C:\\usr\\bin;C:\\bin> %NO_SUCH_NAME% 100%");
    CString temporary;
    EXPECT_TRUE(GetEnvironmentVariableW(u"TEMP", temporary));
    EXPECT_EQ(temporary + u"\\", GetTempPathW());
}

TEST(Environment, TemporaryFilesGoToTheFirstFolderThatTakesThem) {
    const CString folder = GetTempPathW();
    writeContent(folder + u"file", "");
    // The first candidate does not exist and the second is a file, so the third one is taken.
    setenv("TMP", "/none", 1);
    setenv("TEMP", toNative(folder + u"file").c_str(), 1);
    setenv("TMPDIR", toNative(folder).c_str(), 1);
    EXPECT_EQ(GetTempPathW(), folder);
}

TEST(Environment, DocumentsAreWhereTheDesktopHasThem) {
    const CString home = inTestFolder(u"home");
    for (const TCHAR* const folder : {u"", u"\\.config", u"\\Dokumente"})
        ASSERT_TRUE(CreateDirectoryW(home + folder));
    setenv("HOME", toNative(home).c_str(), 1);
    // The line that is commented out must not count, $HOME is replaced, and the final slash is
    // dropped.
    writeContent(
        home + u"\\.config\\user-dirs.dirs",
        "# XDG_DOCUMENTS_DIR=\"/tmp\"\nXDG_DOCUMENTS_DIR=\"$HOME/Dokumente/\"\nXDG_MUSIC_DIR=\"$HOME/\"\n");
    CString documents;
    EXPECT_TRUE(SHGetSpecialFolderPathW(documents, CSIDL_PERSONAL, /*create=*/false));
    EXPECT_EQ(documents, home + u"\\Dokumente");
    RemoveDirectoryW(home + u"\\Dokumente"); // as if it were on a drive that is not mounted
    EXPECT_TRUE(SHGetSpecialFolderPathW(documents, CSIDL_PERSONAL, /*create=*/true));
    EXPECT_EQ(documents, home + u"\\Documents");
}
