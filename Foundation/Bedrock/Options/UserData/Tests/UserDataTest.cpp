/*
 * Tests how the user's copies of the installed files follow the masters in the folder of all
 * users. A test typically writes a master and some user files, calls `start`, which runs the
 * manager's full sequence, and then looks at the files and the options. Repeated starts show that
 * a change is taken over once and that what the user edits afterwards stays. The final test covers
 * a manager's temporary file instead.
 */
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Options/Languages/ManagePreferredLanguage.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/UserData/SettingsFileLocationManager.h"
#include "Bedrock/Options/UserData/UserDataCache.h"
#include "Platform/Files/FileSystem.h"
#include "Testing/FullDisk.h"
#include "Testing/ReportRecorder.h"
#include "Testing/TestInstallation.h"

namespace {

class UserData : public testing::Test {
protected:
    // Spelled out rather than asked from `AutoName`, so a test fails if the product looks for its
    // masters elsewhere.
    static AString master(const TCHAR* name = u"Ostin.ini") {
        return testPath(u"AllUsers\\Corvanta\\OZN 2019\\UserDataCache\\") + name;
    }
    // Asked anew at each call, because the folder changes when the process becomes a worker.
    static AString user(const TCHAR* name = u"Ostin.ini") {
        return AutoName::getCurrentUsersDataFilePath() + u"\\" + name;
    }
    static AString setting(const TCHAR* section, const TCHAR* key) {
        return Options::getProfileString(section, key, u"(none)");
    }
    // A new manager for each call makes this equal to another start of the application. A refusal
    // fails the test.
    static void start() {
        EXPECT_TRUE(SettingsFileLocationManager().processSettingsFileLocation(
            SettingsFileLocationManager::Application));
    }

    // Declared before the application object, so the installation is set up by the time that is
    // constructed.
    BootstrapInfo& info = install(Installation::Real);
    CWinApp application;
};

} // namespace

// The first start copies both masters and clears their read-only attribute on the copies. At the
// second start the marks are equal and the files exist, so nothing is copied and the user's 5 and
// "mine" survive.
TEST_F(UserData, AreCopiedForANewUserAndThenKept) {
    makeFile(master(), "[Install]\nInstallGUID=1\n[Backups]\nSaveReminderMinutes=15\n");
    FileUtil::markFileReadOnly(master(), true);
    makeFile(master(u"KeyboardShortcuts.xml"), "installed");
    FileUtil::markFileReadOnly(master(u"KeyboardShortcuts.xml"), true);
    start();
    EXPECT_EQ(getOptions()->getSaveReminderMinutes(), 15);
    EXPECT_EQ(contentOf(user(u"KeyboardShortcuts.xml")), "installed");
    EXPECT_FALSE(FileUtil::fileIsMarkedReadOnly(user(u"KeyboardShortcuts.xml")));

    EXPECT_TRUE(getOptionsForWrite()->setSaveReminderMinutes(5));
    makeFile(user(u"KeyboardShortcuts.xml"), "mine");
    start();
    EXPECT_EQ(getOptions()->getSaveReminderMinutes(), 5);
    EXPECT_EQ(contentOf(user(u"KeyboardShortcuts.xml")), "mine");
}

// Without a UI `allUsersFolder` builds the path from the common folder instead of asking
// `AutoName`, and must arrive at the same master. The user's copies, however, lie in a folder of
// the worker.
TEST_F(UserData, OfAWorkerAreItsOwnCopiesOfTheProductsMasters) {
    getManageUI().onApplicationOpen(/*isUIPresent=*/false);
    makeFile(master(), "[A]\nb=1\n");
    start();
    EXPECT_EQ(setting(u"A", u"b"), u"1");
    EXPECT_GE(user().find(u"\\Corvanta\\Oz\\"), 0);
}

