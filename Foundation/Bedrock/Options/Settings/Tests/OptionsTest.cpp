/*
 * Checks the options through the ini file of a test installation. Setters act on the shared
 * Options object, and then either the whole text of the file is compared or restarted() supplies a
 * second Options whose getters must give the values back. The fixture's file starts with a section
 * that the tests use as foreign content, so lost or moved text shows up in the comparisons. The
 * last two tests do without the fixture and ask for a real installation themselves.
 */
#include "Bedrock/Options/Settings/Options.h"

#include "Platform/Files/Environment.h"
#include "Testing/FullDisk.h"
#include "Testing/PrivateSettings.h"
#include "Testing/ReportRecorder.h"
#include "Testing/TestInstallation.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

class LoadedOptions : public testing::Test {
protected:
    LoadedOptions() {
        install();
        loadOptions("[Mine]\nKept=1\n");
    }
    static std::string file() { return contentOf(AutoName::getOstinIniFilename()); }

    // Bound before the constructor's body runs, hence before install() and loadOptions(). The
    // tests therefore count on loading to fill this same object, not to replace it.
    Options& options = *getOptionsForWrite();
};

// Returns a valid value that differs from `value` and, unless it has only two, from those of other calls.
template <class T> T other(const T& value) {
    // Every T has its own counter, and the first value taken from it is 10. Types other than
    // strings and integers take the last branch, where 0 becomes 1 and anything else becomes 0.
    static int s_next = 9;
    if constexpr (std::is_same_v<T, AString>)
        return testPath(u"Program\\Elsewhere\\") + AString().assign(++s_next);
    else if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>)
        return T(++s_next);
    else
        return T(!int(value));
}

} // namespace

// The option table is expanded with the macros below, so a new row with a getter and a setter is
// tested without a change here. Each setter is called at once, while its check is kept until after
// the restart.
TEST_F(LoadedOptions, EachSetterOfTheTableHoldsAtTheNextStart) {
    setPrivateSettings("[Graphics]\nUseSmallObjectsSettingsDialog=1\n");
    std::vector<std::function<void(const Options&)>> checks;
    const auto change = [&](const char* name, auto get, auto set) {
        const auto value = other(get(options));
        set(value);
        // Captures by copy, because the check runs long after this call of `change` has returned.
        checks.push_back([=](const Options& loaded) { EXPECT_TRUE(get(loaded) == value) << name; });
    };
#define CHANGE(getter, setter)                                                                               \
    change(                                                                                                  \
        #setter, [](const Options& from) { return from.getter(); },                                          \
        [&](const auto& value) { options.setter(value); });
// These two macros drop rows that lack a getter or a setter. IF_BOTH(get, set) becomes
// IF_GETTER(set, get) and then CHANGE(get, set). With an empty setter the first __VA_OPT__ yields
// nothing, with an empty getter the second.
#define IF_GETTER(setter, ...) __VA_OPT__(CHANGE(__VA_ARGS__, setter))
#define IF_BOTH(getter, ...) __VA_OPT__(IF_GETTER(__VA_ARGS__, getter))
#define SPECIAL_OPTION(section, key, type, field, value, getter, setter, ...) IF_BOTH(getter, setter)
#define SMALL_OBJECT_SIZE(key, field, fallback, place, getter, setter, ...) CHANGE(getter, setter)
#include "Bedrock/Options/Settings/OptionKeys.def"

    // One restart after all the setters means that the file must hold all values together, so a
    // setter that overwrites another's entry can be noticed.
    const Owner<Options> next = restarted();
    for (const auto& check : checks) check(*next);
    EXPECT_THAT(file(), testing::StartsWith("[Mine]\nKept=1\n"));
    // The value was a path below Program\Elsewhere\; the file holds it relative to Program.
    EXPECT_THAT(file(), testing::HasSubstr("ExportToClassIFC=Elsewhere\\"));
}

TEST_F(LoadedOptions, SettersCheckTheirArguments) {
    const ReportRecorder reports;
    // The file below shows 61 for this 62, and with that value no update is due.
    options.setWorksharingDisplayUpdateFrequency(62);
    EXPECT_FALSE(options.shouldUpdateWorksharingViewMode());
    // Slots count from 0 but keys from 1, so slot 15 is CustomColor16. Slot 16 is reported as
    // success yet leaves no entry, and the colour 0x01000000, which exceeds 24 bits, is written as
    // ffffff.
    EXPECT_TRUE(options.setCustomColor(16, 0));
    EXPECT_TRUE(options.setCustomColor(0, 0x01000000));
    EXPECT_TRUE(options.setCustomColor(15, 0x003456));
    EXPECT_TRUE(options.setTagOnPlacement(-2000160, false));
    EXPECT_FALSE(options.setTagOnPlacement(6, true));
    for (const int refused : {-1, 5, 6}) EXPECT_FALSE(options.setDefaultViewDisciplineIndex(refused));
    EXPECT_TRUE(options.setDefaultViewDisciplineIndex(4));
    EXPECT_FALSE(options.setUsername(Username()));
    // Succeeds without leaving an entry, as the comparison of the whole file shows.
    EXPECT_TRUE(options.setUseGraphicsHardware(HardwareMode::Software, /*persist=*/false));
    EXPECT_EQ(file(), "[Mine]\nKept=1\n[Partitions]\nWorksharingDisplayFrequency=61\n"
                      "[Colors]\nCustomColor1=ffffff\nCustomColor16=003456\n[TagOnPlacement]\nRooms=0\n"
                      "[ViewOptions]\nDefaultViewDiscipline=Plumbing\n");
    EXPECT_EQ(reports.warnings.size(), 2u);
}

