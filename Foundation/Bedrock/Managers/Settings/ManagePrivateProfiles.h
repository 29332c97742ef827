// The settings that developers and testers leave in files named "debug.ini", beside the installation and in
// the folder a session starts from. They are read once, while the library loads, and asked from memory
// afterwards. Modules with several such settings declare them in a `PrivateConfiguration`.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Core/Text/AString.h"

class RestrictedCleanup;

class ManagePrivateProfiles : public Published<ManagePrivateProfiles, Manage> {
public:
    const char* getManagerName() const override { return "ManagePrivateProfiles"; }
    static void establishPrecursors();

    // Only while this is true may values be set without a warning: later, other threads read them.
    bool& isStartingUp() { return m_isStartingUp; }

    // Values of the configuration folder go before those of the installation folder.
    void loadAllProfiles(const AString& installationFolder, const AString& configurationFolder);
    void loadProfile(const AString& path);

    // An empty value counts as none.
    Latch<AString> getIniVarString(const AString& section, const AString& key) const;

    vmk::Map<AString, AString> getIniSection(const AString& section) const;

    // Straight from any ini file, of which the first 9,999 characters of a value count.
    AString getPrivateProfileString(const AString& section, const AString& key, const AString& defaultValue,
                                    const AString& path) const;
    void getPrivateProfileSectionNames(Arr<AString>* names, const AString& path) const;
    void getPrivateProfileSection(const AString& section, Arr<AString>* lines,
                                  const AString& path) const; // "key=value"

    // The code that opens the hidden diagnostic menu. Only the installation can set it; without it nothing
    // opens the menu.
    const AString& getRestrictionString() const { return m_restrictionString; }

    bool clearMemory() override;
    unsigned processRestrictedCleanup(RestrictedCleanup& broadcast);

private:
    friend Published;
    ManagePrivateProfiles();
    void setProfileVarIfPermitted(const AString& section, const AString& key, const AString& value);

    bool m_isStartingUp = false;
    vmk::Map<AString, vmk::Map<AString, AString>> m_profiles;
    AString m_restrictionString;
};

inline ManagePrivateProfiles& managePrivateProfiles() { return ManagePrivateProfiles::singleton(); }
