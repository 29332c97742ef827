// UTF-16 text: functions on zero-terminated text, the shared string `CString`, and conversions from and to
// 8-bit text. Reach for `CString` in Platform and Pictor; Bedrock's own string is `AString`.
#pragma once

#include "Platform/Base/Types.h"

#include <sys/single_threaded.h>

// Letter case folds A to Z only, to lower case. Every comparison without case goes through this: the stored
// order of sets and the search for files depend on it.
constexpr TCHAR foldCase(TCHAR unit) { return unit >= u'A' && unit <= u'Z' ? TCHAR(unit + 32) : unit; }

// As the functions of the C library, on 16-bit units. Numbers are read with "." as the decimal point; `long`
// values clamp at 32 bits.
std::size_t wcslen(const TCHAR* text);
int wcscmp(const TCHAR* a, const TCHAR* b);
int wcsncmp(const TCHAR* a, const TCHAR* b, std::size_t count);
int _wcsicmp(const TCHAR* a, const TCHAR* b);
int _wcsnicmp(const TCHAR* a, const TCHAR* b, std::size_t count);
const TCHAR* wcschr(const TCHAR* text, TCHAR unit);
const TCHAR* wcsrchr(const TCHAR* text, TCHAR unit);
const TCHAR* wcsstr(const TCHAR* text, const TCHAR* part);
TCHAR* _wcsdup(const TCHAR* text); // freed with free()
int wcscpy_s(TCHAR* target, std::size_t size, const TCHAR* text);
LONG wcstol(const TCHAR* text, const TCHAR** end, int base);
ULONG wcstoul(const TCHAR* text, const TCHAR** end, int base);
UInt64 _wcstoui64(const TCHAR* text, const TCHAR** end, int base);
double wcstod(const TCHAR* text, const TCHAR** end);
int _wtoi(const TCHAR* text);

bool iswalpha(TCHAR unit);
constexpr bool iswdigit(TCHAR unit) { return unit >= u'0' && unit <= u'9'; }
constexpr bool iswspace(TCHAR unit) { return unit == u' ' || (unit >= 9 && unit <= 13); }

// Code pages: 0 (and 3) is UTF-8 whose invalid bytes are read as Windows-1252; 65001 is plain UTF-8; the
// others have their numbers. A length of -1 means up to and including the zero; a target size of 0 asks for
// the size needed.
enum : UINT { CP_ACP = 0, CP_THREAD_ACP = 3, CP_UTF8 = 65001 };
enum : DWORD { MB_ERR_INVALID_CHARS = 8, WC_NO_BEST_FIT_CHARS = 0x400 };
int MultiByteToWideChar(UINT codePage, DWORD flags, const char* text, int length, TCHAR* target, int size);
int WideCharToMultiByte(UINT codePage, DWORD flags, const TCHAR* text, int length, char* target, int size,
                        const char* defaultChar, BOOL* usedDefaultChar);

// A string of one pointer. Copies share the characters until one of them changes; the empty string owns
// nothing, so it can be used before any initialiser has run and after the last destructor.
class CString {
public:
    constexpr CString() noexcept = default;
    CString(const TCHAR* text) : CString(text, text ? int(wcslen(text)) : 0) {}
    CString(const TCHAR* text, int length) { SetString(text, length); }
    explicit CString(const char* text, UINT codePage = CP_ACP);
    CString(const char* text, int length, UINT codePage = CP_ACP);
    CString(TCHAR unit, int count);
    CString(const CString& other) : m_text(other.m_text) {
        if (m_text) addReference(header()->references);
    }
    CString(CString&& other) noexcept : m_text(other.m_text) { other.m_text = nullptr; }
    ~CString() { Empty(); }
    CString& operator=(CString other) {
        TCHAR* const text = m_text;
        m_text = other.m_text;
        other.m_text = text;
        return *this;
    }

    operator const TCHAR*() const { return GetString(); }
    const TCHAR* GetString() const { return m_text ? m_text : u""; }
    int GetLength() const { return m_text ? header()->length : 0; }
    bool IsEmpty() const { return GetLength() == 0; }
    void Empty() noexcept {
        if (m_text && (isSoleOwner() || dropReference(header()->references) == 0)) release(m_text);
        m_text = nullptr;
    }

