// Who is signed in to the cloud services. Main thread only.
//
//     AString userId, token;
//     if (manageSSO().GetLoginData(userId, token, ManageSSO::Default)) // prompts if nobody is signed in
//         send(url, manageSSO().GetSignedURL(url, HttpMethod::Get));
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"

class ManageSSO {
public:
    enum SSOLoginOptions : unsigned { Default = 0, DontPromptForSSOLogin = 1, ThrowNativeException = 2 };
    static bool optionSet_DontPromptForSSOLogin(SSOLoginOptions options) {
        return options & DontPromptForSSOLogin;
    }
    static bool optionSet_ThrowNativeException(SSOLoginOptions options) {
        return options & ThrowNativeException;
    }

    virtual AString AccessToken() = 0; // OAuth 1
    virtual AString OAuth2AccessToken() = 0;
    virtual AString LoginUserId() = 0;
    virtual AString LoginUserName() = 0;
    // Never grant a right on this alone: under a debug mode it is always true. The services check the token.
    virtual bool IsLoginValid() = 0;
    virtual bool HasRequestSigner() const { return false; }
    virtual int GetServer() = 0; // a Corvanta::WebServices::Server

    // Sets the user's id and access token, after prompting the user to sign in if that is needed and allowed.
    // The token is empty if the user has none for OAuth 1.
    // If the user stays signed out it leaves both unchanged and returns false, or with ThrowNativeException
    // throws OstinServerUnauthenticatedUserNativeException.
    virtual bool GetLoginData(AString& userId, AString& token, SSOLoginOptions options) = 0;
    // Returns the authorisation text for a request to `url`, or the empty string. `method` is an
    // HttpMethod::Enum; any other number counts as Remove.
    virtual AString GetSignedURL(const AString& url, int method) = 0;
    // Returns an address that opens the page in a browser with the user signed in, or the empty string.
    virtual AString GetAuthenticatedURL(const AString& url) const = 0;

protected:
    ~ManageSSO() = default;
};

constexpr ManageSSO::SSOLoginOptions operator|(ManageSSO::SSOLoginOptions a, ManageSSO::SSOLoginOptions b) {
    return ManageSSO::SSOLoginOptions(unsigned(a) | unsigned(b));
}

// Returns the real sign-on manager, unless the debug mode "IgnoreLoginOnZKWModels" chooses ManageSSOLocalImpl
// or "UseFakeSSO" chooses ManageSSOFakeImpl.
ManageSSO& manageSSO();

// The application's function that asks the user to sign in. It returns whether the user is now signed in.
using PromptUserForSSOLogin = bool (*)();
void setUIIFunInst_promptUserForSSOLogin(PromptUserForSSOLogin prompt);
// Returns the registered function. Without one, or with `useDefault`, returns one that returns false.
PromptUserForSSOLogin getUIIFunInst_promptUserForSSOLogin(bool useDefault);

constexpr bool isBlankChar(TCHAR unit) {
    return unit == u'\t' || unit == u'\n' || unit == u'\r' || unit == u' ';
}

// Works without any service: the user comes from the profile and has no token.
class ManageSSOLocalImpl final : public ManageSSO, public Published<ManageSSOLocalImpl, Manage> {
public:
    const char* getManagerName() const override { return "ManageSSOLocalImpl"; }

    AString AccessToken() override { return {}; }
    AString OAuth2AccessToken() override { return {}; }
    AString LoginUserId() override;
    AString LoginUserName() override;
    bool IsLoginValid() override { return true; }
    int GetServer() override { return 0; }
    bool GetLoginData(AString& userId, AString& token, SSOLoginOptions) override;
    AString GetSignedURL(const AString&, int) override { return "Basic realm=\"ZKW\""; }
    AString GetAuthenticatedURL(const AString& url) const override { return url; }
};
