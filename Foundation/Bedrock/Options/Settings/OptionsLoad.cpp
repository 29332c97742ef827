// How `Options` is loaded: the rules and steps that OptionKeys.def names.
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Bedrock/Options/Languages/ManagePreferredLanguage.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Settings/MaterialLibrary.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Options/Settings/TempDimTextFontSize.h"
#include "Bedrock/Options/UserData/UserDataCache.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/Environment.h"
#include "Platform/System/DataProtection.h"

#include <algorithm>
#include <map>
#include <string_view>

namespace {

// Class types are read as strings; numbers, flags and enumerations are read as int and converted,
// so for a bool each number but 0 means true. Ranges are not checked here: that is the work of the
// rule applied to the result.
template <class T> T read(const TCHAR* section, const TCHAR* key, const T& defaultValue) {
    if constexpr (std::is_class_v<T>)
        return Options::getProfileString(section, key, defaultValue);
    else
        return T(Options::getProfileInt(section, key, int(defaultValue)));
}

// --- Rules

template <class T> T asRead(T value) { return value; }

HardwareMode asHardwareMode(HardwareMode mode) {
    return std::clamp(mode, HardwareMode::Software, HardwareMode::Hardware);
}
// The comparison is unsigned, so a negative number counts as a huge one and also ends at 1: -1
// gives 1, 0 stays 0.
MSAAOptions asMSAAOptions(MSAAOptions options) { return MSAAOptions(std::min(unsigned(options), 1u)); }
// Drops the bits that belong to no discipline: 65535 becomes 0x3DFD.
int asDisciplineOption(int bits) { return bits & DisciplineOption::All; }

// An empty path means that none is set and must stay empty; made absolute, it would name a folder.
AString asPath(const AString& path) {
    return path.isEmpty() ? path : AutoName::unrelativizePath(expandedIfInstalled(path));
}

AString asFolder(const AString& path) {
    // Trimmed before the test for empty, so that a value of backslashes alone counts as no folder,
    // and trimmed again below because making the path absolute may leave a backslash at the end.
    // Callers can append "\Name" to the result.
    const AString folder = expandedIfInstalled(path).trimRight(u'\\');
    return folder.isEmpty() ? folder : AutoName::unrelativizePath(folder).trimRight(u'\\');
}

// Builds a rule with its own fallback. The fallback is captured by value because the rule outlives
// the reference passed in.
auto asFolderOr(const AString& fallback) {
    return [fallback](AString path) { return asFolder(path.trimRight(u'\\').isEmpty() ? fallback : path); };
}

// Tries the given folder, then the user's documents, then the current directory. A folder that is
// missing is not refused for that alone: "C:\not mounted" is kept if drive C exists, while a path
// on a drive that does not exist gives way to the documents folder.
AString asUserFilesFolder(AString path) {
    const AString folder = expandedIfInstalled(path.trimRight(u'\\'));
    // Comes before the check, so that the check sees the folder if it could be created.
    // Installations that are not real ones create nothing.
    if (product().isRealInstall() && !folder.isEmpty()) FileUtil::createDirectoryIfPossible(folder);
    if (Options::validDefaultPathForUserFiles(folder)) return folder;
    const AString documents = specialFolders().getSpecialFolderPath(
        CSIDL_PERSONAL, FolderSpec::CreateIfNeeded | FolderSpec::FailureAllowed);
    return documents.isEmpty() ? FileUtil::currentDirectory() : documents;
}

// A stored name wins in every edition. The product decides only when the name is empty, as after
// the line "DefaultViewDiscipline=" in the profile; the full edition then keeps the empty name.
AString orViewDisciplineOfProduct(const AString& name) {
    const ManageProductDisciplines& disciplines = getManageProductDisciplines();
    if (!name.isEmpty()) return name;
    if (disciplines.isOneBox()) return u"Coordination";
    // Structure and building systems are disciplines of the full edition only.
    return disciplines.isLT() ? u"Architecture" : u"";
}

// --- Defaults

AString defaultInstallDiscipline(const AString& current) {
    const ManageProductDisciplines& disciplines = getManageProductDisciplines();
    if (disciplines.isOneBox()) return u"NONE";
    return disciplines.isLT() ? AString(u"Architectural") : current;
}

struct InstallDefaults {
    const TCHAR* installDiscipline;
    int disciplineOption;
    const TCHAR* viewDiscipline;
};

// The name must match exactly, including its case: "Structural" gives 0x3501 and the view
// discipline "Structure", whereas "structural" matches no row and gets all disciplines and
// "Coordination", as "NONE" does.
InstallDefaults defaultsFor(const AString& installDiscipline) {
    static constexpr InstallDefaults table[] = {
        {u"Architectural", DisciplineOption::Architectural, u"Architecture"},
        {u"Structural", 0x3501, u"Structure"},
        {u"Construction", 0x3170, u"Coordination"},
        {u"Electrical", 0x10A0, u"Electrical"},
        {u"Mechanical", 0x185C, u"Mechanical"},
        {u"Plumbing", 0x1048, u"Plumbing"},
    };
    for (const InstallDefaults& row : table)
        if (installDiscipline == row.installDiscipline) return row;
    return {u"", DisciplineOption::All, u"Coordination"};
}

AString systemUserName() {
    const AString name = GetUserNameW();
    if (!name.isEmpty()) return name;
    dbgWarn(
        AString().format("Failed to get the name of the user currently logged onto the system. ErrorCode: %d",
                         int(GetLastError())));
    return AString().loadStr(ResourceId(u"IDS_UNKNOWN_USER_NAME", 46050));
}

// Returns 0 if the private profiles have no such number.
int privateNumber(const TCHAR* section, const AString& key) {
    int number = 0;
    // The number keeps its 0 unless the text can be converted, so callers cannot tell a stored 0
    // from a missing entry.
    managePrivateProfiles().getIniVarString(section, key).get().toInt(&number);
    return number;
}

// Six hexadecimal digits: blue, green, red.
std::optional<DWORD> parseColor(const AString& text) {
    const std::u16string_view digits(text.astr());
    // Checked by hand because astrtol alone would accept more, such as a sign or a prefix:
    // "0xff00" has six characters but fails on the x, and "ff00" is too short. "00Ff00" passes and
    // gives 0x00FF00, which is green.
    if (digits.size() != 6 || digits.find_first_not_of(u"0123456789abcdefABCDEF") != digits.npos)
        return std::nullopt;
    return DWORD(astrtol(text, nullptr, 16));
}

} // namespace

