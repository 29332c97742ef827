/*
 * Pairs each of the user's files with its installed master and decides what is brought over from
 * there. The ini files carry marks in their `Install` section: a mark that differs from the
 * master's calls for work, and copying it to the user's file records that the work is done.
 * `prepareUserDataFolders` acts on the marks and may delete files, after which
 * `copyFilesToUserData` fills the gaps. The language methods use the same pair of ini files to
 * keep the user's selection on a language that the master has.
 */
#include "Bedrock/Options/UserData/UserDataCache.h"

#include "Bedrock/Core/Text/AStringLists.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Bedrock/Options/Languages/ManagePreferredLanguage.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/DamagedFile.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/IniFile.h"
#include "Platform/Files/Paths.h"

namespace {

constexpr const TCHAR* installSection = u"Install";
constexpr const TCHAR* installKey = u"InstallGUID";
constexpr const TCHAR* reinstallKey = u"ReinstallGUID";
// Both a list of keys and a mark: its text is compared as a whole, so any change to the list makes
// it a new update.
constexpr const TCHAR* updateKey = u"Update";
constexpr const TCHAR* languageSectionPrefix = u"Directories";

// Empty if the folder of all users cannot be had.
AString allUsersFolder() {
    if (!product().isRealInstall() || getManageUI().isUIPresent())
        return AutoName::allUsersAppDataDirectoryIfPossible();
    // A worker has folders of its own, but takes the masters of the product.
    const AString root = specialFolders().getFolderPath(CSIDL_COMMON_APPDATA, FolderSpec::FailureAllowed);
    if (root.isEmpty()) return {};
    // With the names that the tests expect, this ends in "\Corvanta\OZN 2019".
    return root + u"\\" + AutoName::getCorvanta() + u"\\" + AutoName::getProductTLA() + u" " +
           AutoName::getProductReleaseNumber(/*releasedForm=*/true);
}

AString valueOf(const IniFile& file, const TCHAR* section, const TCHAR* key, const TCHAR* otherwise = u"") {
    // Stays as it is if the key isn't found, which makes it the default.
    CString value = otherwise;
    file.find(section, key, value);
    return value;
}

bool hasEntries(const IniFile& file, const TCHAR* section) {
    const IniFile::Section* const found = file.findSection(section);
    return found && !found->entries.empty();
}

// A master without the mark never calls for work. A user's file without it does, since its value
// then compares as empty. Case doesn't matter.
bool isMarkNew(const IniFile& master, const IniFile& user, const TCHAR* key) {
    const AString mark = valueOf(master, installSection, key);
    return !mark.isEmpty() && mark.compareNoCase(valueOf(user, installSection, key)) != 0;
}

struct Key {
    AString section, name;
};

// Turns "Backups|SaveReminderMinutes; A | b" into two keys, trimming the blanks. Items without a
// bar or with an empty half are dropped, so stray semicolons do no harm.
Arr<Key> parseUpdate(const AString& text) {
    Arr<Key> keys;
    for (const AString& item : splitString(text, u';')) {
        const int bar = item.find(u'|');
        Key key = {item.left(bar).trim(), item.mid(bar + 1).trim()};
        if (!key.section.isEmpty() && !key.name.isEmpty()) keys.appendOne(key);
    }
    return keys;
}

// The user's paths in the section of the selected language, for example `DirectoriesENU`, which is
// also the choice if nothing is selected.
Arr<Key> languagePathKeys(const IniFile& user) {
    const AString section =
        languageSectionPrefix + National::resolveSelectedXXX(valueOf(user, u"Language", u"Select", u"ENU"));
    return {
        {section, u"FamilyTemplatePath"}, {section, u"DataLibraryLocations"}, {section, u"DefaultTemplate"}};
}

// Writes the file once, however many keys there are. The mark is set last, and only if all keys were.
void takeOver(const IniFile& master, Arr<Key> keys, const TCHAR* mark, const AString& userPath) {
    SetFileAttributesW(userPath, FILE_ATTRIBUTE_NORMAL); // earlier copies of a read-only master are read-only
    keys.appendOne({installSection, mark});
    IniFile::change(userPath, [&](IniFile& user) {
        for (const auto& [section, name] : keys) {
            const AString value = valueOf(master, section, name);
            // A value that the master lacks is skipped, so it can't wipe out the user's. A key
            // that can't be set ends the loop before the mark, and the next start sees the mark as
            // new and tries again.
            if (!value.isEmpty() && !user.set(section, name, value)) break;
        }
        return true;
    });
}

// All that the user's file lacks, except the mark.
Arr<Key> missingKeys(const IniFile& master, const IniFile& user) {
    Arr<Key> keys;
    // The other marks, `Update` and `ReinstallGUID`, are ordinary entries here and are taken over
    // as well. Without them the next start would act on them and overwrite values of the user. The
    // one for the installation is left to `takeOver`, which adds it last.
    for (const IniFile::Section& section : master.sections())
        for (const IniFile::Entry& entry : section.entries)
            if (CString value;
                entry.name.CompareNoCase(installKey) != 0 && !user.find(section.name, entry.name, value))
                keys.appendOne({section.name, entry.name});
    return keys;
}

// Of the first section for a language that the master has, too; empty if there is none.
AString firstLanguageOf(const IniFile& file, const IniFile& master) {
    // The prefix has 11 characters. A plain "Directories" is not longer and is passed over, while
    // "DirectoriesENU" yields "ENU". The order of `file` decides which language is first.
    const int prefixLength = int(wcslen(languageSectionPrefix));
    for (const IniFile::Section& section : file.sections())
        if (section.name.GetLength() > prefixLength &&
            section.name.Left(prefixLength) == languageSectionPrefix && hasEntries(master, section.name))
            return section.name.Right(3);
    return {};
}

bool isInUsersDataFolder(const AString& path) {
    // With the backslash at the end the folder itself is taken as the directory, not its parent.
    const AString folder = AutoName::getCurrentUsersDataFilePath() + u"\\";
    return FileUtil::directoryFromFile(path).compareNoCase(FileUtil::directoryFromFile(folder)) == 0;
}

// The ini file beside a journal that is played holds the settings with which that was recorded.
bool isBesideJournal(const AString& path) {
    return AutoName::forceJournalingPaths() && !isInUsersDataFolder(path);
}

// Reads both ini files. Returns false unless both can be read.
bool readIniFiles(IniFile& master, IniFile& user, AString& userPath) {
    const UserDataCache cache;
    AString masterPath;
    // Fails if the product isn't installed or the folder of all users can't be had.
    if (!cache.getCacheFileName(UserDataCache::OstinIni, &masterPath)) return false;
    cache.getUserFileName(UserDataCache::OstinIni, &userPath);
    const auto usersFile = IniFile::readCached(userPath); // the options are about to be read from it
    if (!usersFile || !master.read(masterPath)) return false;
    user = *usersFile;
    return !master.isDamaged() &&
           !master.sections().empty(); // an installer that was interrupted may leave an empty file
}

} // namespace