    // `text` may point into this string.
    void SetString(const TCHAR* text, int length);
    void Append(const TCHAR* text, int length);
    CString& operator+=(const CString& other) {
        Append(other, other.GetLength());
        return *this;
    }
    CString& operator+=(const TCHAR* text) {
        Append(text, text ? int(wcslen(text)) : 0);
        return *this;
    }
    CString& operator+=(TCHAR unit) {
        if (!isSoleOwner() || header()->length == header()->capacity) {
            Append(&unit, 1);
            return *this;
        }
        m_text[header()->length++] = unit;
        m_text[header()->length] = 0;
        return *this;
    }

    int Compare(const TCHAR* other) const { return wcscmp(GetString(), other); }
    int CompareNoCase(const TCHAR* other) const { return _wcsicmp(GetString(), other); }

    // Positions count from 0; -1 means not found.
    int Find(const TCHAR* part, int start = 0) const;
    int Find(TCHAR unit, int start = 0) const;
    int FindOneOf(const TCHAR* set) const;
    int ReverseFind(TCHAR unit) const;

    // Counts and positions outside the text are clipped to it.
    CString Left(int count) const { return Mid(0, count); }
    CString Right(int count) const;
    CString Mid(int first) const { return Mid(first, GetLength()); }
    CString Mid(int first, int count) const;

    int Replace(const TCHAR* old, const TCHAR* with); // number of replacements
    int Replace(TCHAR old, TCHAR with);
    CString& TrimLeft(const TCHAR* set = nullptr); // no set: white space
    CString& TrimRight(const TCHAR* set = nullptr);
    CString& Trim(const TCHAR* set = nullptr) { return TrimRight(set).TrimLeft(set); }
    CString& MakeLower();
    CString& MakeUpper();

    // Return the unshared characters for writing. After writing through `GetBuffer`, call `ReleaseBuffer`
    // with the new length (-1: up to the terminating zero).
    TCHAR* GetBuffer(int capacity = 0);
    TCHAR* GetBufferSetLength(int length);
    void ReleaseBuffer(int length = -1);

    friend CString operator+(CString a, const CString& b) { return a += b; }
    friend CString operator+(CString a, const TCHAR* b) { return a += b; }
    friend CString operator+(const TCHAR* a, const CString& b) { return CString(a) += b; }
    friend bool operator==(const CString& a, const CString& b) { return a.equals(b, b.GetLength()); }
    friend bool operator==(const CString& a, const TCHAR* b) { return a.Compare(b) == 0; }
    friend bool operator<(const CString& a, const CString& b) { return a.Compare(b) < 0; }
    friend bool operator>(const CString& a, const CString& b) { return b < a; }
    friend bool operator<=(const CString& a, const CString& b) { return !(b < a); }
    friend bool operator>=(const CString& a, const CString& b) { return !(a < b); }

private:
    struct Header {
        int references;
        int length;
        int capacity;
    };
    Header* header() const { return reinterpret_cast<Header*>(m_text) - 1; }
    static TCHAR* allocate(int length, int capacity);
    static void release(TCHAR* text) noexcept;
    // An atomic operation costs more than the rest of a copy, so it is skipped while there is only one
    // thread.
    static void addReference(int& references) {
        if (__libc_single_threaded)
            ++references;
        else
            __atomic_add_fetch(&references, 1, __ATOMIC_RELAXED);
    }
    static int dropReference(int& references) {
        return __libc_single_threaded ? --references : __atomic_sub_fetch(&references, 1, __ATOMIC_ACQ_REL);
    }
    bool isSoleOwner() const {
        return m_text && __atomic_load_n(&header()->references, __ATOMIC_ACQUIRE) == 1;
    }
    bool equals(const TCHAR* text, int length) const;
    void keep(int first, int count);

    TCHAR* m_text = nullptr;
};
using CStringW = CString;
using CStringT = CString;
