#include "Bedrock/Cloud/SignOn/CvWebServicesBase.h"

#include "Bedrock/Cloud/SignOn/RequestCryptor.h"
#include "Bedrock/Cloud/SignOn/WebServicesObservers.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Text/AStringValidation.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Options/Product/DeploymentSettings.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Settings/OptionBroadcasts.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Platform/Base/SecretWork.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <functional>
#include <span>

namespace Services = Corvanta::WebServices;
using observers_impl::NativeWebServicesObserver;
using Services::WebServicesManager;

namespace {

enum class LibraryState { NotConfigured, BeingConfigured, Configured };

constinit std::atomic<CvWebServicesBase*> g_instance = nullptr;
constinit std::atomic<LibraryState> g_libraryState = LibraryState::NotConfigured;

constexpr Services::OAuth2TokenSpec tokenSpec = {.tokenType = 2,
                                                 .scopes = u"data:create data:read data:write"};
constexpr int textCapacity = 260;
constexpr int exchangeUrlCode = 10;

WebServicesManager* manager() { return WebServicesManager::GetInstance(); }

const TCHAR* sectionOf(Services::Server server) {
    switch (server) {
    case Services::Production:
        return u"WebServices.Production";
    case Services::Development:
        return u"WebServices.Development";
    default:
        return u"WebServices.Staging";
    }
}

// Returns false if the library cannot start.
bool configureLibrary() {
    const platform::SecretWork work;
    if (!WebServicesManager::IsInitialized()) WebServicesManager::Initialize(tokenSpec);
    WebServicesManager* const library = manager();
    if (!library) return false;
    if (!library->IsOAuth2Enabled()) library->EnableOAuth2(tokenSpec);

    const DeploymentSettings settings;
    for (const Services::Server server : {Services::Staging, Services::Development, Services::Production}) {
        const auto credential = [&](const TCHAR* name) {
            return CString(settings.get(sectionOf(server), name));
        };
        library->SetConfiguration({.server = server,
                                   .consumerKey = credential(u"ConsumerKey"),
                                   .consumerSecret = credential(u"ConsumerSecret"),
                                   .oAuth2ConsumerKey = credential(u"OAuth2ConsumerKey"),
                                   .oAuth2ConsumerSecret = credential(u"OAuth2ConsumerSecret"),
                                   .productLineCode = product().configuration().getProductLineID().astr()});
    }
    NativeWebServicesObserver::instance().updateRegistration();
    library->RestoreLogin();
    library->SetServer(Services::Server(getOptions()->getSSOServer()));
    return true;
}

// Returns what the library writes into a buffer; a text without an end is cut.
template <class Fill> AString textFrom(const Fill& fill) {
    TCHAR buffer[textCapacity + 1] = {};
    if (WebServicesManager* const library = manager()) fill(*library, buffer, textCapacity);
    return buffer;
}

AString percentDecoded(const AString& token) {
    const std::string encoded = StringUtil::toUtf8(token);
    const auto isDigit = [&](std::size_t at) {
        return at < encoded.size() && std::isxdigit(BYTE(encoded[at]));
    };
    std::string decoded;
    for (std::size_t at = 0; at < encoded.size(); ++at) {
        if (encoded[at] == '%' && isDigit(at + 1) && isDigit(at + 2)) {
            decoded += char(std::stoi(encoded.substr(at + 1, 2), nullptr, 16));
            at += 2;
        } else {
            decoded += encoded[at];
        }
    }
    return decoded.c_str();
}

AString signWithLibrary(const AString& url, std::span<const RequestParam> params, HttpMethod::Enum method,
                        ParsingMode::Enum mode, const AString& text1, const AString& text2) {
    WebServicesManager* const library = manager();
    if (!library || !library->IsLoginValid()) return {};
    std::vector<std::pair<std::string, std::string>> texts;
    for (const RequestParam& param : params)
        texts.emplace_back(StringUtil::toUtf8(param.getName()), StringUtil::toUtf8(param.getValue()));
    std::vector<Services::RequestParam> records;
    for (const auto& [name, value] : texts)
        records.push_back({int(name.size()), name.c_str(), int(value.size()), value.c_str()});
    return library->SignRequest(url, records.data(), int(records.size()), method, mode, text1, text2,
                                signRequestCallback);
}

} // namespace

// Drops what `setUser` has set, so that the next user's token does not come with it.
class CvWebServicesBase::SignOutObserver final : public ICvWebServicesObserver {
    GUIDvalue getId_() const override {
        return GUID{0x5C1E7A42, 0x93B0, 0x4D6F, {0x8A, 0x27, 0x1F, 0xE4, 0x60, 0xBD, 0x39, 0xC8}};
    }
    void LoggedIn_() override {}
    void LoggedOut_() override {
        CvWebServicesBase* const services = g_instance;
        if (!services) return;
        const std::lock_guard lock(services->m_lock);
        services->m_userId = AString();
        services->m_userName = AString();
    }
    void AccountCreated_() override {}
    void TokenRefreshed_() override {}
    void ServerChanged_() override {}
    bool AboutToLogout_() override { return true; }
    void LoggingOut_() override {}
};

