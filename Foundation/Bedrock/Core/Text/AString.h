// The library's string: every text that passes from one room to another is an `AString`. It holds UTF-16;
// lengths and positions count 16-bit units. Copies share the characters until one of them changes.
//
// `==` is case-sensitive, but `<` and the other orderings are not: sets and maps keep only one of two strings
// that differ only in the case of A to Z. "Müller" and "MÜLLER" are two, and `toUpper` leaves the ü as it is.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Platform/Base/Format.h"
#include "Platform/Base/SourcePlace.h"

#include <atomic>
#include <compare>

class CoreId;
class ResourceId;
class _bstr_t;
class _variant_t;

class AString {
public:
    BEDROCK_PERSISTENT_VALUE(AString)

    constexpr AString() noexcept = default;
    AString(const AString& other) : m_text(other.m_text) { unshareIfDisabled(); }
    AString(AString&& other) noexcept = default;
    AString(const CString& text) : m_text(text) { unshareIfDisabled(); }
    AString(const char* text) : m_text(text) {}
    AString(const TCHAR* text) : m_text(text) {}
    AString(TCHAR unit, int count) : m_text(unit, count) {}
    AString& operator=(const AString& other) { return assign(other); }
    AString& operator=(AString&& other) noexcept = default;
    AString& operator=(const CString& text) { return assign(text); }
    AString& operator=(const TCHAR* text) { return assign(text); }
    AString& operator=(const char* text) { return assign(text); }
    AString& operator=(TCHAR unit) { return assign(unit); }
    AString& operator=(char unit) { return assign(unit); }

    operator const TCHAR*() const { return m_text.GetString(); }
    const TCHAR* astr() const { return m_text.GetString(); }
    const TCHAR* astr2() const { return m_text.GetString(); }
    operator _bstr_t() const;
    operator _variant_t() const;
    explicit operator bool() const = delete; // would test the pointer; use isEmpty()

    AString& assign(const AString& text) {
        m_text = text.m_text;
        unshareIfDisabled();
        return *this;
    }
    AString& assign(const CString& text) {
        m_text = text;
        unshareIfDisabled();
        return *this;
    }
    AString& assign(const char* text) {
        m_text = CString(text);
        return *this;
    }
    AString& assign(const TCHAR* text) {
        m_text = CString(text);
        return *this;
    }
    AString& assign(char unit) {
        m_text = CString(&unit, 1);
        return *this;
    }
    AString& assign(TCHAR unit) {
        m_text = CString(unit, 1);
        return *this;
    }
    AString& assign(int number);
    AString& assign(double number, const char* format = nullptr); // "%g"

    AString& append(const AString& text) {
        m_text += text.m_text;
        return *this;
    }
    AString& append(const CString& text) {
        m_text += text;
        return *this;
    }
    AString& append(const char* text) {
        m_text += CString(text);
        return *this;
    }
    AString& append(const TCHAR* text) {
        m_text += text;
        return *this;
    }
    AString& append(char unit) {
        m_text += CString(&unit, 1);
        return *this;
    }
    AString& append(TCHAR unit) {
        m_text += unit;
        return *this;
    }
    AString& append(int number);
    AString& append(unsigned number);
    AString& append(UInt64 number);
    AString& append(std::size_t number) { return append(UInt64(number)); }
    AString& append(double number, const char* format = nullptr); // "%g"
    template <class T> AString& operator+=(const T& text) { return append(text); }

    int getLength() const { return m_text.GetLength(); }
    bool isEmpty() const { return m_text.IsEmpty(); }
    int compare(const TCHAR* other) const { return m_text.Compare(other); }
    int compareNoCase(const TCHAR* other) const { return m_text.CompareNoCase(other); }

    // Positions count from 0; -1 means not found.
    int find(const TCHAR* part, int start = 0) const { return m_text.Find(part, checkedStart(start)); }
    int find(TCHAR unit, int start = 0) const { return m_text.Find(unit, checkedStart(start)); }
    int findOneOf(const TCHAR* set) const { return m_text.FindOneOf(set); }
    int reverseFind(TCHAR unit) const { return m_text.ReverseFind(unit); }

    // Counts are clamped to the string; negative ones count as 0.
    AString left(int count) const { return m_text.Left(count); }
    AString right(int count) const { return m_text.Right(count); }
    AString mid(int first) const { return m_text.Mid(checkedFirst(first)); }
    AString mid(int first, int count) const { return m_text.Mid(checkedFirst(first), count); }

    int replace(const AString& old, const AString& with) { return m_text.Replace(old, with); }
    int replace(TCHAR old, TCHAR with) { return m_text.Replace(old, with); }

    // Trim white space, the given unit, or every unit of the given set.
    AString& trim() {
        m_text.Trim();
        return *this;
    }
    AString& trimLeft() {
        m_text.TrimLeft();
        return *this;
    }
    AString& trimRight() {
        m_text.TrimRight();
        return *this;
    }
    AString& trim(TCHAR unit) { return trim(AString(unit, 1)); }
    AString& trimLeft(TCHAR unit) { return trimLeft(AString(unit, 1)); }
    AString& trimRight(TCHAR unit) { return trimRight(AString(unit, 1)); }
    AString& trim(const TCHAR* set) {
        m_text.Trim(set);
        return *this;
    }
    AString& trimLeft(const TCHAR* set) {
        m_text.TrimLeft(set);
        return *this;
    }
    AString& trimRight(const TCHAR* set) {
        m_text.TrimRight(set);
        return *this;
    }

    // These modify the string itself, even a const one.
    const AString& toLower() const {
        m_text.MakeLower();
        return *this;
    }
    const AString& toUpper() const {
        m_text.MakeUpper();
        return *this;
    }

