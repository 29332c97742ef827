/*
 * Implements text on 16-bit units: the C library's functions, the reading of numbers, and the
 * shared string `CString`. The integer readers share `parseInteger`, which yields a sign and a
 * saturating magnitude that each of them then fits to its own width. A `CString` points at its
 * characters, with the reference count, length and capacity in a header just before them. Changes
 * write in place if the string is the sole owner and has room; otherwise they fill a fresh buffer
 * first and drop the old one afterwards. Code that writes through `GetBuffer` sets the new length
 * with `ReleaseBuffer`.
 */
#include "Platform/Base/Text.h"

#include "Platform/Faults/Faults.h"

#include <algorithm>
#include <climits>
#include <clocale>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>
#include <string>
#include <unicode/uchar.h>

std::size_t wcslen(const TCHAR* text) { return std::char_traits<TCHAR>::length(text); }

int wcscmp(const TCHAR* a, const TCHAR* b) {
    for (; *a == *b; ++a, ++b)
        if (!*a) return 0;
    return *a < *b ? -1 : 1;
}

int wcsncmp(const TCHAR* a, const TCHAR* b, std::size_t count) {
    for (; count; ++a, ++b, --count) {
        if (*a != *b) return *a < *b ? -1 : 1;
        if (!*a) return 0;
    }
    return 0;
}

int _wcsicmp(const TCHAR* a, const TCHAR* b) {
    // The terminating zero ends the comparison long before this count does.
    return _wcsnicmp(a, b, std::numeric_limits<std::size_t>::max());
}

int _wcsnicmp(const TCHAR* a, const TCHAR* b, std::size_t count) {
    for (; count; ++a, ++b, --count) {
        // Folding to lower case also decides the order: "_" (95) comes before "A", which counts as
        // "a" (97).
        if (foldCase(*a) != foldCase(*b)) return foldCase(*a) < foldCase(*b) ? -1 : 1;
        if (!*a) return 0;
    }
    return 0;
}

const TCHAR* wcschr(const TCHAR* text, TCHAR unit) {
    // The length includes the zero, so a search for 0 finds the end of the text, as in the C
    // library.
    return std::char_traits<TCHAR>::find(text, wcslen(text) + 1, unit);
}

const TCHAR* wcsrchr(const TCHAR* text, TCHAR unit) {
    for (const TCHAR* at = text + wcslen(text); at >= text; --at)
        if (*at == unit) return at;
    return nullptr;
}

const TCHAR* wcsstr(const TCHAR* text, const TCHAR* part) {
    const std::size_t at = std::u16string_view(text).find(part);
    return at == std::u16string_view::npos ? nullptr : text + at;
}

TCHAR* _wcsdup(const TCHAR* text) {
    const std::size_t size = (wcslen(text) + 1) * sizeof(TCHAR);
    void* const copy = std::malloc(size);
    return static_cast<TCHAR*>(copy ? std::memcpy(copy, text, size) : nullptr);
}

int wcscpy_s(TCHAR* target, std::size_t size, const TCHAR* text) {
    const std::size_t length = text ? wcslen(text) : 0;
    // "wall" needs a size of 5, as the zero takes the last unit. `memmove` allows the two texts to
    // overlap.
    if (target && text && length < size) {
        std::memmove(target, text, (length + 1) * sizeof(TCHAR));
        return 0;
    }
    // A refused text leaves an empty target, not a cut one.
    if (target && size) *target = 0;
    const TCHAR* const broken = text ? u"the text fits into the buffer" : u"there is a text";
    platform::reportInvalidParameter(broken, u"wcscpy_s", nullptr, 0);
    return target && text && size ? ERANGE : EINVAL;
}

