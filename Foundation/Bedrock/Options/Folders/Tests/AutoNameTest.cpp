/*
 * Arranges an installation in the test folder and compares the folders and files that AutoName
 * names with the expected ones. The answers depend on state set up beforehand: the kind of
 * installation, a redirected root, the data of a worker, the languages, and whether a journal is
 * being written or played. The order of the calls is therefore part of what is tested, and some
 * tests ask before and after a change.
 */
#include "Bedrock/Options/Folders/AutoName.h"

#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Bedrock/Options/Folders/SplashName.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Product/UIlessClientUtil.h"
#include "Testing/PlayingJournal.h"
#include "Testing/TestInstallation.h"

namespace {

// Pairs a static function of AutoName with its answer, so that a table can check many of them in
// one loop.
struct Place {
    AString (*get)();
    AString belowTestFolder; // which is also the home folder, and holds the system's special folders
};

void expectPlaces(std::initializer_list<Place> places) {
    for (const auto& [get, expected] : places) EXPECT_EQ(get(), testPath(expected));
}

} // namespace

TEST(AutoName, NamesTheFoldersOfAnInstalledProduct) {
    install(Installation::Real);
    // The relative template folder is expected below "Program", and its final backslash must not
    // be doubled in "Families\Titleblocks". The user name becomes the last level of the
    // collaboration cache.
    loadOptions("[Partitions]\nUsername=ann\n[DirectoriesENU]\nFamilyTemplatePath=Families\\\n");
    makeFile(testPath(u"Program\\Help\\en-US\\index.html"));
    const AString user = u"Roaming\\Corvanta\\Ostin\\Corvanta Ostin 2019";
    expectPlaces({
        {AutoName::allUsersAppDataDirectory, u"AllUsers\\Corvanta\\OZN 2019"},
        {AutoName::getSystemDataPath, u"AllUsers"},
        {AutoName::getAllUsersAddinsDedicatedPath, u"AllUsers\\Corvanta\\Ostin\\Addins\\2019"},
        {AutoName::getMacroPath, u"AllUsers\\Corvanta\\Ostin\\Macros\\2019\\Ostin"},
        {AutoName::getCurrentUserAddinsDedicatedPath, u"Roaming\\Corvanta\\Ostin\\Addins\\2019"},
        {AutoName::getCurrentUsersAddinsDataFilePath, user + u"\\AddinsData"},
        {AutoName::getWebServicesCache, user + u"\\WebServicesCache\\"},
        {AutoName::getUIStateFilename, user + u"\\ENU\\UIState.dat"},
        {AutoName::getZqfFontmapFilename, user + u"\\zqffontmap.txt"},
        {AutoName::getOstinIniFilename, user + u"\\Ostin.ini"},
        {AutoName::getDebugIniFilename, user + u"\\Debug.ini"},
        {AutoName::getPathForCloudSharedLocalFiles,
         u"Local\\Corvanta\\Ostin\\Corvanta Ostin 2019\\CollaborationCache\\ann"},
        {AutoName::getPathForUserFiles, u"Documents"},
        {AutoName::getPathForPointCloudFiles, u"Documents\\PointClouds"},
        {AutoName::getConceptualEnergyAnalysisLibPath, u"Program\\AddIns\\EnergyAnalysis"},
        {AutoName::getLanguageResourceDirectory, u"Program"},
        {AutoName::getHelpDirectory, u"Program\\Help\\en-US"},
        {AutoName::getFamilyDumpDirectory, u"Data\\Family Dumps"},
        {AutoName::titleblockTemplatesDirectory, u"Program\\Families\\Titleblocks"},
    });
    // Asking for the path must leave a folder that exists.
    EXPECT_TRUE(FileUtil::dirExists(AutoName::getAllUsersAddinsDedicatedPath()));
    // This one lies outside the test folder, so it cannot stand in the table, whose entries all
    // pass through testPath.
    EXPECT_EQ(AutoName::getOstinSharedDirectory(), u"C:\\usr\\share\\Corvanta Shared\\Ostin Shared");
    EXPECT_EQ(AutoName::getCorvantaProductReleaseName(true), u"Ostin 2019");
    EXPECT_EQ(AutoName::getPathKindPath(PathKind::DataLibrary), u"\\Library");
    EXPECT_EQ(AutoName::getPathKindPath(PathKind(10)), u"");
    EXPECT_NE(SplashName::getCopyRight(), u"");

    // Lives to the end of the test, so what holds without a played journal has to be checked above
    // it.
    const PlayingJournal journal;
    EXPECT_EQ(AutoName::getPathForCloudSharedLocalFiles(), u"C:\\archive\\_CC");
}

