// The real sign-on manager, over `CvWebServicesBase`. It refreshes its view of the login at every query, and
// decides by the clock whether the login has expired.
#pragma once

#include "Bedrock/Cloud/SignOn/AutomatedSignOn.h"
#include "Bedrock/Cloud/SignOn/ManageSSO.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Options/Settings/OptionValue.h"

class BroadcastSSOStatus;

class ManageSSOImpl final : public ManageSSO, public Published<ManageSSOImpl, Manage> {
public:
    const char* getManagerName() const override { return "ManageSSOImpl"; }
    static void establishPrecursors();

    AString AccessToken() override;
    AString OAuth2AccessToken() override;
    AString LoginUserId() override;
    AString LoginUserName() override;
    bool IsLoginValid() override;
    bool HasRequestSigner() const override;
    int GetServer() override;
    bool GetLoginData(AString& userId, AString& token, SSOLoginOptions options) override;
    AString GetSignedURL(const AString& url, int method) override;
    AString GetAuthenticatedURL(const AString& url) const override;

    unsigned processBroadcastSSOStatus(BroadcastSSOStatus& broadcast);

private:
    void refreshStatus();
    void checkLocalInfo();
    bool signInAutomatically();
    void promptForLogin();

    // Any thread that asks for the user refreshes these.
    OptionValue<AString> m_userId;
    OptionValue<AString> m_userName;
    OptionValue<AString> m_automatedToken;
    std::atomic<bool> m_isLoggedIn = false;
    std::atomic<bool> m_isExpired = false;
    std::atomic<Int64> m_loginExpiry = 0; // seconds since 1970

    AutomatedSignOn m_automated;
    vmk::Map<AString, AString> m_productUsers; // by the name that the automated sign-on gave them
};
