/*
 * Brings the user's ini file up to date, chooses which ini file applies and loads the options from
 * it, in that order. The steps build on each other: a new user's options can come from the master
 * only once it has been copied. The two getters give out one shared instance, while other managers
 * may be made and copied, and the copies share an adopted temporary file.
 */
#include "Bedrock/Options/UserData/SettingsFileLocationManager.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Options/UserData/UserDataCache.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Files/FileSystem.h"

// Cannot be copied, since the destructor of each copy would delete the file; managers share it
// through a pointer instead.
class SettingsFileLocationManager::TemporaryFile {
public:
    explicit TemporaryFile(const AString& path) : m_path(path) {}
    ~TemporaryFile() {
        // The handler of a warning may throw.
        ignoreFailure([&] {
            if (!DeleteFileW(m_path))
                dbgWarn(AString().format("Can't delete the temporary ini settings file: %s.", m_path));
        });
    }
    TemporaryFile(const TemporaryFile&) = delete;
    TemporaryFile& operator=(const TemporaryFile&) = delete;

private:
    AString m_path;
};

const SettingsFileLocationManager* getSettingsFileLocationManager() {
    return getSettingsFileLocationManagerForWrite();
}

SettingsFileLocationManager* getSettingsFileLocationManagerForWrite() {
    return &sharedInstance<SettingsFileLocationManager>();
}

void SettingsFileLocationManager::adoptTemporarySettingsFile(const AString& path) {
    m_temporaryFile = std::make_shared<TemporaryFile>(path);
}

bool SettingsFileLocationManager::processSettingsFileLocation(ProductType type) {
    if (m_temporaryFile) {
        dbgWarn("The 'processSettingsFileLocation' method can only be called once!");
        return false;
    }
    const UserDataCache cache;
    // May delete outdated copies, so it has to run before the next call, which only fills in files
    // that are absent.
    cache.prepareUserDataFolders();
    cache.copyFilesToUserData();
    if (!chooseIniFile(type)) return false;
    Options::makeIniFileWritable();
    getOptionsForWrite()->loadOptions();
    return true;
}

bool SettingsFileLocationManager::chooseIniFile(ProductType type) const {
    if (type == Application || m_location.isEmpty()) return Options::setUseIniFile(nullptr);
    const AString path = FileUtil::unsplit(m_location, u"Ostin", u"ini");
    if (FileUtil::fileExists(path)) return Options::setUseIniFile(&path);
    dbgWarn("The specified settings file, 'Ostin.ini' doesn't exist.");
    return false;
}