// A redirected folder gets no levels for maker and product below it: the cache is
// "Base\LocalNonRoamingAppData\ann", without the "CollaborationCache" of the test above. The
// user's add-ins stay in the system's folder in spite of the redirection.
TEST(AutoName, TakesARedirectedFolderAsItIs) {
    install();
    specialFoldersModify().configurePathOverriding(true, testPath(u"Base"));
    loadOptions("[Partitions]\nUsername=ann\n");
    expectPlaces({
        {AutoName::getCurrentUsersDataFilePath, u"Base\\LocalAppData"},
        {AutoName::allUsersAppDataDirectory, u"Base\\LocalAllUsersAppData"},
        {AutoName::getPathForCloudSharedLocalFiles, u"Base\\LocalNonRoamingAppData\\ann"},
        {AutoName::getCurrentUserAddinsDedicatedPath, u"Roaming\\Corvanta\\Ostin\\Addins\\2019"},
        {AutoName::getOstinIniFilename, u"Program\\Ostin.ini"},
        {AutoName::getZqfFontmapFilename, u"Program\\..\\Data\\zqffontmap.txt"},
    });
}

// Feeds names that try to climb upwards through the worker's data, the user name and the language.
// Separators become "_", so "../../y" turns into ".._.._y", one harmless level; a name that is
// ".." as a whole becomes "_". Dots within a longer name remain, as in ".._x ..".
TEST(AutoName, KeepsNamesFromOutsideBelowTheirFolders) {
    install();
    getManageUI().onApplicationOpen(/*isUIPresent=*/false);
    UIlessClientUtil::setWorkerApplicationData(false, u"..\\x", u"..");
    loadOptions("[Partitions]\nUsername=../../y\n[Language]\nSelect=..\n");
    // Puts the selected ".." at the head of the languages, from where it reaches the path of
    // UIState.dat as "_".
    National::lineUpXXXs();
    expectPlaces({
        {AutoName::getUIStateFilename, u"Roaming\\Corvanta\\Oz\\.._x ..\\_\\UIState.dat"},
        {AutoName::allUsersAppDataDirectory, u"AllUsers\\Corvanta\\.._x .."},
        {AutoName::getCurrentUserAddinsDedicatedPath, u"Roaming\\Corvanta\\Oz_.._x\\Addins\\_"},
        {AutoName::getMacroPath, u"AllUsers\\Corvanta\\Oz_.._x\\Macros\\2019\\Ostin"},
        {AutoName::getPathForCloudSharedLocalFiles,
         u"Local\\Corvanta\\Oz\\.._x ..\\CollaborationCache\\.._.._y"},
    });
}

TEST(AutoName, LooksForTopFoldersOnce) {
    // The final backslash must not disturb the search for folders beside the program.
    install().installedDirectory += u"\\";
    FileUtil::createDirectory(testPath(u"Macros"));
    EXPECT_EQ(AutoName::getMacrosTopDir(), testPath(u"Macros"));
    // There is no such folder, and the current directory takes its place.
    EXPECT_EQ(AutoName::getProjectsTopDir(), FileUtil::currentDirectory());
    // The regression folder was looked for here and not found, which leaves only the last level of
    // the path.
    EXPECT_EQ(AutoName::getLegacyDataTopDir(), u"\\Legacy Data");
    FileUtil::createDirectory(testPath(u"Regression"));
    // Still empty although the folder now exists, because the result of the first search is kept.
    EXPECT_EQ(AutoName::getRegressionTopDir(), u"");
}

