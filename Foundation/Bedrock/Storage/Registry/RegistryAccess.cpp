/*
 * Keeps one registry key open in m_key and reads or writes its values by type. open() closes the
 * former key first, and m_key alone tells whether the object is open. Reads and writes pass
 * through checkOpen(), which reports a closed object and makes the call fail.
 */
#include "Bedrock/Storage/Registry/RegistryAccess.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Registry/RegUtil.h"
#include "Platform/Files/Environment.h"

#include <cstring>

bool RegistryAccess::open(HKEY root, const AString& path, const AString& subKey) {
    close();
    // After a failure the object must count as closed, whatever the call did to m_key.
    if (!RegUtil::openRegKey(root, path, subKey, &m_key)) m_key = nullptr;
    return isOpen();
}

void RegistryAccess::close() {
    if (m_key) RegCloseKey(m_key);
    m_key = nullptr;
}

bool RegistryAccess::checkOpen() const {
    if (!isOpen()) dbgAssertionFailed();
    return isOpen();
}

template <class Number>
bool RegistryAccess::readNumber(const AString& name, DWORD type, Number* value) const {
    DWORD foundType = 0;
    std::string data;
    // RegQueryValueExW returns 0 for success, so any other result ends here. The type must match
    // exactly, unlike in RegUtil's readers.
    if (!value || !checkOpen() || RegQueryValueExW(m_key, name, &foundType, &data) || foundType != type)
        return false;
    *value = 0;
    if (data.size() > sizeof *value) return false;
    std::memcpy(value, data.data(), data.size());
    return true;
}

bool RegistryAccess::readDWord(const AString& name, DWORD* value) const {
    return readNumber(name, REG_DWORD, value);
}
bool RegistryAccess::readQword(const AString& name, Int64* value) const {
    return readNumber(name, REG_QWORD, value);
}

bool RegistryAccess::readString(const AString& name, AString* value) const {
    DWORD type = 0;
    std::string data;
    if (!value || !checkOpen() || RegQueryValueExW(m_key, name, &type, &data)) return false;
    if (type != REG_SZ && type != REG_EXPAND_SZ) return false;
    *value = RegUtil::textOf(data);
    // Variables are replaced at each read, so writing the result back would store the expanded
    // text.
    if (type == REG_EXPAND_SZ) *value = ExpandEnvironmentStringsW(*value);
    return true;
}

DWORD RegistryAccess::valueType(const AString& name, DWORD* size) const {
    if (!size) return 0;
    *size = 0;
    DWORD type = 0;
    std::string data;
    // 0 is also REG_NONE, so a value of that type differs from a missing one only by its size.
    if (!checkOpen() || RegQueryValueExW(m_key, name, &type, &data)) return 0;
    *size = DWORD(data.size());
    return type;
}

bool RegistryAccess::enumerateDWord(DWORD* value) {
    if (!value || !checkOpen()) return false;
    CString name;
    DWORD type = 0;
    std::string data;
    while (RegEnumValueW(m_key, m_position, &name, &type, &data) == ERROR_SUCCESS) {
        // Advances before the type test, so the next call goes on behind this value: with a text,
        // a DWORD, a text and a DWORD, two calls succeed, leaving m_position at 2 and 4, and the
        // third returns false.
        ++m_position;
        if (type == REG_DWORD && readDWord(name, value)) return true;
    }
    return false;
}

bool RegistryWriteAccess::open(HKEY root, const AString& path, const AString& subKey) {
    close();
    // Locals take the results, so a failed call leaves the object closed with disposition 0.
    HKEY key = nullptr;
    DWORD disposition = 0;
    if (RegCreateKeyExW(root, path + u"\\" + subKey, KEY_READ | KEY_WRITE, &key, &disposition)) return false;
    m_key = key;
    m_disposition = disposition;
    return true;
}

void RegistryWriteAccess::close() {
    RegistryAccess::close();
    m_disposition = 0;
}

bool RegistryWriteAccess::write(const AString& name, DWORD type, const void* data, std::size_t size) {
    return checkOpen() && RegSetValueExW(m_key, name, type, data, DWORD(size)) == ERROR_SUCCESS;
}

bool RegistryWriteAccess::writeDWord(const AString& name, DWORD value) {
    return write(name, REG_DWORD, &value, sizeof value);
}
bool RegistryWriteAccess::writeQword(const AString& name, Int64 value) {
    return write(name, REG_QWORD, &value, sizeof value);
}

bool RegistryWriteAccess::writeString(const AString& name, const AString& value, bool expandable) {
    // In bytes, with the closing zero: three characters take 8.
    const std::size_t size = (std::size_t(value.getLength()) + 1) * sizeof(TCHAR);
    return write(name, expandable ? REG_EXPAND_SZ : REG_SZ, value.astr(), size);
}

bool RegistryTestAccess::isWriteable(HKEY root) {
    constexpr TCHAR probe[] = u"Ostin Writable Key";
    if (!open(root, probe, u"")) return false;
    // Has to be read before close(), which sets it to 0.
    const bool wasCreated = disposition() == REG_CREATED_NEW_KEY;
    close();
    // A deleted key disappears only once its handles are closed, so close() comes first.
    RegDeleteKeyW(root, probe);
    return wasCreated;
}
