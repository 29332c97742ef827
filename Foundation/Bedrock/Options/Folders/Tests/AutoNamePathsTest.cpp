/*
 * Checks how AutoName shortens paths for storage and expands them again, and how it numbers files.
 * The path tests build an installation in the test folder, then convert there and back, so that a
 * form that cannot be reversed fails. Which folders exist decides the result, so they are created
 * before the first conversion.
 */
#include "Testing/TestInstallation.h"

TEST(PathTokens, StandForWholeFolders) {
    install();
    FileUtil::createDirectory(testPath(u"Data"));
    FileUtil::createDirectory(testPath(u"Regression"));
    setenv("OSTINQATESTDATAPATH", platform::toNative(testPath(u"QA")).c_str(), 1);
    const AString& base = AutoName::installedDirectory();
    const struct {
        // Both paths are relative: `path` to the test folder, `journalized` to the installed
        // directory unless a token begins it. "Database" only starts like "Data" and so gets no
        // token, and "Legacy Data" wins over the "Regression" around it.
        const TCHAR *path, *journalized;
    } cases[] = {
        {u"Data\\a.ozn", u"$Data\\a.ozn"},
        {u"Database\\a.ozn", u"..\\Database\\a.ozn"},
        {u"Regression\\Legacy Data\\x\\a.ozn", u"$Legacy Data\\x\\a.ozn"},
        {u"Regression\\a.ozn", u"$Regression\\a.ozn"},
        {u"QA\\a.ozn", u"$QATestData\\a.ozn"},
        {u"AllUsers\\Corvanta\\OZN 2019\\a.ozn", u"$AllUsersAppData\\a.ozn"},
        {u"Program\\$data\\a.ozn", u"$data\\a.ozn"},
    };
    for (const auto& [path, journalized] : cases) {
        EXPECT_EQ(AutoName::journalizePath(testPath(path), base), journalized);
        EXPECT_EQ(AutoName::unjournalizePath(journalized, base), testPath(path));
    }
    // Letter case does not matter in finding the token's folder.
    EXPECT_EQ(AutoName::journalizePath(testPath(u"DATA\\a.ozn"), base), u"$Data\\a.ozn");
    // A base folder that holds the file comes before the token: the result is "a.ozn", not
    // "$Data\x\a.ozn".
    EXPECT_EQ(AutoName::journalizePath(testPath(u"Data\\x\\a.ozn"), testPath(u"Data\\x")), u"a.ozn");
    EXPECT_EQ(AutoName::resolvePathByOstinVersionThreadSafe(u"$Data/a.dll"), testPath(u"Data\\a.x64.dll"));
}

TEST(PathTokens, WithoutTheirFolderAreOrdinaryNames) {
    install();
    // A file where the parent folder should be keeps the folder behind $AllUsersAppData from
    // existing. "Data" is not created here either.
    makeFile(testPath(u"AllUsers\\Corvanta"), "in the way");
    const AString& base = AutoName::installedDirectory();
    EXPECT_EQ(AutoName::journalizePath(testPath(u"a.ozn"), base), u"..\\a.ozn");
    for (const AString path : {u"$Data\\a.ozn", u"$AllUsersAppData\\a.ozn"})
        EXPECT_EQ(AutoName::unjournalizePath(path, base), base + u"\\" + path);
}

TEST(AutoNamePaths, AreRelativeToTheInstallationOnlyIfTheyMoveWithIt) {
    install();
    FileUtil::createDirectory(testPath(u"Data"));
    const struct {
        // "program" and "Programs" stay absolute: unlike above, letter case counts, and a common
        // beginning is not enough.
        const TCHAR *path, *relative; // null: it stays as it is
    } cases[] = {
        {u"Program\\Samples\\a.ozn", u"Samples\\a.ozn"},
        {u"Data\\Templates", u"..\\Data\\Templates"},
        {u"Families", nullptr},
        {u"program\\a.ozn", nullptr},
        {u"Programs\\a.ozn", nullptr},
    };
    for (const auto& [path, relative] : cases) {
        const AString stored = AutoName::relativizePath(testPath(path));
        EXPECT_EQ(stored, relative ? AString(relative) : testPath(path));
        EXPECT_EQ(AutoName::unrelativizePath(stored), testPath(path));
    }
}

TEST(NumberedFiles, AreCountedAndContinued) {
    const AString folder = testPath(u"dumps");
    EXPECT_EQ(AutoName::newFile(folder, u"dump", u"txt"), folder + u"\\dump.0001.txt");
    for (const TCHAR* name :
         {u"dump.0007.txt", u"Dump.0012.TXT", u"dump.0002.0090.txt", u"dump.013.txt", u"dump.0099.xml"})
        makeFile(folder + u"\\" + name);

    Arr<FileVersionNumbers> numbers;
    EXPECT_TRUE(AutoName::findNumberedFiles(folder + u"\\", u"dump", u".txt", &numbers));
    // -1 stands for a missing first number. "dump.013.txt" has only three digits and
    // "dump.0099.xml" another extension, so neither counts.
    EXPECT_TRUE(numbers == (Arr<FileVersionNumbers>{{-1, 7}, {-1, 12}, {2, 90}}));
    unsigned lowest = 0, highest = 0;
    // The file with two numbers is left out, so 7 and 12 are the limits and 90 is not.
    EXPECT_EQ(AutoName::numSinglyNumberedFiles(folder, u"dump", u"txt", &lowest, &highest), 2u);
    EXPECT_EQ(std::pair(lowest, highest), std::pair(7u, 12u));

    // One more than the highest single number, 12; the dot before the extension may be given or
    // not.
    EXPECT_EQ(AutoName::newFile(folder, u"dump", u".txt"), folder + u"\\dump.0013.txt");
    // The last argument is written first, and the given 5 is used although 90 exists in that
    // series.
    EXPECT_EQ(AutoName::newFile(folder, u"dump", u"txt", 5, 2), folder + u"\\dump.0002.0005.txt");
    // Without an extension the name gets no final dot, and the .txt files do not count, so
    // numbering starts at 1.
    EXPECT_EQ(AutoName::newFile(folder, u"dump", u""), folder + u"\\dump.0001");
}