namespace {

struct ParsedInteger {
    bool isNegative = false;
    UInt64 magnitude = 0; // saturates
};

// Letters count from 10 to 35, whatever their case. 99 lies above every base and so ends a number.
int digitValue(TCHAR unit) {
    if (iswdigit(unit)) return unit - u'0';
    const TCHAR letter = foldCase(unit);
    return letter >= u'a' && letter <= u'z' ? letter - u'a' + 10 : 99;
}

ParsedInteger parseInteger(const TCHAR* text, const TCHAR** end, int base) {
    ParsedInteger result;
    const TCHAR* at = text;
    while (iswspace(*at)) ++at;
    if (*at == u'-' || *at == u'+') result.isNegative = *at++ == u'-';
    // The prefix needs a hexadecimal digit behind it: "0xg" is the number 0, ending at the x. Each
    // unit is looked at only if the one before matched, so this does not read past the zero.
    const bool isHex = at[0] == u'0' && foldCase(at[1]) == u'x' && digitValue(at[2]) < 16;
    if (isHex && (base == 0 || base == 16))
        at += 2, base = 16;
    else if (base == 0)
        base = *at == u'0' ? 8 : 10;
    const TCHAR* const digits = at;
    // After an overflow the remaining digits are skipped without being counted, so that the end
    // still lies behind the whole number.
    for (int digit; (digit = digitValue(*at)) < base; ++at)
        if (__builtin_mul_overflow(result.magnitude, UInt64(base), &result.magnitude) ||
            __builtin_add_overflow(result.magnitude, UInt64(digit), &result.magnitude)) {
            while (digitValue(*at) < base) ++at;
            result.magnitude = ~UInt64(0);
            break;
        }
    // Without digits the end goes back to the very start, before any white space and sign.
    if (end) *end = at == digits ? text : at;
    return result;
}

// A locale of its own keeps the decimal point a "." whatever locale the program has set. It is
// made on first use and kept.
locale_t cLocale() {
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}

} // namespace

LONG wcstol(const TCHAR* text, const TCHAR** end, int base) {
    const auto [isNegative, magnitude] = parseInteger(text, end, base);
    constexpr UInt64 highest = std::numeric_limits<LONG>::max();
    // The negative side reaches one further: "-99999999999" is limited to 2147483648 and gives
    // -2147483648.
    return isNegative ? LONG(-Int64(std::min(magnitude, highest + 1))) : LONG(std::min(magnitude, highest));
}

ULONG wcstoul(const TCHAR* text, const TCHAR** end, int base) {
    const auto [isNegative, magnitude] = parseInteger(text, end, base);
    if (magnitude > std::numeric_limits<ULONG>::max()) return std::numeric_limits<ULONG>::max();
    // A minus wraps around as in the C library: "-1" gives 4294967295.
    return isNegative ? 0 - ULONG(magnitude) : ULONG(magnitude);
}

UInt64 _wcstoui64(const TCHAR* text, const TCHAR** end, int base) {
    const auto [isNegative, magnitude] = parseInteger(text, end, base);
    // The highest magnitude also stands for overflow and ignores the sign; negating it would give
    // 1.
    return isNegative && magnitude != ~UInt64(0) ? 0 - magnitude : magnitude;
}

int _wtoi(const TCHAR* text) { return wcstol(text, nullptr, 10); }

double wcstod(const TCHAR* text, const TCHAR** end) {
    const TCHAR* number = text;
    while (iswspace(*number)) ++number;
    std::string narrow; // what may belong to the number, unit by unit, so that positions agree
    // Letters are let in for exponents, and `strtod_l` decides where the number ends. From
    // "-1.5e+3m" it takes 7 characters, so the end is 7 units behind `number`. All units let
    // through are ASCII, so the cast to `char` loses nothing.
    for (const TCHAR* at = number; digitValue(*at) < 36 || *at == u'.' || *at == u'+' || *at == u'-'; ++at)
        narrow += char(*at);
    char* narrowEnd = nullptr;
    const double value = strtod_l(narrow.c_str(), &narrowEnd, cLocale());
    if (end) *end = narrowEnd == narrow.c_str() ? text : number + (narrowEnd - narrow.c_str());
    return value;
}

bool iswalpha(TCHAR unit) { return u_isalpha(unit); }

TCHAR* CString::allocate(int length, int capacity) {
    // The limit keeps the size in bytes within an int. It also lets `Append` compute one and a
    // half times an old length without overflow.
    if (capacity > (std::numeric_limits<int>::max() - 64) / 2) throw std::bad_alloc();
    // Unlike malloc, operator new lets the application release memory before it fails.
    auto* const header =
        static_cast<Header*>(::operator new(sizeof(Header) + (std::size_t(capacity) + 1) * sizeof(TCHAR)));
    *header = {1, length, capacity};
    // Callers keep the address of the characters, from which `header()` steps back. Apart from the
    // zero behind the text, the characters are still unset and must be filled by the caller.
    TCHAR* const text = reinterpret_cast<TCHAR*>(header + 1);
    text[length] = 0;
    return text;
}

