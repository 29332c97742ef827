/*
 * Runs FileUtil's path arithmetic and its work on real folders. The path tests are tables of input
 * and expected result and touch no files. The others build what they need below `inTestFolder` and
 * check both the returned value and what is left on disk. Some replace state of the whole process,
 * such as `platform::steadyTime`, the thread pool or the current folder, so what they expect
 * depends on that state being set first.
 */
#include "Bedrock/Storage/Files/FileUtil.h"

#include "Bedrock/Storage/Files/AutoCleanTempFolder.h"
#include "Bedrock/Storage/Files/CurrentDirectoryScope.h"
#include "Bedrock/Storage/Files/FileValidation.h"
#include "Bedrock/Tasks/Pool/Tests/TestTask.h"
#include "Bedrock/Tasks/Timing/ModelIOTimer.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Values/Calendar.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

#include <atomic>
#include <thread>

TEST(FileUtil, SplitsPathsAndJoinsThemAgain) {
    // -1 stands for no number. Only groups of four digits are taken off the name:
    // `plan.0012.0003.ext` gives the name `plan`, number 3 and previous number 12, while `.123`
    // and the fourteen digits of a date stay in the name. The last column counts folders; in a
    // network path the server and the share count too, so `\\srv\share\a\` has 3.
    const struct {
        const TCHAR *path, *drive, *folder, *name, *extension;
        int number, previousNumber, folders;
    } cases[] = {
        {u"C:\\a\\b\\c.d.txt", u"C:", u"\\a\\b\\", u"c.d", u".txt", -1, -1, 2},
        {u"C:\\m\\plan.0012.0003.ext", u"C:", u"\\m\\", u"plan", u".ext", 3, 12, 1},
        {u"plan.123.ext", u"", u"", u"plan.123", u".ext", -1, -1, 0},
        {u"\\\\srv\\share\\a\\", u"", u"\\\\srv\\share\\a\\", u"", u"", -1, -1, 3},
        {u"C:\\n.20250314093000.e", u"C:", u"\\", u"n.20250314093000", u".e", -1, -1, 0},
    };
    for (const auto& [path, drive, folder, name, extension, number, previousNumber, folders] : cases) {
        const FileUtil::Split parts(path, false, true);
        EXPECT_EQ(parts.drive, drive);
        EXPECT_EQ(parts.folder, folder);
        EXPECT_EQ(parts.name, name);
        EXPECT_EQ(parts.extension, extension);
        EXPECT_EQ(parts.number, number);
        EXPECT_EQ(parts.previousNumber, previousNumber);
        EXPECT_EQ(parts.folders.size(), folders);
    }
    // Splitting must lose nothing: both numbers come back with their leading zeros.
    EXPECT_EQ(FileUtil::Split(cases[1].path, false, true).unsplit(), cases[1].path);
    for (const TCHAR* folder : {u"C:\\a\\b", u"C:\\a\\b\\"})
        EXPECT_EQ(FileUtil::Split(folder, true).folder, u"\\a\\b\\");
    // With 5 as the last argument, the four digits of `0012` are no longer taken for a number.
    EXPECT_EQ(FileUtil::Split(u"plan.0012.e", false, true, 5).number, -1);
    // A missing dot before the extension is added, and 3 is padded to `0003`. In the next line the
    // missing separator is added, and without a number the previous number 7 is dropped as well.
    EXPECT_EQ(FileUtil::unsplit(u"C:\\x\\", u"n", u"e", 3), u"C:\\x\\n.0003.e");
    EXPECT_EQ(FileUtil::unsplit(u"C:\\x", u"n", u".e", -1, 7), u"C:\\x\\n.e");
}

TEST(FileUtil, RecognisesNumberedFiles) {
    // The name and the extension match in any letter case, but whole: `plans` is not `plan`. One
    // or two groups of four digits may stand between them; two digits or three groups are refused,
    // and both numbers are then 0.
    const struct {
        const TCHAR* name;
        bool isNumbered;
        int number, previousNumber;
    } cases[] = {
        {u"Plan.0002.dat", true, 2, -1},  {u"plan.0002.0003.DAT", true, 3, 2},
        {u"plan.02.dat", false, 0, 0},    {u"plan.0001.0002.0003.dat", false, 0, 0},
        {u"plans.0001.dat", false, 0, 0}, {u"dat", false, 0, 0},
    };
    for (const auto& [name, isNumbered, expected, expectedPrevious] : cases) {
        int number = 0, previousNumber = 0;
        EXPECT_EQ(FileUtil::splitNumberedFileName(name, u"plan", u"dat", &number, &previousNumber),
                  isNumbered);
        EXPECT_EQ(number, expected);
        EXPECT_EQ(previousNumber, expectedPrevious);
    }
}

