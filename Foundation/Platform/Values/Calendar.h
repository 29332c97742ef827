// Clocks, and dates in their several forms: seconds since 1970 (`CTime`), 100 ns steps since 1601
// (`FILETIME`), and the fields of a date (`SYSTEMTIME`, `std::tm`).
#pragma once

#include "Platform/Base/Text.h"

#include <compare>
#include <ctime>

namespace platform {
// 100 ns steps since 1601, UTC. Every wall clock below reads this one; a test may put its own in place.
using Clock = Int64 (*)();
extern Clock currentTime;
// The same for the steady clock, whose origin is arbitrary.
extern Clock steadyTime;
inline constexpr Int64 ticksPerSecond = 10'000'000; // of both
inline constexpr Int64 from1601To1970 = 11'644'473'600 * ticksPerSecond;

inline Int64 ticksOf(const FILETIME& time) {
    return Int64(UInt64(time.dwHighDateTime) << 32 | time.dwLowDateTime);
}
inline FILETIME fileTimeOf(Int64 ticks) { return {DWORD(ticks), DWORD(UInt64(ticks) >> 32)}; }
inline FILETIME fileTimeOf(Int64 secondsSince1970, Int64 nanoseconds) {
    return fileTimeOf(from1601To1970 + secondsSince1970 * ticksPerSecond + nanoseconds / 100);
}
} // namespace platform

Int64 _time64(Int64* time = nullptr);
// These return an error number for times before 1970 or after the year 3000.
int _gmtime64_s(std::tm* fields, const Int64* time);
int _localtime64_s(std::tm* fields, const Int64* time);
// Names are English; a text beyond 127 units is given as empty.
CString wcsftime(const TCHAR* pattern, const std::tm& fields);

void GetSystemTime(SYSTEMTIME* time);
void GetLocalTime(SYSTEMTIME* time);
BOOL FileTimeToSystemTime(const FILETIME* fileTime, SYSTEMTIME* time);
BOOL SystemTimeToFileTime(const SYSTEMTIME* time, FILETIME* fileTime);

// The date and time in a picture such as M'/'d'/'yyyy or h':'mm':'ss tt.
CString formatPicture(const SYSTEMTIME& time, const TCHAR* picture);

// The steady clock, and the same in milliseconds that wrap.
BOOL QueryPerformanceCounter(Int64* ticks);
BOOL QueryPerformanceFrequency(Int64* frequency);
DWORD GetTickCount();

class CTime {
public:
    constexpr CTime(Int64 time = 0) : m_time(time) {}
    explicit CTime(const FILETIME& time);
    static CTime GetCurrentTime() { return _time64(); }
    constexpr Int64 GetTime() const { return m_time; }
    bool GetAsSystemTime(SYSTEMTIME& time) const; // local; false for a time that has no date

    // By a pattern of strftime, in local time or UTC. A time that has no date raises `CAtlException`
    // (E_INVALIDARG).
    CString Format(const TCHAR* pattern) const;
    CString FormatGmt(const TCHAR* pattern) const;

    friend constexpr auto operator<=>(CTime, CTime) = default;

private:
    Int64 m_time;
};
