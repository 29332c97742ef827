/*
 * Checks where the program looks for its folders, journals, dumps and ini file, and how it names
 * itself. Most tests that depend on a location first call install(), which publishes an
 * installation inside the test's folder; its flag decides between a real one, whose data belongs
 * to the user, and a developer's, whose data lies near the program. Several expectations hold only
 * before a later call in the same test, so the order of the statements matters.
 */
#include "Bedrock/Options/AutoName.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Options/ManageProduct.h"
#include "Bedrock/Options/Options.h"
#include "Bedrock/Options/ProductTextHooks.h"
#include "Bedrock/Options/SpecialFolders.h"
#include "Bedrock/Options/UIlessClientUtil.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/Environment.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

namespace {

// Its address is handed to publishBootstrapInfo(), so it must not be a local of install().
BootstrapInfo g_info;

// An installation in the test's folder.
void install(bool isReal) {
    g_info.installedDirectory = inTestFolder(u"Program\\");
    g_info.journalsFolder = inTestFolder(u"User\\Journals");
    g_info.realInstall = isReal;
    // The folder has to exist before it can become the current directory.
    FileUtil::createDirectory(g_info.installedDirectory);
    FileUtil::currentDirectory(g_info.installedDirectory);
    publishBootstrapInfo(&g_info);
}

} // namespace

TEST(SpecialFolders, TheCommandLineMovesFoldersUnlessForbidden) {
    const AString system =
        specialFolders().getFolderPath({CSIDL_APPDATA, FolderSpec::NoOverride | FolderSpec::FailureAllowed});
    specialFolders().configurePathOverriding(true, u"C:\\root");
    // A null `moved` stands for a folder that stays where the system has it, either because the
    // flag forbids the move or, for CSIDL_PERSONAL, even without that flag.
    const struct {
        FolderSpec spec;
        const TCHAR* moved;
    } cases[] = {
        {{CSIDL_APPDATA, FolderSpec::CreateIfNeeded}, u"C:\\root\\LocalAppData"},
        {{CSIDL_LOCAL_APPDATA}, u"C:\\root\\LocalNonRoamingAppData"},
        {{CSIDL_COMMON_APPDATA}, u"C:\\root\\LocalAllUsersAppData"},
        {{CSIDL_APPDATA, FolderSpec::CreateIfNeeded | FolderSpec::NoOverride}, nullptr},
        {{CSIDL_PERSONAL, FolderSpec::CreateIfNeeded}, nullptr},
    };
    for (const auto& [spec, moved] : cases) {
        bool isMoved = false;
        const AString path = specialFolders().getSpecialFolderPath(spec, &isMoved);
        EXPECT_EQ(isMoved, moved != nullptr);
        if (moved)
            EXPECT_EQ(path, moved);
        else
            EXPECT_TRUE(FileUtil::dirExists(path));
    }
    // getFolderPath() does not accept CreateIfNeeded, which getSpecialFolderPath() took in the
    // cases above.
    EXPECT_THROW(specialFolders().getFolderPath({CSIDL_APPDATA, FolderSpec::CreateIfNeeded}),
                 ArgumentException);
    // An unknown folder number throws unless failure is allowed; then the path is empty.
    EXPECT_THROW(specialFolders().getFolderPath({999}), InternalException);
    EXPECT_EQ(specialFolders().getFolderPath({999, FolderSpec::FailureAllowed}), u"");
}

TEST(ManageProduct, NamesDependOnEditionAndRelease) {
    // Has to come before configure(), which changes the names for all later calls.
    EXPECT_EQ(product().getProductReleaseName(false), u"Corvanta Ostin 2019");
    product().configure({AccessProduct::OstinLT, true, u""});
    EXPECT_EQ(product().getProductReleaseName(false), u"Corvanta Ostin LT 2019 - Preview");
    EXPECT_EQ(product().getProductReleaseName(true), u"Corvanta Ostin LT 2019");
    EXPECT_EQ(product().getProductReleaseNumber(false), u"Pre-Release 2019");
    EXPECT_EQ(product().getProductTLA(), u"OZL");
    // Only LT as a separate word is removed, so the joined OstinLT stays whole.
    EXPECT_EQ(ManageProduct::removeVerticalName(u"Corvanta Ostin LT 2019"), u"Corvanta Ostin 2019");
    EXPECT_EQ(ManageProduct::removeVerticalName(u"OstinLT"), u"OstinLT");
}

TEST(AutoName, JournalsGoToTheUserOfARealInstallation) {
    getManageUI().onApplicationOpen(/*isUIPresent=*/true);
    install(true);
    // There is no journal folder until onStartJournaling() has chosen one.
    EXPECT_EQ(AutoName::journalDirectory(false), u"");
    AutoName::onStartJournaling(false);
    EXPECT_EQ(AutoName::journalDirectory(false), g_info.journalsFolder);
    EXPECT_TRUE(FileUtil::dirExists(g_info.journalsFolder));
    EXPECT_TRUE(isPrivate(g_info.journalsFolder));

    // Constructing the object is enough to make it the current journal manager. Its folder then
    // answers for false, while true still asks for the folder of the run's own journals.
    struct Playing final : JournalMgrBase {
        AString getCurrentlyPlayingFolder() override { return u"C:\\archive"; }
    } mgr;
    EXPECT_EQ(AutoName::journalDirectory(false), u"C:\\archive");
    EXPECT_EQ(AutoName::journalDirectory(true), g_info.journalsFolder);
    AutoName::onStartJournaling(true);
    EXPECT_EQ(AutoName::journalDirectory(true), FileUtil::currentDirectory());
}

