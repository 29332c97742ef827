/*
 * Checks how resource ids are resolved and loaded, with the test program itself as the module that
 * owns the resources. Its resource table serves direct loads, while a fixture registers two lists
 * of names for the project set "Gallery", whose translated half comes from the GalleryRes library.
 * Some tests install copies of that library in language folders to see which one is chosen. The
 * tests without the fixture cover the core ids, for which the program, its add-ins and the library
 * compete.
 */
#include "Bedrock/Storage/Resources/ResourceSelector.h"

#include "Bedrock/Core/Life/DllStatics.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Managers/Libraries/ManageResourceMap.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Storage/Resources/ResourceMap.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/System/Modules.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/TestInstallation.h"

#include <set>

// Declared first, because a constant would otherwise have internal linkage and could not be found
// from outside by its plain name.
extern "C" const Resource platformResources[];
// Text 395 repeats a number of the library on purpose, so that an override can be seen. Text 10
// has quotes and two lines for the tests of the text forms. The empty row ends the table.
const Resource platformResources[] = {{RT_STRING, 10, u"Say \"open\"\nOpen"}, {RT_STRING, 395, u"<"},
                                      {RT_RCDATA, 11, "\1\2\3", 3},           {RT_GROUP_ICON, 12, "icon", 4},
                                      {RT_GROUP_CURSOR, 13, "cursor", 6},     {}};