// Without an installation or a folder the map stays empty. The lookups then return false and the
// other methods have nothing to copy, so callers need no check of their own.
UserDataCache::UserDataCache() {
    const AString folder = product().isInstalled() ? allUsersFolder() : AString();
    if (folder.isEmpty()) return;
    const auto add = [&](FileId id, const AString& userPath) {
        // The master has the same name as the user's file: "KeyboardShortcuts.xml" is looked for
        // as "UserDataCache\KeyboardShortcuts.xml" in the folder of all users.
        const FileUtil::Split parts(userPath);
        if (!userPath.isEmpty())
            m_files[id] = {folder + u"\\UserDataCache\\" + parts.name + parts.extension, userPath};
    };
    add(OstinIni, AutoName::getOstinIniFilename());
    add(OmniClassTaxonomy, AutoName::getOmniClassTaxonomyFilename());
    add(ZqfFontmap, AutoName::getZqfFontmapFilename());
    add(MaterialUIConfig, AutoName::getMaterialUIConfigFile());
    add(KeyboardShortcuts, AutoName::getKeyboardShortcutsFile());
}

const UserDataCache::Paths* UserDataCache::find(FileId id) const {
    const auto found = m_files.find(id);
    return found == m_files.end() ? nullptr : &found->second;
}

// Leaves `path` untouched when it returns false.
bool UserDataCache::getCacheFileName(FileId id, AString* path) const {
    const Paths* const paths = find(id);
    if (paths && path) *path = paths->master;
    return paths && path;
}

bool UserDataCache::getUserFileName(FileId id, AString* path) const {
    const Paths* const paths = find(id);
    if (paths && path) *path = paths->user;
    return paths && path;
}