TEST(AutoName, AWorkerOfAnotherApplicationKeepsItsJournalsApart) {
    install(true);
    UIlessClientUtil::setWorkerApplicationData(false, u"Viewer", u"7");
    AutoName::onStartJournaling(false);
    // The 21 characters are exactly the expected ending, in which name and number of the
    // application are joined by a blank.
    EXPECT_EQ(AutoName::journalDirectory(true).right(21), u"\\Oz\\Viewer 7\\Journals");
}

TEST(AutoName, JournalsOfADeveloperLieBesideTheProgram) {
    install(false);
    // Lies beside Program and not at the published journalsFolder, which is User\Journals, so the
    // two choices can be told apart.
    FileUtil::createDirectory(inTestFolder(u"Journals"));
    AutoName::onStartJournaling(false);
    EXPECT_EQ(AutoName::journalDirectory(false), AString(inTestFolder(u"Journals")));
}

TEST(AutoName, NewFilesTakeTheNextNumber) {
    const CString folder = inTestFolder(u"dumps");
    FileUtil::createDirectory(folder);
    EXPECT_EQ(AutoName::newFile(folder, u"dump", u"txt"), AString(folder + u"\\dump.0001.txt"));
    // Only the first two names count, the second despite its letter case, so 12 is the highest
    // number and 13 follows. The others have a second number, three digits instead of four, or
    // another extension.
    for (const TCHAR* name :
         {u"dump.0007.txt", u"Dump.0012.TXT", u"dump.0002.0090.txt", u"dump.013.txt", u"dump.0099.xml"})
        writeContent(folder + u"\\" + name, "");
    EXPECT_EQ(AutoName::newFile(folder, u"dump", u"txt"), AString(folder + u"\\dump.0013.txt"));
    // Gives 0013 again because newFile() only finds a name and does not create the file. The dot
    // of the extension may be given or left out.
    EXPECT_EQ(AutoName::newFile(folder, u"dump", u".txt"), AString(folder + u"\\dump.0013.txt"));
    // The last argument becomes the first number of the name. The given 5 is used although
    // dump.0002.0090.txt exists.
    EXPECT_EQ(AutoName::newFile(folder, u"dump", u"txt", 5, 2), AString(folder + u"\\dump.0002.0005.txt"));
}

TEST(Options, AreKeptInTheProductsIniFile) {
    install(false);
    EXPECT_EQ(Options::getJournalShelfLife(), 10);
    EXPECT_TRUE(Options::writeProfileInt(u"Backups", u"JournalShelfLife", 3));
    EXPECT_EQ(Options::getJournalShelfLife(), 3);
    EXPECT_EQ(contentOf(inTestFolder(u"Program\\Ostin.ini")), "[Backups]\r\nJournalShelfLife=3\r\n");
}

TEST(Options, OfAnInstalledProductAreTheUsers) {
    install(true);
    EXPECT_TRUE(Options::writeProfileInt(u"Backups", u"JournalShelfLife", 3));
    EXPECT_EQ(Options::getJournalShelfLife(), 3);
}

TEST(Options, AreTheDefaultsForAUserWithoutAFolder) {
    install(true);
    // A file named Roaming stands where the folder would be needed, so the write fails and the
    // default of 10 remains.
    writeContent(AString(platform::stateFolder().c_str()) + u"\\Roaming", "in the way");
    EXPECT_FALSE(Options::writeProfileInt(u"Backups", u"JournalShelfLife", 3));
    EXPECT_EQ(Options::getJournalShelfLife(), 10);
}

TEST(ProductTextHooks, FallBackToTheLibrarysTexts) {
    install(true);
    AString icon = u"old", name = u"Corvanta ";
    getUIIFunInst_getProductIcon()(icon);
    EXPECT_EQ(icon, u"/APPICON \"" + g_info.installedDirectory + u"\\Ostin.exe\" /APPICONID 99 ");
    setUIIFunInst_getProductName([](AString& text) { text = u"Other"; });
    // Passing true yields the library's own function even though another has been set; without it
    // the one that was set is returned.
    getUIIFunInst_getProductName(true)(name);
    EXPECT_EQ(name, u"Corvanta Ostin");
    getUIIFunInst_getProductName()(name);
    EXPECT_EQ(name, u"Other");
}

TEST(DumpDirectory, IsTheUsersJournalsFolderUntilJournalingStarts) {
    // The journals folder does not exist yet, so the temporary folder serves. Creating it is
    // enough to change the answer, without any call to onStartJournaling().
    EXPECT_EQ(AutoName::dumpDirectory(), AString(GetTempPathW()));
    FileUtil::createDirectory(bootstrapInfo().journalsFolder);
    EXPECT_EQ(AutoName::dumpDirectory(), bootstrapInfo().journalsFolder);
}

TEST(HostedEnvironment, CanBeForcedByADebugMode) {
    // Asking before the mode is set shows that the first answer is not kept for good.
    EXPECT_FALSE(product().isHostedEnvironment());
    DebugModes::DebugModeManager::getInstance().setMode("ForceHostedEnvironment", true);
    EXPECT_TRUE(product().isHostedEnvironment());
}