// Can run again for another profile. Entries of OptionKeys.def are expanded in the order they have
// there: a SPECIAL_OPTION reads its entry, applies its rule and stores the field, and a LOAD_STEP
// calls a method. That order matters, because some steps use fields set by earlier ones, such as
// the name of the language's section.
void Options::loadOptions() {
    loadBundles();
#define SPECIAL_OPTION(section, key, type, field, value, getter, setter, initial, rule, writer)              \
    field = rule(read<type>(section, key, value));
#define LOAD_STEP(function) function();
#include "Bedrock/Options/Settings/OptionKeys.def"
    loadSmallObjectSizes();
    m_suppressFCDetection = getDefaultSuppressFCDetection();
    // The mode in use starts as the one read from the profile; the two are kept apart, so one can
    // change without the other.
    m_hardwareMode = m_persistentHardwareMode;
    // Comes last, when the options are complete: a bundle registered after this is no longer
    // covered by the loop in loadBundles.
    RegisterOptionsBundle::setOptionsLoaded();
}

void Options::loadBundles() {
    // The exchange lets only the first load create bundles; later loads read the profile again
    // into the same objects, so pointers to them stay good.
    if (!std::exchange(m_areBundlesCreated, true)) RegisterOptionsBundle::createAllBundles(m_bundles);
    for (int i = 0; i < m_bundles.size(); ++i) // a bundle may load a module that adds another one
        if (m_bundles[i]) m_bundles[i]->readProfileData();
}