// The public operations.

CvWebServicesBase::CvWebServicesBase() { g_instance = this; }

CvWebServicesBase::~CvWebServicesBase() {
    CvWebServicesBase* self = this;
    g_instance.compare_exchange_strong(self, nullptr);
}

CvWebServicesBase& CvWebServicesBase::getInstance() { return TRANSLATED(getInstance_()); }
bool CvWebServicesBase::isWebServicesInitialized() { return TRANSLATED(isWebServicesInitialized_()); }
bool CvWebServicesBase::isLoggedIn() { return TRANSLATED(isLoggedIn_()); }
bool CvWebServicesBase::isLoginExpired() { return TRANSLATED(isLoginExpired_()); }
bool CvWebServicesBase::isTokenExpired() { return TRANSLATED(isTokenExpired_()); }
int CvWebServicesBase::getLoginExpiryDate() { return TRANSLATED(getLoginExpiryDate_()); }
int CvWebServicesBase::getTokenExpiryDate() { return TRANSLATED(getTokenExpiryDate_()); }
bool CvWebServicesBase::refreshToken(bool force) { return TRANSLATED(refreshToken_(force)); }
AString CvWebServicesBase::getLoginUserName() { return TRANSLATED(getLoginUserName_()); }
AString CvWebServicesBase::getUserId() { return TRANSLATED(getUserId_()); }
AString CvWebServicesBase::getOAuth2AccessToken() { return TRANSLATED(getOAuth2AccessToken_()); }
AString CvWebServicesBase::getLoginCookie() { return TRANSLATED(getLoginCookie_()); }
AString CvWebServicesBase::getExchangeUrl() { return TRANSLATED(getExchangeUrl_()); }
bool CvWebServicesBase::isUsingStagingServer() { return TRANSLATED(isUsingStagingServer_()); }
bool CvWebServicesBase::isUsingDevelopmentServer() { return TRANSLATED(isUsingDevelopmentServer_()); }
void CvWebServicesBase::addObserver(Owner<ICvWebServicesObserver>& observer) {
    TRANSLATED(addObserver_(observer));
}
void CvWebServicesBase::removeObserver(const GUIDvalue& id) { TRANSLATED(removeObserver_(id)); }

void CvWebServicesBase::setUser(const AString& userId, const AString& userName) {
    CHECK_ARGUMENT(AStringValidation::isNonEmptyTrimmed(userId), userId,
                   "userId is an empty string or contains only whitespace.");
    CHECK_ARGUMENT(AStringValidation::isNonEmptyTrimmed(userName), userName,
                   "userName is an empty string or contains only whitespace.");
    TRANSLATED(setUser_(userId, userName));
}

AString CvWebServicesBase::signRequest(const AString& url, const Arr<RequestParam>* params,
                                       HttpMethod::Enum method, ParsingMode::Enum mode, const AString& text1,
                                       const AString& text2) {
    CHECK_ENUM(method);
    CHECK_ENUM(mode);
    return TRANSLATED(signRequest_(url, params, method, mode, text1, text2));
}

template <class T> T CvWebServicesBase::locked(const T& field) const {
    const std::lock_guard lock(m_lock);
    return field;
}

bool CvWebServicesBase::hasSignRequestCallBack() const { return locked(m_signRequestCallback) != nullptr; }

void CvWebServicesBase::registerSignRequestCallback(Owner<ICvWebServicesSignRequestCallback>& callback) {
    ICvWebServicesSignRequestCallback* const taken = callback.relinquish();
    if (taken && taken == locked(m_signRequestCallback).get()) throw DualOwnership();
    Callback replaced(taken); // destroyed outside the lock
    const std::lock_guard lock(m_lock);
    m_signRequestCallback.swap(replaced);
}

void CvWebServicesBase::unregisterSignRequestCallback() {
    Owner<ICvWebServicesSignRequestCallback> none;
    registerSignRequestCallback(none);
}

// Their implementations.

CvWebServicesBase& CvWebServicesBase::getInstance_() {
    CvWebServicesBase* instance = g_instance;
    if (!instance) {
        dbgAssertionFailed(48, u"API\\CvWebServicesBase");
        instance = &sharedInstance<CvWebServicesBase>();
    }
    instance->initialize_();
    return *instance;
}

// An observer that the library notifies meanwhile may ask for the instance, on any thread: it must not wait.
void CvWebServicesBase::initialize_() {
    LibraryState expected = LibraryState::NotConfigured;
    if (!g_libraryState.compare_exchange_strong(expected, LibraryState::BeingConfigured)) return;
    try {
        g_libraryState = configureLibrary() ? LibraryState::Configured : LibraryState::NotConfigured;
    } catch (...) {
        g_libraryState = LibraryState::NotConfigured;
        throw;
    }
}

