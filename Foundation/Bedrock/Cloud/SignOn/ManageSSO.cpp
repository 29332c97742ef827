#include "Bedrock/Cloud/SignOn/ManageSSO.h"

#include "Bedrock/Cloud/SignOn/ManageSSOFakeImpl.h"
#include "Bedrock/Cloud/SignOn/ManageSSOImpl.h"
#include "Bedrock/Diagnostics/Modes/CollaborationModes.h"
#include "Bedrock/Options/Settings/Options.h"

namespace {

constinit PromptUserForSSOLogin g_prompt = nullptr;

bool declineToSignIn() { return false; }

} // namespace

ManageSSO& manageSSO() {
    if (ignoreLoginOnZKWModels()) return ManageSSOLocalImpl::singleton();
    if (useFakeSSO()) return ManageSSOFakeImpl::singleton();
    return ManageSSOImpl::singleton();
}

void setUIIFunInst_promptUserForSSOLogin(PromptUserForSSOLogin prompt) { g_prompt = prompt; }

PromptUserForSSOLogin getUIIFunInst_promptUserForSSOLogin(bool useDefault) {
    return g_prompt && !useDefault ? g_prompt : declineToSignIn;
}

AString ManageSSOLocalImpl::LoginUserId() {
    return Options::getProfileString(u"CorvantaLogin", u"CorvantaUserId", u"");
}

AString ManageSSOLocalImpl::LoginUserName() {
    return Options::getProfileString(u"CorvantaLogin", u"CorvantaUserName", u"");
}

bool ManageSSOLocalImpl::GetLoginData(AString& userId, AString& token, SSOLoginOptions) {
    userId = LoginUserId();
    token = AString();
    return true;
}
