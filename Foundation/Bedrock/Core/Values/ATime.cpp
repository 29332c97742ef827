/*
 * Takes time stamps and turns them into text, either in a fixed ISO form in UTC or as a date for
 * display. The display form breaks the value into calendar fields first and then adds the half of
 * the day, in English or in the user's language through ICU.
 */
#include "Bedrock/Core/Values/ATime.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Platform/Base/Utf8.h"
#include "Platform/System/Locales.h"

#include <chrono>
#include <memory>
#include <thread>
#include <unicode/udat.h>

namespace {

// What the user's language calls the morning or the afternoon.
CString usersHalfOfDay(int hour) {
    const platform::Locale user = platform::userLocale();
    const std::string name = platform::utf8((user.language + u"_" + user.country).GetString());
    UErrorCode error = U_ZERO_ERROR;
    // ICU calls do nothing once the error variable holds a failure, so the single check at the end
    // covers opening as well as reading.
    const std::unique_ptr<UDateFormat, void (*)(UDateFormat*)> format(
        udat_open(UDAT_DEFAULT, UDAT_DEFAULT, name.c_str(), nullptr, 0, nullptr, 0, &error),
        [](UDateFormat* opened) { udat_close(opened); });
    TCHAR text[64] = u"";
    udat_getSymbols(format.get(), UDAT_AM_PMS, hour < 12 ? 0 : 1, text, 64, &error);
    return U_SUCCESS(error) ? text : hour < 12 ? u"AM" : u"PM";
}

} // namespace

void ATime::stampStably() {
    // Stamps count whole seconds. Waiting 1.05 seconds before taking one makes it differ from
    // those taken earlier.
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

AString ATime::constructDateTimeString(const ATime& time, FormatsforDateTime format,
                                       LocaleforFormats locale) {
    if (time == 0) return u"0";
    SYSTEMTIME fields;
    // FILETIME has its low half first, the reverse of the members' order in ATime.
    const FILETIME fileTime = {time.m_lsb, time.m_msb};
    // A file time is split as it stands, in UTC, while the other kind goes through CTime and comes
    // out in local time.
    const bool hasDate = format == FileTime ? FileTimeToSystemTime(&fileTime, &fields) != 0
                                            : format == LocalTime && time.getCTime().GetAsSystemTime(fields);
    if (!hasDate) return {};
    // The picture ends with a blank, ready for the half of the day.
    CString shown = formatPicture(fields, u"M'/'d'/'yyyy h':'mm':'ss ");
    shown += locale == UsEnglish ? formatPicture(fields, u"tt") : usersHalfOfDay(fields.wHour);
    return shown;
}