TEST(FileUtil, MakesRelativePathsAbsolute) {
    // Each leading `..` takes one folder off the base. When the base runs out, the rest stay in
    // the result: from `C:\a`, the first of three leads to `C:\` and the other two are kept. A
    // path that has a drive or starts with a slash ignores the base.
    const struct {
        const TCHAR *path, *base, *absolute;
    } cases[] = {
        {u"..\\..\\f.txt", u"C:\\a\\b", u"C:\\f.txt"},
        {u"..\\..\\..\\f.txt", u"C:\\a", u"C:\\..\\..\\f.txt"},
        {u"sub\\f.txt", u"C:\\a\\", u"C:\\a\\sub\\f.txt"},
        {u"D:\\f.txt", u"C:\\a", u"D:\\f.txt"},
        {u"/f.txt", u"C:\\a", u"/f.txt"},
    };
    for (const auto& [path, base, absolute] : cases)
        EXPECT_EQ(FileUtil::unrelativizePath(path, base), absolute);
}

TEST(FileUtil, CreatesFoldersWithTheirParents) {
    const AString folder = inTestFolder(u"a\\b\\c");
    FileUtil::createDirectory(folder);
    FileUtil::createDirectory(folder + u"\\");
    EXPECT_TRUE(FileUtil::dirExists(folder));
    bool isFolder = false;
    // A folder is not a file, but the caller can learn through the last argument that the name is
    // taken by one.
    EXPECT_FALSE(FileUtil::fileExists(folder, nullptr, &isFolder));
    EXPECT_TRUE(isFolder);

    writeContent(folder + u"\\file", "");
    EXPECT_TRUE(FileUtil::fileExists(folder + u"\\FILE"));
    // A file in the place of the folder is a failure, unlike a folder that exists already. So is a
    // name of 300 characters, which is too long to create.
    EXPECT_FALSE(FileUtil::createDirectoryIfPossible(folder + u"\\file"));
    EXPECT_FALSE(FileUtil::createDirectoryIfPossible(folder + u"\\" + AString(u'x', 300)));

    // The two checks below depend on this call: it moves the process into the folder of the file,
    // and `directoryFromFile` completes a bare name with the current folder.
    FileUtil::currentDirectoryFromFile(folder + u"\\file");
    EXPECT_EQ(FileUtil::currentDirectory(), folder);
    EXPECT_EQ(FileUtil::directoryFromFile(u"other"), folder + u"\\");
}

TEST(FileUtil, CreatesFoldersThatOthersCreateAtTheSameTime) {
    std::atomic<int> failures = 0;
    // The threads race for the same hundred trees. Whoever finds that another has just created a
    // level must go on as if it had created it; otherwise the call returns false and is counted.
    const auto create = [&] {
        for (int i = 0; i < 100; ++i)
            failures += !FileUtil::createDirectoryIfPossible(
                inTestFolder(AString().format("%d\\sessions\\journals", i)));
    };
    { const std::jthread others[] = {std::jthread(create), std::jthread(create), std::jthread(create)}; }
    // The threads were joined when their array went out of scope, so the count is final.
    EXPECT_EQ(failures, 0);
}

TEST(FileUtil, ReportsHowLongItLooksForFiles) {
    // Time passes only by being read, two seconds at a time, so the figures below count readings:
    // 2.000 seconds is a single step, and 8 seconds over 2 hits average 4. Another reading of the
    // clock inside a timed section changes them.
    platform::steadyTime = [] {
        static Int64 now = 0;
        return now += 2 * platform::ticksPerSecond;
    };
    const CommentRecorder journal;
    ModelIOTimer::clear(); // the start of the library has looked for files
    FileUtil::fileExists(u"C:\\slow");
    FileUtil::dirExists(u"C:\\slow");
    ModelIOTimer::report();
    EXPECT_EQ(journal.comments[0],
              u"Threaded version of fileExists is not enabled. 2.000 seconds elapsed for "
              u"unthreaded fileExists C:\\slow");
    EXPECT_EQ(journal.comments[1], u"Journal Timer: MIOT test path exists used 8.000000 seconds averaging "
                                   u"4.000000 seconds/hit for 2 hits.");
}

