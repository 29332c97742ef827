/*
 * Converts numbers, resources and environment variables to text and text back to numbers, and
 * joins, splits and normalises strings. The `format` and `formatRes` templates end in `vformat`
 * and `vformatRes`, which warn about a bad format but still return the string. Resource loading
 * runs through `loadString(const ResourceId&)`, which a `CoreId` reaches by its resource id.
 */
#include "Bedrock/Core/Text/AString.h"

#include "Bedrock/Core/Text/AStringLists.h"
#include "Bedrock/Core/Text/AStringValidation.h"
#include "Bedrock/Core/Values/CoreId.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Resources/ResourceSelector.h"
#include "Platform/Files/Environment.h"
#include "Platform/Values/Com.h"

#include <limits>
#include <utility>

namespace {
constinit const std::atomic<bool> g_never = false;
}
// Copying a string dereferences this pointer, so it must lead to a flag before any dynamic
// initialiser runs; `constinit` ensures that for both.
constinit std::atomic<const std::atomic<bool>*> AString::s_isSharingDisabled = &g_never;

AString& AString::assign(int number) {
    m_text = formatText("%i", number);
    return *this;
}
AString& AString::append(int number) {
    m_text += formatText("%i", number);
    return *this;
}
AString& AString::append(unsigned number) {
    m_text += formatText("%u", number);
    return *this;
}
AString& AString::append(UInt64 number) {
    m_text += formatText("%Iu", number);
    return *this;
}

AString& AString::assign(double number, const char* format) {
    m_text = formatText(format ? format : "%g", number);
    return *this;
}

AString& AString::append(double number, const char* format) {
    m_text += formatText(format ? format : "%g", number);
    return *this;
}

// The 0 takes the place of the bad index: `mid(-2, 3)` warns and gives the first three units.
int AString::warnNegative(const char* message, SourcePlace place) {
    dbgWarn(message, DbgWarnSeverity::Warn, place);
    return 0;
}

bool AString::toInt(int* out, int base) const {
    const TCHAR* end;
    const LONG value = wcstol(astr(), &end, base);
    using Range = std::numeric_limits<LONG>;
    // On overflow `wcstol` returns an end of the range, so both ends are refused, even
    // "2147483647" itself. Empty text needs its own test: `end` then rests on the terminator, just
    // as after a complete number.
    if (isEmpty() || *end || value == Range::max() || value == Range::min()) return false;
    *out = value;
    return true;
}

bool AString::toULong(DWORD* out, int base) const {
    const TCHAR* end;
    const ULONG value = wcstoul(astr(), &end, base);
    if (isEmpty() || *end) return false;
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

AString::operator _bstr_t() const { return _bstr_t(astr()); }
AString::operator _variant_t() const { return _variant_t(astr()); }

bool AString::getEnvironmentVariable(const TCHAR* name) {
    CString value; // the name may be this text
    const bool exists = GetEnvironmentVariableW(name, value);
    m_text = std::move(value);
    return exists;
}

AString& AString::vformat(const FormatText& format, FmtArgs args) {
    bool matches;
    // The arguments may point into `m_text`, so the result is built apart and moved in last, even
    // after a warning.
    CString text = ::vformat(format, args, &matches);
    if (!format.isChecked) {
        const AString shown = format.wide ? AString(format.wide) : AString(format.narrow);
        if (!matches || !AStringValidation::isAValidOldStyleFormatString(shown))
            dbgWarn(formatText("Invalid string supplied to 'AString::vformat'\r\n   '%s'\r\n", shown));
    }
    m_text = std::move(text);
    return *this;
}

AString& AString::vformatRes(const TCHAR* message, FmtArgs args) {
    if (!AStringValidation::isAValidGlobalizationFormatString(message)) {
        dbgWarn(formatText("Invalid string supplied to 'AString::vformatRes'\r\n   '%s'\r\n", message));
        // A message like "%s of %d" has no numbered inserts and is formatted by the other rules
        // instead.
        return vformat({message}, args);
    }
    if (*message && !formatMessage(message, args, m_text))
        dbgWarn(formatText("FormatMessage failed (with error %d) in 'AString::vformat'\r\n   %s\r\n",
                           GetLastError(), message));
    return *this;
}

bool AString::loadString(const ResourceId& id) {
    // Loaded apart, so that a failure leaves the text as it was.
    CString loaded;
    if (!ResourceSelector::loadString(id, &loaded)) return false;
    *this = loaded;
    return true;
}

bool AString::loadString(const CoreId& id) { return loadString(id.getCoreResourceId()); }
AString& AString::loadStr(const CoreId& id) { return loadStr(id.getCoreResourceId()); }

AString& AString::loadStr(const ResourceId& id) {
    if (!loadString(id)) dbgWarn("Failed to load string from resource!");
    return *this;
}

AString AString::textOf(const ResourceId& id) {
    AString text;
    // A missing resource gives the empty string without a warning, and `formatRes` then leaves its
    // text alone.
    text.loadString(id);
    return text;
}

AString removeLineFeeds(AString text) {
    // The pairs must go before the single LF, or each CR LF would end as two CRs. "a\r\nb\n\rc\nd"
    // becomes "a\rbc\rd".
    text.replace(u"\r\n", u"\r");
    text.replace(u"\n\r", u"");
    text.replace(u'\n', u'\r');
    return text;
}

AString stripNumbers(const AString& text) {
    AString result = text;
    for (TCHAR digit = u'0'; digit <= u'9'; ++digit) result.replace(digit, u'#');
    // "-12.5e3" is "-##.#e#" by now, then "##.#e#", "##e#", "##" and "#". Each pattern repeats
    // until it finds nothing, since one pass over "####" still leaves "##"; every replacement
    // shortens the text, so the loops end.
    for (const TCHAR* number : {u"-#", u"#.#", u"#e#", u"##"})
        while (result.replace(number, u"#")) {}
    return result;
}

AString joinStrings(const AString& separator, const Arr<AString>& parts) {
    AString result;
    for (int i = 0; i < parts.size(); ++i) {
        if (i) result.append(separator);
        result.append(parts[i]);
    }
    return result;
}

AString joinStrings(TCHAR separator, const Arr<AString>& parts) {
    return joinStrings(AString(separator, 1), parts);
}

Arr<AString> splitString(const AString& text, TCHAR separator) {
    Arr<AString> parts;
    int start = 0;
    for (int end; (end = text.find(separator, start)) >= 0; start = end + 1)
        parts.appendOne(text.mid(start, end - start));
    // What follows the last separator is a piece too: "a," gives "a" and "", and an empty text
    // gives one empty piece.
    parts.appendOne(text.mid(start));
    return parts;
}

Arr<int> parseCommaSeparatedInts(const AString& text) {
    Arr<int> numbers;
    for (const AString& part : splitString(text, u','))
        if (!part.isEmpty()) numbers.appendOne(_wtoi(part));
    return numbers;
}
