// Signs users in without a prompt during regression runs of cloud-based workflows, through the test tools'
// "AutoSSOWrapper.dll". That library reads its accounts from "SSO.txt" in the installation folder. Every
// failure is noted in the journal.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"

#include <optional>

class AutomatedSignOn {
public:
    struct Login {
        AString userName, userId, token;
    };

    // Whether this is such a run and the library loads.
    bool isInUse();
    std::optional<Login> getProgrammingLoginData(const AString& productUser) const;
    // Returns the empty string on failure.
    AString getProgrammingSignedURL(const AString& productUser, const AString& url, int method) const;

private:
    // Both return 0 for success. The three outputs have room for 264 characters; `signedUrl` is allocated
    // with new[].
    using GetSSOLoginData = int(const TCHAR* configurationPath, const TCHAR* productUser, TCHAR* userName,
                                TCHAR* userId, TCHAR* token);
    using GetSignedURI = int(const TCHAR* productUser, const TCHAR* url, int method, TCHAR** signedUrl);

    ADynamicLinkLibrary m_library;
    GetSSOLoginData* m_getLoginData = nullptr;
    GetSignedURI* m_getSignedUri = nullptr;
};