// Tells three kinds of stored text apart. Protected text is decoded for the current user, and if
// that fails the password is empty but the file is left as it is. Empty text means no password.
// Other text is taken as the password itself and goes through the setter, which puts the protected
// form into the profile in its place.
void Options::loadCEAPassword() {
    const AString stored = getProfileString(u"Misc", u"CEAPassword", u"");
    if (platform::isProtected(stored.astr()))
        m_ceaPassword = platform::unprotectForUser(stored.astr()).value_or(CString());
    else if (stored.isEmpty())
        m_ceaPassword = stored;
    else
        setCEAPassword(stored); // an earlier version wrote it in clear
}

// Both tables lie under one configured folder. The default is relative to the program's folder, so
// a program in Program finds them in Data\LookupTables beside it.
void Options::loadLookupTables() {
    const AString folder =
        asFolder(getProfileString(u"Directories", u"LookupTableLocation", u"..\\Data\\LookupTables"));
    m_pipeLookupPath = folder + u"\\Pipe";
    m_conduitLookupPath = folder + u"\\Conduit";
}

// Must run before anything reads m_directoriesSection or m_samplesSection. A preferred language
// comes first; without one the profile's "Select" decides, with ENU as its default. For DEU the
// sections are "DirectoriesDEU" and "SamplesDEU".
void Options::loadLanguageSections() {
    const LanguageType::Enum preferred = managePreferredLanguage()->getPreferredLanguage();
    AString code = preferred == LanguageType::Unknown
                       ? National::resolveSelectedXXX(getProfileString(u"Language", u"Select", u"ENU"))
                       : National::convertLanguageTypeToXXX(preferred);
    m_directoriesSection = u"Directories" + code;
    UserDataCache::copySectionToUserFile(m_directoriesSection);
    // When this succeeds it yields another language code, which replaces the first. The samples
    // section is therefore named only afterwards, so that both sections have the same language.
    if (AString other; UserDataCache::removeSectionFromUserFile(m_directoriesSection, other)) {
        code = other;
        m_directoriesSection = u"Directories" + code;
    }
    m_samplesSection = u"Samples" + code;
    UserDataCache::copySectionToUserFile(m_samplesSection);
}

void Options::loadTemplatePath() { m_templatePath = getProfileString(u"Directories", u"TemplatePath", u""); }

// Needs m_templatePath, so loadTemplatePath has to run first: with "C:\T" the default is
// "Library=C:\T\Library" in English.
void Options::loadDataLibraryLocations() {
    const AString defaultLibrary = AString().loadStr(ResourceId(u"IDS_DEFAULT_LIBRARY_NAME", 471)) + u"=" +
                                   m_templatePath + u"\\Library";
    m_dataLibraryLocations = getProfileString(m_directoriesSection, u"DataLibraryLocations", defaultLibrary);
    FYI::fyiComment(AString().format("Options::loadOptions: m_strDataLibraryLocations=%s (defaultLib=%s)",
                                     *m_dataLibraryLocations, defaultLibrary));
}

bool Options::getMaterialLibraryVersion(AString& version) const {
    version = getProfileString(u"Graphics", u"MaterialLibraryVersion", u"");
    return !version.isEmpty();
}

// Without a version in the profile the installed library is used, and the present file name is
// kept if none is installed. With a version, a copy of that version is looked for in the search
// folders; if there is none, the file and the texture path both stay as they were.
void Options::loadMaterialLibrary() {
    AString version;
    if (!getMaterialLibraryVersion(version)) {
        m_materialLibraryFile = MaterialLibrary::findInstalled().value_or(m_materialLibraryFile);
        return;
    }
    m_materialLibraryPaths = MaterialLibrary::searchFolders();
    const AString textureFolder = getProfileString(u"Graphics", u"TextureFolder", u"");
    if (const auto copy = MaterialLibrary::findCopy(m_materialLibraryPaths, version, textureFolder)) {
        m_materialLibraryFile = copy->file;
        m_texturePath = copy->textureFolder;
    }
}

