// Hands out fake users, for tests. They are listed in "SSOFakeUsers.txt" in the installation folder, one a
// line: token, user id, user name and signed URL, separated by tabs. Each byte is one character.
// `GetLoginData` assigns the next free fake user to the product's current user name, and keeps the
// assignment.
#pragma once

#include "Bedrock/Cloud/SignOn/ManageSSO.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"

class ManageSSOFakeImpl final : public ManageSSO, public Published<ManageSSOFakeImpl, Manage> {
public:
    const char* getManagerName() const override { return "ManageSSOFakeImpl"; }

    AString AccessToken() override { return currentUser().token; }
    AString OAuth2AccessToken() override { return currentUser().token; }
    AString LoginUserId() override { return currentUser().id; }
    AString LoginUserName() override;
    bool IsLoginValid() override { return m_current > 0; }
    int GetServer() override { return 0; }
    bool GetLoginData(AString& userId, AString& token, SSOLoginOptions) override;
    AString GetSignedURL(const AString&, int) override { return currentUser().signedUrl; }
    AString GetAuthenticatedURL(const AString& url) const override { return url; }

private:
    struct User {
        AString token, id, name, signedUrl;
    };

    void initialize();
    const User& currentUser();

    Arr<User> m_users; // empty until the file is read; the first stands for nobody
    int m_current = 0;
    vmk::Map<AString, int> m_assignments; // by the product's user name
};
