/*
 * Converts times between 100 ns counts, seconds since 1970 and date fields, and writes them as
 * text. The wall-clock functions read the time through one replaceable pointer and the tick
 * counters through another, so a clock put in place there reaches them all. The C library breaks
 * seconds down into fields, and a shared helper turns these into a SYSTEMTIME, adding the
 * milliseconds from the tick count. Text comes either from strftime patterns or from pictures made
 * of repeated letters.
 */
#include "Platform/Values/Calendar.h"

#include "Platform/Base/Exceptions.h"
#include "Platform/Base/Format.h"
#include "Platform/Base/Utf8.h"

#include <chrono>

using namespace std::chrono;
using platform::fileTimeOf;
using platform::from1601To1970;
using platform::ticksPerSecond;

namespace {

using Ticks = duration<Int64, std::ratio<1, ticksPerSecond>>;

Int64 readClock() {
    return duration_cast<Ticks>(system_clock::now().time_since_epoch()).count() + from1601To1970;
}

Int64 readSteadyClock() { return duration_cast<Ticks>(steady_clock::now().time_since_epoch()).count(); }

SYSTEMTIME systemTimeOf(const std::tm& fields, Int64 ticks) {
    // std::tm counts years from 1900 and months from 0. A millisecond is 10,000 ticks, so
    // 12,345,678 ticks (1.2345678 s) give 1234 % 1000 = 234.
    return {WORD(fields.tm_year + 1900), WORD(fields.tm_mon + 1),    WORD(fields.tm_wday),
            WORD(fields.tm_mday),        WORD(fields.tm_hour),       WORD(fields.tm_min),
            WORD(fields.tm_sec),         WORD(ticks / 10'000 % 1000)};
}

int breakDown(std::tm* fields, const Int64* time, std::tm* (*convert)(const std::time_t*, std::tm*)) {
    constexpr Int64 endOfYear3000 = 32'535'215'999;
    const std::time_t seconds = *time;
    // The range is tested first, so a time outside it leaves the fields untouched. The limits are
    // in UTC for local times too.
    return *time >= 0 && *time <= endOfYear3000 && convert(&seconds, fields) ? 0 : EINVAL;
}

} // namespace

// Set at compile time, so that constructors of static objects can already ask for the time.
constinit platform::Clock platform::currentTime = readClock;
constinit platform::Clock platform::steadyTime = readSteadyClock;

Int64 _time64(Int64* time) {
    const Int64 now = (platform::currentTime() - from1601To1970) / ticksPerSecond;
    if (time) *time = now;
    return now;
}

int _gmtime64_s(std::tm* fields, const Int64* time) { return breakDown(fields, time, gmtime_r); }
int _localtime64_s(std::tm* fields, const Int64* time) { return breakDown(fields, time, localtime_r); }

CString wcsftime(const TCHAR* pattern, const std::tm& fields) {
    // Made once and kept for the life of the process; the names thus do not depend on the user's
    // locale.
    static const locale_t english = newlocale(LC_ALL_MASK, "C", nullptr);
    char text[512];
    const std::string narrow = platform::utf8(pattern);
    // strftime_l returns 0 when the text does not fit the buffer, which gives an empty result here
    // as well.
    const CString result(text, int(strftime_l(text, sizeof text, narrow.c_str(), &fields, english)));
    return result.GetLength() < 128 ? result : CString();
}

void GetSystemTime(SYSTEMTIME* time) {
    const FILETIME now = fileTimeOf(platform::currentTime());
    FileTimeToSystemTime(&now, time);
}

void GetLocalTime(SYSTEMTIME* time) {
    // A single reading supplies both the seconds and the milliseconds, so they belong to the same
    // instant.
    const Int64 now = platform::currentTime();
    const std::time_t seconds = (now - from1601To1970) / ticksPerSecond;
    std::tm fields{};
    localtime_r(&seconds, &fields);
    *time = systemTimeOf(fields, now);
}

BOOL FileTimeToSystemTime(const FILETIME* fileTime, SYSTEMTIME* time) {
    const Int64 ticks = platform::ticksOf(*fileTime);
    if (ticks < 0) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return false;
    }
    // Each part is divided before the subtraction, so that times before 1970 round down. Half a
    // second before 1970 gives 11,644,473,599 - 11,644,473,600 = -1, hence 23:59:59 with 500 ms;
    // dividing the difference would give 0.
    const std::time_t seconds = ticks / ticksPerSecond - from1601To1970 / ticksPerSecond;
    std::tm fields{};
    gmtime_r(&seconds, &fields);
    *time = systemTimeOf(fields, ticks);
    return true;
}

BOOL SystemTimeToFileTime(const SYSTEMTIME* time, FILETIME* fileTime) {
    const year_month_day date(year(time->wYear), month(time->wMonth), day(time->wDay));
    // ok() refuses dates such as 30 February. The day of the week is not looked at.
    if (!date.ok() || time->wYear < 1601 || time->wHour > 23 || time->wMinute > 59 || time->wSecond > 59 ||
        time->wMilliseconds > 999) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return false;
    }
    const Ticks sinceEpoch = sys_days(date).time_since_epoch() + hours(time->wHour) + minutes(time->wMinute) +
                             seconds(time->wSecond) + milliseconds(time->wMilliseconds);
    *fileTime = fileTimeOf(sinceEpoch.count() + from1601To1970);
    return true;
}