// Covers a master that is absent, one that is empty and one that is damaged. None of them may cost
// the user a setting or the language.
TEST_F(UserData, StayWithoutAUsableMaster) {
    makeFile(user(),
             "[Install]\nInstallGUID=1\n[DirectoriesENU]\nDefaultTemplate=mine\n[DirectoriesDEU]\nA=b\n");
    const auto expectKept = [] {
        start();
        EXPECT_EQ(setting(u"DirectoriesENU", u"DefaultTemplate"), u"mine");
        EXPECT_EQ(getOptions()->getDirectoriesLanguage(), u"DirectoriesENU");
    };
    expectKept();
    // The length of 25 includes the NUL at the end, which would otherwise be cut off: 10
    // characters for the first line, 14 for the second and the NUL. Were this master accepted, its
    // mark 2 would differ from the user's 1 and the user's files would be deleted.
    for (const std::string& content : {std::string(), std::string("[Install]\nInstallGUID=2\n\0", 25)}) {
        makeFile(master(), content);
        expectKept();
    }
}

TEST_F(UserData, StartWithoutAFolderOfAllUsers) {
    // A file with the name of the folder keeps the folder from being created. The cache then has
    // no files to offer, and the start must still succeed and leave options that can be written.
    makeFile(testPath(u"AllUsers\\Corvanta"), "in the way");
    start();
    EXPECT_TRUE(getOptionsForWrite()->setMaximized(true));
}

// A damaged file never counts as marked, so the files beside it are not deleted, and its remains
// are left byte for byte.
TEST_F(UserData, StayWhenTheUsersIniFileIsDamaged) {
    makeFile(master(), "[Install]\nInstallGUID=1\n");
    const std::string damaged("[Install]\nInstallGUID=1\n\0", 25);
    makeFile(user(), damaged);
    makeFile(user(u"KeyboardShortcuts.xml"), "mine");
    start();
    EXPECT_EQ(contentOf(user()), damaged);
    EXPECT_EQ(contentOf(user(u"KeyboardShortcuts.xml")), "mine");
}

// Unlike a damaged ini file, this content cannot be read as one at all. It is set aside under
// another name, and the copy step then finds no ini file and brings the master.
TEST_F(UserData, GetANewIniFileWhenTheirsIsNoText) {
    makeFile(master(), "[Install]\nInstallGUID=1\n[Backups]\nSaveReminderMinutes=15\n");
    const std::string garbage("SQL\0\1", 5);
    makeFile(user(), garbage);
    makeFile(user(u"KeyboardShortcuts.xml"), "mine");
    // The second start must neither replace the file that was set aside nor touch the new copy,
    // whose mark now equals the master's.
    for (int i = 0; i < 2; ++i) start();
    EXPECT_EQ(getOptions()->getSaveReminderMinutes(), 15);
    EXPECT_EQ(contentOf(user(u"Ostin.ini.damaged")), garbage);
    EXPECT_EQ(contentOf(user(u"KeyboardShortcuts.xml")), "mine");
}

// Without a mark it is unknown whether the files belong to this installation, so they are kept and
// only the missing keys are added.
TEST_F(UserData, StayWhenTheUsersIniFileHasLostItsMark) {
    makeFile(master(), "[Install]\nInstallGUID=1\nUpdate=Backups|SaveReminderMinutes\n"
                       "[Backups]\nSaveReminderMinutes=15\nMaxBackups=7\n");
    start();
    makeFile(user(u"KeyboardShortcuts.xml"), "mine");
    for (const char* remains : {"", "garbage\n", "[Inst", "[A]\nb=c\n"}) {
        makeFile(user(), remains);
        // Written into the remains, so the user's file has this key but neither the mark nor
        // `MaxBackups`.
        EXPECT_TRUE(getOptionsForWrite()->setSaveReminderMinutes(5));
        // The master's `Update` names the very key that the user has set. The first start takes
        // `Update` over along with the other missing keys, so the second doesn't see it as new and
        // 5 isn't overwritten with 15.
        for (int i = 0; i < 2; ++i) start();
        EXPECT_EQ(contentOf(user(u"KeyboardShortcuts.xml")), "mine") << remains;
        EXPECT_EQ(getOptions()->getSaveReminderMinutes(), 5) << remains;
        // The mark 1 followed by the 7 of `MaxBackups`, both from the master.
        EXPECT_EQ(setting(u"Install", u"InstallGUID") + setting(u"Backups", u"MaxBackups"), u"17") << remains;
    }
    // With no ini file at all, the other files still stay, but the settings are those of a fresh
    // copy of the master, hence 15.
    DeleteFileW(user());
    start();
    EXPECT_EQ(contentOf(user(u"KeyboardShortcuts.xml")), "mine");
    EXPECT_EQ(getOptions()->getSaveReminderMinutes(), 15);
}

