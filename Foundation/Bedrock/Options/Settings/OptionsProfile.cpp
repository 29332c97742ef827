// How `Options` reaches the application's profile.
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Storage/Registry/RegUtil.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/IniFile.h"
#include "Platform/System/Application.h"

// Without an application object the number is read as text. Asking with a null default makes a
// missing entry come back empty, which selects defaultValue; text that does not start with a
// number gives 0, not the default.
int Options::getProfileInt(const TCHAR* section, const TCHAR* key, int defaultValue) {
    if (CWinApp* const application = AfxGetApp())
        return int(application->GetProfileInt(section, key, defaultValue));
    const AString text = getProfileString(section, key, nullptr);
    return text.isEmpty() ? defaultValue : _wtoi(text);
}

AString Options::getProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* defaultValue) {
    if (!defaultValue) defaultValue = u"";
    if (CWinApp* const application = AfxGetApp())
        return application->GetProfileString(section, key, defaultValue);
    return GetPrivateProfileStringW(section, key, defaultValue, AutoName::getOstinIniFilename());
}

// Without an application object the number is stored as decimal text, the form getProfileInt
// converts back.
bool Options::writeProfileInt(const TCHAR* section, const TCHAR* key, int value) {
    if (!*section) return false; // the language's section has no name before the load
    if (CWinApp* const application = AfxGetApp()) return application->WriteProfileInt(section, key, value);
    return writeProfileString(section, key, AString().assign(value));
}

bool Options::writeProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* value) {
    // A line break in a value would end its entry, and the rest would be read as a line of its own
    // in the INI file.
    if (!*section || AString(value).findOneOf(u"\r\n") >= 0) return false;
    if (CWinApp* const application = AfxGetApp()) return application->WriteProfileString(section, key, value);
    const AString path = AutoName::getOstinIniFilename();
    if (path.isEmpty()) return false;
    FileUtil::createDirectoryIfPossible(FileUtil::directoryFromFile(path)); // missing at first
    return WritePrivateProfileStringW(section, key, value, path);
}

int Options::getCadManagerInt(const TCHAR* section, const TCHAR* entry, int defaultValue) {
    HKEY key = nullptr;
    if (!RegUtil::openRegKey(HKEY_LOCAL_MACHINE, product().getDeskWardenControlRegistryPath(), section, &key))
        return defaultValue;
    // Starts as the default, which is returned if the read sets nothing. The casts keep negative
    // defaults: -1 becomes 0xFFFFFFFF and then -1 again.
    DWORD value = DWORD(defaultValue);
    RegUtil::readRegDword(key, entry, &value);
    RegCloseKey(key);
    return int(value);
}

// Points the application's profile at the INI file in place of the registry. A null path keeps the
// present file name. If a path is refused, the result is false and the application's profile name
// is emptied.
bool Options::setUseIniFile(const AString* path) {
    const bool isAccepted = !path || AutoName::overrideOstinIniFilename(*path);
    if (CWinApp* const application = AfxGetApp()) {
        application->m_registryKey = u"";
        application->m_profileName = isAccepted ? AutoName::getOstinIniFilename().astr() : u"";
    }
    return isAccepted;
}

// Clears the read-only mark first, since the rewrite needs a writable file; this drops the file's
// other attributes as well. The lock is taken before the file is examined and held through the
// rewrite. Without the lock, or with a file that is wide already or damaged, the content stays
// untouched.
void Options::makeIniFileWritable() {
    const AString path = AutoName::getOstinIniFilename();
    if (!FileUtil::fileExists(path)) return;
    if (FileUtil::fileIsMarkedReadOnly(path)) SetFileAttributesW(path, FILE_ATTRIBUTE_NORMAL);

    // Converting would lose what another process writes meanwhile, and ruin a file that only looks like 8-bit
    // text, as a damaged one may.
    const IniFileLock lock(path);
    const std::shared_ptr<const IniFile> file = IniFile::readCached(path);
    if (lock && file && !file->isWide() && !file->isDamaged()) FileUtil::rewriteNarrowTextFileToWide(path);
}
