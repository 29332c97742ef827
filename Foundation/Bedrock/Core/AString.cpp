/*
 * Turns numbers and formatted arguments into the string's text, and parses numbers out of it. The
 * parsers succeed only if the whole non-empty text is a number, and write their result only then.
 */
#include "Bedrock/Core/AString.h"

#include "Bedrock/Diagnostics/Dbg.h"

#include <limits>
#include <utility>

namespace {
// Constant initialisation makes the flag readable before any dynamic initialiser has run.
constinit const bool g_never = false;
}
constinit const bool* AString::s_isSharingDisabled = &g_never;

AString& AString::assign(int number) { return m_text = formatText("%i", number), *this; }
AString& AString::append(int number) { return m_text += formatText("%i", number), *this; }
AString& AString::append(unsigned number) { return m_text += formatText("%u", number), *this; }
AString& AString::append(unsigned long long number) { return m_text += formatText("%Iu", number), *this; }

AString& AString::assign(double number, const char* format) {
    return m_text = formatText(format ? format : "%g", number), *this;
}

AString& AString::append(double number, const char* format) {
    return m_text += formatText(format ? format : "%g", number), *this;
}

int AString::warnNegative(const char* message) {
    dbgWarn(__LINE__, "AString", message);
    return 0;
}

bool AString::toInt(int* out, int base) const {
    const TCHAR* end;
    const LONG value = wcstol(astr(), &end, base);
    using Limits = std::numeric_limits<LONG>;
    // "12a" stops at the 'a' and is refused. `wcstol` reports overflow by returning the limits, so
    // a text that spells out exactly one of the limits is refused too.
    if (isEmpty() || *end || value == Limits::max() || value == Limits::min()) return false;
    *out = value;
    return true;
}

bool AString::toULong(DWORD* out, int base) const {
    const TCHAR* end;
    const ULONG value = wcstoul(astr(), &end, base);
    if (isEmpty() || *end) return false;
    // A null `out` only asks whether the text is a number.
    if (out) *out = value;
    return true;
}

bool AString::toDouble(double* out) const {
    const TCHAR* end;
    const double value = wcstod(astr(), &end);
    if (isEmpty() || *end) return false;
    *out = value;
    return true;
}

AString& AString::vformat(const FormatText& format, FmtArgs args) {
    bool matches;
    // The text is built apart and stored last, so the format and the arguments may point into this
    // string. A mismatch is warned of, but the text is stored all the same.
    CString text = ::vformat(format, args, &matches);
    if (!matches) {
        const AString shown = format.wide ? AString(format.wide) : AString(format.narrow);
        dbgWarn(__LINE__, "AString",
                formatText("Invalid string supplied to 'AString::vformat'\r\n   '%s'\r\n", shown));
    }
    m_text = std::move(text);
    return *this;
}