TEST_F(LoadedOptions, RefuseTextsThatWouldNotComeBack) {
    const std::string before = file();
    // The line break would end the entry, and the rest would be read back as a section and key of
    // its own.
    EXPECT_FALSE(options.setUsername("ann\n[API]\nDisableUserAddinsAndMacros=1"));
    EXPECT_FALSE(options.setCEAUser(AString(u"a") + AString(u'\0', 1) + u"b"));
    // Lists are stored as name=path pairs separated by commas. A comma in either part or an equals
    // sign in the name would therefore split differently on reading.
    for (const NamedPath& entry :
         {NamedPath(u"a,b", u"C:\\t"), NamedPath(u"a=b", u"C:\\t"), NamedPath(u"a", u"C:\\x, y\\t")}) {
        EXPECT_FALSE(options.setDefaultTemplates({entry}));
        EXPECT_FALSE(options.setDataLibraryLocations(NamedPaths{entry}));
    }
    EXPECT_TRUE(options.getDefaultTemplates().empty());
    EXPECT_EQ(file(), before);
}

TEST_F(LoadedOptions, KeepListsOfPaths) {
    // An equals sign in a path is allowed, since the name ends at the first one.
    const NamedPaths templates = {{u"Metric", makeFile(testPath(u"Data\\m=1.ozt"))},
                                  {u"Own", makeFile(testPath(u"Program\\o.ozt"))}};
    EXPECT_TRUE(options.setDefaultTemplates(templates));
    EXPECT_TRUE(restarted()->getDefaultTemplates() == templates);
    EXPECT_EQ(joinPairList({{u"Root", u"D:\\"}, {u"Folder", u"D:\\x\\"}}, PathForm::Unchanged),
              u"Root=D:\\, Folder=D:\\x");
}

TEST_F(LoadedOptions, ReportAFullDiskAndKeepTheFile) {
    {
        // Writes fail only while this object lives, so the calls after the block find room again.
        const FullDisk disk(20);
        EXPECT_FALSE(options.setSaveReminderMinutes(5));
        EXPECT_FALSE(options.setCEAPassword(u"sesame"));
        EXPECT_FALSE(options.setKQMNetworkAddress(u"10.0.0.1"));
        // Memory already holds this value after the failed call, so a setter that returned early
        // for an equal value would wrongly report success.
        EXPECT_FALSE(options.setKQMNetworkAddress(u"10.0.0.1")) << "it is still not in the file";
        Options::makeIniFileWritable();
    }
    EXPECT_EQ(options.getSaveReminderMinutes(), 5);
    EXPECT_EQ(file(), "[Mine]\nKept=1\n");
    EXPECT_TRUE(options.setKQMNetworkAddress(u"10.0.0.1"));
    EXPECT_EQ(restarted()->getKQMNetworkAddress(), u"10.0.0.1");
}

TEST_F(LoadedOptions, CanBeReadWhileTheyChange) {
    std::atomic<bool> isOver = false;
    std::thread reader([&] {
        // The empty text is the value before the first write. Anything else than these three would
        // be a half-changed string.
        while (!isOver)
            EXPECT_THAT(options.getCEAServerAddress(), testing::AnyOf(u"", u"http://one", u"http://other"));
    });
    for (int i = 0; i < 200; ++i) options.setCEAServerAddress(i % 2 ? u"http://one" : u"http://other");
    isOver = true;
    reader.join();
}

TEST_F(LoadedOptions, LoseNoWriteOfAnotherProcess) {
    const pid_t child = fork();
    // The parent writes slots 0 to 7 and the child 8 to 15, each without seeing the other's values
    // in memory. A process that wrote back its own picture of the file would erase entries of the
    // other.
    for (int slot = child ? 0 : 8, end = slot + 8; slot < end; ++slot) {
        options.setCustomColor(slot, DWORD(100 + slot));
        Options::makeIniFileWritable();
    }
    // Leaves at once, so that the child neither runs the checks below nor the exit handlers
    // inherited from the parent.
    if (!child) _exit(0);
    waitpid(child, nullptr, 0);
    const Owner<Options> next = restarted();
    for (int slot = 0; slot < 16; ++slot) EXPECT_EQ(next->getCustomColor(slot), DWORD(100 + slot));
}

