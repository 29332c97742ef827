#include "Platform/System/Application.h"

#include "Platform/Files/IniFile.h"
#include "Platform/Files/Registry.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <string>

namespace {

constinit std::atomic<CWinApp*> g_application = nullptr;

class SectionKey {
public:
    SectionKey(const CWinApp& application, const TCHAR* section) {
        const CString path =
            u"Software\\" + application.m_registryKey + u"\\" + application.m_profileName + u"\\" + section;
        if (RegCreateKeyExW(HKEY_CURRENT_USER, path, KEY_READ | KEY_WRITE, &m_key)) m_key = nullptr;
    }
    ~SectionKey() {
        if (m_key) RegCloseKey(m_key);
    }
    SectionKey(const SectionKey&) = delete;
    SectionKey& operator=(const SectionKey&) = delete;

    bool read(const TCHAR* name, DWORD wanted, std::string& data) const {
        DWORD type = 0;
        return m_key && !RegQueryValueExW(m_key, name, &type, &data) && type == wanted;
    }
    bool write(const TCHAR* name, DWORD type, const void* data, std::size_t size) const {
        return m_key && !RegSetValueExW(m_key, name, type, data, DWORD(size));
    }
    bool remove(const TCHAR* name) const { return m_key && !RegDeleteValueW(m_key, name); }

private:
    HKEY m_key = nullptr;
};

} // namespace

CWinApp::CWinApp() { g_application = this; }

CWinApp::~CWinApp() {
    CWinApp* self = this;
    g_application.compare_exchange_strong(self, nullptr);
}

CWinApp* AfxGetApp() { return g_application; }

UINT CWinApp::GetProfileInt(const TCHAR* section, const TCHAR* name, int otherwise) {
    if (m_registryKey.IsEmpty()) {
        const CString text = GetProfileString(section, name);
        return UINT(text.IsEmpty() ? otherwise : _wtoi(text));
    }
    std::string data;
    DWORD value = DWORD(otherwise);
    if (SectionKey(*this, section).read(name, REG_DWORD, data))
        std::memcpy(&value, data.data(), std::min(data.size(), sizeof value));
    return value;
}

BOOL CWinApp::WriteProfileInt(const TCHAR* section, const TCHAR* name, int value) {
    if (!m_registryKey.IsEmpty())
        return SectionKey(*this, section).write(name, REG_DWORD, &value, sizeof value);
    return WriteProfileString(section, name, CString(std::to_string(value).c_str()));
}

CString CWinApp::GetProfileString(const TCHAR* section, const TCHAR* name, const TCHAR* otherwise) {
    if (m_registryKey.IsEmpty()) {
        return GetPrivateProfileStringW(section, name, otherwise, m_profileName);
    }
    std::string data;
    if (!SectionKey(*this, section).read(name, REG_SZ, data)) return otherwise;
    return CString(reinterpret_cast<const TCHAR*>(data.data()), int(data.size() / sizeof(TCHAR)) - 1);
}

BOOL CWinApp::WriteProfileString(const TCHAR* section, const TCHAR* name, const TCHAR* value) {
    if (m_registryKey.IsEmpty()) return WritePrivateProfileStringW(section, name, value, m_profileName);
    const SectionKey key(*this, section);
    return value ? key.write(name, REG_SZ, value, (wcslen(value) + 1) * sizeof(TCHAR)) : key.remove(name);
}
