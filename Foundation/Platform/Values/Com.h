// The value types of automation interfaces (`BSTR`, `VARIANT`), and GUIDs with their texts.
#pragma once

#include "Platform/Base/Text.h"

#include <concepts>

// Zero-terminated text whose length stands before it, owned by whoever holds it.
using BSTR = TCHAR*;
BSTR SysAllocString(const TCHAR* text); // null for null, or when there is no memory
BSTR SysAllocStringLen(const TCHAR* text, UINT length);
UINT SysStringLen(BSTR text);
void SysFreeString(BSTR text);

class _bstr_t {
public:
    _bstr_t() = default;
    // Takes the text over, or a copy of it. Raises `_com_error` (E_OUTOFMEMORY) when that cannot be made.
    _bstr_t(BSTR text, bool copy);
    template <std::same_as<const TCHAR*> T> _bstr_t(T text) : m_text(copyOf(text)) {}
    _bstr_t(const _bstr_t& other);
    _bstr_t(_bstr_t&& other) noexcept : m_text(other.Detach()) {}
    ~_bstr_t() { SysFreeString(m_text); }
    _bstr_t& operator=(_bstr_t other);
    operator const TCHAR*() const { return m_text; }
    // Compare the texts as AString. The conversion would let these compare addresses.
    friend bool operator==(const _bstr_t&, const _bstr_t&) = delete;
    friend auto operator<=>(const _bstr_t&, const _bstr_t&) = delete;
    template <std::same_as<TCHAR> C> friend bool operator==(const _bstr_t&, const C*) = delete;
    template <std::same_as<TCHAR> C> friend auto operator<=>(const _bstr_t&, const C*) = delete;
    UINT length() const { return SysStringLen(m_text); }
    BSTR Detach() noexcept;

private:
    static BSTR copyOf(const TCHAR* text);
    BSTR m_text = nullptr;
};

using VARTYPE = WORD;
using VARIANT_BOOL = std::int16_t; // true is -1
enum : VARTYPE { VT_EMPTY = 0, VT_I2 = 2, VT_I4 = 3, VT_R8 = 5, VT_BSTR = 8, VT_BOOL = 11 };

struct VARIANT {
    VARTYPE vt = VT_EMPTY;
    union {
        UInt64 bits = 0;
        std::int16_t iVal;
        LONG lVal;
        double dblVal;
        VARIANT_BOOL boolVal;
        BSTR bstrVal;
    };
};
HRESULT VariantClear(VARIANT* value);
// Each type into each other, but none into a VT_I2, which is what scripts give small integers as. A text that
// is no number or truth value is DISP_E_TYPEMISMATCH, a number that does not fit DISP_E_OVERFLOW; the target
// is then as it was.
HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, VARTYPE type);

// A `VARIANT` that owns its text.
class _variant_t : public VARIANT {
public:
    _variant_t() = default;
    _variant_t(LONG value) { vt = VT_I4, lVal = value; }
    _variant_t(double value) { vt = VT_R8, dblVal = value; }
    template <std::same_as<std::int16_t> T> _variant_t(T value) { vt = VT_I2, iVal = value; }
    // Exactly these types: else any pointer would become a truth value.
    template <std::same_as<bool> T> _variant_t(T value) { vt = VT_BOOL, boolVal = value ? -1 : 0; }
    template <std::same_as<const TCHAR*> T> _variant_t(T value) {
        vt = VT_BSTR, bstrVal = _bstr_t(value).Detach();
    }
    _variant_t(const VARIANT& other);
    _variant_t(const _variant_t& other) : _variant_t(static_cast<const VARIANT&>(other)) {}
    _variant_t(_variant_t&& other) noexcept : VARIANT(other) { other.vt = VT_EMPTY; }
    ~_variant_t() { VariantClear(this); }
    _variant_t& operator=(_variant_t other);
    void ChangeType(VARTYPE type); // throws a `COleException` when there is no such value
};
using COleVariant = _variant_t;

// A new random GUID.
HRESULT CoCreateGuid(GUID* guid);
inline HRESULT UuidCreate(GUID* guid) { return CoCreateGuid(guid); }
CString UuidToString(const GUID& guid);    // 36 characters in lower case
CString StringFromCLSID(const GUID& guid); // 38 characters in upper case, with braces
// Reads exactly the form with braces, in any case. On failure the GUID is null.
HRESULT CLSIDFromString(const TCHAR* text, GUID* guid);
