/*
 * Loads options from small profiles and checks what comes out: defaults, ranges, paths, languages,
 * editions and the material library. Each test begins with a fresh installation and hands the
 * profile's text to loadOptions; some first set the environment, the registry, the private
 * settings or the edition, since these change how the same text is read. Several also look at the
 * file afterwards, because loading may rewrite it only in certain cases.
 */
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Storage/Registry/RegistryAccess.h"
#include "Platform/Files/Environment.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrivateSettings.h"
#include "Testing/TestInstallation.h"

#include <span>

namespace {

class OptionsLoad : public testing::Test {
protected:
    OptionsLoad() { install(); }
};

constexpr int doors = -2000023;

} // namespace

// An empty file and one that holds binary data must both give plain defaults.
TEST_F(OptionsLoad, GivesTheDefaultsForAFileThatIsEmptyOrNoText) {
    // Before the first load the fields have their initial values, 0 and white here, and not yet
    // the defaults of the load, 50 and black.
    EXPECT_EQ(getOptions()->getTooltipAssistance(), 0);
    EXPECT_EQ(getOptions()->getCustomColor(0), 0xFFFFFFu);
    // The length of 5 is given because the string would otherwise end at the zero byte.
    for (const std::string& content : {std::string(), std::string("SQL\0\1", 5)}) {
        const Options& options = loadOptions(content);
        EXPECT_EQ(options.getTooltipAssistance(), 50);
        EXPECT_EQ(options.getKQMNetworkAddress(), u"127.0.0.1");
        EXPECT_EQ(options.getCustomColor(1), 0x0000FFu);
        EXPECT_EQ(options.getUsernameAsAString(), AString(GetUserNameW()));
        EXPECT_EQ(options.getConduitSizeLookupPath(), testPath(u"Data\\LookupTables\\Conduit"));
        EXPECT_EQ(options.getIESFilePath() + options.getExportToClassIFC(), u"");
        // Loading must not write to the file, not even to one it cannot make sense of.
        EXPECT_EQ(contentOf(AutoName::getOstinIniFilename()), content);
    }
}

// The section is written "[graphics]" on purpose: section names are matched without regard to
// case.
TEST_F(OptionsLoad, BringsValuesIntoTheirRanges) {
    const Options& options =
        loadOptions("[graphics]\nUseGraphicsHardware=-3\nAntialiasingOptions=-1\nTempDimFontSizeInPoints=21\n"
                    "[UserInterface]\nDisciplineOption=65535\n"
                    "[Colors]\nCustomColor1=00Ff00\nCustomColor2=ff00\nCustomColor3=0xff00\n");
    EXPECT_EQ(options.getUseGraphicsHardware(), HardwareMode::Software);
    // -1 is compared as an unsigned number and so is cut to 1, not raised to 0.
    EXPECT_EQ(options.getMSAAOptions(), 1);
    EXPECT_EQ(options.getTempDimFontSizeInPoints(), 20);
    EXPECT_EQ(options.getDisciplineOption(), 0x3DFD);
    // Index 0 is CustomColor1, whose mixed case is accepted. The next two are malformed and fall
    // back to red and yellow, the defaults of their slots. An index outside the slots gives white.
    EXPECT_EQ((std::array{options.getCustomColor(0), options.getCustomColor(1), options.getCustomColor(2),
                          options.getCustomColor(-1)}),
              (std::array<DWORD, 4>{0x00FF00, 0x0000FF, 0x00FFFF, 0xFFFFFF}));
}

