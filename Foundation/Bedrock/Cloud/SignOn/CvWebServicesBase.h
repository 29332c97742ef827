// The one gateway to the maker's cloud account services (Platform/System/WebServices.h): who is signed in,
// the tokens, and request signing. Most callers want `manageSSO()`, which also prompts and tracks expiry.
// While the web-services library cannot start, queries return false, the empty string, or -1 for dates.
// Thread-safe, except where a member says otherwise.
//
// Tokens, cookies and signed texts are secrets: never write them to the journal or a warning.
#pragma once

#include "Bedrock/Cloud/SignOn/WebServicesInterfaces.h"
#include "Bedrock/Core/Ownership/Owner.h"

#include <memory>
#include <mutex>

// The values of `BroadcastSSOStatus`. The application sends 0 to 7 for the steps of signing in and out.
enum class SSOStatus : int { FirstLoginChange = 0, LastLoginChange = 7, UserChanged = 8 };

class CvWebServicesBase : public ReferenceableClass {
public:
    // The newest object is the instance. The library constructs one when it loads.
    CvWebServicesBase();
    ~CvWebServicesBase() override;
    // Configures the web-services library on first use, with the installation's credentials. Make that first
    // call on the main thread: other calls do not wait for it, since they may come from an observer that it
    // notifies, and until `isWebServicesInitialized` they see neither the restored login nor the chosen
    // server.
    static CvWebServicesBase& getInstance();
    bool isWebServicesInitialized();

    bool isLoggedIn();
    bool isLoginExpired();
    bool isTokenExpired();
    // Seconds since 1970, as the bits of an unsigned number.
    int getLoginExpiryDate();
    int getTokenExpiryDate();
    bool refreshToken(bool force);

    AString getLoginUserName();
    AString getUserId();
    // Overrides what those two return, but not the tokens, and broadcasts SSOStatus::UserChanged if that is a
    // change. That ends when the user signs out. Throws ArgumentException for a blank text. Main thread only,
    // like the managers that receive the broadcast.
    void setUser(const AString& userId, const AString& userName);

    AString getAccessToken() { return getAccessToken_(); } // OAuth 1
    AString getOAuth2AccessToken();
    AString getLoginCookie();
    AString getExchangeUrl();

    int getServer() { return getServer_(); } // a Corvanta::WebServices::Server
    bool isUsingStagingServer();             // true for the development server too
    bool isUsingDevelopmentServer();
    AString getConsumerKey() { return getConsumerKey_(); } // enciphered
    AString getDecryptedConsumerKey() { return getDecryptedConsumerKey_(); }

    // Returns the signed text for a request to `url`, which has no query; empty while the login is not valid.
    // A registered callback signs instead, whatever the login. `params` may be null; the two texts are passed
    // on.
    AString signRequest(const AString& url, const Arr<RequestParam>* params, HttpMethod::Enum method,
                        ParsingMode::Enum mode, const AString& text1, const AString& text2);
    bool hasSignRequestCallBack() const;
    // Takes the callback out of `callback`. The previous one is destroyed, as soon as a call into it has
    // returned.
    void registerSignRequestCallback(Owner<ICvWebServicesSignRequestCallback>& callback);
    void unregisterSignRequestCallback();

    // Takes the observer out of `observer`, unless one with the same id is registered. The remaining
    // observers and the callback are destroyed when the managers exit.
    void addObserver(Owner<ICvWebServicesObserver>& observer);
    // Destroys the observer, as soon as the notifications that are running have ended.
    void removeObserver(const GUIDvalue& id);

protected:
    virtual bool isWebServicesInitialized_();
    virtual bool isLoggedIn_();
    virtual AString getLoginUserName_();
    virtual AString getUserId_();
    virtual void setUser_(const AString& userId, const AString& userName);
    virtual AString getAccessToken_();
    virtual AString getConsumerKey_();
    virtual AString getDecryptedConsumerKey_();
    virtual int getServer_();
    virtual AString getOAuth2AccessToken_();
    virtual int getLoginExpiryDate_();
    virtual bool isLoginExpired_();
    virtual int getTokenExpiryDate_();
    virtual bool isTokenExpired_();
    virtual bool refreshToken_(bool force);
    virtual bool isUsingStagingServer_();
    virtual bool isUsingDevelopmentServer_();
    virtual AString getLoginCookie_();
    virtual AString signRequest_(const AString& url, const Arr<RequestParam>* params, HttpMethod::Enum method,
                                 ParsingMode::Enum mode, const AString& text1, const AString& text2);
    virtual void initialize_();
    virtual AString getExchangeUrl_();
    virtual void addObserver_(Owner<ICvWebServicesObserver>& observer);
    virtual void removeObserver_(const GUIDvalue& id);

    void initialize() { initialize_(); }

private:
    using Callback =
        std::shared_ptr<ICvWebServicesSignRequestCallback>; // shared with the calls that run in it

    class SignOutObserver;

    static CvWebServicesBase& getInstance_();
    template <class T> T locked(const T& field) const;

    mutable std::mutex m_lock;
    Callback m_signRequestCallback;
    AString m_userId;
    AString m_userName;
};