// Works out what the user's ini file is: absent, unreadable, without a mark, or marked by this or
// another installation. Only the mark of another installation leads to the deletion of files; the
// other cases keep what the user has.
void UserDataCache::prepareUserDataFolders() const {
    AutoName::createCurrentUsersDataFolder();
    const Paths* const ini = find(OstinIni);
    IniFile master, user;
    if (!product().isRealInstall() || !ini || isBesideJournal(ini->user)) return;
    if (!master.read(ini->master) || master.isDamaged()) return;

    bool isNewInstall = false, hasMark = false;
    {
        platform::DamagedFile unreadable(platform::toNative(ini->user));
        // Without the lock this could delete the copies that another process has just taken.
        const IniFileLock lock(ini->user);
        // An absent file is no failure: `user` stays empty and the copy follows later. One that
        // exists but can't be read is set aside only if its content is at fault; after any other
        // error it stays in place.
        if (!user.read(ini->user) && FileUtil::fileExists(ini->user)) {
            if (GetLastError() == ERROR_INVALID_DATA) unreadable.setAside();
            return;
        }
        isNewInstall = !product().isHostedEnvironment() && isMarkNew(master, user, installKey);
        // A file that was damaged, or begun without the master, may well belong to this installation.
        hasMark = !user.isDamaged() && !valueOf(user, installSection, installKey).isEmpty();
        // All three are needed: a differing mark, proof that the files belonged to another
        // installation, and an ini file that really lies in the folder to be emptied.
        if (isNewInstall && hasMark && isInUsersDataFolder(ini->user))
            FileUtil::dirDeleteFilesIn(AutoName::getCurrentUsersDataFilePath());
    }

    if (!FileUtil::fileExists(ini->user)) return; // the copy will bring all marks
    // If the user has only `SaveReminderMinutes=5` and the master has 15 and `MaxBackups=7`, the 5
    // stays and `MaxBackups` is added with the marks.
    if (!hasMark && isMarkNew(master, user, installKey))
        return takeOver(master, missingKeys(master, user), installKey, ini->user);
    const auto actOn = [&](const TCHAR* mark, const Arr<Key>& keys) {
        if (isMarkNew(master, user, mark)) takeOver(master, keys, mark, ini->user);
    };
    // The ini file has survived the deletion, so it gets the mark alone; otherwise each start
    // would delete the files again.
    if (isNewInstall) actOn(installKey, {});
    actOn(updateKey, parseUpdate(valueOf(master, installSection, updateKey)));
    // A reinstallation resets just the three paths, even where the user has changed them.
    actOn(reinstallKey, languagePathKeys(user));
}

void UserDataCache::copyFilesToUserData() const {
    for (const auto& [id, paths] : m_files) {
        const IniFileLock lock(paths.user);
        // An existing file is never overwritten. A copy that fails, for instance for want of a
        // master, is passed over and the remaining files still get their turn.
        if (!FileUtil::fileExists(paths.user) && CopyFileW(paths.master, paths.user, /*failIfExists=*/true))
            SetFileAttributesW(paths.user, FILE_ATTRIBUTE_NORMAL); // the master may be write-protected
    }
}

// Once the master has any language, it alone decides: with only DEU there, ENU is refused even if
// the user's file has it. A master without languages, or none at all, leaves the decision to the
// user's file.
bool UserDataCache::hasLanguage(const AString& code) {
    const AString section = languageSectionPrefix + code;
    const AString userPath = AutoName::getOstinIniFilename();
    const auto usersFile = IniFile::readCached(userPath);
    const bool isInUsersFile = usersFile && hasEntries(*usersFile, section);
    if (isInUsersFile && isBesideJournal(userPath)) return true;

    AString masterPath;
    IniFile master;
    const bool hasMaster = UserDataCache().getCacheFileName(OstinIni, &masterPath) &&
                           master.read(masterPath) && !master.isDamaged();
    if (hasMaster && !firstLanguageOf(master, master).isEmpty()) return hasEntries(master, section);
    return isInUsersFile;
}

// Copies the section as a whole and only if the user has no entries in it, so nothing of the
// user's is merged or replaced.
void UserDataCache::copySectionToUserFile(const AString& section) {
    IniFile master, user;
    AString userPath;
    if (readIniFiles(master, user, userPath) && !hasEntries(user, section) && hasEntries(master, section))
        WritePrivateProfileSectionW(section, master.findSection(section)->entries, userPath);
}

// Leaves the section in the file and moves the selection to a language that the master has.
// Returns true, with its code in `language`, only if the selection was written.
bool UserDataCache::removeSectionFromUserFile(const AString& section, AString& language) {
    if (!product().isInstalled()) return false;
    language = u"";
    IniFile master, user;
    AString userPath;
    if (!readIniFiles(master, user, userPath) || isBesideJournal(userPath) || hasEntries(master, section) ||
        !hasEntries(user, section))
        return false;

    // Tries the selected language, then the first of the user's that the master has, then the
    // master's first. With FRA selected, ENU in the user's file and CHS and ENU in the master, the
    // result is ENU.
    AString code = National::resolveSelectedXXX(valueOf(user, u"Language", u"Select"));
    if (code.isEmpty() || !hasEntries(master, languageSectionPrefix + code))
        code = firstLanguageOf(user, master);
    if (code.isEmpty()) code = firstLanguageOf(master, master);
    const LanguageType::Enum type =
        code.isEmpty() ? LanguageType::Unknown : National::convertLanguageXXXToType(code);
    // Nothing has been written up to here, so a code that can't be converted leaves the file
    // unchanged.
    if (type == LanguageType::Unknown) return false;
    // Done before the selection is written, so that it doesn't name a section that the file still
    // lacks.
    copySectionToUserFile(languageSectionPrefix + code);
    managePreferredLanguage()->setPreferredLanguage(type);
    Options::writeProfileString(u"Language", u"Select", code);
    language = code;
    return true;
}