// The same settings are loaded twice, first for an installation that is not real, where %PLACE%
// stays in the path as plain text, and then for a real one, where it becomes "Here".
TEST_F(OptionsLoad, ExpandsVariablesInPathsOnlyForAnInstalledProduct) {
    setenv("PLACE", "Here", 1);
    const std::string settings =
        "[Directories]\nExportToClassIFC=%PLACE%\\a.txt\nTemplatePath=C:\\T\nProjectPath=Q:\\Work\n";
    EXPECT_EQ(loadOptions(settings).getExportToClassIFC(), testPath(u"Program\\%PLACE%\\a.txt"));
    install(Installation::Real);
    const Options& options = loadOptions(settings);
    EXPECT_EQ(options.getExportToClassIFC(), testPath(u"Program\\Here\\a.txt"));
    EXPECT_EQ(options.getFamilyTemplatePath(), u"C:\\T\\Templates");
    EXPECT_EQ(options.getDataLibraryLocations(), u"Library=C:\\T\\Library");
    EXPECT_EQ(options.getDefaultPathForUserFiles(), testPath(u"Documents")) << "there is no such drive";
}

// A folder may be missing for a while, so it is kept as long as its drive exists; only the
// backslash at its end is removed.
TEST_F(OptionsLoad, KeepsAMissingProjectFolderOnADriveThatExists) {
    EXPECT_EQ(loadOptions("[Directories]\nProjectPath=C:\\not mounted\\\n").getDefaultPathForUserFiles(),
              u"C:\\not mounted");
}

// "Current" resolves to DEU, so both sections read are the German ones. Of the templates only A is
// left, trimmed of its spaces: B has no path, the file of C does not exist, and the entries for
// a.ozt without a name add nothing.
TEST_F(OptionsLoad, FindsTheTemplatesOfTheCurrentLanguage) {
    const AString path = makeFile(testPath(u"Program\\a.ozt"));
    National::setActualXXX(u"DEU", /*remember=*/0);
    const Options& options =
        loadOptions("[Language]\nSelect=Current\n"
                    "[DirectoriesDEU]\nDefaultTemplate= A =a.ozt , ,=a.ozt,B=,C=missing.ozt,a.ozt\n"
                    "[SamplesDEU]\nDefaultSamples=s.ozn\n");
    EXPECT_TRUE(options.getDefaultTemplates() == NamedPaths{NamedPath(u"A", path)});
    // The sample has no name and gets "Default". Unlike a template it is kept although its file
    // was never created.
    EXPECT_TRUE(options.getLanguageSpecificSamples() == NamedPaths{NamedPath(u"Default", u"s.ozn")});
}

// The members of a case left out take the values of the full edition with all disciplines, 0x3DFD.
TEST_F(OptionsLoad, DerivesDisciplinesFromEditionAndInstallation) {
    const struct {
        AccessProduct edition = AccessProduct::Ostin;
        const char* settings = "";
        const TCHAR *usage, *view;
        int option = 0x3DFD;
    } cases[] = {
        {.usage = u"NONE", .view = u"Coordination"},
        {.settings = "[InstallationSettings]\nUsage=Structural\n",
         .usage = u"Structural",
         .view = u"Structure",
         .option = 0x3501},
        {.settings = "[InstallationSettings]\nUsage=structural\n",
         .usage = u"structural",
         .view = u"Coordination"},
        {.edition = AccessProduct::OstinLT,
         .settings = "[ViewOptions]\nDefaultViewDiscipline=\n",
         .usage = u"Architectural",
         .view = u"Architecture"},
    };
    for (const auto& test : cases) {
        product().configure({.product = test.edition});
        const Options& options = loadOptions(test.settings);
        EXPECT_EQ(options.getInstallDiscipline(), test.usage);
        EXPECT_EQ(options.getDefaultViewDiscipline(), test.view);
        EXPECT_EQ(options.getDisciplineOption(), test.option);
        EXPECT_EQ(options.getEnableDesignOptions(), test.edition == AccessProduct::Ostin);
    }
}

// Doors are not tagged by default but were by the old defaults, so true in spite of "Doors=0"
// proves that the file was not asked.
TEST_F(OptionsLoad, IgnoresTheTagsInTheFileForTheOldDefaults) {
    EXPECT_FALSE(loadOptions().getTagOnPlacement(doors));
    DebugModes::DebugModeManager::getInstance().setMode("UseOldTOPDefaults", true);
    EXPECT_TRUE(loadOptions("[TagOnPlacement]\nDoors=0\n").getTagOnPlacement(doors));
}

