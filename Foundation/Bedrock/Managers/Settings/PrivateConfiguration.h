// One section of the private profiles as a class:
//
//     class BackupSettings : public PrivateConfiguration {
//     public:
//         BackupSettings() : PrivateConfiguration(u"Backup") { preloadFromProfile(); }
//         LONG interval() const { return getIniLongValue(m_interval); }
//
//     private:
//         IniLong m_interval{u"Interval", 30, iniparameters()};
//     };
//
// Until it has been preloaded, each query reads the profiles.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Managers/Settings/IniParameter.h"

class PrivateConfiguration {
public:
    BEDROCK_CLASS_ALLOCATION
    PrivateConfiguration(const PrivateConfiguration&) = delete; // the parameters are members of one object
    PrivateConfiguration& operator=(const PrivateConfiguration&) = delete;
    virtual ~PrivateConfiguration() = default;

    void preloadFromProfile();
    bool hasBeenPreloaded() const { return m_hasBeenPreloaded; }
    int numberOfSettingsSpecified() const { return m_numberOfSettingsSpecified; }

    AString getConfigurationName() const { return m_section.sectionName(); }
    LONG getIniLongValue(const IniLong& parameter) const {
        return m_section.getIniLongValue(parameter, m_hasBeenPreloaded);
    }
    AString getIniStringValue(const IniString& parameter) const {
        return m_section.getIniStringValue(parameter, m_hasBeenPreloaded);
    }

protected:
    explicit PrivateConfiguration(const TCHAR* sectionName) : m_section(sectionName) {}
    Arr<IniParameterBase*>* iniparameters() { return &m_parameters; }

private:
    IniSection m_section;
    Arr<IniParameterBase*> m_parameters;
    bool m_hasBeenPreloaded = false;
    int m_numberOfSettingsSpecified = 0;
};