TEST(FileUtil, ListsAMissingFolderAsEmptyAndReportsAClosedOne) {
    Arr<AString> paths;
    const AString folder = inTestFolder(u"listed");
    EXPECT_TRUE(FileUtil::listFiles(folder, u"*", paths));
    EXPECT_TRUE(paths.empty());
    FileUtil::createDirectory(folder);
    writeContent(folder + u"\\journal.0001.txt", "");
    EXPECT_TRUE(FileUtil::listFiles(folder, u"journal.????.txt", paths));
    EXPECT_EQ(paths, Arr<AString>{folder + u"\\journal.0001.txt"});
    // 0300 takes away the right to read the folder but leaves writing and searching, so the folder
    // exists and only the listing fails. That must not look like an empty folder.
    ASSERT_EQ(chmod(platform::toNative(folder).c_str(), 0300), 0);
    EXPECT_FALSE(FileUtil::listFiles(folder, u"*", paths));
    chmod(platform::toNative(folder).c_str(), 0700); // so that it can be removed
}

TEST(FileUtil, MakesPathsRelativeWhereTheyCanBe) {
    // Letter case is ignored when the common folders are sought. Without a common drive the path
    // comes back unchanged, and so it does when the base is only a network share; one folder below
    // the share, `\\srv\share\a`, is enough to give `b\f`.
    const struct {
        const TCHAR *path, *base, *relative;
    } cases[] = {
        {u"C:\\a\\b\\f.txt", u"c:\\A\\c", u"..\\b\\f.txt"},
        {u"C:\\a\\f.txt", u"C:\\a\\", u"f.txt"},
        {u"C:\\a\\b\\f.txt", u"D:\\a", u"C:\\a\\b\\f.txt"},
        {u"\\\\srv\\share\\f.txt", u"\\\\srv\\share", u"\\\\srv\\share\\f.txt"},
        {u"\\\\srv\\share\\a\\b\\f", u"\\\\srv\\share\\a", u"b\\f"},
    };
    for (const auto& [path, base, relative] : cases)
        EXPECT_EQ(FileUtil::relativizePath(path, base), relative);
    // The path is resolved against the first base and made relative to the second: `..\b\f` from
    // `C:\a\c` is `C:\a\b\f`, which is `b\f` from `C:\a`.
    EXPECT_EQ(FileUtil::reinterpretRelativePath(u"..\\b\\f", u"C:\\a\\c", u"C:\\a"), u"b\\f");
    EXPECT_EQ(FileUtil::unrelativizePath(u"..\\b\\f", u"/a/c"), u"\\a\\b\\f");
}

TEST(FileUtil, ValidatesOnlyTheNameOfAPath) {
    EXPECT_FALSE(FileValidation::isValidFileName(u"C:\\dir\\na*me.txt"));
    // The asterisk is in a folder here, so it does not count.
    EXPECT_TRUE(FileValidation::isValidFileName(u"C:\\d*r\\name.txt"));
    EXPECT_TRUE(FileUtil::isValidLTFileName(u"C:\\house_lt.ozn"));
    EXPECT_TRUE(FileUtil::driveExists(u"C:\\"));
    EXPECT_FALSE(FileUtil::driveExists(u"C:\\tmp") || FileUtil::driveExists(u"D:"));
}

TEST(FileUtil, LooksForFilesOnAWorkerOnceThePoolIsOpenUnlessItIsFull) {
    ManageThreadPool::singleton().onApplicationOpen();
    // The counter is atomic because the worker can read the clock as well as this thread.
    platform::steadyTime = [] {
        static std::atomic<Int64> now = 0;
        return now += 2 * platform::ticksPerSecond;
    };
    const CommentRecorder journal;
    writeContent(inTestFolder(u"there"), "12345");
    CFileStatus status;
    EXPECT_TRUE(FileUtil::fileExists(inTestFolder(u"there"), &status));
    EXPECT_EQ(status.m_size, 5);
    // The position is above 0 because other text stands before the phrase; a phrase that is
    // missing fails the check as well.
    EXPECT_GT(journal.comments.back().find(u"seconds elapsed for threaded fileExists"), 0);
    // While this object lives the pool has no room, and the search must be done on the calling
    // thread instead of waiting for a worker.
    const FullPool pool;
    EXPECT_TRUE(FileUtil::fileExists(inTestFolder(u"there")));
    EXPECT_GT(journal.comments.back().find(u"seconds elapsed for unthreaded fileExists"), 0);
}

