#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"

#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Product/DeploymentSettings.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Files/IniFile.h"
#include "Platform/Values/Com.h"

namespace {

constexpr int longestValue = 9999;

// A missing file reads as an empty one. One that is there but cannot be used is reported.
IniFile readIniFile(const AString& path) {
    IniFile file;
    if (file.read(path)) return file;
    const DWORD error = GetLastError();
    if (error != ERROR_FILE_NOT_FOUND && error != ERROR_PATH_NOT_FOUND)
        dbgWarn(AString().format("The profile %s cannot be read (error %u); defaults apply.", path, error));
    return {};
}

AString randomText() {
    GUID guid;
    CoCreateGuid(&guid);
    return UuidToString(guid);
}

} // namespace

ManagePrivateProfiles::ManagePrivateProfiles() : m_restrictionString(randomText()) {}

void ManagePrivateProfiles::establishPrecursors() {
    BroadcastType::addReceiver<&ManagePrivateProfiles::processRestrictedCleanup>();
}

unsigned ManagePrivateProfiles::processRestrictedCleanup(RestrictedCleanup&) {
    if (isOffMainThreadOrMultithreaded()) return 0; // others may be reading
    clearMemory();
    return 1;
}

void ManagePrivateProfiles::loadAllProfiles(const AString& installationFolder,
                                            const AString& configurationFolder) {
    getMainThreadInfo().assertPreThreading(getManagerName());
    loadProfile(installationFolder + u"\\debug.ini");
    const AString restriction =
        DeploymentSettings(installationFolder).get(u"Diagnostics", u"RestrictionString");
    if (!restriction.isEmpty()) m_restrictionString = restriction;
    loadProfile(configurationFolder + u"\\debug.ini");
}

void ManagePrivateProfiles::loadProfile(const AString& path) {
    getMainThreadInfo().assertPreThreading(getManagerName());
    const IniFile file = readIniFile(path);
    for (const IniFile::Section& section : file.sections())
        for (const IniFile::Entry& entry : section.entries)
            setProfileVarIfPermitted(section.name, entry.name, entry.value);
}

void ManagePrivateProfiles::setProfileVarIfPermitted(const AString& section, const AString& key,
                                                     const AString& value) {
    m_profiles[section][key] = value;
    if (!m_isStartingUp) dbgWarn("(thread-safety) profile var was set after startup");
}

Latch<AString> ManagePrivateProfiles::getIniVarString(const AString& section, const AString& key) const {
    Latch<AString> result;
    const auto variables = m_profiles.find(section);
    if (variables == m_profiles.end()) return result;
    const auto variable = variables->second.find(key);
    if (variable != variables->second.end() && !variable->second.isEmpty()) result.latch(variable->second);
    return result;
}

vmk::Map<AString, AString> ManagePrivateProfiles::getIniSection(const AString& section) const {
    const auto found = m_profiles.find(section);
    return found == m_profiles.end() ? vmk::Map<AString, AString>() : found->second;
}

AString ManagePrivateProfiles::getPrivateProfileString(const AString& section, const AString& key,
                                                       const AString& defaultValue,
                                                       const AString& path) const {
    CString value;
    return readIniFile(path).find(section, key, value) ? AString(value.Left(longestValue)) : defaultValue;
}

void ManagePrivateProfiles::getPrivateProfileSectionNames(Arr<AString>* names, const AString& path) const {
    const IniFile file = readIniFile(path);
    for (const IniFile::Section& section : file.sections()) names->appendOne(section.name);
}

void ManagePrivateProfiles::getPrivateProfileSection(const AString& section, Arr<AString>* lines,
                                                     const AString& path) const {
    const IniFile file = readIniFile(path);
    for (const IniFile::Section& candidate : file.sections())
        if (candidate.name.CompareNoCase(section) == 0)
            for (const IniFile::Entry& entry : candidate.entries)
                lines->appendOne(entry.name + u"=" + entry.value);
}

bool ManagePrivateProfiles::clearMemory() {
    const bool hadProfiles = !m_profiles.empty();
    m_profiles.clear();
    return hadProfiles;
}
