/*
 * Checks how the path of a model, or of a file inside its companion folder, leads to the folder,
 * the model and the bare name. The first test works on paths alone, the second on folders it
 * creates; both switch the central extension mode, which lasts beyond a single check.
 */
#include "Bedrock/ModelFiles/CompanionFolderPaths.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

namespace {

TEST(CompanionFolderPaths, LeadFromAModelToItsFolderAndBack) {
    // Static, so the pair holds for every path object made afterwards.
    CompanionFolderPaths::setExtensionPair(u".ozn", u".ozc");
    const struct {
        bool hasCentralExtension;
        const TCHAR *path, *folder, *model, *name;
    } cases[] = {
        {false, u"C:\\p\\Model.ozc", u"C:\\p\\Model_backup", u"C:\\p\\Model.ozc", u"Model"},
        {false, u"C:\\p\\Model_BACKUP\\Model.0003.ozn", u"C:\\p\\Model_BACKUP\\", u"C:\\p\\Model.ozn",
         u"Model"},
        {false, u"C:\\p\\House.2019.ozn", u"C:\\p\\House.2019_backup", u"C:\\p\\House.2019.ozn",
         u"House.2019"},
        {false, u"/p/House.2019_backup/House.2019.0001.ozn", u"/p/House.2019_backup/", u"/p/House.2019.ozn",
         u"House.2019"},
        {false, u"C:\\p\\_backup\\a.0001.ozn", u"C:\\p\\_backup\\a.0001_backup",
         u"C:\\p\\_backup\\a.0001.ozn", u"a.0001"},
        {true, u"C:\\p\\Model.OZC", u"C:\\p\\Model_data", u"C:\\p\\Model.OZC", u"Model"},
        {true, u"C:\\p\\Model.ozn", u"C:\\p\\Model_localdata", u"C:\\p\\Model.ozn", u"Model"},
        {true, u"C:\\p\\Model_data\\preview.0001.dat", u"C:\\p\\Model_data\\", u"C:\\p\\Model.ozc", u"Model"},
        {true, u"C:\\p\\Model_localdata\\x.0001.dat", u"C:\\p\\Model_localdata\\", u"C:\\p\\Model.ozn",
         u"Model"},
        {true, u"C:\\p\\Model_backup\\x.0001.dat", u"C:\\p\\Model_backup\\", u"C:\\p\\Model.ozn", u"Model"},
    };
    // With the mode off, "Model_BACKUP\Model.0003.ozn" leads back to "Model.ozn" without its
    // revision, whereas "House.2019.ozn" outside such a folder keeps its digits. A folder called
    // just "_backup" belongs to no model. With the mode on, the extension chooses between "_data"
    // and "_localdata", and "_backup" is still recognized.
    for (const auto& [hasCentralExtension, path, folder, model, name] : cases) {
        // Set for each case, also to false, because the manager is shared and would keep the
        // previous value.
        DebugModes::DebugModeManager::getInstance().setMode(u"EnableCentralModelExtension",
                                                            hasCentralExtension);
        const CompanionFolderPaths paths(path, /*migrate=*/false);
        EXPECT_EQ(paths.dataDirectory(), folder);
        EXPECT_EQ(paths.currentFilePath(), model);
        EXPECT_EQ(paths.fname(), name);
    }
    EXPECT_FALSE(CompanionFolderPaths::isDataDirectoryPath(u"Model_backup") ||
                 CompanionFolderPaths::isDataDirectoryPath(u""));
}

TEST(CompanionFolderPaths, AnOldFolderIsUsedUntilItIsMigrated) {
    DebugModes::DebugModeManager::getInstance().setMode(u"EnableCentralModelExtension", true);
    const AString base = inTestFolder(u"Model");
    FileUtil::createDirectory(base + u"_backup");
    // Has to come before the migrating call, after which "_localdata" exists and would no longer
    // show that the old folder is used.
    EXPECT_EQ(CompanionFolderPaths(base + u".ozn", /*migrate=*/false).dataDirectory(), base + u"_backup");
    EXPECT_EQ(CompanionFolderPaths(base + u".ozn", /*migrate=*/true).dataDirectory(), base + u"_localdata");
    EXPECT_TRUE(FileUtil::dirExists(base + u"_localdata"));
}

} // namespace
