#include "Bedrock/Cloud/SignOn/AutomatedSignOn.h"

#include "Bedrock/Diagnostics/Modes/CollaborationModes.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Options/Folders/AutoName.h"

#include <memory>

namespace {

enum WrapperResult : int {
    Succeeded = 0,
    BadParameters = 2,
    NoConfiguration = 3,
    BadFormat = 4,
    ReadError = 5,
    BadLine = 6,
    UnknownUser = 7,
    ServiceError = 8,
};

constexpr int inputCapacity = 260, outputCapacity = 264;

constexpr char serviceError[] =
    "AutoSSOWrapper error! Something is wrong on Zephyne service, please check it by manual.";
constexpr char unknownError[] = "AutoSSOWrapper error! Failed due to unknown reasons happened!";

const char* loginError(int result) {
    switch (result) {
    case BadParameters:
        return "AutoSSOWrapper error! Parameters error, please check 'configured file full name', 'username "
               "in option dialog', they cannot be null or empty!";
    case NoConfiguration:
        return "AutoSSOWrapper error! Cannot find configured file recording sso username and password!";
    case BadFormat:
        return "AutoSSOWrapper error! The format of contents in configured file is incorrect, should be: "
               "username password!";
    case ReadError:
        return "AutoSSOWrapper error! The IO error occurred when accessing the configured file!";
    case BadLine:
        return "AutoSSOWrapper error! The format of contents in configured file is incorrect, should be: "
               "username password.";
    case ServiceError:
        return serviceError;
    default:
        return unknownError;
    }
}

const char* signingError(int result) {
    if (result == UnknownUser) return "AutoSSOWrapper error! Cannot find the user name in configured file.";
    return result == ServiceError ? serviceError : unknownError;
}

bool fits(const AString& input) { return input.getLength() < inputCapacity; }

} // namespace

bool AutomatedSignOn::isInUse() {
    if (!regressionTestCloudBasedWorkflow() || !getJournalMgr()->isInRegressionOrPlayback()) return false;
    if (m_library.isLoaded()) return true;

    // An absolute path: a relative one would run code from the current folder.
    const AString path = AutoName::installedDirectory() +
                         u"\\..\\Regression\\_RegressionTools\\ZKWAutoMapWrapper\\AutoSSOWrapper.dll";
    if (!m_library.loadLibrary(path, /*mayFail=*/true)) {
        FYI::fyiComment("AutoSSOWrapper error! Failed to load AutoSSOWrapper.dll!");
        return false;
    }
    m_getLoginData =
        reinterpret_cast<GetSSOLoginData*>(m_library.getProcAddress("GetSSOLoginData", /*mayFail=*/true));
    if (!m_getLoginData)
        FYI::fyiComment("AutoSSOWrapper error! Cannot get 'GetSSOLoginData' funcptr in AutoSSOWrapper.dll!");
    m_getSignedUri =
        reinterpret_cast<GetSignedURI*>(m_library.getProcAddress("GetSignedURI", /*mayFail=*/true));
    if (!m_getSignedUri)
        FYI::fyiComment("AutoSSOWrapper error! Cannot get 'GetSignedURI' funcptr in AutoSSOWrapper.dll!");
    return true;
}

std::optional<AutomatedSignOn::Login>
AutomatedSignOn::getProgrammingLoginData(const AString& productUser) const {
    if (!m_getLoginData) return std::nullopt;
    const AString configuration = AutoName::installedDirectory() + u"\\SSO.txt";
    TCHAR name[outputCapacity + 1] = {}, id[outputCapacity + 1] = {}, token[outputCapacity + 1] = {};
    const int result = fits(configuration) && fits(productUser)
                           ? m_getLoginData(configuration, productUser, name, id, token)
                           : BadParameters;
    if (result == Succeeded && *id && *token) return Login{name, id, token};
    FYI::fyiComment(loginError(result));
    return std::nullopt;
}

AString AutomatedSignOn::getProgrammingSignedURL(const AString& productUser, const AString& url,
                                                 int method) const {
    if (!m_getSignedUri) return {};
    TCHAR* signedUrl = nullptr;
    const int result =
        fits(productUser) ? m_getSignedUri(productUser, url, method, &signedUrl) : BadParameters;
    if (result == Succeeded) return std::unique_ptr<TCHAR[]>(signedUrl).get();
    FYI::fyiComment(signingError(result));
    return {};
}