void Options::loadUsername() {
    const AString systemName = systemUserName();
    const AString name = getProfileString(u"Partitions", u"Username", systemName);
    // The default covers only a missing entry; a line "Username=" yields an empty string and needs
    // this second test.
    m_username = name.isEmpty() ? systemName : name;
}

void Options::loadCustomColors() {
    // Black, red, yellow, green, cyan, blue and magenta; the other slots are white.
    constexpr DWORD firstColors[] = {0x000000, 0x0000FF, 0x00FFFF, 0x00FF00, 0xFFFF00, 0xFF0000, 0xFF00FF};
    // Slots count from 0 but the keys from 1, so slot 0 is read from "CustomColor1". Text that is
    // no colour gives the slot its own default: a bad "CustomColor2" is red, 0x0000FF, as blue
    // comes first.
    for (unsigned slot = 0; slot < m_customColors.size(); ++slot) {
        const DWORD fallback = slot < std::size(firstColors) ? firstColors[slot] : white;
        m_customColors[slot] =
            parseColor(getProfileString(u"Colors", customColorKey(int(slot)), u"")).value_or(fallback);
    }
}

// With the old defaults the profile is not asked at all, so even "Doors=0" there has no effect.
void Options::loadTagsOnPlacement() {
    const bool usesOldDefaults = DebugModes::UseOldTOPDefaults.isSet();
    for (const TagOnPlacement& tag : tagsOnPlacement)
        m_tagOnPlacement[tag.category] =
            usesOldDefaults ? tag.byOldDefault : read(u"TagOnPlacement", tag.key, tag.byDefault);
}

int Options::getDefaultSmallObjectSize(const TCHAR* key, int fallback) {
    const int size = privateNumber(u"Graphics", AString(u"Default") + key);
    // Accepts 1 to 99. A missing entry arrives as 0 and so takes the fallback too, as does 100.
    return size >= 1 && size <= 99 ? size : fallback;
}

bool Options::getUseSmallObjectsSettingsDialog() {
    return privateNumber(u"Graphics", u"UseSmallObjectsSettingsDialog") != 0;
}

bool Options::getDefaultSuppressFCDetection() {
    return privateNumber(u"SuppressFileCorruptionDetection", u"Suppress") != 0;
}

// The private profiles can replace the built-in default of each size. The user's own entry counts
// only where the settings dialog is enabled: with a private default of 5 and a user's 3, the size
// is 5 without the dialog and 3 with it.
void Options::loadSmallObjectSizes() {
    const bool hasDialog = getUseSmallObjectsSettingsDialog();
    std::map<int, AString> notes; // by their place
    const auto load = [&](const TCHAR* key, int fallback, int place) {
        const int size = getDefaultSmallObjectSize(key, fallback);
        if (hasDialog) return getProfileInt(u"Graphics", key, size);
        // Only sizes that differ from the built-in default are noted. They are collected first
        // because OptionKeys.def need not list them in the order of their places, and the map
        // sorts them for the journal.
        if (size != fallback) notes[place].format("Small Object Dialog: %s = %ld", key, size);
        return size;
    };
#define SMALL_OBJECT_SIZE(key, field, fallback, place, getter, setter, defaultGetter)                        \
    field = load(key, fallback, place);
#include "Bedrock/Options/Settings/OptionKeys.def"

    if (hasDialog) FYI::fyiComment(u"SmallObjects: UseSmallObjectsSettingsDialog");
    for (const auto& [place, note] : notes) FYI::fyiComment(note);
}
