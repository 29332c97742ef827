// The integer, handle and record types of the platform's interfaces, with the same sizes on every system.
// Include this where a stored layout or one of those interfaces uses them.
#pragma once

#include <cstddef>
#include <cstdint>

using Int64 = long long;           // NOLINT(google-runtime-int)
using UInt64 = unsigned long long; // NOLINT(google-runtime-int)

using BYTE = std::uint8_t;
using WORD = std::uint16_t;
using DWORD = std::uint32_t;
using LONG = std::int32_t;
using ULONG = std::uint32_t;
using UINT = std::uint32_t;
using BOOL = std::int32_t;
using HRESULT = std::int32_t;
using TCHAR = char16_t;
using WCHAR = char16_t;

struct GUID {
    std::uint32_t Data1;
    std::uint16_t Data2;
    std::uint16_t Data3;
    std::uint8_t Data4[8];
    friend bool operator==(const GUID&, const GUID&) = default;
};
using _GUID = GUID;
static_assert(sizeof(GUID) == 16);

// 100 ns steps since 1601.
struct FILETIME {
    DWORD dwLowDateTime;
    DWORD dwHighDateTime;
};

struct SYSTEMTIME {
    WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};

struct POINT {
    LONG x, y;
};

struct SIZE {
    LONG cx, cy;
};

struct RECT {
    LONG left, top, right, bottom;
};

// Each kind of handle is a pointer type of its own, so that mixing them does not compile.
using HANDLE = struct HandleRecord*;
using HMODULE = struct ModuleRecord*;
using HINSTANCE = HMODULE;
using HWND = struct WindowRecord*;
inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(~std::uintptr_t(0));

// Codes of the last error that callers test or print.
enum : DWORD {
    ERROR_SUCCESS = 0,
    ERROR_FILE_NOT_FOUND = 2,
    ERROR_PATH_NOT_FOUND = 3,
    ERROR_TOO_MANY_OPEN_FILES = 4,
    ERROR_ACCESS_DENIED = 5,
    ERROR_INVALID_HANDLE = 6,
    ERROR_NOT_ENOUGH_MEMORY = 8,
    ERROR_INVALID_DATA = 13,
    ERROR_NO_MORE_FILES = 18,
    ERROR_SHARING_VIOLATION = 32,
    ERROR_LOCK_VIOLATION = 33,
    ERROR_HANDLE_EOF = 38,
    ERROR_HANDLE_DISK_FULL = 39,
    ERROR_FILE_EXISTS = 80,
    ERROR_INVALID_PARAMETER = 87,
    ERROR_DISK_FULL = 112,
    ERROR_INSUFFICIENT_BUFFER = 122,
    ERROR_MOD_NOT_FOUND = 126,
    ERROR_PROC_NOT_FOUND = 127,
    ERROR_DIR_NOT_EMPTY = 145,
    ERROR_ALREADY_EXISTS = 183,
    ERROR_FILENAME_EXCED_RANGE = 206,
    ERROR_MORE_DATA = 234,
    ERROR_NO_MORE_ITEMS = 259,
    ERROR_TOO_MANY_POSTS = 298,
    ERROR_NO_UNICODE_TRANSLATION = 1113,
    ERROR_INVALID_WINDOW_HANDLE = 1400,
    ERROR_RESOURCE_NAME_NOT_FOUND = 1814,
};

enum : HRESULT {
    S_OK = 0,
    S_FALSE = 1,
    E_NOINTERFACE = HRESULT(0x80004002),
    E_FAIL = HRESULT(0x80004005),
    E_OUTOFMEMORY = HRESULT(0x8007000E),
    E_INVALIDARG = HRESULT(0x80070057),
    DISP_E_TYPEMISMATCH = HRESULT(0x80020005),
    DISP_E_OVERFLOW = HRESULT(0x8002000A),
    CO_E_CLASSSTRING = HRESULT(0x800401F3),
};

constexpr HRESULT HRESULT_FROM_WIN32(std::int32_t error) {
    return error > 0 ? HRESULT(0x80070000u | (std::uint32_t(error) & 0xFFFF)) : error;
}

// The thread's last error. Failing calls set it. Clear it before a call whose result does not show failure.
DWORD GetLastError();
void SetLastError(DWORD error);

namespace platform {
// Returns the error code for a value of errno.
DWORD errorFromErrno(int error);
} // namespace platform

// value * numerator / denominator over a 64-bit product, halves away from zero; -1 for a zero denominator or
// overflow.
int MulDiv(int value, int numerator, int denominator);
