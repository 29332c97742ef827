#include "Bedrock/Storage/Files/FileUtil.h"

#include "Bedrock/Tasks/Timing/ModelIOTimer.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Values/Calendar.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

#include <atomic>
#include <thread>

TEST(FileUtil, SplitsPathsAndJoinsThemAgain) {
    const struct {
        const TCHAR *path, *drive, *folder, *name, *extension;
        int number, previousNumber, folders;
    } cases[] = {
        {u"C:\\a\\b\\c.d.txt", u"C:", u"\\a\\b\\", u"c.d", u".txt", -1, -1, 2},
        {u"C:\\m\\plan.0012.0003.ext", u"C:", u"\\m\\", u"plan", u".ext", 3, 12, 1},
        {u"plan.123.ext", u"", u"", u"plan.123", u".ext", -1, -1, 0},
        {u"\\\\srv\\share\\a\\", u"", u"\\\\srv\\share\\a\\", u"", u"", -1, -1, 3},
        {u"C:\\n.99999999999.e", u"C:", u"\\", u"n", u".e", 2147483646, -1, 0},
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
    EXPECT_EQ(FileUtil::Split(cases[1].path, false, true).unsplit(), cases[1].path);
    for (const TCHAR* folder : {u"C:\\a\\b", u"C:\\a\\b\\"})
        EXPECT_EQ(FileUtil::Split(folder, true).folder, u"\\a\\b\\");
    EXPECT_EQ(FileUtil::Split(u"plan.0012.e", false, true, 5).number, -1);
    EXPECT_EQ(FileUtil::unsplit(u"C:\\x\\", u"n", u"e", 3), u"C:\\x\\n.0003.e");
    EXPECT_EQ(FileUtil::unsplit(u"C:\\x", u"n", u".e", -1, 7), u"C:\\x\\n.e");
}

TEST(FileUtil, RecognisesNumberedFiles) {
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
    EXPECT_FALSE(FileUtil::fileExists(folder, nullptr, &isFolder));
    EXPECT_TRUE(isFolder);

    writeContent(folder + u"\\file", "");
    EXPECT_TRUE(FileUtil::fileExists(folder + u"\\FILE"));
    EXPECT_FALSE(FileUtil::createDirectoryIfPossible(folder + u"\\file"));
    EXPECT_FALSE(FileUtil::createDirectoryIfPossible(folder + u"\\" + AString(u'x', 300)));

    FileUtil::currentDirectoryFromFile(folder + u"\\file");
    EXPECT_EQ(FileUtil::currentDirectory(), folder);
    EXPECT_EQ(FileUtil::directoryFromFile(u"other"), folder + u"\\");
}

TEST(FileUtil, CreatesFoldersThatOthersCreateAtTheSameTime) {
    std::atomic<int> failures = 0;
    const auto create = [&] {
        for (int i = 0; i < 100; ++i)
            failures += !FileUtil::createDirectoryIfPossible(
                inTestFolder(AString().format("%d\\sessions\\journals", i)));
    };
    { const std::jthread others[] = {std::jthread(create), std::jthread(create), std::jthread(create)}; }
    EXPECT_EQ(failures, 0);
}

TEST(FileUtil, ReportsHowLongItLooksForFiles) {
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
    ASSERT_EQ(chmod(platform::toNative(folder).c_str(), 0300), 0);
    EXPECT_FALSE(FileUtil::listFiles(folder, u"*", paths));
    chmod(platform::toNative(folder).c_str(), 0700); // so that it can be removed
}