// The marks "old" and "new" differ, so the files in the user's folder are deleted. The master's
// folder has no shortcuts here, so none come back; files in subfolders such as ENU are spared.
TEST_F(UserData, AreReplacedOnceByANewInstallation) {
    makeFile(user(u"ENU\\UIState.dat"));
    // A read-only ini file may outlive the deletion. Then only its mark is updated, so that the
    // next start doesn't delete again.
    for (const bool isIniFileReadOnly : {false, true}) {
        makeFile(master(), "[Install]\nInstallGUID=new\nUpdate=A|b\n");
        makeFile(user(), "[Install]\nInstallGUID=old\n");
        FileUtil::markFileReadOnly(user(), isIniFileReadOnly);
        makeFile(user(u"KeyboardShortcuts.xml"), "old");
        start();
        EXPECT_FALSE(FileUtil::fileExists(user(u"KeyboardShortcuts.xml")));
        EXPECT_EQ(setting(u"Install", u"InstallGUID"), u"new");

        makeFile(user(u"KeyboardShortcuts.xml"), "mine");
        start();
        EXPECT_EQ(contentOf(user(u"KeyboardShortcuts.xml")), "mine");
    }
    EXPECT_TRUE(FileUtil::fileExists(user(u"ENU\\UIState.dat")));
}

// The ini file beside the journal takes the place of the user's. Its mark differs from the
// master's, yet that must neither delete the user's files nor bring in the keys of the update.
TEST_F(UserData, StayWhileAJournalIsPlayedWithTheIniFileOfAnotherInstallation) {
    makeFile(master(), "[Install]\nInstallGUID=mine\nUpdate=Backups|SaveReminderMinutes\n"
                       "[Backups]\nSaveReminderMinutes=15\n[DirectoriesENU]\nA=b\n");
    makeFile(user(u"KeyboardShortcuts.xml"), "mine");
    info.journalFolderArg = testPath(u"Customer");
    makeFile(testPath(u"Customer\\Ostin.ini"),
             "[Install]\nInstallGUID=other\n[Backups]\nSaveReminderMinutes=5\n");
    AutoName::onStartJournaling(/*force=*/true);
    start();
    EXPECT_EQ(contentOf(user(u"KeyboardShortcuts.xml")), "mine");
    // "other" and 5 come from the journal's file. The final "b" is the master's: a language
    // section that the file lacks is still filled in.
    EXPECT_EQ(setting(u"Install", u"InstallGUID") + setting(u"Backups", u"SaveReminderMinutes") +
                  setting(u"DirectoriesENU", u"A"),
              u"other5b");
}

// The master has only DEU, which would normally rule out ENU. For a file beside a journal its own
// section is enough, so the recorded paths stay in use.
TEST_F(UserData, AreThoseOfThePlayedJournalIfAnotherLanguageIsInstalled) {
    makeFile(master(), "[DirectoriesDEU]\nA=d\n");
    info.journalFolderArg = testPath(u"Customer");
    makeFile(testPath(u"Customer\\Ostin.ini"), "[Language]\nSelect=current\n[DirectoriesENU]\nA=theirs\n");
    AutoName::onStartJournaling(/*force=*/true);
    start();
    EXPECT_EQ(getOptions()->getDirectoriesLanguage(), u"DirectoriesENU");
}

// In a hosted environment a differing mark never counts as a new installation, so files are not
// deleted. Copying the master and completing a file without a mark work as elsewhere.
TEST_F(UserData, OfANewHostedUserAreTheWholeMaster) {
    info.hosted = true;
    makeFile(master(), "[Install]\nInstallGUID=1\nUpdate=A|b\n[A]\nb=1\nc=2\n");
    start();
    EXPECT_EQ(setting(u"A", u"c"), u"2");

    DeleteFileW(user());
    // Creates an ini file that was begun without the master. The start adds `c` and the marks but
    // leaves `b` alone, which gives "mine" and 2.
    Options::writeProfileString(u"A", u"b", u"mine");
    for (int i = 0; i < 2; ++i) start();
    EXPECT_EQ(setting(u"A", u"b") + setting(u"A", u"c"), u"mine2");
}

