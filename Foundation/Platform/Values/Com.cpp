/*
 * Makes and frees length-prefixed strings, converts tagged values from one type to another, and
 * creates, prints and parses GUIDs. A string is one heap block with its byte length just before
 * the address handed out, so it must be freed by the function here that steps back to the block's
 * start. The owning classes build on these functions and pass ownership on by detaching or
 * swapping. A conversion completes its result before it touches the target, which lets a value be
 * converted in place.
 */
#include "Platform/Values/Com.h"

#include "Platform/Base/Exceptions.h"
#include "Platform/Base/Format.h"

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <sys/random.h>
#include <utility>

namespace {
// The length in bytes takes the last four of these, so that the text stays aligned.
constexpr std::size_t lengthRoom = 8;
} // namespace

BSTR SysAllocString(const TCHAR* text) {
    return text ? SysAllocStringLen(text, UINT(wcslen(text))) : nullptr;
}

BSTR SysAllocStringLen(const TCHAR* text, UINT length) {
    const std::size_t bytes = std::size_t(length) * sizeof(TCHAR);
    if (bytes > INT32_MAX) return nullptr;
    // calloc supplies the terminator, and zeroed text when none is given. For "abc" the block has
    // 8 + 6 + 2 = 16 bytes: the length 6 stands in bytes 4 to 7 and the text starts at byte 8.
    auto* const block = static_cast<char*>(std::calloc(1, lengthRoom + bytes + sizeof(TCHAR)));
    if (!block) return nullptr;
    const DWORD stored = DWORD(bytes);
    std::memcpy(block + lengthRoom - sizeof stored, &stored, sizeof stored);
    if (text) std::memcpy(block + lengthRoom, text, bytes);
    return reinterpret_cast<BSTR>(block + lengthRoom);
}

UINT SysStringLen(BSTR text) {
    // The stored length counts bytes. Reading it, rather than looking for a zero, keeps text with
    // embedded zeros whole.
    return text ? reinterpret_cast<const DWORD*>(text)[-1] / DWORD(sizeof(TCHAR)) : 0;
}

void SysFreeString(BSTR text) {
    if (text) std::free(reinterpret_cast<char*>(text) - lengthRoom);
}

_bstr_t::_bstr_t(BSTR text, bool copy)
    : m_text(copy && text ? SysAllocStringLen(text, SysStringLen(text)) : text) {
    if (text && !m_text) throw _com_error(E_OUTOFMEMORY);
}

BSTR _bstr_t::copyOf(const TCHAR* text) {
    const BSTR copy = SysAllocString(text);
    if (text && !copy) throw _com_error(E_OUTOFMEMORY);
    return copy;
}

_bstr_t::_bstr_t(const _bstr_t& other) : _bstr_t(other.m_text, true) {}

// The parameter is already a copy or a moved value, so a failed copy leaves this object as it was.
// The old text is freed with the parameter.
_bstr_t& _bstr_t::operator=(_bstr_t other) {
    std::swap(m_text, other.m_text);
    return *this;
}

BSTR _bstr_t::Detach() noexcept { return std::exchange(m_text, nullptr); }

HRESULT VariantClear(VARIANT* value) {
    // The reset to VT_EMPTY keeps a second call from freeing the text again.
    if (value->vt == VT_BSTR) SysFreeString(value->bstrVal);
    *value = VARIANT();
    return S_OK;
}

namespace {

HRESULT numberOf(const VARIANT& value, double& number) {
    switch (value.vt) {
    case VT_EMPTY:
        number = 0;
        return S_OK;
    case VT_I2:
        number = value.iVal;
        return S_OK;
    case VT_I4:
        number = value.lVal;
        return S_OK;
    case VT_R8:
        number = value.dblVal;
        return S_OK;
    case VT_BOOL:
        number = value.boolVal;
        return S_OK;
    case VT_BSTR: {
        const CString text = CString(value.bstrVal).Trim();
        const TCHAR* end;
        number = wcstod(text, &end);
        // Empty text, leftovers as in "12x", and values that are not finite are all refused.
        return text.IsEmpty() || *end || !std::isfinite(number) ? DISP_E_TYPEMISMATCH : S_OK;
    }
    default:
        return DISP_E_TYPEMISMATCH;
    }
}

HRESULT textOf(const VARIANT& value, BSTR& text) {
    switch (value.vt) {
    case VT_EMPTY:
        text = SysAllocString(u"");
        break;
    case VT_I2:
        text = SysAllocString(formatText("%d", value.iVal));
        break;
    case VT_I4:
        text = SysAllocString(formatText("%d", value.lVal));
        break;
    case VT_R8:
        // Fifteen digits hide binary rounding: 0.1 + 0.2 gives "0.3".
        text = SysAllocString(formatText("%.15G", value.dblVal));
        break;
    case VT_BOOL:
        text = SysAllocString(value.boolVal ? u"-1" : u"0");
        break;
    case VT_BSTR:
        // A null BSTR becomes an allocated empty text, so null here can only mean that memory ran
        // out.
        text = SysAllocStringLen(value.bstrVal, SysStringLen(value.bstrVal));
        break;
    default:
        return DISP_E_TYPEMISMATCH;
    }
    return text ? S_OK : E_OUTOFMEMORY;
}

} // namespace

HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, VARTYPE type) {
    VARIANT result;
    result.vt = type;
    double number = 0;
    HRESULT error = S_OK;
    switch (type) {
    case VT_EMPTY:
        break;
    case VT_BSTR:
        error = textOf(*source, result.bstrVal);
        break;
    case VT_BOOL: {
        const bool isText = source->vt == VT_BSTR && source->bstrVal;
        const bool isTrue = isText && _wcsicmp(source->bstrVal, u"True") == 0;
        // "False" skips the numeric reading and leaves the number at 0. Other texts must be
        // numbers, so "-1", as textOf writes true, is read back as true.
        if (!isTrue && !(isText && _wcsicmp(source->bstrVal, u"False") == 0))
            error = numberOf(*source, number);
        result.boolVal = isTrue || number != 0 ? -1 : 0;
        break;
    }
    case VT_R8:
        error = numberOf(*source, number);
        result.dblVal = number;
        break;
    case VT_I4:
        error = numberOf(*source, number);
        number = std::nearbyint(number); // halves go to the even neighbour
        // Adding 0.5 centres the uneven range: 2147483647 and -2147483648 both give 2147483647.5
        // and pass, while their outer neighbours fail. The negated test also catches NaN.
        if (error == S_OK && !(std::fabs(number + 0.5) < 2147483648.0)) error = DISP_E_OVERFLOW;
        result.lVal = error == S_OK ? LONG(number) : 0;
        break;
    default:
        error = DISP_E_TYPEMISMATCH;
    }
    if (error != S_OK) return error;
    // Target and source may be the same variable, so the old text is freed only now. The target
    // then owns the text in the result.
    VariantClear(target);
    *target = result;
    return S_OK;
}

_variant_t::_variant_t(const VARIANT& other) : VARIANT(other) {
    // The base copy shares the other's pointer; it is replaced by a copy of its own, or both
    // destructors would free one text.
    if (vt == VT_BSTR) bstrVal = _bstr_t(other.bstrVal, true).Detach();
}

_variant_t& _variant_t::operator=(_variant_t other) {
    // Swaps the bare structs. Swapping as _variant_t would assign through this very operator and
    // never end.
    std::swap<VARIANT>(*this, other);
    return *this;
}

void _variant_t::ChangeType(VARTYPE type) {
    if (const HRESULT error = VariantChangeType(this, this, type); error != S_OK)
        throw new COleException(error);
}

HRESULT CoCreateGuid(GUID* guid) {
    *guid = {};
    if (getentropy(guid, sizeof *guid) != 0) {
        *guid = {};
        return E_FAIL;
    }
    // Keeps 12 random bits below the version digit: 0xABCD becomes 0x4BCD. The next line turns
    // 0xFF into 0xBF.
    guid->Data3 = WORD((guid->Data3 & 0x0FFF) | 0x4000); // version 4, variant 1: random
    guid->Data4[0] = BYTE((guid->Data4[0] & 0x3F) | 0x80);
    return S_OK;
}

CString UuidToString(const GUID& guid) {
    const BYTE* const last = guid.Data4;
    return formatText("%08x-%04x-%04x-%02x%02x-%02x%02x%02x%02x%02x%02x", guid.Data1, guid.Data2, guid.Data3,
                      last[0], last[1], last[2], last[3], last[4], last[5], last[6], last[7]);
}

CString StringFromCLSID(const GUID& guid) { return u"{" + UuidToString(guid).MakeUpper() + u"}"; }

HRESULT CLSIDFromString(const TCHAR* text, GUID* guid) {
    *guid = {};
    constexpr TCHAR form[] = u"{00000000-0000-0000-0000-000000000000}";
    BYTE bytes[16] = {};
    int digits = 0;
    // The form's terminator is compared too, so longer text is refused; shorter text fails at its
    // own terminator, before anything beyond it is read.
    for (std::size_t i = 0; i < std::size(form); ++i) {
        if (form[i] != u'0') {
            if (text[i] != form[i]) return CO_E_CLASSSTRING;
            continue;
        }
        // Read one digit at a time, so that wcstoul cannot accept a sign, a space or an 0x prefix
        // within a group.
        const TCHAR one[] = {text[i], 0};
        const TCHAR* end;
        const ULONG value = wcstoul(one, &end, 16);
        if (end == one) return CO_E_CLASSSTRING;
        // Two digits fill a byte, the high one first: "3F" gives 3, then 3 << 4 | 15 = 63.
        bytes[digits / 2] = BYTE(bytes[digits / 2] << 4 | value);
        ++digits;
    }
    // Built by shifts, so the result does not depend on the machine's byte order.
    guid->Data1 = DWORD(bytes[0]) << 24 | DWORD(bytes[1]) << 16 | DWORD(bytes[2]) << 8 | bytes[3];
    guid->Data2 = WORD(bytes[4] << 8 | bytes[5]);
    guid->Data3 = WORD(bytes[6] << 8 | bytes[7]);
    std::memcpy(guid->Data4, bytes + 8, sizeof guid->Data4);
    return S_OK;
}
