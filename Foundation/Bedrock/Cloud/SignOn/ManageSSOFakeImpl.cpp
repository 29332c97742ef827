#include "Bedrock/Cloud/SignOn/ManageSSOFakeImpl.h"

#include "Bedrock/Core/Text/AStringLists.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Platform/Files/Paths.h"

#include <fstream>

void ManageSSOFakeImpl::initialize() {
    if (!m_users.empty()) return;
    m_users.appendOne({"UNKNOWN_TOKEN", "UNKNOWN_ID", "UNKNOWN_NAME", "UNKNOWN_SIGNEDURL"});
    std::ifstream file(platform::toNative(AutoName::installedDirectory() + u"\\SSOFakeUsers.txt"));
    for (std::string bytes; std::getline(file, bytes);) {
        if (bytes.ends_with('\r')) bytes.pop_back();
        AString line;
        for (const char byte : bytes) line += TCHAR(BYTE(byte));
        const Arr<AString> fields = splitString(line, u'\t');
        if (fields.size() != 4) return dbgWarn("Bad format for SSO fake user file");
        m_users.appendOne({fields[0], fields[1], fields[2], fields[3]});
    }
}

const ManageSSOFakeImpl::User& ManageSSOFakeImpl::currentUser() {
    initialize();
    return m_users[m_current];
}

AString ManageSSOFakeImpl::LoginUserName() {
    for (const auto& [name, index] : m_assignments)
        if (index == m_current) return name;
    return {};
}

bool ManageSSOFakeImpl::GetLoginData(AString& userId, AString& token, SSOLoginOptions) {
    initialize();
    const AString name = getOptions()->getUsernameAsAString();
    if (!m_assignments.contains(name)) {
        const int nextFree = int(m_assignments.size()) + 1;
        if (nextFree >= m_users.size()) {
            dbgWarn("There is no enough fake sso users in SSOFakeUsers.txt!");
            return false;
        }
        m_assignments[name] = nextFree;
    }
    m_current = m_assignments[name];
    userId = LoginUserId();
    token = AccessToken();
    return true;
}
