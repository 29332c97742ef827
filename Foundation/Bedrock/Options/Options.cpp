/*
 * Reads and writes single settings of the ini file. The integer functions go through the string
 * functions, and the file is read anew at each query, so a written value is seen by the next one.
 */
#include "Bedrock/Options/Options.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Options/AutoName.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/IniFile.h"

AString Options::getProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* defaultValue) {
    IniFile profile;
    CString value;
    profile.read(AutoName::getOstinIniFilename());
    return profile.find(section, key, value) ? AString(value) : AString(defaultValue);
}

int Options::getProfileInt(const TCHAR* section, const TCHAR* key, int defaultValue) {
    const AString text = getProfileString(section, key, nullptr);
    // A key with an empty value counts as missing. Text that is not a number gives 0, not the
    // default.
    return text.isEmpty() ? defaultValue : _wtoi(text);
}

bool Options::writeProfileString(const TCHAR* section, const TCHAR* key, const TCHAR* value) {
    const AString profile = AutoName::getOstinIniFilename();
    if (profile.isEmpty()) return false;
    FileUtil::createDirectoryIfPossible(FileUtil::directoryFromFile(profile)); // missing at first
    return WritePrivateProfileStringW(section, key, value, profile);
}

bool Options::writeProfileInt(const TCHAR* section, const TCHAR* key, int value) {
    return writeProfileString(section, key, AString().assign(value));
}

bool Options::getLogSystemInventory() {
    // The debug mode is asked first and spares the reading of the file.
    return !DebugModes::DoNotLogInventory.isSet() && getProfileInt(u"System", u"LogInventory", 1) != 0;
}

bool Options::deleteCorruptedOnOpen() {
    // Either one is enough: the debug mode can switch this on but not off.
    return getProfileInt(u"File", u"PurgeTaintedElements", 0) != 0 ||
           DebugModes::DeleteTaintedElements.isSet();
}