CString formatPicture(const SYSTEMTIME& time, const TCHAR* picture) {
    CString text;
    while (*picture) {
        const TCHAR letter = *picture;
        if (letter == u'\'') {
            while (*++picture && *picture != u'\'') text += *picture;
            // An unclosed quote runs to the end of the picture, whose terminator must not be
            // stepped over.
            if (*picture) ++picture;
            continue;
        }
        int count = 0;
        while (*picture == letter) ++picture, ++count;
        // One letter writes 7 as "7", two or more as "07".
        const auto number = [&](int value) { text += formatText("%0*d", count > 1 ? 2 : 1, value); };
        switch (letter) {
        case u'y':
            // For 2005, y gives "5", yy "05" and yyyy "2005".
            text += formatText("%0*d", count, count > 2 ? time.wYear : time.wYear % 100);
            break;
        case u'M':
            number(time.wMonth);
            break;
        case u'd':
            number(time.wDay);
            break;
        case u'H':
            number(time.wHour);
            break;
        case u'h':
            // Maps 0 and 12 to 12, and 13 to (13 + 11) % 12 + 1 = 1.
            number((time.wHour + 11) % 12 + 1);
            break;
        case u'm':
            number(time.wMinute);
            break;
        case u's':
            number(time.wSecond);
            break;
        case u't':
            // One t gives "A" or "P", two or more the whole word.
            text += CString(time.wHour < 12 ? u"AM" : u"PM").Left(count);
            break;
        default:
            text += CString(letter, count);
        }
    }
    return text;
}

BOOL QueryPerformanceCounter(Int64* ticks) {
    *ticks = platform::steadyTime();
    return true;
}

BOOL QueryPerformanceFrequency(Int64* frequency) {
    *frequency = platform::ticksPerSecond;
    return true;
}

// The cast wraps to zero after some 49.7 days, so take unsigned differences and do not compare two
// values directly.
DWORD GetTickCount() { return DWORD(platform::steadyTime() / (ticksPerSecond / 1000)); }

CTime::CTime(const FILETIME& time) : m_time((platform::ticksOf(time) - from1601To1970) / ticksPerSecond) {}

bool CTime::GetAsSystemTime(SYSTEMTIME& time) const {
    std::tm fields{};
    if (_localtime64_s(&fields, &m_time)) return false;
    // The value holds whole seconds, so the milliseconds are 0.
    time = systemTimeOf(fields, 0);
    return true;
}

CString CTime::Format(const TCHAR* pattern) const {
    std::tm fields{};
    if (_localtime64_s(&fields, &m_time)) AtlThrow(E_INVALIDARG);
    return wcsftime(pattern, fields);
}

CString CTime::FormatGmt(const TCHAR* pattern) const {
    std::tm fields{};
    if (_gmtime64_s(&fields, &m_time)) AtlThrow(E_INVALIDARG);
    return wcsftime(pattern, fields);
}