TEST_F(UserData, TakeOverTheKeysOfAnUpdateAndOfAReinstallationOnce) {
    // "nobar" and "|kept" lack a section and are dropped, as are the empty items between the 600
    // semicolons. `empty` is a proper key, but the master has no value for it, so the user's
    // stays.
    const std::string update = "A|first;nobar;|kept;A|empty;" + std::string(600, ';') + "A|last";
    makeFile(master(), "[Install]\nReinstallGUID=2\nUpdate=" + update +
                           "\n[A]\nfirst=new\nkept=new\nlast=new\n"
                           "[DirectoriesENU]\nDefaultTemplate=new\n");
    makeFile(
        user(),
        "[A]\nkept=mine\nempty=mine\n[Language]\nSelect=current\n[DirectoriesENU]\nDefaultTemplate=mine\n");
    {
        // The write fails as a whole, so no mark is set either and the start below can try again.
        const FullDisk disk(150); // room for one more key
        UserDataCache().prepareUserDataFolders();
    }
    EXPECT_EQ(contentOf(user()).find("first"), std::string::npos) << "the keys are written at once";
    start();
    // In order: `first` is new, `kept` and `empty` are still "mine", and `last` is new despite the
    // long list before it.
    EXPECT_EQ(setting(u"A", u"first") + setting(u"A", u"kept") + setting(u"A", u"empty") +
                  setting(u"A", u"last"),
              u"newmineminenew");
    EXPECT_EQ(setting(u"DirectoriesENU", u"DefaultTemplate"), u"new");

    // Both marks are now equal to the master's, so values that the user changes back are not
    // overwritten again.
    Options::writeProfileString(u"A", u"first", u"mine");
    Options::writeProfileString(u"DirectoriesENU", u"DefaultTemplate", u"mine");
    start();
    EXPECT_EQ(setting(u"A", u"first"), u"mine");
    EXPECT_EQ(setting(u"DirectoriesENU", u"DefaultTemplate"), u"mine");
}

// German and Hong Kong locales find sections of their own. French has none in this master and
// falls back to ENG.
TEST_F(UserData, AreThoseOfTheUsersLanguageIfItIsInstalled) {
    makeFile(master(), "[Language]\nSelect=current\n[DirectoriesDEU]\nA=d\n"
                       "[DirectoriesCHS]\nA=s\n[DirectoriesCHT]\nA=t\n[DirectoriesENG]\nA=g\n");
    for (const auto& [locale, section] :
         {std::pair("de_AT.UTF-8", u"DirectoriesDEU"), std::pair("zh_HK.UTF-8", u"DirectoriesCHT"),
          std::pair("fr_FR.UTF-8", u"DirectoriesENG")}) {
        setenv("LC_ALL", locale, 1);
        start();
        EXPECT_EQ(getOptions()->getDirectoriesLanguage(), section);
    }

    // The user's file still has the four language sections of the first copy. The master, now with
    // one language, decides which of them is used.
    for (const auto& [content, section] : {std::pair("[DirectoriesDEU]\nA=d\n", u"DirectoriesDEU"),
                                           std::pair("[DirectoriesENG]\nA=g\n", u"DirectoriesENG")}) {
        makeFile(master(), content);
        start();
        EXPECT_EQ(getOptions()->getDirectoriesLanguage(), section);
        EXPECT_EQ(setting(u"Language", u"Select"), u"current") << "the language may be installed again";
    }

    setenv("LC_ALL", "en_AU.UTF-8", 1);
    National::lineUpXXXs();
    start();
    EXPECT_EQ(getOptions()->getDirectoriesLanguage(), u"DirectoriesENG");
}

