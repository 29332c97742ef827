// The edition, web addresses, credentials and keys of an installation. They are read from "Deployment.ini" in
// the installation folder and from nowhere else: not from the user's profile or the start folder, which
// anybody who starts the program can write. Examples/Installation has a sample with every setting. Never
// write a credential or a key into the journal.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Files/SecretIniFile.h"

class DeploymentSettings {
public:
    // Reads the file. A missing one has no settings.
    DeploymentSettings();
    explicit DeploymentSettings(const AString& installationFolder);

    // Returns the empty string for a setting that is not there.
    AString get(const TCHAR* section, const TCHAR* name) const;
    // For keys: makes no copy that would stay in freed memory. The view is valid as long as this object.
    std::u16string_view getSecret(const TCHAR* section, const TCHAR* name) const {
        return m_file.find(section, name);
    }
    // Like `get`, but notes the name of a missing setting in the journal.
    AString require(const TCHAR* section, const TCHAR* name) const;
    // Returns an entry of the section "Addresses", or `placeholder` if there is none.
    AString getAddress(const TCHAR* name, const TCHAR* placeholder) const;

private:
    SecretIniFile m_file;
};
