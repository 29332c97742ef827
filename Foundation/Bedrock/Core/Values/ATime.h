// A time stamp of objects: seconds since 1970, UTC. 0 means that no time is set.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Core/Text/AString.h"
#include "Platform/Values/Calendar.h"

class ClassUpgradeContext;
class LongPair;

class ATime {
public:
    BEDROCK_PERSISTENT_VALUE(ATime)

    enum FormatsforDateTime {
        FileTime = 0,
        LocalTime = 1
    }; // what the value is; a `FILETIME` is shown in UTC
    enum LocaleforFormats { UsEnglish = 0, UserDefault = 1 };

    constexpr ATime() = default;
    constexpr ATime(CTime time) : ATime(time.GetTime()) {}
    constexpr ATime(Int64 time) : m_msb(DWORD(UInt64(time) >> 32)), m_lsb(DWORD(time)) {}

    constexpr operator Int64() const { return Int64(UInt64(m_msb) << 32 | m_lsb); }
    constexpr CTime getCTime() const { return Int64(*this); }

    void stampNow() { *this = _time64(); }
    // Like `stampNow`, but during playback of a journal it waits so that no stamp is given twice.
    void stampStably();

    // "2019-08-01T14:05:09Z", or "2019-08-01 14:05:09" with a space. Raises `CAtlException` for a time before
    // 1970 or after the year 3000.
    static AString constructDateTimeISOString(const ATime& time, bool withSpace);
    // "8/1/2019 2:05:09 PM"; "0" when no time is set, and empty for one that has no date.
    static AString constructDateTimeString(const ATime& time, FormatsforDateTime format,
                                           LocaleforFormats locale);

private:
    void upgrade_bits(const LongPair& bits, const ClassUpgradeContext& context);

    DWORD m_msb = 0; // in this order in files
    DWORD m_lsb = 0;
};
