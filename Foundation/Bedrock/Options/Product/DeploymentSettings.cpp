/*
 * Reads Deployment.ini from the installation folder at construction and answers all queries from
 * what was read. get() does the look-up; require() adds a comment if the value is empty, and
 * getAddress() puts a placeholder in its place.
 */
#include "Bedrock/Options/Product/DeploymentSettings.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Base/SecretWork.h"

DeploymentSettings::DeploymentSettings() : DeploymentSettings(bootstrapInfo().installedDirectory) {}

DeploymentSettings::DeploymentSettings(const AString& installationFolder) {
    // Without a folder no file is read.
    if (!installationFolder.isEmpty()) m_file.read(installationFolder + u"\\Deployment.ini");
}

AString DeploymentSettings::get(const TCHAR* section, const TCHAR* name) const {
    const platform::SecretWork work;
    const std::u16string_view value = m_file.find(section, name);
    // The length is passed along because a string view need not end with a null character.
    return CString(value.data(), int(value.size()));
}

AString DeploymentSettings::require(const TCHAR* section, const TCHAR* name) const {
    const AString value = get(section, name);
    if (value.isEmpty()) FYI::fyiComment(AString().format("Deployment.ini has no [%s] %s", section, name));
    return value;
}

AString DeploymentSettings::getAddress(const TCHAR* name, const TCHAR* placeholder) const {
    const AString address = get(u"Addresses", name);
    return address.isEmpty() ? AString(placeholder) : address;
}
