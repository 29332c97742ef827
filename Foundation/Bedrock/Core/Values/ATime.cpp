#include "Bedrock/Core/Values/ATime.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/LogSummary.h"

#include <chrono>
#include <thread>

void ATime::stampStably() {
    if (FYI::filePlaying()) {
        constexpr int delay = 1050; // a little more than a stamp can tell apart
        std::this_thread::sleep_for(std::chrono::milliseconds(delay));
        _countStampingDelay() += delay;
    }
    stampNow();
    if (FYI::isVerboseFyi())
        FYI::fyiWithThread(AString().format("/stampStably/%s=time", constructDateTimeISOString(*this, true)));
}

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