namespace {

// Numbers 20 and 21 have their resources in GalleryRes and not in the table above, so a result
// such as "Titel" can only come from that library. Numbers 22 and 23 are names without a resource.
constexpr ResourceName translated[] = {{"String_Gallery_Title", 20},
                                       {"Dialog_Gallery_Form", 21},
                                       {"Control_Gallery_Ok", 22},
                                       {"String_Gallery_Sub-title", 23},
                                       {}};
constexpr ResourceName own[] = {{"Ascii_Gallery_Open", 10}, {"DataFile_Gallery_Bytes", 11}, {}};

// The preset text reveals a failed load, which leaves it as it was.
AString textOf(const ResourceId& id) {
    AString text = u"(none)";
    text.loadString(id);
    return text;
}

// The test program plays a module with resources of both kinds.
class WithGallery : public testing::Test {
    void SetUp() override { m_map->setProjectSetName(u"Gallery"); }
    Owner<ResourceMap> m_map =
        ResourceMap::createFileBasedResourceMap(translated, GetModuleHandleW(nullptr), own);
};

// A number of -1 asks for a search by name, in any letter case; otherwise the number can supply
// the name, as 2 gives IDCANCEL. Where several names share a number the first in the table wins:
// ID_FILE_MRU_FILE1 comes back as ID_FILE_MRU_FIRST, 57616. The hyphen in "Sub-title" must not be
// taken for the end of a language.
TEST_F(WithGallery, DescriptorsResolveToTheirCanonicalNameAndNumber) {
    const struct {
        ResourceId given;
        const TCHAR* descriptor;
        int id;
    } cases[] = {
        {{u"0", 77}, u"0", -1},
        {{u"", 0}, u"", 0},
        {{u"", 2}, u"IDCANCEL", 2},
        {{u"idok", -1}, u"IDOK", 1},
        {{u"ID_FILE_MRU_FILE1", -1}, u"ID_FILE_MRU_FIRST", 57616},
        {{u"123", -1}, u"123", 123},
        {{u"IDS_UNKNOWN", -1}, u"-1", -1},
        {{u"ascii_gallery_OPEN", -1}, u"Ascii_Gallery_Open", 10},
        {{u"String_Gallery_Title", -1}, u"String_Gallery_Title", 20},
        {{u"String_Gallery_Sub-title", -1}, u"String_Gallery_Sub-title", 23},
        {{u"String_Gallery", -1}, u"String_Gallery", -1},
    };
    for (const auto& [given, descriptor, id] : cases) {
        const ResourceSelector selector(given);
        EXPECT_EQ(selector.getDescriptor(), descriptor);
        // The cast turns `NoId`, which is ~0u, into the -1 of the table.
        EXPECT_EQ(int(selector.getRawId()), id) << testing::PrintToString(given.name());
    }
}

TEST_F(WithGallery, TheTypeChoosesBetweenTheModuleAndItsLanguageLibrary) {
    EXPECT_EQ(textOf({u"String_Gallery_Title", -1}), u"Titel");
    // The type decides where to look, not the number alone: Ascii searches the program, which has
    // no text 20, and String searches the language library, which has no text 10.
    EXPECT_EQ(textOf({u"Ascii_Gallery_Title", 20}), u"(none)");
    EXPECT_EQ(textOf({u"String_Gallery_Open", 10}), u"(none)");

    int size = -1;
    EXPECT_EQ(ResourceSelector::loadResourceDataFile({u"DataFile_Gallery_Bytes", -1}, &size)[2], 3);
    EXPECT_EQ(size, 3);
    // `size` still holds 3 from the load before, so the 0 shows that a failed load writes it too.
    EXPECT_FALSE(ResourceSelector::loadResourceAsciiFile({u"AsciiFile_Gallery_None", 99}, &size));
    EXPECT_EQ(size, 0);

    // The template and its initialisation data are two resources of different types that share the
    // number 21.
    const ResourceId form(u"Dialog_Gallery_Form", -1);
    const void *dialog = nullptr, *initialization = nullptr;
    ASSERT_EQ(ResourceSelector::loadResourceDialogTemplate(form, &dialog, &initialization), Err::Success);
    EXPECT_STREQ(static_cast<const char*>(dialog), "form");
    EXPECT_STREQ(static_cast<const char*>(initialization), "init");
    EXPECT_EQ(ResourceSelector::loadResourceDialogTemplate({u"Dialog_Gallery_X", 5}, &dialog, nullptr),
              Err::Failure);
    // The control has no resource of its own. Its name and number are found through the dialog,
    // whose module has both in its list.
    EXPECT_EQ(ResourceSelector(form).getControlId(22), ResourceId(u"Control_Gallery_Ok", 22));
    EXPECT_EQ(ResourceSelector(form).getControlId(u"Control_Gallery_Ok").id(), 22);
}

TEST_F(WithGallery, TheLibraryOfTheLanguageThatANameAsksForIsLoadedOnce) {
    const std::string library = contentOf(bootstrapInfo().installedDirectory + u"\\GalleryRes.dll");
    install();
    makeFile(testPath(u"Program\\en-US\\GalleryRes.DLL"), library);
    makeFile(testPath(u"Program\\de-DE\\GalleryRes.DLL"), library);
    const auto moduleOf = [](const TCHAR* name) {
        return ResourceSelector(ResourceId(name, 20)).getResourceInstance();
    };

    // The same number 20 leads to two different modules, depending on whether the name asks for
    // DEU.
    const HMODULE german = moduleOf(u"String_DEU-Gallery_Title");
    EXPECT_EQ(AString(GetModuleFileNameW(german)), testPath(u"Program\\de-DE\\GalleryRes.DLL"));
    EXPECT_EQ(AString(GetModuleFileNameW(moduleOf(u"String_Gallery_Title"))),
              testPath(u"Program\\en-US\\GalleryRes.DLL"));
    // With the file gone, only a module kept from the first request can answer. The next name
    // differs in letter case, so the language must be matched without regard to it.
    DeleteFileW(testPath(u"Program\\de-DE\\GalleryRes.DLL"));
    EXPECT_EQ(moduleOf(u"String_deu-gallery_Title"), german);
    EXPECT_EQ(textOf({u"String_DEU-Gallery_Title", 20}), u"Titel");
    // The list has only "String_Gallery_Title", so the search by name has to leave out the
    // language.
    EXPECT_EQ(textOf({u"String_DEU-Gallery_Title", -1}), u"Titel");
}

TEST_F(WithGallery, TheLanguageMayBeChosenAfterTheSettingsWereRead) {
    const std::string library = contentOf(bootstrapInfo().installedDirectory + u"\\GalleryRes.dll");
    install(Installation::Real);
    makeFile(testPath(u"Program\\en-US\\GalleryRes.DLL"), library);
    makeFile(testPath(u"Program\\de-DE\\GalleryRes.DLL"), library);
    loadOptions();
    // The language is set after the options were read and before the selector is resolved; the
    // German folder must win although an en-US copy exists as well.
    National::setActualXXX(u"DEU", /*remember=*/0);
    const ResourceSelector title(ResourceId(u"String_Gallery_Title", 20));
    EXPECT_EQ(AString(GetModuleFileNameW(title.getResourceInstance())),
              testPath(u"Program\\de-DE\\GalleryRes.DLL"));
}

TEST_F(WithGallery, IdsHaveTextFormsAndAnOrder) {
    const ResourceId open(u"Ascii_Gallery_Open", -1);
    // Only the first line of text 10 appears, without the "Open" that follows the line break.
    EXPECT_EQ(ResourceSelector::formatResourceIdForDiagnostic(open, true),
              u"Ascii_Gallery_Open = 10 (Say \"open\")");
    // The journal's form doubles the quotes inside the text, and the next check takes the
    // descriptor out again in spite of them.
    const AString journalForm = ResourceSelector::formatResourceIdIntoDescriptor(open);
    EXPECT_EQ(journalForm, u"Say \"\"open\"\" , Ascii_Gallery_Open");
    EXPECT_EQ(ResourceSelector::getResourceNameFromDescriptor(journalForm), u"Ascii_Gallery_Open");
    EXPECT_EQ(ResourceSelector::formatCoreIdIntoHelpTopic(CoreId(u"", 9)), u"HIDHELP");
    EXPECT_EQ(ResourceId(u"IDOK", -1).compareCoreId(CoreId(u"", 1)), 0);
    EXPECT_GT(ResourceSelector::safeCompare({u"", 1}, {u"", 2}), 0); // IDOK after IDCANCEL
    // The name of a command is also found inside other text when it stands in Cid(...).
    EXPECT_EQ(ResourceSelector::lookupCommandId(u"x Cid(ID_EXTERNAL_TOOLS) y"), 35011u);
    EXPECT_EQ(ResourceSelector::lookupCommandId(u"ID_RECORD_PREV"), 59651u);
    // A command can go by the name of another number: 34000 is named as 33932 is.
    EXPECT_EQ(ResourceSelector::lookupCommandName(CoreId(u"", 34000)),
              CoreId(u"", 33932).getCoreDescriptor());
}

TEST(ResourceSelector, TheProgramsTextsOverrideThoseOfTheLibrary) {
    // The first round runs before the library is initialised and the second after it, and both
    // must give the same texts. 395 exists in the program and in the library, 396 only in the
    // library.
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(textOf({u"IDS_LEFT_BRACKET", 395}), u"<");
        EXPECT_EQ(textOf({u"IDS_RIGHT_BRACKET", -1}), u"]");
        if (round == 0) InitBedrockDLL();
    }
    // Putting the library in the program's place takes the program's table out of the search, so
    // that the library's own "[" appears for 395.
    const TemporaryValueSetter<HMODULE> bootstrap(manageResourceMap().bootstrapModule(),
                                                  GetModuleHandleW(u"Bedrock"));
    EXPECT_EQ(textOf({u"IDS_LEFT_BRACKET", 395}), u"[");
}

