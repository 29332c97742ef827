// An add-in is recorded, and a user signs in, signs a request and signs out. The web-services library is a
// separate product, so the host brings a stand-in of its own.
#include "Host.h"

#include "Bedrock/Cloud/AddIns/AddInId.h"
#include "Bedrock/Cloud/AddIns/AddInRecordManager.h"
#include "Bedrock/Cloud/SignOn/CvWebServicesBase.h"
#include "Bedrock/Cloud/SignOn/ManageSSO.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/System/WebServices.h"
#include "Platform/Values/Calendar.h"

#include <cstdio>

namespace Services = Corvanta::WebServices;

namespace {

// Keeps the whole login in one flag and reports its changes to one observer. installAccountService
// hands this object to the library and makes signIn the answer to a login prompt. showCloud then
// works through manageSSO, which prompts when a request needs a login, and finally signs out here
// directly. User id, name and token are given out only while the flag is set.
class AccountService final : public Services::WebServicesManager {
public:
    // The flag is set before the observer is told, so an observer that asks back finds the user
    // signed in.
    bool signIn() {
        m_isSignedIn = true;
        if (m_observer) m_observer->LoggedIn();
        return true;
    }
    void signOut() {
        // The observer may object, and then nothing changes. If it agrees, it is told once while
        // the login still holds and once after it has ended.
        if (!m_observer->AboutToLogout()) return;
        m_observer->LoggingOut();
        m_isSignedIn = false;
        m_observer->LoggedOut();
    }

private:
    bool IsLoggedIn() override { return m_isSignedIn; }
    // An hour from the moment of asking, in seconds since 1970. It moves on with each call, so the
    // login does not run out.
    DWORD GetLoginExpiryDate() override { return DWORD(_time64() + 3600); }
    void GetUserId(TCHAR* buffer, int capacity) override { copyIfSignedIn(u"U-1001", buffer, capacity); }
    void GetLoginUserName(TCHAR* buffer, int capacity) override {
        copyIfSignedIn(u"Architect", buffer, capacity);
    }
    bool GetAccessToken(TCHAR* buffer, int capacity) override {
        return copyIfSignedIn(u"sample", buffer, capacity);
    }
    // A real library calls the last argument, which signs with the installation's private key.
    CString SignRequest(const TCHAR* url, const Services::RequestParam*, int count, int, int, const TCHAR*,
                        const TCHAR*, Services::SigningCallback) override {
        return formatText("OAuth realm=\"%s\" over %d parameters", url, count);
    }
    // There is room for one observer: a second would replace the first, and removing clears the
    // place whichever is passed.
    void AddObserver(Services::IWebServicesObserver* observer) override { m_observer = observer; }
    void RemoveObserver(Services::IWebServicesObserver*) override { m_observer = nullptr; }

    // While signed out it leaves the buffer untouched and returns false; a failed copy returns
    // false as well. The capacity must include the terminator, so "sample" needs 7 characters.
    bool copyIfSignedIn(const TCHAR* text, TCHAR* buffer, int capacity) const {
        return m_isSignedIn && wcscpy_s(buffer, std::size_t(capacity), text) == 0;
    }

    bool m_isSignedIn = false;
    // Borrowed, not owned; null while nobody observes.
    Services::IWebServicesObserver* m_observer = nullptr;
};

// Made at the first call and not destroyed at exit, so a late call during shutdown still finds it.
AccountService& accountService() {
    static NeverDestroyed<AccountService> service;
    return *service;
}

class AccountBar final : public ICvWebServicesObserver {
    GUIDvalue getId_() const override { return m_id; }
    void LoggedIn_() override { std::puts("  observer: signed in"); }
    void LoggedOut_() override { std::puts("  observer: signed out"); }
    void AccountCreated_() override {}
    void TokenRefreshed_() override {}
    void ServerChanged_() override {}
    bool AboutToLogout_() override {
        std::puts("  observer: allows signing out");
        // False would be the way to object to signing out.
        return true;
    }
    void LoggingOut_() override { std::puts("  observer: signing out"); }

    // Made once per object, so getId_ gives the same answer for as long as the object lives.
    const GUIDvalue m_id{GUIDconstructNew};
};

// Ties a command to an add-in, then gets the name back by two routes, from the command's string
// and from the add-in's id, and expects them to agree.
void recordAddIn() {
    const GUIDvalue id(GUIDconstructNew);
    const CoreId command(u"ID_EXTERNAL_COMMAND", 35011);
    getAddInRecordManagerForWrite()->insertRecord(command,
                                                  AddInRecord(id, "ACME", "Stair Designer", AddInType(1)));
    CString owner;
    command.loadVirtualCoreString(&owner);
    std::printf("Command %u belongs to the add-in \"%s\"\n", command.coreUInt(),
                StringUtil::toUtf8(owner).c_str());
    check(AddInId(id).getAddInName() == owner.GetString(), "the add-in is known by its id");
}

} // namespace

void installAccountService() {
    // The library gets a function rather than the object, so the service is made only when it is
    // first asked for.
    AccountService::setLibrary([]() -> Services::WebServicesManager* { return &accountService(); });
    // No dialog appears: being prompted signs the user in at once.
    setUIIFunInst_promptUserForSSOLogin([] { return accountService().signIn(); });
}

// Needs installAccountService to have run. The observer is added before the first login, so that
// it hears of each step.
void showCloud() {
    recordAddIn();

    Owner<ICvWebServicesObserver> observer = makeOwner<AccountBar>();
    CvWebServicesBase::getInstance().addObserver(observer);
    check(!manageSSO().IsLoginValid(), "nobody is signed in at first");

    std::puts("A request needs a login, so the user is prompted");
    AString userId, token;
    // Nobody is signed in yet, so the default mode leads to the prompt installed above, and both
    // texts are filled in afterwards.
    check(manageSSO().GetLoginData(userId, token, ManageSSO::Default), "the user signs in");
    const AString signedRequest =
        manageSSO().GetSignedURL("https://example.com/hubs?page=2&size=10", HttpMethod::Get);
    std::printf("  %s sends: %s\n", StringUtil::toUtf8(manageSSO().LoginUserName()).c_str(),
                StringUtil::toUtf8(signedRequest).c_str());

    accountService().signOut();
    // The prompt has to be suppressed here, or asking would sign the user in again.
    check(!manageSSO().GetLoginData(userId, token, ManageSSO::DontPromptForSSOLogin),
          "the user is signed out");
}
