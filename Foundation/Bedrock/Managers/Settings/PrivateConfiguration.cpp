#include "Bedrock/Managers/Settings/PrivateConfiguration.h"

#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"

Latch<AString> IniSection::getRawString(const IniParameterBase& parameter) const {
    return managePrivateProfiles().getIniVarString(m_name, parameter.parameterName());
}

LONG IniSection::getIniLongValue(const IniLong& parameter, bool usePreloaded) const {
    return parameter.getValueDefaultedIfAppropriate(*this, usePreloaded);
}

AString IniSection::getIniStringValue(const IniString& parameter, bool usePreloaded) const {
    return parameter.getValueDefaultedIfAppropriate(*this, usePreloaded);
}

void PrivateConfiguration::preloadFromProfile() {
    m_numberOfSettingsSpecified = 0;
    for (IniParameterBase* const parameter : m_parameters)
        m_numberOfSettingsSpecified += parameter->preloadFromProfile(m_section);
    m_hasBeenPreloaded = true;
}