TEST(ResourceSelector, CommandsOfAddInsAreNamedByTheirRecords) {
    // The hook gives the same name for whatever id it gets. The "(none)" for 7000 therefore shows
    // that its answer is not used there, nor for 6950 when the descriptor has a type.
    CoreId::s_addInName = [](CoreId) { return AString(u"Stairs"); };
    EXPECT_EQ(CoreId(u"", 6950).getCoreString(), u"Stairs");
    EXPECT_EQ(textOf({u"", 7000}), u"(none)");
    EXPECT_EQ(textOf({u"String_Nobody_X", 6950}), u"(none)");
}

TEST(ResourceSelector, LoadsIconsAndCursorsAndWarnsOfMisuse) {
    const ReportRecorder reports;
    CButton button;
    // The result is the button's previous icon, null for a new button, so a false value here does
    // not mean that the load failed. The next check shows that the icon was set.
    EXPECT_FALSE(ResourceSelector::loadIcon({u"", 12}, &button));
    EXPECT_EQ(button.GetIcon()->size, 4u);
    EXPECT_EQ(ResourceSelector::loadCursor({u"", 13})->size, 6u);
    // 13 is a cursor, and asking for it as an icon gives null without a warning.
    EXPECT_FALSE(ResourceSelector::loadIcon({u"", 13}));
    EXPECT_FALSE(ResourceSelector::loadIcon({u"", 12}, nullptr));
    // "Sound" is no known type. The selector warns and still finds the library's text by the
    // number 396.
    EXPECT_EQ(textOf({u"Sound_Gallery_Beep", 396}), u"]");
    EXPECT_EQ(reports.warnings, (std::vector<AString>{u"no button target for loadIcon",
                                                      u"non-Ostin resource or bad type fragment"}));
}

// Each room numbers its own texts, so only here can two be seen to collide.
TEST(LibraryResources, NoTwoTextsShareANumberOrAName) {
    const auto* row =
        static_cast<const Resource*>(platform::symbolOf(GetModuleHandleW(u"Bedrock"), "platformResources"));
    std::set<std::pair<UINT, UINT>> numbers;
    // The type is part of the key because resources of different types may share a number. A row
    // of type 0 ends the table.
    for (; row->type; ++row) EXPECT_TRUE(numbers.emplace(row->type, row->id).second) << row->id;
    std::set<AString> names;
    for (const ResourceName* name = ManageResourceMap::s_coreNames; name->name; ++name)
        EXPECT_TRUE(names.emplace(name->name).second) << name->name;
}

} // namespace