    // Sets the length and returns the unshared characters for writing.
    TCHAR* getBufferSetLength(int length) { return m_text.GetBufferSetLength(length); }

    // Assigns the variable's value, or the empty string if it is not set. Returns whether it is set.
    bool getEnvironmentVariable(const TCHAR* name);

    // The whole string must be the number; only leading white space is skipped. On failure they return false
    // and leave `out` unchanged. `toInt` rejects the two ends of the 32-bit range; `toULong` saturates on
    // overflow.
    bool toInt(int* out, int base = 10) const;
    bool toULong(DWORD* out, int base = 10) const;
    bool toDouble(double* out) const;

    // Replaces the text by the formatted one. The arguments may contain the string itself.
    template <class... A> AString& format(Fmt<std::type_identity_t<A>...> format, const A&... values) {
        return vformat(format, fmtArgs(values...));
    }
    AString& vformat(const FormatText& format, FmtArgs args);

    // The same for messages with numbered inserts ("%1 of %2!d! "), as translators write them. An insert at
    // the end of the message is written "%1!s!". An empty message, or one whose inserts do not fit, leaves
    // the text as it was.
    template <class... A> AString& formatRes(const TCHAR* message, const A&... values) {
        return vformatRes(message, fmtArgs(values...));
    }
    template <class... A> AString& formatRes(const ResourceId& id, const A&... values) {
        return vformatRes(textOf(id), fmtArgs(values...));
    }
    AString& vformatRes(const TCHAR* message, FmtArgs args);

    // Assign a string resource. If there is none, `loadString` returns false and `loadStr` warns.
    bool loadString(const ResourceId& id);
    bool loadString(const CoreId& id);
    AString& loadStr(const ResourceId& id);
    AString& loadStr(const CoreId& id);

    friend bool operator==(const AString& a, const AString& b) { return a.m_text == b.m_text; }
    friend bool operator==(const AString& a, const TCHAR* b) { return a.compare(b) == 0; }
    friend std::weak_ordering operator<=>(const AString& a, const AString& b) {
        return a.compareNoCase(b) <=> 0;
    }
    friend std::weak_ordering operator<=>(const AString& a, const TCHAR* b) {
        return a.compareNoCase(b) <=> 0;
    }
    // Unless these exist by name, std::less<> and the range algorithms compare two strings as pointers.
    friend bool operator<(const AString& a, const AString& b) { return a.compareNoCase(b) < 0; }
    friend bool operator>(const AString& a, const AString& b) { return b < a; }
    friend bool operator<=(const AString& a, const AString& b) { return !(b < a); }
    friend bool operator>=(const AString& a, const AString& b) { return !(a < b); }

    friend AString operator+(AString a, const AString& b) {
        a.append(b);
        return a;
    }
    friend AString operator+(AString a, const TCHAR* b) {
        a.append(b);
        return a;
    }
    friend AString operator+(AString a, const char* b) {
        a.append(b);
        return a;
    }
    friend AString operator+(AString a, TCHAR b) {
        a.append(b);
        return a;
    }
    friend AString operator+(const TCHAR* a, const AString& b) { return AString(a) + b; }
    friend AString operator+(const char* a, const AString& b) { return AString(a) + b; }
    friend AString operator+(const AString&, int) = delete; // would move the pointer

    // While the flag is set every copy gets its own buffer, so that a leak can be traced to the copy that
    // caused it.
    static std::atomic<const std::atomic<bool>*> s_isSharingDisabled;

private:
    void unshareIfDisabled() {
        const std::atomic<bool>& isDisabled = *s_isSharingDisabled.load(std::memory_order_acquire);
        if (isDisabled.load(std::memory_order_relaxed)) m_text.GetBuffer();
    }
    static int checkedStart(int start) {
        return start < 0 ? warnNegative("Negative start index passed to AString::find") : start;
    }
    static int checkedFirst(int first) {
        return first < 0 ? warnNegative("Negative index passed to AString::mid") : first;
    }
    static int warnNegative(const char* message, SourcePlace place = SourcePlace::current());
    friend class CoreId;
    static AString textOf(const ResourceId& id);

    mutable CString m_text;
};

// Case-sensitive ordering, for sets that must distinguish such strings.
struct AStringLessWithCase {
    bool operator()(const AString& a, const AString& b) const { return a.compare(b) < 0; }
};

// Makes CR the only line break; LF CR becomes nothing.
AString removeLineFeeds(AString text);
// Replaces each number by one "#": "-12.5e3 mm" becomes "# mm".
AString stripNumbers(const AString& text);

// The functions of the C library on zero-terminated wide text.
inline const TCHAR* astrchr(const TCHAR* text, TCHAR unit) { return wcschr(text, unit); }
inline TCHAR* astrchr(TCHAR* text, TCHAR unit) { return const_cast<TCHAR*>(wcschr(text, unit)); }
inline int astrcmp(const TCHAR* a, const TCHAR* b) { return wcscmp(a, b); }
inline int astrcpy(TCHAR* target, std::size_t size, const TCHAR* text) {
    return wcscpy_s(target, size, text);
}
inline TCHAR* astrdup(const TCHAR* text) { return _wcsdup(text); } // freed with free()
inline int astricmp(const TCHAR* a, const TCHAR* b) { return _wcsicmp(a, b); }
inline int astrncmp(const TCHAR* a, const TCHAR* b, std::size_t count) { return wcsncmp(a, b, count); }
inline int astrnicmp(const TCHAR* a, const TCHAR* b, std::size_t count) { return _wcsnicmp(a, b, count); }
inline double astrtod(const TCHAR* text, const TCHAR** end) { return wcstod(text, end); }
inline LONG astrtol(const TCHAR* text, const TCHAR** end, int base) { return wcstol(text, end, base); }