void CString::release(TCHAR* text) noexcept { ::operator delete(reinterpret_cast<Header*>(text) - 1); }

// The next constructor refuses a length of INT_MAX, which here stands for all longer ones too.
CString::CString(const char* text, UINT codePage)
    : CString(text, text ? int(std::min<std::size_t>(std::strlen(text), INT_MAX)) : 0, codePage) {}

CString::CString(const char* text, int length, UINT codePage) {
    if (length <= 0) return;
    // No code page gives more units than bytes, but for the odd one that the second try is for.
    int units = MultiByteToWideChar(codePage, 0, text, length, GetBufferSetLength(length), length);
    if (units == 0 && (units = MultiByteToWideChar(codePage, 0, text, length, nullptr, 0)) > 0)
        units = MultiByteToWideChar(codePage, 0, text, length, GetBufferSetLength(units), units);
    ReleaseBuffer(units);
}

CString::CString(TCHAR unit, int count) {
    if (count > 0) std::fill_n(GetBufferSetLength(count), count, unit);
}

void CString::SetString(const TCHAR* text, int length) {
    if (length <= 0) return Empty();
    // In place, `text` may overlap the target, hence `memmove`.
    if (isSoleOwner() && length <= header()->capacity) {
        std::memmove(m_text, text, std::size_t(length) * sizeof(TCHAR));
        header()->length = length;
        m_text[length] = 0;
        return;
    }
    TCHAR* const fresh = allocate(length, length);
    std::memcpy(fresh, text, std::size_t(length) * sizeof(TCHAR));
    // The old characters go after the copy, because `text` may lie among them.
    Empty();
    m_text = fresh;
}

void CString::Append(const TCHAR* text, int length) {
    if (length <= 0) return;
    const int old = GetLength();
    // Comparing with what is left avoids an addition that could itself overflow.
    if (length > std::numeric_limits<int>::max() - old) throw std::bad_alloc();
    const int total = old + length;
    if (!isSoleOwner() || total > header()->capacity) {
        // A string that already has text gets half as much again, so that many small additions
        // seldom copy: 64 units plus 1 make a capacity of 96. A first text gets exactly its size.
        TCHAR* const fresh = allocate(total, old ? std::max(total, old + old / 2) : total);
        std::memcpy(fresh, GetString(), std::size_t(old) * sizeof(TCHAR));
        std::memcpy(fresh + old, text, std::size_t(length) * sizeof(TCHAR));
        Empty();
        m_text = fresh;
        return;
    }
    std::memmove(m_text + old, text, std::size_t(length) * sizeof(TCHAR));
    header()->length = total;
    m_text[total] = 0;
}

// The lengths are compared first, so that both texts are long enough for `memcmp`. Unchanged
// copies are recognised by their common pointer.
bool CString::equals(const TCHAR* text, int length) const {
    return length == GetLength() &&
           (text == m_text || std::memcmp(GetString(), text, std::size_t(length) * sizeof(TCHAR)) == 0);
}

int CString::Find(const TCHAR* part, int start) const {
    // A start right at the end is allowed; there just an empty part is found.
    if (start < 0 || start > GetLength()) return -1;
    // When nothing is found, npos becomes -1 in the conversion to int. The other searches rely on
    // this too.
    return int(std::u16string_view(GetString(), std::size_t(GetLength())).find(part, std::size_t(start)));
}

int CString::Find(TCHAR unit, int start) const {
    const TCHAR one[] = {unit, 0};
    // A zero would make an empty text of `one`, which is found anywhere.
    return unit ? Find(one, start) : -1;
}

int CString::FindOneOf(const TCHAR* set) const {
    return int(std::u16string_view(GetString(), std::size_t(GetLength())).find_first_of(set));
}

int CString::ReverseFind(TCHAR unit) const {
    return int(std::u16string_view(GetString(), std::size_t(GetLength())).rfind(unit));
}