TEST(FileUtil, DeletesTheFilesThatItMayAndNothingOutsideTheFolder) {
    const AString folder = inTestFolder(u"full");
    EXPECT_FALSE(FileUtil::dirDeleteFilesIn(folder));
    FileUtil::createDirectory(CString(platform::toNative(folder).c_str()) + u"/sub/deep");
    for (const TCHAR* name : {u"\\a", u"\\locked", u"\\z", u"\\sub\\deep\\kept", u"\\..\\victim"})
        writeContent(folder + name, "");
    // To the native file system a backslash is an ordinary character, so this file lies inside the
    // folder and is literally called `..\victim`. Joined to the folder as a path, its name would
    // lead to the real `victim` one level up, which the loop above has created.
    std::ofstream(platform::toNative(folder) + "/..\\victim");
    // The link leads from `sub` back to the folder itself. A recursive listing that followed it
    // would find the same files again.
    std::filesystem::create_directory_symlink("..", platform::toNative(folder + u"\\sub\\up"));
    FileUtil::markFileReadOnly(folder + u"\\locked", true);
    EXPECT_TRUE(FileUtil::fileIsMarkedReadOnly(folder + u"\\locked"));
    // The read-only file makes the result false but must not stop the deletion of the others: `z`
    // is gone afterwards.
    EXPECT_FALSE(FileUtil::dirDeleteFilesIn(folder));
    EXPECT_TRUE(FileUtil::fileExists(inTestFolder(u"victim")));
    EXPECT_FALSE(FileUtil::fileExists(folder + u"\\z"));

    Arr<AString> paths;
    FileUtil::listFilesRecursively(folder, u"*k*", paths);
    // Each file appears once, so the link was not followed. That `kept` is still there shows that
    // the deletion did not go into subfolders.
    EXPECT_EQ(paths, (Arr<AString>{folder + u"\\locked", folder + u"\\sub\\deep\\kept"}));
    EXPECT_EQ(FileUtil::renameGentle(paths[1], paths[0]), Err::Failure);
}

TEST(FileUtil, ScopesRestoreTheCurrentFolderAndRemoveTheirTemporaryOne) {
    const AString start = FileUtil::currentDirectory();
    AString temporary;
    {
        FileUtil::AutoCleanTempFolder folder;
        temporary = folder.getPath();
        // Declared after the temporary folder and so destroyed before it: the process has left the
        // folder by the time it is removed. The inner scope must lead back to this folder, not to
        // the starting one, or `file` below would be written elsewhere.
        const FileUtil::CurrentDirectoryScope outer(temporary);
        { const FileUtil::CurrentDirectoryScope inner(u"C:\\"); }
        EXPECT_TRUE(FileUtil::isCurrentDirectoryScope() && FileUtil::dirIsEmpty(temporary));
        writeContent(u"file", "");
        EXPECT_FALSE(FileUtil::dirIsEmpty(temporary));
    }
    EXPECT_FALSE(FileUtil::isCurrentDirectoryScope() || FileUtil::dirExists(temporary));
    EXPECT_EQ(FileUtil::currentDirectory(), start);
}

TEST(FileUtil, TemporaryNamesDifferAndLieInAPrivateFolder) {
    // Without these variables the default place is used, whatever the environment of the test run
    // says.
    for (const char* name : {"TMP", "TEMP", "TMPDIR"}) unsetenv(name);
    const AString first = FileUtil::tempFileName();
    EXPECT_NE(first, FileUtil::tempFileName());
    EXPECT_EQ(first.find(FileUtil::tempDirectory() + u"Ostin"), 0);
    EXPECT_FALSE(FileUtil::fileExists(first));
    RemoveDirectoryW(FileUtil::tempDirectory()); // as a cleaning of /tmp does; not while others use it
    // Asking for the folder again must create it anew, and with access for its owner alone.
    EXPECT_TRUE(isPrivate(FileUtil::tempDirectory()));
}
