// Variant dates: days since 30 December 1899, for the years 100 to 9999. The fraction is the time of day and
// counts forward also on negative days: -1.25 is 6:00 on 29 December 1899.
#pragma once

#include "Platform/Values/Calendar.h"
#include "Platform/Values/Com.h"

// Both return FALSE for a date that does not exist or is out of range. They work in whole seconds.
BOOL SystemTimeToVariantTime(const SYSTEMTIME* time, double* date);
BOOL VariantTimeToSystemTime(double date, SYSTEMTIME* time);

// Writes the US form, "3/4/2021 1:05:00 PM", in every locale. Midnight and day 0 are left out. The caller
// frees the text with SysFreeString.
HRESULT VarBstrFromDate(double date, DWORD locale, DWORD flags, BSTR* text);
// Reads the US form and "2021-03-04T13:05:00". Other text is DISP_E_TYPEMISMATCH and leaves `date` unchanged.
HRESULT VarDateFromStr(const TCHAR* text, DWORD locale, DWORD flags, double* date);

class COleDateTime {
public:
    enum DateTimeStatus { valid, invalid, null };
    static constexpr DWORD userLocale = 0x400;

    constexpr COleDateTime() = default;
    constexpr COleDateTime(double date) : m_dt(date) {}
    explicit COleDateTime(const SYSTEMTIME& time); // invalid if there is no such date
    static COleDateTime GetCurrentTime();          // local

    DateTimeStatus GetStatus() const { return m_status; }
    void SetStatus(DateTimeStatus status) { m_status = status; }
    bool GetAsSystemTime(SYSTEMTIME& time) const;
    // Returns "Invalid DateTime" if the value has no text, and nothing for the status `null`.
    CString Format(DWORD flags = 0, DWORD locale = userLocale) const;

    double m_dt = 0;

private:
    DateTimeStatus m_status = valid;
};
