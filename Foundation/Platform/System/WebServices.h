// The interface to the maker's web-services library, which keeps the user's login and signs requests. That
// library is not part of this one: the base class here stands in for it, and reports that nobody is signed
// in. An application, or a test, derives from it and installs its own before the first use:
//
//     WebServicesManager::setLibrary([]() -> WebServicesManager* { return &g_ourManager; });
//
// Texts are written into the caller's buffer with a terminating zero; capacities count characters.
#pragma once

#include "Platform/Base/Text.h"

#include <atomic>
#include <memory>

namespace Corvanta::WebServices {

enum Server : int { Production = 0, Staging = 1, Development = 2 };

struct WebServicesConfiguration {
    Server server = Production;
    CString consumerKey, consumerSecret;
    CString oAuth2ConsumerKey, oAuth2ConsumerSecret;
    CString productLineCode;
};

struct OAuth2TokenSpec {
    int tokenType;
    const TCHAR* scopes;
};

// Both texts are zero-terminated UTF-8; the lengths count bytes.
struct RequestParam {
    std::int32_t nameLength;
    const char* name;
    std::int32_t valueLength;
    const char* value;
};

// Signs `data` with the client's private key. Returns the length of the signature, or -1. The library may
// call it on any thread.
using SigningCallback = int (*)(const BYTE* data, int size, BYTE* signature, int capacity, void* context);

// The library may notify it on any thread.
class IWebServicesObserver {
public:
    virtual void LoggedIn() = 0;
    virtual void LoggedOut() = 0;
    virtual void AccountCreated() = 0;
    virtual void TokenRefreshed() = 0;
    virtual void ServerChanged() = 0;
    virtual bool AboutToLogout() = 0; // returns whether the user may be signed out
    virtual void LoggingOut() = 0;

protected:
    ~IWebServicesObserver() = default;
};

class WebServicesManager {
public:
    // Returns a manager that lives until the process ends, or null if the library cannot start.
    using Library = WebServicesManager* (*)();
    static void setLibrary(Library start);

    static bool IsInitialized() { return GetInstance() != nullptr; }
    static void Initialize(const OAuth2TokenSpec& spec);
    static WebServicesManager* GetInstance(); // null until the library is initialised

    virtual ~WebServicesManager() = default;

    virtual bool IsOAuth2Enabled() { return m_isOAuth2Enabled; }
    virtual void EnableOAuth2(const OAuth2TokenSpec&) { m_isOAuth2Enabled = true; }
    virtual void SetConfiguration(const WebServicesConfiguration&) {}
    virtual void SetServer(Server server) { m_server = server; }
    virtual Server GetServer() { return m_server; }
    virtual void RestoreLogin() {} // of an earlier run

    virtual bool IsLoggedIn() { return false; }
    virtual bool IsLoginValid() { return IsLoggedIn() && !IsLoginExpired(); }
    virtual bool IsLoginExpired() { return false; }
    virtual bool IsTokenExpired() { return false; }
    // In seconds since 1970.
    virtual DWORD GetLoginExpiryDate() { return 0; }
    virtual DWORD GetTokenExpiryDate() { return 0; }
    virtual bool RefreshToken(bool /*force*/) { return false; }

    virtual void GetLoginUserName(TCHAR* /*buffer*/, int /*capacity*/) {}
    virtual void GetUserId(TCHAR* /*buffer*/, int /*capacity*/) {}
    // Both return whether there is a token. Tokens are percent-encoded.
    virtual bool GetAccessToken(TCHAR* /*buffer*/, int /*capacity*/) { return false; }
    virtual bool GetOAuth2AccessToken(const OAuth2TokenSpec&, CString& /*token*/, SigningCallback) {
        return false;
    }
    // Returns the length of the cookie in bytes; it has no terminating zero.
    virtual int GetLoginCookie(std::unique_ptr<char[]>& /*cookie*/) { return 0; }
    // Returns the length of the address; with a buffer, the number of characters written.
    virtual int GetUrl(int /*code*/, TCHAR* /*buffer*/, int /*capacity*/) { return 0; }

    // Both return an empty string on failure. `method` and `mode` are values of HttpMethod and ParsingMode.
    virtual CString SignRequest(const TCHAR* /*url*/, const RequestParam* /*parameters*/, int /*count*/,
                                int /*method*/, int /*mode*/, const TCHAR*, const TCHAR*, SigningCallback) {
        return {};
    }
    virtual CString SignUrlForBrowser(const TCHAR* /*url*/, SigningCallback) { return {}; }

    virtual void AddObserver(IWebServicesObserver*) {}
    virtual void RemoveObserver(IWebServicesObserver*) {}

private:
    std::atomic<bool> m_isOAuth2Enabled = false;
    std::atomic<Server> m_server = Production;
};

} // namespace Corvanta::WebServices
