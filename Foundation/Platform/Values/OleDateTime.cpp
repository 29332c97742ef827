/*
 * Converts dates between SYSTEMTIME fields, a count of days in a double, and text. Text runs
 * through DateParser into a SYSTEMTIME and from there through SystemTimeToVariantTime, which
 * checks the ranges. The way back is VariantTimeToSystemTime, whose fields VarBstrFromDate then
 * formats. COleDateTime wraps these functions and turns a failure into a status, a false or a
 * fixed text.
 */
#include "Platform/Values/OleDateTime.h"

#include <chrono>
#include <cmath>
#include <string_view>

namespace {

namespace chrono = std::chrono;

constexpr chrono::sys_days dayZero = chrono::year(1899) / 12 / 30;
constexpr int firstYear = 100, lastYear = 9999;
constexpr int secondsPerDay = 86400;

// Eats the text from the front of `m_rest`, a view, so the text must outlive the parser. It checks
// the form alone: "2/30/2021" parses, and SystemTimeToVariantTime refuses it later.
class DateParser {
public:
    explicit DateParser(const TCHAR* text) : m_rest(text) {}

    // Overwrites the fields that the text names.
    bool parse(SYSTEMTIME& time) {
        skipBlanks();
        WORD first;
        if (!number(first)) return false;
        // A colon after the first number makes it an hour, so "18:00" leaves the date fields as
        // the caller set them.
        if (!m_rest.starts_with(u':')) {
            if (!dateAfter(first, time)) return false;
            skipBlanks();
            if (m_rest.empty()) return true;
            take(u"T");
            if (!number(first)) return false;
        }
        return timeAfter(first, time) && m_rest.empty();
    }

private:
    bool dateAfter(WORD first, SYSTEMTIME& time) {
        if (take(u"/")) {
            time.wMonth = first;
            return number(time.wDay) && take(u"/") && number(time.wYear);
        }
        time.wYear = first;
        return take(u"-") && number(time.wMonth) && take(u"-") && number(time.wDay);
    }

    bool timeAfter(WORD hour, SYSTEMTIME& time) {
        // Minutes are required and seconds are not. In "6:00" `wSecond` keeps the caller's value.
        if (!take(u":") || !number(time.wMinute)) return false;
        if (take(u":") && !number(time.wSecond)) return false;
        skipBlanks();
        time.wHour = hour;
        const bool isAfternoon = take(u"PM") || take(u"pm");
        if (isAfternoon || take(u"AM") || take(u"am")) {
            if (hour > 12) return false;
            // 12 AM becomes 0, 12 PM stays 12 and 1 PM becomes 13.
            time.wHour = WORD(hour % 12 + (isAfternoon ? 12 : 0));
        }
        skipBlanks();
        return true;
    }

    bool number(WORD& value) {
        const std::size_t digits = std::min(m_rest.find_first_not_of(u"0123456789"), m_rest.size());
        // At most four digits, so the value stays within 9999 and cannot overflow a WORD.
        if (digits == 0 || digits > 4) return false;
        value = 0;
        for (const TCHAR digit : m_rest.substr(0, digits)) value = WORD(value * 10 + (digit - u'0'));
        m_rest.remove_prefix(digits);
        return true;
    }

    bool take(std::u16string_view word) {
        if (!m_rest.starts_with(word)) return false;
        m_rest.remove_prefix(word.size());
        return true;
    }

    void skipBlanks() {
        while (m_rest.starts_with(u' ')) m_rest.remove_prefix(1);
    }

    std::u16string_view m_rest;
};

} // namespace

BOOL SystemTimeToVariantTime(const SYSTEMTIME* time, double* date) {
    // Comes before the chrono types, which need not hold a month or day above 255: a day of 257
    // could turn into 1 and pass `ok()`. A zero is left to `ok()`.
    if (time->wYear < firstYear || time->wYear > lastYear || time->wMonth > 12 || time->wDay > 31)
        return false;
    const chrono::year_month_day day = chrono::year(time->wYear) / time->wMonth / time->wDay;
    if (!day.ok() || time->wHour > 23 || time->wMinute > 59 || time->wSecond > 59) return false;
    const double days = double((chrono::sys_days(day) - dayZero).count());
    const double fraction = double(time->wHour * 3600 + time->wMinute * 60 + time->wSecond) / secondsPerDay;
    *date = days < 0 ? days - fraction : days + fraction;
    return true;
}