bool CvWebServicesBase::isWebServicesInitialized_() { return g_libraryState == LibraryState::Configured; }
bool CvWebServicesBase::isLoggedIn_() { return manager() && manager()->IsLoggedIn(); }
bool CvWebServicesBase::isLoginExpired_() { return manager() && manager()->IsLoginExpired(); }
bool CvWebServicesBase::isTokenExpired_() { return manager() && manager()->IsTokenExpired(); }
int CvWebServicesBase::getLoginExpiryDate_() { return manager() ? int(manager()->GetLoginExpiryDate()) : -1; }
int CvWebServicesBase::getTokenExpiryDate_() { return manager() ? int(manager()->GetTokenExpiryDate()) : -1; }
bool CvWebServicesBase::refreshToken_(bool force) { return manager() && manager()->RefreshToken(force); }
int CvWebServicesBase::getServer_() { return manager() ? manager()->GetServer() : Services::Production; }
bool CvWebServicesBase::isUsingStagingServer_() {
    return manager() && manager()->GetServer() != Services::Production;
}

bool CvWebServicesBase::isUsingDevelopmentServer_() {
    return manager() && manager()->GetServer() == Services::Development;
}

AString CvWebServicesBase::getLoginUserName_() {
    const AString name = locked(m_userName);
    return name.isEmpty() ? textFrom(std::mem_fn(&WebServicesManager::GetLoginUserName)) : name;
}

AString CvWebServicesBase::getUserId_() {
    const AString id = locked(m_userId);
    return id.isEmpty() ? textFrom(std::mem_fn(&WebServicesManager::GetUserId)) : id;
}

void CvWebServicesBase::setUser_(const AString& userId, const AString& userName) {
    Owner<ICvWebServicesObserver> observer = makeOwner<SignOutObserver>();
    // First, so that the others see who is signed in now.
    NativeWebServicesObserver::instance().add(observer, NativeWebServicesObserver::Place::First);
    {
        const std::lock_guard lock(m_lock);
        if (userId == m_userId && userName == m_userName) return;
        m_userId = userId;
        m_userName = userName;
    }
    BroadcastSSOStatus::broadcastSSOStatus(SSOStatus::UserChanged);
}

AString CvWebServicesBase::getAccessToken_() {
    const platform::SecretWork work;
    return percentDecoded(textFrom([](WebServicesManager& library, TCHAR* buffer, int capacity) {
        if (!library.GetAccessToken(buffer, capacity)) *buffer = 0;
    }));
}

AString CvWebServicesBase::getOAuth2AccessToken_() {
    const platform::SecretWork work;
    CString token;
    if (!manager() || !manager()->GetOAuth2AccessToken(tokenSpec, token, signRequestCallback)) return {};
    return percentDecoded(token);
}

AString CvWebServicesBase::getConsumerKey_() {
    const platform::SecretWork work;
    const Services::Server server =
        getServer() == Services::Production ? Services::Production : Services::Staging;
    return DeploymentSettings().require(sectionOf(server), u"ConsumerKey");
}

AString CvWebServicesBase::getDecryptedConsumerKey_() {
    const platform::SecretWork work;
    const Services::Server server = isUsingStagingServer() ? Services::Staging : Services::Production;
    return DeploymentSettings().require(sectionOf(server), u"PlainConsumerKey");
}

AString CvWebServicesBase::getLoginCookie_() {
    const platform::SecretWork work;
    std::unique_ptr<char[]> cookie;
    const int length = manager() ? manager()->GetLoginCookie(cookie) : 0;
    if (!cookie || length <= 0) return {};
    return std::string(cookie.get(), std::size_t(length)).c_str();
}

AString CvWebServicesBase::getExchangeUrl_() {
    const int length = manager() ? manager()->GetUrl(exchangeUrlCode, nullptr, 0) : -1;
    if (length < 0 || length == INT_MAX) return {};
    std::vector<TCHAR> buffer(std::size_t(length) + 2);
    const int written = manager()->GetUrl(exchangeUrlCode, buffer.data(), length + 1);
    buffer[std::size_t(std::clamp(written, 0, length + 1))] = 0; // the address may have grown meanwhile
    return buffer.data();
}

AString CvWebServicesBase::signRequest_(const AString& url, const Arr<RequestParam>* params,
                                        HttpMethod::Enum method, ParsingMode::Enum mode, const AString& text1,
                                        const AString& text2) {
    Arr<RequestParam> copies = params ? *params : Arr<RequestParam>();
    const Callback callback = locked(m_signRequestCallback);
    if (!callback) return signWithLibrary(url, {copies.begin(), copies.end()}, method, mode, text1, text2);
    Arr<RequestParam*> pointers;
    for (RequestParam& copy : copies) pointers.appendOne(&copy);
    return callback->signRequest(url, pointers, method, mode, text1, text2);
}

void CvWebServicesBase::addObserver_(Owner<ICvWebServicesObserver>& observer) {
    NativeWebServicesObserver::instance().add(observer);
}

void CvWebServicesBase::removeObserver_(const GUIDvalue& id) {
    NativeWebServicesObserver::instance().remove(id);
}