TEST_F(LoadedOptions, TakeTheIdOfASignedInUser) {
    Options::s_signedInUserId = []() -> std::optional<AString> { return u"first"; };
    EXPECT_EQ(options.getUserId(), u"first");
    Options::s_signedInUserId = []() -> std::optional<AString> { return u"second"; };
    EXPECT_EQ(options.getUserId(), u"second");
    // getUserId() is not called while this id is current, so its return after the restart shows
    // that setUsername() stored it. The stored id serves when nobody is signed in.
    Options::s_signedInUserId = []() -> std::optional<AString> { return u"third"; };
    EXPECT_TRUE(options.setUsername("Ann"));
    Options::s_signedInUserId = []() -> std::optional<AString> { return std::nullopt; };
    EXPECT_EQ(restarted()->getUserId(), u"third");
}

TEST_F(LoadedOptions, ChangeTheFoldersOfThisRunToo) {
    EXPECT_NE(AutoName::getPathForUserFiles(), u"C:\\Work");
    EXPECT_NE(AutoName::getPathForPointCloudFiles(), u"C:\\Clouds");
    EXPECT_TRUE(options.setDefaultPathForUserFiles(u"C:\\Work"));
    EXPECT_TRUE(options.setRootPathForPointClouds(u"C:\\Clouds"));
    EXPECT_EQ(AutoName::getPathForUserFiles(), u"C:\\Work");
    EXPECT_EQ(AutoName::getPathForPointCloudFiles(), u"C:\\Clouds");

    // Values that only a start can resolve are accepted, but the folder in use stays the last
    // complete one.
    EXPECT_TRUE(options.setDefaultPathForUserFiles(u""));
    EXPECT_EQ(AutoName::getPathForUserFiles(), u"C:\\Work") << "until a start chooses the default";
    for (const TCHAR* const folder : {u"", u"..\\Clouds", u"%HOME%\\Clouds"}) {
        EXPECT_TRUE(options.setRootPathForPointClouds(folder));
        EXPECT_EQ(AutoName::getPathForPointCloudFiles(), u"C:\\Clouds") << "until a start completes it";
    }
}

TEST_F(LoadedOptions, HaveNoProfileAfterAMissingFileWasNamed) {
    const AString missing = testPath(u"missing.ini");
    EXPECT_FALSE(Options::setUseIniFile(&missing));
    // The fallback 7 comes back although the fixture's file has Kept=1: after the failed call the
    // former file is not used either.
    EXPECT_EQ(Options::getProfileInt(u"Mine", u"Kept", 7), 7);
    EXPECT_FALSE(options.setMaximized(true));
}

TEST_F(LoadedOptions, ConvertOnlyAnIniFileOfNarrowText) {
    const AString path = AutoName::getOstinIniFilename();
    FileUtil::markFileReadOnly(path, true);
    Options::makeIniFileWritable();
    // FF FE is the byte order mark of little-endian UTF-16, so the narrow file was converted as
    // well as made writable.
    EXPECT_THAT(file(), testing::StartsWith("\xFF\xFE["));
    EXPECT_TRUE(options.setMaximized(true));

    // Without its two-byte mark the text is still UTF-16. Converting it again as narrow text would
    // widen every byte a second time.
    const std::string withoutMark = file().substr(2);
    writeContent(path, withoutMark);
    Options::makeIniFileWritable();
    EXPECT_EQ(file(), withoutMark);
}

TEST(OptionsWithoutAnApplication, UseTheProductsIniFile) {
    install(Installation::Real);
    EXPECT_TRUE(getOptionsForWrite()->setSaveReminderMinutes(3));
    EXPECT_FALSE(getOptionsForWrite()->setFamilyTemplatePath(u"C:\\t")) << "the language is not known yet";
    EXPECT_EQ(restarted()->getSaveReminderMinutes(), 3);
}

TEST(OptionsWithoutAnApplication, AreTheDefaultsForAUserWithoutAFolder) {
    install(Installation::Real);
    // Plain files take the places where the folders would have to be created.
    makeFile(testPath(u"Roaming"), "in the way");
    makeFile(testPath(u"Documents"), "in the way");
    EXPECT_FALSE(getOptionsForWrite()->setSaveReminderMinutes(3));
    EXPECT_EQ(restarted()->getSaveReminderMinutes(), 30);
    EXPECT_EQ(restarted()->getDefaultPathForUserFiles(), FileUtil::currentDirectory());
}
