// The registry: keys that hold typed values and subkeys, kept between runs and shared by the user's
// processes. Names are case-insensitive and enumerated in order of creation. Every function returns an error
// code. When a new registry has taken the place of a damaged one, nothing is found or written through keys
// that were opened before.
#pragma once

#include "Platform/Base/Text.h"

#include <string>

using HKEY = struct RegistryKey*;
inline const HKEY HKEY_CLASSES_ROOT = reinterpret_cast<HKEY>(std::uintptr_t(1));
inline const HKEY HKEY_CURRENT_USER = reinterpret_cast<HKEY>(std::uintptr_t(2));
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(std::uintptr_t(3));

enum : DWORD {
    KEY_QUERY_VALUE = 1,
    KEY_SET_VALUE = 2,
    KEY_CREATE_SUB_KEY = 4,
    KEY_ENUMERATE_SUB_KEYS = 8,
    KEY_READ = 0x20019,
    KEY_WRITE = 0x20006,

    REG_SZ = 1,
    REG_EXPAND_SZ = 2,
    REG_DWORD = 4,
    REG_QWORD = 11,

    REG_CREATED_NEW_KEY = 1,
    REG_OPENED_EXISTING_KEY = 2,
};

DWORD RegOpenKeyExW(HKEY parent, const TCHAR* path, DWORD access, HKEY* key);
DWORD RegCreateKeyExW(HKEY parent, const TCHAR* path, DWORD access, HKEY* key, DWORD* disposition = nullptr);
DWORD RegCloseKey(HKEY key);
// Makes a root stand for `replacement` in this process, which may be closed afterwards. Null restores the
// root.
DWORD RegOverridePredefKey(HKEY root, HKEY replacement);
DWORD RegDeleteKeyW(HKEY parent, const TCHAR* path); // refuses a key that has keys of its own

// Texts are stored with their terminating zero.
DWORD RegQueryValueExW(HKEY key, const TCHAR* name, DWORD* type, std::string* data);
DWORD RegSetValueExW(HKEY key, const TCHAR* name, DWORD type, const void* data, DWORD size);
DWORD RegDeleteValueW(HKEY key, const TCHAR* name);

// ERROR_NO_MORE_ITEMS at the end.
DWORD RegEnumKeyExW(HKEY key, DWORD index, CString* name);
DWORD RegEnumValueW(HKEY key, DWORD index, CString* name, DWORD* type, std::string* data);

namespace platform {

// Keeps other processes and threads from changing the registry during its lifetime, for read-modify-write
// updates.
class RegistryUpdate {
public:
    RegistryUpdate();
    ~RegistryUpdate();
    RegistryUpdate(const RegistryUpdate&) = delete;
    RegistryUpdate& operator=(const RegistryUpdate&) = delete;

    // Stores the changes, as the destructor would, and returns the error code. On failure none is stored. An
    // inner update leaves this to the outermost one.
    DWORD commit();

private:
    bool m_isOutermost;
};

} // namespace platform
