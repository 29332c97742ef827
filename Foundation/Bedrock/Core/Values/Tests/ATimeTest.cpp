/*
 * Checks how times are printed, compared and stamped, the last also while a journal is played.
 */
#include "Bedrock/Core/Values/ATime.h"

#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Platform/Base/Exceptions.h"
#include "Testing/PrintText.h"

#include <cstdlib>

TEST(ATime, IsShownInItsForms) {
    // The local form depends on the time zone, so it is fixed before anything is printed.
    setenv("TZ", "UTC", 1);
    const ATime time = 1564668309;
    EXPECT_EQ(ATime::constructDateTimeISOString(time, false), u"2019-08-01T14:05:09Z");
    EXPECT_EQ(ATime::constructDateTimeISOString(ATime(), true), u"1970-01-01 00:00:00");
    EXPECT_THROW(ATime::constructDateTimeISOString(ATime(-1), true), CAtlException);

    const auto show = [](ATime value, ATime::FormatsforDateTime format) {
        return ATime::constructDateTimeString(value, format, ATime::UsEnglish);
    };
    EXPECT_EQ(show(time, ATime::LocalTime), u"8/1/2019 2:05:09 PM");
    // File times count steps of 100 ns from 1601; this one is the same second as `time`, plus 123
    // ms.
    EXPECT_EQ(show(132091419091230000, ATime::FileTime), u"8/1/2019 2:05:09 PM");
    EXPECT_EQ(show(ATime(), ATime::FileTime), u"0");
    // The joined text is empty only if both forms are.
    EXPECT_EQ(show(-1, ATime::LocalTime) + show(-1, ATime::FileTime), u"");
    setenv("LC_ALL", "ja_JP.UTF-8", 1);
    EXPECT_EQ(ATime::constructDateTimeString(time, ATime::LocalTime, ATime::UserDefault),
              u"8/1/2019 2:05:09 午後");
}

TEST(ATime, ComparesWithItsSign) {
    // With the top bit set the value is negative, so it must sort before 0.
    EXPECT_LT(ATime(Int64(0x80000000'00000000)), ATime());
    // The difference is 2^32, which a 32-bit result would cut to 0.
    EXPECT_EQ(ATime(4294967298) - ATime(2), 4294967296);
    ATime now;
    now.stampNow();
    EXPECT_GT(now, ATime(1'700'000'000));
}

class JournalFile {};

TEST(ATime, DiffersBetweenStableStampsOfAPlayback) {
    JournalFile journal;
    // Playback has to be announced before the stamps are taken.
    getJournalMgr()->filePlaying(&journal);
    ATime first, second;
    first.stampNow();
    second.stampStably();
    EXPECT_GT(second, first);
    EXPECT_EQ(_countStampingDelay().getCount(), 1050);
}
