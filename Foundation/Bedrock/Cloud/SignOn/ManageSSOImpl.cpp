#include "Bedrock/Cloud/SignOn/ManageSSOImpl.h"

#include "Bedrock/Cloud/SignOn/CvWebServicesBase.h"
#include "Bedrock/Cloud/SignOn/RequestCryptor.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Journal/Records/JournalData.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Options/Settings/OptionBroadcasts.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Platform/System/WebServices.h"
#include "Platform/Values/Calendar.h"

namespace {

constexpr Int64 automatedLoginSeconds = 48 * 60 * 60;

CvWebServicesBase& services() { return CvWebServicesBase::getInstance(); }

// The texts before and after the first separator; the second is empty if there is none.
std::pair<AString, AString> splitAtFirst(const AString& text, TCHAR separator) {
    const int at = text.find(separator);
    if (at < 0) return {text, AString()};
    return {text.left(at), text.mid(at + 1)};
}

} // namespace

void ManageSSOImpl::establishPrecursors() {
    sharedInstance<CvWebServicesBase>();
    BroadcastType::addReceiver<&ManageSSOImpl::processBroadcastSSOStatus>();
}

AString ManageSSOImpl::AccessToken() { return services().getAccessToken(); }
AString ManageSSOImpl::OAuth2AccessToken() { return services().getOAuth2AccessToken(); }
bool ManageSSOImpl::HasRequestSigner() const { return services().hasSignRequestCallBack(); }
int ManageSSOImpl::GetServer() { return services().getServer(); }

void ManageSSOImpl::refreshStatus() {
    if (!m_automatedToken->isEmpty()) {
        // The web services know nothing of an automated login, and would report it as signed out.
        if (getJournalMgr()->isInRegressionOrPlayback()) return;
        m_automatedToken = m_userId = m_userName = AString();
        m_isLoggedIn = false;
    }
    CvWebServicesBase& base = services();
    if (!base.isWebServicesInitialized()) return;
    const Int64 expiry = DWORD(base.getLoginExpiryDate());
    m_isLoggedIn = base.isLoggedIn();
    if (!m_isLoggedIn || (expiry > m_loginExpiry && expiry >= _time64())) m_isExpired = false;
    m_loginExpiry = expiry;
    if (m_isExpired) return; // checkLocalInfo has cleared the texts
    m_userId = base.getUserId();
    m_userName = base.getLoginUserName();
}

void ManageSSOImpl::checkLocalInfo() {
    refreshStatus();
    if (m_isLoggedIn && _time64() > m_loginExpiry) m_isExpired = true;
    if (!m_isExpired) return;
    m_userId = AString();
    m_userName = AString();
    m_automatedToken = AString();
}

bool ManageSSOImpl::IsLoginValid() {
    checkLocalInfo();
    return m_isLoggedIn && !m_isExpired;
}

AString ManageSSOImpl::LoginUserId() {
    checkLocalInfo();
    return m_userId;
}

AString ManageSSOImpl::LoginUserName() {
    checkLocalInfo();
    if (!m_automated.isInUse()) return m_userName;
    const auto mapped = m_productUsers.find(m_userName);
    return mapped == m_productUsers.end() ? AString() : mapped->second;
}

bool ManageSSOImpl::signInAutomatically() {
    const AString productUser = getOptions()->getUsernameAsAString();
    const std::optional<AutomatedSignOn::Login> login = m_automated.getProgrammingLoginData(productUser);
    // After a failure the previous product user's login must not pass for this one's.
    m_automatedToken = login ? login->token : AString();
    if (!login) return false;
    m_isLoggedIn = true;
    m_isExpired = false;
    m_userId = login->userId;
    m_userName = login->userName;
    m_loginExpiry = _time64() + automatedLoginSeconds;
    m_productUsers[m_userName] = productUser;
    JournalData::fyiComment("AutoSSOWrapper success to map " + productUser + " as a sso user: " + m_userName +
                                ", which sso guid is: " + m_userId,
                            /*timeStamped=*/false, /*bare=*/false);
    return true;
}

void ManageSSOImpl::promptForLogin() {
    getUIIFunInst_promptUserForSSOLogin(/*useDefault=*/false)();
    if (IsLoginValid())
        FYI::fyiComment(AString().format("User is logged in as Name: %s, ID: %s.", *m_userName, *m_userId));
}

bool ManageSSOImpl::GetLoginData(AString& userId, AString& token, SSOLoginOptions options) {
    if (!optionSet_DontPromptForSSOLogin(options)) {
        const bool isAutomated = m_automated.isInUse() && signInAutomatically();
        if (!isAutomated && !IsLoginValid() && !getJournalMgr()->isInRegressionOrPlayback()) promptForLogin();
    }
    if (IsLoginValid() && !m_userId->isEmpty()) {
        userId = m_userId;
        token = m_automatedToken->isEmpty() ? AccessToken() : *m_automatedToken;
        return true;
    }
    if (!optionSet_ThrowNativeException(options)) return false;
    const AString message = "You must sign in to Corvanta Zephyne in order to complete this action.";
    FYI::fyiComment(AString().format("logIntoZephyne - exception '%s'.", message));
    throw OstinServerUnauthenticatedUserNativeException(THIS_FUNCTION_ID, message,
                                                        /*warnOutsideApiMode=*/false);
}

AString ManageSSOImpl::GetSignedURL(const AString& url, int method) {
    if (m_automated.isInUse())
        return m_automated.getProgrammingSignedURL(getOptions()->getUsernameAsAString(), url, method);

    const auto [base, query] = splitAtFirst(url, u'?');
    Arr<AString> pieces;
    StringUtil::split(query, u'&', pieces);
    Arr<RequestParam> params;
    for (const AString& piece : pieces) {
        const auto [name, value] = splitAtFirst(piece, u'=');
        params.appendOne(RequestParam(name, value));
    }
    const HttpMethod::Enum known =
        Enum::isValid(HttpMethod::Enum(method)) ? HttpMethod::Enum(method) : HttpMethod::Remove;
    return services().signRequest(base, &params, known, ParsingMode::ParseForHeaderArguments, {}, {});
}

AString ManageSSOImpl::GetAuthenticatedURL(const AString& url) const {
    services(); // initialises the library
    auto* const library = Corvanta::WebServices::WebServicesManager::GetInstance();
    if (library) return library->SignUrlForBrowser(url, signRequestCallback);
    dbgWarn("Invalid WebServicesManager pointer");
    return {};
}

unsigned ManageSSOImpl::processBroadcastSSOStatus(BroadcastSSOStatus& broadcast) {
    const SSOStatus status = broadcast.ssoStatus();
    if (status >= SSOStatus::FirstLoginChange && status <= SSOStatus::LastLoginChange) {
        FYI::fyiComment(AString().format("Triggering SSO refresh, SSOStatus : %d.", status));
        refreshStatus();
        return 1;
    }
    if (status == SSOStatus::UserChanged) {
        FYI::fyiComment(AString().format("Triggering User changed, SSOStatus : %d.", status));
        m_userId = services().getUserId();
        m_userName = services().getLoginUserName();
        return 1;
    }
    dbgWarn("Unrecognized SSOStatus");
    return 0;
}