TEST(AutoName, TakesTheIniFileOfAForcedJournalOrOneThatIsNamed) {
    install().journalFolderArg = testPath(u"Run");
    const AString besideJournal = makeFile(testPath(u"Run\\Ostin.ini"));
    AutoName::onStartJournaling(/*force=*/true);
    // The file does not exist yet, so the call is refused and the one beside the journal stays in
    // force.
    EXPECT_FALSE(AutoName::overrideOstinIniFilename(testPath(u"other.ini")));
    EXPECT_EQ(AutoName::getOstinIniFilename(), besideJournal);
    // Once the file exists, naming it wins over the journal's.
    EXPECT_TRUE(AutoName::overrideOstinIniFilename(makeFile(testPath(u"other.ini"))));
    EXPECT_EQ(AutoName::getOstinIniFilename(), testPath(u"other.ini"));
}

TEST(AutoName, TakesTheEnergyAccountFromTheOptionsOrTheDeployment) {
    install();
    // Filled beforehand to show that both are emptied when no account is configured.
    AString user = u"x", password = u"x";
    AutoName::getSubscriptionCredentials(user, password);
    EXPECT_EQ(user + password, u"");
    makeFile(testPath(u"Program\\Deployment.ini"), "[EnergyAnalysis]\nAccount=guest\nPassword=open\n");
    loadOptions("[Misc]\nCEAUser=ann\n");
    AutoName::getSubscriptionCredentials(user, password);
    // Each value is looked up by itself: the user comes from the options, ahead of the
    // deployment's "guest", and the password from the deployment, since the options have none.
    EXPECT_EQ(user + u" " + password, u"ann open");
}

TEST(AutoName, JournalsGoToTheUserOfARealInstallation) {
    const AString folder = install(Installation::Real).journalsFolder;
    // Empty until journaling starts.
    EXPECT_EQ(AutoName::journalDirectory(false), u"");
    AutoName::onStartJournaling(false);
    EXPECT_EQ(AutoName::journalDirectory(false), folder);
    EXPECT_TRUE(FileUtil::dirExists(folder));
    EXPECT_TRUE(isPrivate(folder));

    const PlayingJournal journal;
    // With false the folder of the played journal is returned, with true the one that this run
    // writes to.
    EXPECT_EQ(AutoName::journalDirectory(false), u"C:\\archive");
    EXPECT_EQ(AutoName::journalDirectory(true), folder);
    AutoName::onStartJournaling(true);
    // A forced start leaves the user's folder for the current directory, as no journal folder was
    // given.
    EXPECT_EQ(AutoName::journalDirectory(true), FileUtil::currentDirectory());
}

TEST(AutoName, AWorkerOfAnotherApplicationKeepsItsJournalsApart) {
    install(Installation::Real);
    getManageUI().onApplicationOpen(/*isUIPresent=*/false);
    UIlessClientUtil::setWorkerApplicationData(false, u"Viewer", u"7");
    AutoName::onStartJournaling(false);
    // The expected end is exactly 21 characters long; what lies above it is left open.
    EXPECT_EQ(AutoName::journalDirectory(true).right(21), u"\\Oz\\Viewer 7\\Journals");
}

TEST(AutoName, JournalsOfADeveloperLieBesideTheProgram) {
    install();
    // A sibling of "Program", created before journaling starts so that it can be found.
    FileUtil::createDirectory(testPath(u"Journals"));
    AutoName::onStartJournaling(false);
    EXPECT_EQ(AutoName::journalDirectory(false), testPath(u"Journals"));
}

TEST(DumpDirectory, IsTheUsersJournalsFolderUntilJournalingStarts) {
    // The folder for journals does not exist yet, so the temporary folder serves.
    EXPECT_EQ(AutoName::dumpDirectory(), AString(GetTempPathW()));
    FileUtil::createDirectory(bootstrapInfo().journalsFolder);
    EXPECT_EQ(AutoName::dumpDirectory(), bootstrapInfo().journalsFolder);
}
