/*
 * Opens, reads, writes, deletes and enumerates registry keys through free functions. Those that
 * open a key for the caller give out a raw handle; those that need one only for a while take an
 * OpenKey from openOwned(), which closes itself on return. The number readers share readNumber(),
 * which accepts a value by its size and ignores its type.
 */
#include "Bedrock/Storage/Registry/RegUtil.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Files/Paths.h"

#include <cstring>
#include <memory>

namespace {

using OpenKey = std::unique_ptr<RegistryKey, DWORD (*)(HKEY)>;

// type_identity_t keeps the format out of deduction, so A comes from the values alone.
template <class... A> void note(Fmt<std::type_identity_t<A>...> format, const A&... values) {
    // The filter is tested before the text is formatted, so a quiet journal costs no formatting.
    if (FYI::g_FyiFilter & FYI::VerboseNotes) FYI::fyiComment(AString().vformat(format, fmtArgs(values...)));
}

DWORD openRegKeyWithAccess(HKEY root, const AString& path, const AString& subKey, DWORD access, HKEY* key) {
    // An empty sub-key adds no backslash, so `path` itself is opened.
    return RegOpenKeyExW(root, subKey.isEmpty() ? path : path + u"\\" + subKey, access, key);
}

// Null, with the reason in `error`, when it cannot be opened.
OpenKey openOwned(HKEY root, const AString& path, const AString& subKey, DWORD access,
                  DWORD* error = nullptr) {
    HKEY key = nullptr;
    const DWORD result = openRegKeyWithAccess(root, path, subKey, access, &key);
    if (error) *error = result;
    // unique_ptr does not call its deleter for null, so RegCloseKey runs only for a key that was
    // opened.
    return {result == ERROR_SUCCESS ? key : nullptr, RegCloseKey};
}

bool readAtMost(HKEY key, const AString& name, Int64 mostBytes, std::string& data) {
    DWORD type = 0;
    return RegQueryValueExW(key, name, &type, &data) == ERROR_SUCCESS && Int64(data.size()) <= mostBytes;
}

template <class Number> bool readNumber(HKEY key, const AString& name, Number* value) {
    std::string data;
    if (!readAtMost(key, name, sizeof *value, data)) return false;
    *value = 0;
    // Shorter data fills the low bytes and the rest stay 0: a four-byte 0xFFFFFFFF read as Int64
    // gives 4294967295, not -1. Eight bytes do not fit a DWORD, even for a small number.
    std::memcpy(value, data.data(), data.size());
    return true;
}

} // namespace

AString RegUtil::textOf(const std::string& data) {
    // Half a character at the end is dropped, so 7 bytes give 3 characters; the string supplies
    // the closing zero that the data may lack.
    std::u16string text(data.size() / sizeof(TCHAR), 0);
    std::memcpy(text.data(), data.data(), text.size() * sizeof(TCHAR));
    return text.c_str();
}

bool RegUtil::openRegKey(HKEY root, const AString& path, const AString& subKey, HKEY* key) {
    return openRegKeyWithAccess(root, path, subKey, KEY_READ, key) == ERROR_SUCCESS;
}

bool RegUtil::openRegKeyForWrite(HKEY root, const AString& path, const AString& subKey, HKEY* key) {
    const AString keyPath = path + u"\\" + subKey;
    note("key=%s", keyPath);
    return RegCreateKeyExW(root, keyPath, KEY_READ | KEY_WRITE, key) == ERROR_SUCCESS;
}

bool RegUtil::readRegDword(HKEY key, const AString& name, DWORD* value) {
    const bool isRead = readNumber(key, name, value);
    // This runs after a failure too and then shows what the caller had put there, so *value must
    // be initialized before the call.
    note("value(%s)=%d", name, int(*value));
    return isRead;
}

bool RegUtil::readRegQword(HKEY key, const AString& name, Int64* value) {
    const bool isRead = readNumber(key, name, value);
    note("value(%s)=%I64i", name, *value);
    return isRead;
}

bool RegUtil::readRegString(HKEY key, const AString& name, int mostBytes, AString* value) {
    std::string data;
    // `mostBytes` includes the stored closing zero: "abc" takes 8 bytes.
    const bool isRead = readAtMost(key, name, mostBytes, data);
    if (isRead) *value = textOf(data);
    note("value(%s)=%s", name, *value);
    return isRead;
}

bool RegUtil::writeRegDword(HKEY key, const AString& name, DWORD value) {
    note("value(%s)=%d", name, int(value));
    return RegSetValueExW(key, name, REG_DWORD, &value, sizeof value) == ERROR_SUCCESS;
}

bool RegUtil::writeRegQword(HKEY key, const AString& name, Int64 value) {
    note("value(%s)=%I64i", name, value);
    return RegSetValueExW(key, name, REG_QWORD, &value, sizeof value) == ERROR_SUCCESS;
}

bool RegUtil::writeRegString(HKEY key, const AString& name, const AString& value) {
    note("value(%s)=%s", name, value);
    const DWORD size = DWORD(value.getLength() + 1) * sizeof(TCHAR);
    return RegSetValueExW(key, name, REG_SZ, value.astr(), size) == ERROR_SUCCESS;
}

bool RegUtil::deleteRegKey(HKEY root, const AString& path, const AString& subKey) {
    // RegDeleteKeyW takes a name below an open key, so this opens the parent.
    const OpenKey key = openOwned(root, path, u"", KEY_READ | KEY_WRITE);
    return key && RegDeleteKeyW(key.get(), subKey) == ERROR_SUCCESS;
}

bool RegUtil::deleteRegValue(HKEY root, const AString& path, const AString& name) {
    const OpenKey key = openOwned(root, path, u"", KEY_READ | KEY_WRITE);
    return key && RegDeleteValueW(key.get(), name) == ERROR_SUCCESS;
}

VisitingContinuation RegUtil::visitRegSubKeys(HKEY root, const AString& path, const AString& subKey,
                                              const SubKeyVisitor& visitor) {
    DWORD error = ERROR_SUCCESS;
    const OpenKey key = openOwned(root, path, subKey, KEY_ENUMERATE_SUB_KEYS, &error);
    if (!key) {
        note("could not open key for enumeration err=%d", error);
        return StopVisiting;
    }
    // The index counts the sub-keys present at each call: a visitor that deletes the one it gets
    // makes the loop skip the next.
    for (DWORD index = 0;; ++index) {
        CString name;
        error = RegEnumKeyExW(key.get(), index, &name);
        if (error == ERROR_NO_MORE_ITEMS) return ContinueVisiting;
        // A name of MAX_PATH characters or more ends the visit like a failed call.
        if (error == ERROR_SUCCESS && name.GetLength() >= MAX_PATH) error = ERROR_MORE_DATA;
        if (error != ERROR_SUCCESS) {
            note("err=%d", error);
            dbgWarn("RegEnumKeyEx failure (key size?)");
            return StopVisiting;
        }
        // Closed at the end of each round, so the visitor must not keep the handle.
        const OpenKey child = openOwned(key.get(), name, u"", KEY_QUERY_VALUE, &error);
        if (!child) {
            note("err=%d", error);
            dbgWarn("during enumeration, could not open sub-key for query");
            return StopVisiting;
        }
        if (visitor(child.get(), name) == StopVisiting) return StopVisiting;
    }
}
