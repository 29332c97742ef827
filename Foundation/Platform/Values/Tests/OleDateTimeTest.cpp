/*
 * Checks the text conversions in both directions, then the limits of what they accept.
 */
#include "Platform/Values/OleDateTime.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(OleDateTime, WritesAndReadsTheUsForm) {
    const struct {
        double date;
        const TCHAR* text;
    } cases[] = {{0, u"12:00:00 AM"},    {0.5, u"12:00:00 PM"},
                 {2, u"1/1/1900"},       {-1.25, u"12/29/1899 6:00:00 AM"},
                 {-657434, u"1/1/0100"}, {44259.75, u"3/4/2021 6:00:00 PM"}};
    for (const auto& [date, text] : cases) {
        EXPECT_TRUE(COleDateTime(date).Format() == CString(text)) << date;
        // A start value that no row expects, so a read that wrote nothing would show.
        double read = 99;
        EXPECT_EQ(VarDateFromStr(text, 0, 0, &read), S_OK);
        EXPECT_EQ(read, date);
    }
    EXPECT_TRUE(COleDateTime(2.9999999).Format() == CString(u"1/2/1900"));
    // 3e6 and -7e5 pass the first rough bound and fail by their year; 1e300 and NaN fail at the
    // bound.
    for (const double date : {3e6, -7e5, 1e300, double(NAN)})
        EXPECT_TRUE(COleDateTime(date).Format() == CString(u"Invalid DateTime"));
}

TEST(OleDateTime, ReadsIsoAndRefusesOtherText) {
    double date = 0;
    EXPECT_EQ(VarDateFromStr(u"2021-03-04T18:00:00", 0, 0, &date), S_OK);
    // "24:00" has a good form but no such hour, while "7" is neither a date nor a time.
    for (const TCHAR* text : {u"", u"2/30/2021", u"13/1/2021", u"1/257/2021", u"24:00", u"1/1/2021 x", u"7"})
        EXPECT_EQ(VarDateFromStr(text, 0, 0, &date), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(date, 44259.75);
}
