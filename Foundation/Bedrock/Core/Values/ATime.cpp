#include "Bedrock/Core/Values/ATime.h"

AString ATime::constructDateTimeISOString(const ATime& time, bool withSpace) {
    return time.getCTime().FormatGmt(withSpace ? u"%Y-%m-%d %H:%M:%S" : u"%Y-%m-%dT%H:%M:%SZ");
}

AString ATime::constructDateTimeString(const ATime& time, FormatsforDateTime format, LocaleforFormats) {
    if (time == 0) return u"0";
    SYSTEMTIME fields;
    const FILETIME fileTime = {time.m_lsb, time.m_msb};
    const bool hasDate = format == FileTime ? FileTimeToSystemTime(&fileTime, &fields) != 0
                                            : format == LocalTime && time.getCTime().GetAsSystemTime(fields);
    if (!hasDate) return {};
    return formatPicture(fields, u"M'/'d'/'yyyy h':'mm':'ss tt");
}
