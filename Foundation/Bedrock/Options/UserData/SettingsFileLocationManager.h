// Chooses the file with the user's settings and loads the options from it. The application does this once, on
// the main thread, before it starts the managers:
//
//     InitBedrockDLL();
//     CWinApp application;
//     getManageUI().onApplicationOpen(/*isUIPresent=*/true); // or it gets the folders of a client application
//     manageDebugModeInitialization().loadDebugModes(); // some options depend on them
//     getSettingsFileLocationManagerForWrite()->processSettingsFileLocation(SettingsFileLocationManager::Application);
#pragma once

#include "Bedrock/Core/Text/AString.h"

#include <memory>

class SettingsFileLocationManager {
public:
    enum ProductType : int {
        Application = 0, // always uses the product's ini file
        Client = 1,      // as every other value, uses the location if one is set
    };

    // Names the folder that holds "Ostin.ini".
    void setSettingsFileLocation(const TCHAR* folder) { m_location = folder; }

    // Takes over a settings file that was made for this run. It is deleted with the last copy of this
    // manager, and `processSettingsFileLocation` is refused from now on.
    void adoptTemporarySettingsFile(const AString& path);

    // Gives the user copies of the installed files, chooses the ini file, and loads the options. Warns and
    // returns false, with nothing loaded, if the location has no ini file.
    bool processSettingsFileLocation(ProductType type);

private:
    class TemporaryFile;
    bool chooseIniFile(ProductType type) const;

    AString m_location;
    std::shared_ptr<TemporaryFile> m_temporaryFile;
};

const SettingsFileLocationManager* getSettingsFileLocationManager();
SettingsFileLocationManager* getSettingsFileLocationManagerForWrite();