// The private defaults 5 and 9 are valid, while 0 and 100 lie just outside 1 to 99 and must leave
// the built-in 1 and 7.
TEST_F(OptionsLoad, ReadsSmallObjectSizesOnlyWithTheirDialog) {
    setPrivateSettings("[Graphics]\nDefaultMinHiddenLineWidth=5\nDefaultThinFaceSizeToExclude=9\n"
                       "DefaultSmallObjectSizeToExclude=0\nDefaultMinExteriorHaloedGapSize=100\n");
    const std::string settings = "[Graphics]\nMinHiddenLineWidth=3\n";
    const CommentRecorder journal;
    EXPECT_EQ(loadOptions(settings).getMinHiddenLineWidth(), 5);
    // Only the last two comments count, as loading writes others before them. The thin face size
    // comes first although the settings name it second: the notes follow their places in the
    // dialog.
    EXPECT_THAT(std::span(journal.comments).last(2),
                testing::ElementsAre(AString(u"Small Object Dialog: ThinFaceSizeToExclude = 9"),
                                     AString(u"Small Object Dialog: MinHiddenLineWidth = 5")));
    EXPECT_EQ(getOptions()->getSmallObjectSizeToExclude(), 1);
    EXPECT_EQ(getOptions()->getMinExteriorHaloedGapSize(), 7);
    // With the dialog enabled, the user's own 3 is read at last.
    setPrivateSettings("[Graphics]\nUseSmallObjectsSettingsDialog=1\n");
    EXPECT_EQ(loadOptions(settings).getMinHiddenLineWidth(), 3);
}

// Without a version the library comes from the registry. With version 7 the copy in the folder
// named 7 under MatLibRoot is taken instead, although the installed one still exists.
TEST_F(OptionsLoad, FindsTheInstalledMaterialLibraryOrACopy) {
    const AString installed = makeFile(testPath(u"installed.crvnlib"));
    RegistryWriteAccess(HKEY_LOCAL_MACHINE, AutoName::getMaterialLibraryRegistryPath(), u"")
        .writeString(u"LibraryPaths", installed);
    EXPECT_EQ(loadOptions().getMaterialLibraryFile(), installed);

    const AString copy = makeFile(testPath(u"Render\\7\\assetlibrary_base.crvnlib"));
    SetEnvironmentVariableW(u"MatLibRoot", testPath(u"Render\\"));
    EXPECT_EQ(loadOptions("[Graphics]\nMaterialLibraryVersion=7\nTextureFolder=..\\Maps\n")
                  .getMaterialLibraryFile(),
              copy);
    EXPECT_EQ(getOptions()->getMorielTexturePath(), testPath(u"Render\\_\\Maps"));

    SetEnvironmentVariableW(u"MatLibRoot", u"c:\\ostinrender\\");
    EXPECT_EQ(loadOptions("[Graphics]\nMaterialLibraryVersion=7\n").getMaterialLibraryPaths().size(), 2);
}

TEST_F(OptionsLoad, ProtectsAPasswordThatWasStoredInClear) {
    EXPECT_EQ(loadOptions("[Misc]\nCEAPassword=sesame\n").getCEAPassword(), u"sesame");
    EXPECT_THAT(contentOf(AutoName::getOstinIniFilename()), testing::Not(testing::HasSubstr("sesame")));
    // A restart reads the password back from the file, which shows that its protected form can be
    // decoded.
    EXPECT_EQ(restarted()->getCEAPassword(), u"sesame");

    // Has the form of a protected password but cannot be decoded here. The password is then empty,
    // and the file must stay the same to the byte, so that the user it belongs to does not lose
    // it.
    const std::string ofAnotherUser = "[Misc]\nCEAPassword=protected:1:" + std::string(48, 'A') + "\n";
    EXPECT_EQ(loadOptions(ofAnotherUser).getCEAPassword(), u"");
    EXPECT_EQ(contentOf(AutoName::getOstinIniFilename()), ofAnotherUser);
}