CString CString::Right(int count) const {
    const int length = GetLength();
    return Mid(length - std::clamp(count, 0, length));
}

CString CString::Mid(int first, int count) const {
    first = std::clamp(first, 0, GetLength());
    // Depends on `first` being clipped already, so that the difference cannot be negative.
    count = std::clamp(count, 0, GetLength() - first);
    // The whole text is returned as a sharing copy, without an allocation.
    return count == GetLength() ? *this : CString(GetString() + first, count);
}

int CString::Replace(const TCHAR* old, const TCHAR* with) {
    const std::u16string_view part(old);
    // An empty part would match without moving `copied` on, and the loop would not end.
    if (part.empty()) return 0;
    CString result;
    int count = 0;
    int copied = 0;
    // `copied` is the position behind the last match in the old text. As the result is built
    // apart, inserted text is not searched again: replacing "a" by "aa" in "aba" gives "aabaa" and
    // 2.
    for (int at; (at = Find(old, copied)) >= 0; copied = at + int(part.size()), ++count) {
        result.Append(GetString() + copied, at - copied);
        result += with;
    }
    if (count == 0) return 0;
    result.Append(GetString() + copied, GetLength() - copied);
    *this = std::move(result);
    return count;
}

int CString::Replace(TCHAR old, TCHAR with) {
    // Leaving early keeps the characters shared if there is nothing to change.
    if (old == with || Find(old) < 0) return 0;
    int count = 0;
    TCHAR* const text = GetBuffer();
    for (int i = 0; i < GetLength(); ++i)
        if (text[i] == old) text[i] = with, ++count;
    return count;
}

namespace {
// `wcschr` would find a zero unit at the end of any set, so zeros inside the text are excluded
// first.
bool isTrimmed(TCHAR unit, const TCHAR* set) { return set ? unit && wcschr(set, unit) : iswspace(unit); }
} // namespace

void CString::keep(int first, int count) {
    // A text that loses nothing is not touched and stays shared. Otherwise `SetString` copes with
    // a source inside this string.
    if (count < GetLength()) SetString(GetString() + first, count);
}

CString& CString::TrimLeft(const TCHAR* set) {
    int first = 0;
    while (first < GetLength() && isTrimmed(m_text[first], set)) ++first;
    keep(first, GetLength() - first);
    return *this;
}

CString& CString::TrimRight(const TCHAR* set) {
    int length = GetLength();
    while (length > 0 && isTrimmed(m_text[length - 1], set)) --length;
    keep(0, length);
    return *this;
}

CString& CString::MakeLower() {
    // Gives unshared characters, so copies keep their case. Even an empty string gets a buffer
    // here, so the pointer is not null.
    TCHAR* const text = GetBuffer();
    std::transform(text, text + GetLength(), text, foldCase);
    return *this;
}

CString& CString::MakeUpper() {
    TCHAR* const text = GetBuffer();
    std::transform(text, text + GetLength(), text,
                   [](TCHAR unit) { return unit >= u'a' && unit <= u'z' ? TCHAR(unit - 32) : unit; });
    return *this;
}

TCHAR* CString::GetBuffer(int capacity) {
    const int length = GetLength();
    // Asking for less than the present capacity does not shrink the buffer. Getting a fresh one
    // makes pointers from earlier calls invalid.
    if (!isSoleOwner() || capacity > header()->capacity) {
        TCHAR* const fresh = allocate(length, std::max(capacity, length));
        std::memcpy(fresh, GetString(), std::size_t(length) * sizeof(TCHAR));
        Empty();
        m_text = fresh;
    }
    return m_text;
}

TCHAR* CString::GetBufferSetLength(int length) {
    GetBuffer(length);
    // A negative length would make `ReleaseBuffer` look for a zero, so it is raised to 0. Units
    // beyond the old text have no defined content until the caller writes them.
    ReleaseBuffer(std::max(length, 0));
    return m_text;
}

void CString::ReleaseBuffer(int length) {
    if (!m_text) return;
    // A length beyond the capacity is cut to it, which keeps the zero below inside the buffer.
    header()->length = length < 0 ? int(wcslen(m_text)) : std::min(length, header()->capacity);
    m_text[header()->length] = 0;
}