// Runs through a series of masters with one user file that keeps growing, so each step depends on
// the sections and the selection that the earlier ones left.
TEST_F(UserData, GainTheSectionsOfLanguagesAndLeaveThoseThatAreNoLongerInstalled) {
    // A long value with another key behind it shows that the section is copied without being cut
    // off.
    const std::string longValue(12'000, 'x');
    makeFile(master(), "[DirectoriesENU]\nDefaultTemplate=" + longValue +
                           "\nLast=1\n[SamplesENU]\nDefaultSamples=House=e.ozn\n");
    makeFile(user(), "[Directories]\nA=b\n[DirectoriesDEU]\nA=b\n");
    start();
    EXPECT_EQ(setting(u"DirectoriesENU", u"DefaultTemplate"), AString(longValue.c_str()));
    EXPECT_EQ(setting(u"DirectoriesENU", u"Last"), u"1");
    EXPECT_EQ(getOptions()->getLanguageSpecificSamples().size(), 1);

    // A master without any language says nothing about what is installed, so the user's own
    // sections count.
    makeFile(master(), "[Backups]\nSaveReminderMinutes=15\n");
    start();
    EXPECT_EQ(getOptions()->getDirectoriesLanguage(), u"DirectoriesENU");

    // ENU is gone from the master, so the selection moves to DEU, which both files have. The
    // user's ENU section itself stays in the file, as `Last` shows.
    makeFile(master(), "[DirectoriesDEU]\nA=c\n[SamplesDEU]\nDefaultSamples=Haus=d.ozn,Dach=d.ozn\n");
    start();
    EXPECT_EQ(setting(u"DirectoriesENU", u"Last"), u"1");
    EXPECT_EQ(setting(u"Language", u"Select"), u"DEU");
    EXPECT_EQ(getOptions()->getDirectoriesLanguage(), u"DirectoriesDEU");
    EXPECT_EQ(getOptions()->getLanguageSpecificSamples().size(), 2);
    EXPECT_EQ(managePreferredLanguage()->getPreferredLanguage(), LanguageType::German);

    // The user shares no language with this master, so its first one is selected and its section
    // copied. The second round must change nothing.
    makeFile(master(), "[DirectoriesFRA]\nA=f\n");
    for (int i = 0; i < 2; ++i) {
        start();
        EXPECT_EQ(setting(u"Language", u"Select"), u"FRA");
        EXPECT_EQ(setting(getOptions()->getDirectoriesLanguage(), u"A"), u"f");
    }

    makeFile(master(), "[DirectoriesCHS]\nA=c\n[DirectoriesENU]\nA=e\n[DirectoriesFRA]\nA=f\n");
    // The preferred language alone must not move the selection: FRA is selected and installed, so
    // it stays.
    managePreferredLanguage()->setPreferredLanguage(LanguageType::German); // as an old shortcut does
    start();
    EXPECT_EQ(setting(u"Language", u"Select"), u"FRA");
    EXPECT_EQ(getOptions()->getDirectoriesLanguage(), u"DirectoriesFRA");

    // FRA is gone. CHS comes first in the master, but ENU is the first section of the user's file
    // that the master has, too.
    makeFile(master(), "[DirectoriesCHS]\nA=c\n[DirectoriesENU]\nA=e\n");
    start();
    EXPECT_EQ(setting(u"Language", u"Select"), u"ENU") << "which the user has, too";
}

// The first call fails for want of a file and says so. The same manager may be asked again, and
// then reads the options from the client's folder.
TEST_F(UserData, OfAClientComeFromItsLocation) {
    const ReportRecorder reports;
    SettingsFileLocationManager manager;
    manager.setSettingsFileLocation(testPath(u"Client\\"));
    EXPECT_FALSE(manager.processSettingsFileLocation(SettingsFileLocationManager::Client));
    EXPECT_EQ(reports.warnings,
              std::vector<AString>{u"The specified settings file, 'Ostin.ini' doesn't exist."});
    makeFile(testPath(u"Client\\Ostin.ini"), "[Backups]\nSaveReminderMinutes=7\n");
    EXPECT_TRUE(manager.processSettingsFileLocation(SettingsFileLocationManager::Client));
    EXPECT_EQ(getOptions()->getSaveReminderMinutes(), 7);
}

TEST(SettingsFileLocationManager, DeletesItsTemporaryFileWithTheLastCopy) {
    const ReportRecorder reports;
    const AString path = makeFile(testPath(u"temporary.ini"));
    SettingsFileLocationManager copy;
    {
        SettingsFileLocationManager original;
        original.adoptTemporarySettingsFile(path);
        copy = original;
    }
    // The original is gone, but the copy still holds the file.
    EXPECT_TRUE(FileUtil::fileExists(path));
    EXPECT_FALSE(copy.processSettingsFileLocation(SettingsFileLocationManager::Application));
    copy = {};
    EXPECT_FALSE(FileUtil::fileExists(path));
    // The refused call gave the one warning; deleting the file gave none.
    EXPECT_EQ(reports.warnings.size(), 1u);
}
