/*
 * Checks the formatter through its three entrances: `formatText`, `vformat` for texts known at run
 * time, and `formatMessage` for numbered inserts. The expected texts pin down the Windows rules
 * for widths of integers, as well as what a mismatch between text and arguments prints.
 */
#include "Platform/Base/Format.h"

#include "Testing/PrintText.h"

TEST(Format, PrintsEveryConversionByTheTypeOfItsArgument) {
    const CString name(u"wall");
    // `long` has 32 bits here, so 3000000000 under %ld prints as 3000000000 - 4294967296 =
    // -1294967296. Under %I64d the same unsigned argument keeps its value, while an int of -1 is
    // widened with its sign to sixteen f. A stray byte 0x80 in narrow text becomes the euro sign
    // of Windows-1252.
    const struct {
        CString got;
        const TCHAR* expected;
    } cases[] = {
        {formatText(u"%s|%hs|%s|%Ts", name, "narrow", u"wide", name), u"wall|narrow|wide|wall"},
        {formatText("%5s|%-5s|%.2s|%*s", name, name, name, 6, name), u" wall|wall |wa|  wall"},
        {formatText("%s %s", static_cast<const TCHAR*>(nullptr), "\xC3\xA4\x80"), u"(null) \u00E4\u20AC"},
        {formatText("%d %i %u %ld", -1, 7, -1, 3'000'000'000u), u"-1 7 4294967295 -1294967296"},
        {formatText("%I64d %I32d %Iu %lld", -5'000'000'000LL, 5, std::size_t(5'000'000'000), 1LL),
         u"-5000000000 5 5000000000 1"},
        {formatText("%I64d %lld %I64x", 3'000'000'000u, 3'000'000'000u, -1),
         u"3000000000 3000000000 ffffffffffffffff"},
        {formatText("%08.3f|%+d|% d|%-6d|%06d|%.4d", 3.14159, 5, 5, 42, -42, 42),
         u"0003.142|+5| 5|42    |-00042|0042"},
        {formatText("%x %#X %#o %hx %hhd", 255, 255, 8, 0x12345, 200), u"ff 0XFF 010 2345 -56"},
        {formatText("%e %g %G %#g %.0f %#.0f %a", 12345.678, 1e-5, 1e20, 1.5, 2.5, 2.0, 1.0),
         u"1.234568e+04 1e-05 1E+20 1.50000 2 2. 0x1p+0"},
        {formatText("%f %5.1f|%c%c %%", -0.0, 1.0 / 0.0, '\xE4', u'b'), u"-0.000000   inf|\u00E4b %"},
        {formatText("%p", reinterpret_cast<void*>(0xABCDEF)), u"0000000000ABCDEF"},
    };
    for (const auto& c : cases) EXPECT_EQ(c.got, c.expected);
    // 301 digits, the point and 300 decimals make 602: a long result must not be cut.
    EXPECT_EQ(formatText("%.300f", 1e300).GetLength(), 602);
}

TEST(Format, ChecksRunTimeTextsWhileFormatting) {
    const auto format = [](const char* text, const auto&... values) {
        bool matches;
        const CString result = vformat({nullptr, text}, fmtArgs(values...), &matches);
        return (matches ? u"fits: " : u"") + result;
    };
    EXPECT_EQ(format("%d %s", 5, u"walls"), u"fits: 5 walls");
    EXPECT_EQ(format("%d %s", u"walls", 5), u"(?) (?)");
    // Numbers are converted to what the text asks for, yet the missing "fits: " shows that this
    // still counts as a mismatch.
    EXPECT_EQ(format("%f %d", 1, 2.9), u"1.000000 2");
    EXPECT_EQ(format("%s %s", u"one"), u"one (?)");
    EXPECT_EQ(format("%n 5%!", 1), u"%n 5%!");
    EXPECT_EQ(format("%.3s", std::string("not ended").c_str()), u"fits: not");
}

TEST(Format, PutsNumberedInsertsIntoMessages) {
    const auto format = [](const TCHAR* text) {
        // The former content shows whether a failed call has left the message alone.
        CString message(u"refused");
        formatMessage(text, fmtArgs(u"wall", 5), message);
        return message;
    };
    // %2 takes the second argument with the format between the exclamation marks, %n gives a line
    // break and %0 ends the text.
    EXPECT_EQ(format(u"%2!03d! of %1: 100%%%n%0 ignored"), u"005 of wall: 100%\r\n");
    // In turn: no third argument, a number used as text, an unclosed format and a lone percent
    // sign.
    for (const TCHAR* bad : {u"%3 ", u"%2 ", u"%1!s", u"%"}) EXPECT_EQ(format(bad), u"refused");
}
