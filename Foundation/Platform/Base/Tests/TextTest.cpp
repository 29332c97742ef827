/*
 * Checks the conversions between code pages, the reading of numbers, `CString` and the file
 * exception against exact results. Many cases sit on a limit: a buffer one unit too small, a
 * number one too large, a position outside the text. The tests of `CString` also watch that
 * strings sharing their characters do not see each other's changes.
 */
#include "Platform/Base/Text.h"

#include "Platform/Base/Exceptions.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Faults/Debugger.h"
#include "Testing/PrintText.h"

#include <climits>
#include <thread>
#include <vector>

namespace {

std::string narrow(const CString& text, UINT codePage, const char* defaultChar = nullptr) {
    std::string result(100, 0);
    // The call returns the number of bytes written, to which the 100 prepared ones are cut.
    result.resize(std::size_t(
        WideCharToMultiByte(codePage, 0, text, text.GetLength(), result.data(), 100, defaultChar, nullptr)));
    return result;
}

} // namespace

TEST(CodePages, ConvertBothWays) {
    const struct {
        UINT codePage;
        const char* bytes;
        const TCHAR* text;
    } cases[] = {
        {CP_ACP, "\xC3\xA4 \xE2\x82\xAC \xF0\x9F\x98\x80", u"\u00E4 \u20AC \U0001F600"},
        {1252, "\xE4 \x80", u"\u00E4 \u20AC"},
        {1251, "\xCF\xF0", u"\u041F\u0440"},
        {932, "\x93\xFA", u"\u65E5"},
        {437, "\x84", u"\u00E4"},
        {28591, "\xE4", u"\u00E4"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(CString(c.bytes, c.codePage), c.text) << c.codePage;
        EXPECT_EQ(narrow(c.text, c.codePage), c.bytes) << c.codePage;
    }
}

TEST(CodePages, TellWhatDoesNotConvert) {
    // The page of 8-bit files keeps every byte: what is no UTF-8 is read as Windows-1252.
    const char bad[] = "\xE4\x80 \xC3 \xED\xA0\x80";
    // E4 announces three bytes but two follow at most, C3 lacks its second, and ED A0 80 would be
    // half a surrogate pair. So each byte is read by itself.
    EXPECT_EQ(CString(bad), u"\u00E4\u20AC \u00C3 \u00ED\u00A0\u20AC");
    EXPECT_EQ(CString(bad, CP_UTF8), u"\uFFFD\uFFFD \uFFFD \uFFFD\uFFFD\uFFFD");
    EXPECT_EQ(MultiByteToWideChar(CP_UTF8, MB_ERR_INVALID_CHARS, bad, -1, nullptr, 0), 0);
    EXPECT_EQ(narrow(u"\u65E5x", 1252, "#"), "#x");

    TCHAR small[3];
    // A length of -1 counts the terminating zero too: 4 + 1.
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, 0, "wall", -1, nullptr, 0), 5);
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, 0, "wall", -1, small, 3), 0);
    EXPECT_EQ(GetLastError(), ERROR_INSUFFICIENT_BUFFER);
}

TEST(CodePages, KeepPairsWholeInLongTexts) {
    for (std::string bytes : {"", "a"}) { // wherever long texts are divided, one of these has a pair there
        // Each of these four-byte characters becomes a surrogate pair, which gives 100,000 units.
        // The leading "a" moves all pairs by one unit.
        for (int i = 0; i < 50'000; ++i) bytes += "\xF0\x9F\x98\x80";
        EXPECT_TRUE(platform::utf8(CString(bytes.c_str()).GetString()) == bytes);
    }
}

TEST(Numbers, ClampAtTheirStatedWidth) {
    const TCHAR* end;
    const TCHAR text[] = u"  -99999999999x";
    // The value stops at the limit, but the end still lies behind the last digit.
    EXPECT_EQ(wcstol(text, &end, 10), INT_MIN);
    EXPECT_EQ(*end, u'x');
    EXPECT_EQ(wcstol(u"0x1F", &end, 0), 31);
    // 2 is no binary digit, so reading stops after the 1.
    EXPECT_EQ(wcstol(u"12", &end, 2), 1);
    EXPECT_EQ(wcstoul(u"-1", &end, 10), 0xFFFFFFFF);
    // This is 2 to the power of 64, one more than fits.
    EXPECT_EQ(_wcstoui64(u"18446744073709551616", &end, 10), ~UInt64(0));
    EXPECT_EQ(*end, 0);
    EXPECT_EQ(_wtoi(u"12 m"), 12);
    EXPECT_EQ(wcstod(u" -1.5e+3m", &end), -1500);
    EXPECT_EQ(*end, u'm');
    // Without a number the end is the start of the text, before the skipped space.
    EXPECT_EQ(wcstod(u" m", &end), 0);
    EXPECT_EQ(*end, u' ');
}

TEST(CString, ChangesWithoutTouchingItsCopies) {
    CString text(u"  Wall, wall  ");
    const CString copy = text;
    // Equal pointers prove that the copy shares the characters.
    EXPECT_EQ(text.GetString(), copy.GetString());
    EXPECT_EQ(text.Trim().MakeUpper(), u"WALL, WALL");
    EXPECT_EQ(text.Replace(u"WALL", u"door"), 2);
    EXPECT_EQ(text.Replace(u'o', u'0'), 4);
    // `Mid(6)` of "d00r, d00r" is "d00r", which is added at the end.
    EXPECT_EQ(text += text.Mid(6), u"d00r, d00rd00r");
    EXPECT_EQ(copy, u"  Wall, wall  ");
    text = u"ab";
    // Appending a string to itself reads from the buffer that may be replaced meanwhile. Five
    // doublings take 2 units to 64.
    for (int i = 0; i < 5; ++i) text += text;
    EXPECT_EQ(text.GetLength(), 64);
    // The start -3 is clipped to 0 before the two units are counted: "ab", then "b", then nothing.
    EXPECT_EQ(text.Mid(-3, 2) + text.Right(1) + text.Mid(99), u"abb");
}

TEST(CString, IsCopiedOnManyThreads) {
    const CString text(u"shared by all");
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&text] {
            for (int round = 0; round < 20'000; ++round) {
                CString copy = text;
                // Odd rounds must move to a buffer of their own; even ones merely count the
                // reference up and down.
                if (round % 2) copy += u'!';
            }
        });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(text, u"shared by all");
}

TEST(Exceptions, AreCaughtByTheirBasesAndTellTheirReason) {
    try {
        CFileException::ThrowOsError(ERROR_DISK_FULL, u"C:\\a.txt");
    } catch (CException* exception) {
        const OwnedException owned(exception);
        // Room for 11 units and the zero, so the message is cut after the first letter of its
        // reason.
        TCHAR message[12];
        EXPECT_TRUE(exception->GetErrorMessage(message, 12));
        EXPECT_EQ(CString(message), u"C:\\a.txt: t");
        EXPECT_TRUE(exception->IsKindOf(RUNTIME_CLASS(CObject)));
        EXPECT_EQ(static_cast<CFileException*>(exception)->m_cause, CFileException::diskFull);
        const auto former = platform::setMessageBox([](const TCHAR* text, const TCHAR*, UINT type) {
            return CString(text) == u"C:\\a.txt: the disk is full." ? int(type) : 0;
        });
        EXPECT_EQ(exception->ReportError(4), 4);
        // The handler outlives this test, so the former one is put back.
        platform::setMessageBox(former);
    }
}
