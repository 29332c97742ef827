/*
 * Checks the calendar functions against fixed values: file times to SYSTEMTIME and back, then text
 * made by picture and by pattern. Each case stands alone and shares no state with another.
 */
#include "Platform/Values/Calendar.h"

#include "Platform/Base/Exceptions.h"
#include "Testing/PrintText.h"

#include <cstring>

TEST(Calendar, ConvertsFileTimesBothWays) {
    const struct {
        // Steps of 100 ns since 1601. The third number of each time is the day of the week, 4 for
        // Thursday.
        UInt64 ticks;
        SYSTEMTIME time;
    } cases[] = {
        {0, {1601, 1, 1, 1, 0, 0, 0, 0}},
        {116444736000000000, {1970, 1, 4, 1, 0, 0, 0, 0}},
        {132091419091230000, {2019, 8, 4, 1, 14, 5, 9, 123}},
    };
    for (const auto& c : cases) {
        const FILETIME fileTime{DWORD(c.ticks), DWORD(c.ticks >> 32)};
        SYSTEMTIME time;
        ASSERT_TRUE(FileTimeToSystemTime(&fileTime, &time));
        // Compares whole structures, so the day of the week and the milliseconds have to match
        // too.
        EXPECT_EQ(std::memcmp(&time, &c.time, sizeof time), 0) << time.wYear << ' ' << time.wHour;
        FILETIME back;
        ASSERT_TRUE(SystemTimeToFileTime(&c.time, &back));
        EXPECT_EQ(UInt64(back.dwHighDateTime) << 32 | back.dwLowDateTime, c.ticks);
    }
    const SYSTEMTIME impossible{2019, 2, 0, 30, 0, 0, 0, 0};
    FILETIME unused;
    EXPECT_FALSE(SystemTimeToFileTime(&impossible, &unused));
}

TEST(Calendar, FormatsByPictureAndByPattern) {
    const auto show = [](WORD hour) {
        return formatPicture({2019, 8, 4, 1, hour, 5, 9, 0}, u"M'/'d'/'yyyy h':'mm':'ss tt");
    };
    EXPECT_EQ(show(0), u"8/1/2019 12:05:09 AM");
    EXPECT_EQ(show(12), u"8/1/2019 12:05:09 PM");
    EXPECT_EQ(show(14), u"8/1/2019 2:05:09 PM");
    EXPECT_EQ(CTime(0).FormatGmt(u"%d-%b-%Y %H:%M:%S"), u"01-Jan-1970 00:00:00");
    EXPECT_EQ(CTime(0).FormatGmt(CString(u'-', 600)), u"");
    EXPECT_THROW(CTime(-1).FormatGmt(u"%Y"), CAtlException);
    // This is the first second of the year 3001 in UTC.
    EXPECT_THROW(CTime(32'535'216'000).Format(u"%Y"), CAtlException);
}