BOOL VariantTimeToSystemTime(double date, SYSTEMTIME* time) {
    // Written as a negation so that NaN fails too. The bound also keeps the conversion to int
    // defined; the exact years are checked below.
    if (!(std::abs(date) < 366.0 * lastYear)) return false;
    // Cuts towards zero: -1.25 gives day -1 and 0.25 of a day, which is 6:00 on that day.
    const int wholeDays = int(date);
    // Rounding can reach a full 86400: 2.9999999 gives day 2 and 86400 seconds, which the next
    // line carries over to day 3.
    const int roundedSeconds = int(std::lround(std::abs(date - wholeDays) * secondsPerDay));
    const chrono::sys_days point = dayZero + chrono::days(wholeDays + roundedSeconds / secondsPerDay);
    const chrono::year_month_day day = point;
    if (int(day.year()) < firstYear || int(day.year()) > lastYear) return false;
    const int seconds = roundedSeconds % secondsPerDay;
    *time = {.wYear = WORD(int(day.year())),
             .wMonth = WORD(unsigned(day.month())),
             .wDayOfWeek = WORD(chrono::weekday(point).c_encoding()),
             .wDay = WORD(unsigned(day.day())),
             .wHour = WORD(seconds / 3600),
             .wMinute = WORD(seconds / 60 % 60),
             .wSecond = WORD(seconds % 60),
             .wMilliseconds = 0};
    return true;
}

HRESULT VarBstrFromDate(double date, DWORD, DWORD, BSTR* text) {
    SYSTEMTIME time;
    if (!VariantTimeToSystemTime(date, &time)) return E_INVALIDARG;
    const TCHAR* picture = u"M'/'d'/'yyyy h':'mm':'ss tt";
    // Day 0 is tested before midnight, so 0 is written as "12:00:00 AM" and not as a date.
    if (time.wYear == 1899 && time.wMonth == 12 && time.wDay == 30)
        picture = u"h':'mm':'ss tt";
    else if (time.wHour == 0 && time.wMinute == 0 && time.wSecond == 0)
        picture = u"M'/'d'/'yyyy";
    *text = SysAllocString(formatPicture(time, picture).GetString());
    return *text ? S_OK : E_OUTOFMEMORY;
}

HRESULT VarDateFromStr(const TCHAR* text, DWORD, DWORD, double* date) {
    SYSTEMTIME time;
    // Fills in day 0 at midnight for whatever the text does not name: "18:00" gives 0.75.
    VariantTimeToSystemTime(0, &time);
    if (!text || !DateParser(text).parse(time)) return DISP_E_TYPEMISMATCH;
    return SystemTimeToVariantTime(&time, date) ? S_OK : DISP_E_TYPEMISMATCH;
}

COleDateTime::COleDateTime(const SYSTEMTIME& time) {
    if (!SystemTimeToVariantTime(&time, &m_dt)) m_status = invalid;
}

COleDateTime COleDateTime::GetCurrentTime() {
    SYSTEMTIME now;
    GetLocalTime(&now);
    return COleDateTime(now);
}

bool COleDateTime::GetAsSystemTime(SYSTEMTIME& time) const {
    return m_status == valid && VariantTimeToSystemTime(m_dt, &time);
}

// A COleDateTime made from a double is not checked, so a value such as 1e300 is `valid` until the
// conversion here fails.
CString COleDateTime::Format(DWORD flags, DWORD locale) const {
    if (m_status == null) return {};
    BSTR text = nullptr;
    if (m_status == invalid || VarBstrFromDate(m_dt, locale, flags, &text) != S_OK)
        return u"Invalid DateTime";
    const CString result(text);
    SysFreeString(text);
    return result;
}
