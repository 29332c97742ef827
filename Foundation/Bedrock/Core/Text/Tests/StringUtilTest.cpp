/*
 * Exercises the free functions of StringUtil on quoting, splitting, listing, comparing and
 * converting text, and on reading and writing lines in files. Many expectations fix behaviour at
 * the edges, such as empty parts, missing terminators and numbers that are too long, which callers
 * may rely on. The last tests cover StringValidationUtility and SmartComma.
 */
#include "Bedrock/Core/Text/StringUtil.h"

#include "Bedrock/Core/Text/NarrowString.h"
#include "Bedrock/Core/Text/SmartComma.h"
#include "Bedrock/Core/Text/StringValidationUtility.h"
#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Platform/Files/CStdioFile.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ProgramTexts.h"

#include <algorithm>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;
using namespace StringUtil;

TEST(StringUtil, QuotesTextsForEachUse) {
    const AString text(u"a \"b\"\\\r\nc\rd\ne");
    EXPECT_EQ(enquoteForActions(text), u"a \\qb\\q\\\\\\nc\\nd\\ne");
    // Each of the three kinds of line end was written as \n, so reading back gives \r\n for all of
    // them and the round trip is not exact.
    EXPECT_EQ(dequoteFromActions(enquoteForActions(text)), u"a \"b\"\\\r\nc\r\nd\r\ne");
    // An unknown escape disappears with its letter, and so does a backslash at the end.
    EXPECT_EQ(dequoteFromActions(u"a\\xb\\"), u"ab");
    // The result has no outer quotes: it is meant to stand between two that the caller writes,
    // which is why it ends with an opening one.
    EXPECT_EQ(enquoteForVB(u"\"a\r\nb\n"), u"\"\"a\" & vbCrLf & \"b\" & vbLf & \"");
    // A lone \r becomes \r\n and the line after it gets the apostrophe; the line end that closes
    // the text is not followed by one.
    EXPECT_EQ(encommentForVB(u"a\rb\r\n", false), u"a\r\n'b\r\n");
    EXPECT_EQ(enquoteDelimited(u"a|b", u'|'), u"|a||b|");
    EXPECT_EQ(convertNumbersToWildcards(u"1a 12ff-0 fab"), u"1a *-* fab");
    // The bytes C3 A4 are one UTF-8 character, so they must be joined before decoding. A percent
    // sign without digits stays as it is.
    EXPECT_EQ(urlDecode(urlEncode(u"a b") + u"%C3%A4%"), u"a b\u00E4%");
}

TEST(StringUtil, JoinsWithinALimitAndSplits) {
    const Arr<AString> items = {u"aaa", u"bbb", u"ccc"};
    // A limit of 0 means no limit.
    EXPECT_EQ(stringArrToCommaSep(items, 0), u"aaa, bbb, ccc");
    // "aaa, ..." has 8 characters and fits into 10; with bbb it would have 13.
    EXPECT_EQ(stringArrToCommaSep(items, 10), u"aaa, ...");

    const auto extract = [](const AString& text) {
        Arr<AString> parts;
        extractStringsToArray(text, parts, u',');
        return parts;
    };
    EXPECT_THAT(extract(u" a , b,,c "), ElementsAre(AString(u"a"), AString(u"b"), AString(u"c")));
    // A part with nothing in it is skipped, but a part made of blanks is trimmed and kept as an
    // empty text.
    EXPECT_THAT(extract(u"a,, ,b"), ElementsAre(AString(u"a"), AString(), AString(u"b")));
    // Blanks at both ends of the text do not count as parts, so only the one between the commas
    // leaves an entry.
    EXPECT_THAT(extract(u" , , "), ElementsAre(AString()));
    EXPECT_THAT(extract(u",,"), IsEmpty());

    Arr<AString> parts = {u"kept"};
    split(u"a,,b,", u',', parts);
    split(u"", u',', parts);
    // Calls to split append to the array. Inner empty parts are kept, the one after the last
    // separator is dropped, and an empty text adds nothing.
    EXPECT_THAT(parts, ElementsAre(AString(u"kept"), AString(u"a"), AString(), AString(u"b")));
    EXPECT_EQ(findInArr(parts, u"A", 1, false), 1);
    EXPECT_EQ(findInArr(parts, u"A", 1, true), -1);
    // A start beyond the end finds nothing and is no error.
    EXPECT_EQ(findInArr(parts, u"a", 99, true), -1);
}

TEST(StringUtil, ReportsHowManyItemsAListLeavesOut) {
    addProgramText(1, u"and %1!d! more");
    const auto list = [](int maxLines, const vmk::Set<AString>& first, const vmk::Set<AString>& second) {
        return createAndXMoreString(maxLines, first, second, ResourceId(u"", 1));
    };
    EXPECT_EQ(list(3, {u"b", u"a"}, {u"c"}), u"a\nb\nc");
    // The limit counts items and not the closing line, and a remainder of one does not occur: with
    // a limit of 3, four items show two and "and 2 more", while five show three.
    EXPECT_EQ(list(3, {u"b", u"a"}, {u"c", u"d"}), u"a\nb\nand 2 more");
    EXPECT_EQ(list(3, {u"b", u"a"}, {u"c", u"d", u"e"}), u"a\nb\nc\nand 2 more");
    EXPECT_EQ(list(1, {u"b", u"a"}, {}), u"and 2 more");
}

TEST(StringUtil, KeepsPlacesApart) {
    vmk::Set<AString> used;
    AString name;
    // Each call adds its result to the used names. A further clash extends the last name tried
    // instead of replacing its number, hence (2)(3).
    for (const TCHAR* expected : {u"a-b", u"a-b(2)", u"a-b(2)(3)"}) {
        convertGeoLocationName(u"a/b", &name, &used);
        EXPECT_EQ(name, expected);
    }
}

TEST(StringUtil, ReadsTheChoiceOfAFileDialog) {
    const auto read = [](const TCHAR* buffer, int length) {
        Arr<AString> list;
        makeStringListFromBufferOfFileNames(list, buffer, length);
        return list;
    };
    // The length of 18 is 4 + 1 for the folder, 5 + 1 for each of the two names, and 1 for the
    // zero that ends the literal.
    EXPECT_THAT(read(u"C:\\a\0b.txt\0c.txt\0", 18),
                ElementsAre(AString(u"C:\\a\\b.txt"), AString(u"C:\\a\\c.txt")));
    EXPECT_THAT(read(u"C:\\a\0b.txt", 7), ElementsAre(AString(u"C:\\a\\b."))); // no zero inside the buffer
    // A single choice arrives as one full path with no folder before it.
    EXPECT_THAT(read(u"C:\\a.txt\0", 10), ElementsAre(AString(u"C:\\a.txt")));
    EXPECT_THAT(read(u"\0b", 3), IsEmpty());
}

TEST(StringUtil, OrdersNamesNaturally) {
    // Digits compare as numbers, so file9 precedes file10. Leading zeros and case decide only
    // between names that are otherwise equal: a1 before a01, File2 before file2. All pairs are
    // tried in both directions, and the result must be exactly -1, 0 or 1.
    const Arr<AString> ordered = {u"",      u"a1",    u"a01",    u"a2b", u"a2B1", u"File2",
                                  u"file2", u"file9", u"file10", u"x2",  u"x10",  u"x010"};
    for (int i = 0; i < ordered.size(); ++i)
        for (int j = 0; j < ordered.size(); ++j)
            EXPECT_EQ(compareAlphaNumericNames(ordered[i], ordered[j]), (i > j) - (i < j))
                << readable(ordered[i]) << readable(ordered[j]);
}

TEST(StringUtil, ComparesLoosely) {
    EXPECT_EQ(compareFuzzily(u"A 'wall'\n", u"awall"), 0);
    EXPECT_TRUE(findNoCase(u"The Wall", u"wALL"));
    // An empty search text counts as not found.
    EXPECT_FALSE(findNoCase(u"The Wall", u""));
    // The character outside ASCII passes as equal to x, whereas b and c below do differ.
    EXPECT_EQ(compareStringSpecial(u"a\u00E4b", u"axb"), 0);
    EXPECT_EQ(compareStringSpecial(u"ab", u"ac"), -1);
    EXPECT_EQ(countChars(u"aba", u'a'), 2);
    EXPECT_EQ(getCRC(u"\u3231\u3433\u3635\u3837"), 0x9AE0DAAFu); // the bytes "12345678"
}

TEST(StringUtil, SplitsNumbersFromNames) {
    // The blank before the number goes with it, but a text made of digits alone is kept whole.
    // Without a number, or with one too large for an int, the text stays and the number becomes 0.
    const struct {
        const TCHAR *text, *rest;
        bool isSplit;
        int number;
    } cases[] = {
        {u"Level 12", u"Level", true, 12}, {u"Level 0", u"Level", true, 0},
        {u"a007", u"a", true, 7},          {u"007", u"007", true, 7},
        {u"abc", u"abc", false, 0},        {u"x12345678901234567890", u"x12345678901234567890", false, 0},
    };
    for (const auto& c : cases) {
        AString text = c.text;
        int number = -1;
        EXPECT_EQ(splitTrailingNumberFromString(text, number), c.isSplit) << readable(c.text);
        EXPECT_EQ(text, c.rest);
        EXPECT_EQ(number, c.number);
    }
    AString base;
    int number = 0;
    EXPECT_TRUE(splitParenthesizedNumberFromString(u"Wall ( 3 ) ", &base, &number));
    EXPECT_EQ(base, u"Wall");
    EXPECT_EQ(number, 3);
    // Each of these lacks a part of the pattern: the opening bracket, the end right after the
    // closing one, the digits, or the right order of brackets.
    for (const TCHAR* bad : {u"Wall 3)", u"(3) x", u"(x)", u")3("})
        EXPECT_FALSE(splitParenthesizedNumberFromString(bad, &base, &number));
}

TEST(StringUtil, ConvertsEightBitText) {
    AString text(u"\u0084\u0085"); // two bytes of code page 437
    convertMultiByteAString(&text, 437);
    EXPECT_EQ(text, u"\u00E4\u00E0");
    // The second character takes two 16-bit units, which must be joined into one UTF-8 sequence of
    // four bytes.
    EXPECT_EQ(fromUtf8(toUtf8(u"\u00E4\U0001F600")), u"\u00E4\U0001F600");
    EXPECT_STREQ(NarrowString(u"a\u65E5", 1252, "#").nstr(), "a#");
    // A code page that does not exist gives an empty text.
    EXPECT_STREQ(NarrowString(u"a", 99999).nstr(), "");
}

TEST(StringUtil, KeepsUnicodeLinesOfABinaryFileIn16Bits) {
    const CString path = inTestFolder(u"lines");
    // Text mode could translate line ends and would upset the exact bytes checked below.
    CStdioFile file(path, CFile::modeCreate | CFile::modeReadWrite | CFile::typeBinary);
    EXPECT_EQ(writeUnicodeString(file, u"h\u010A\n"), Err::Success);
    EXPECT_EQ(writeMultiByteString(file, u"\u00E4\n"), Err::Success);
    // A C stream needs a seek between writing and reading.
    file.SeekToBegin();
    EXPECT_EQ(contentOf(path), std::string("h\0\x0A\x01\n\0\xC3\xA4\n", 9));
    AString wide, narrow;
    bool gotLine = false;
    EXPECT_EQ(readUnicodeString(file, &wide, &gotLine), Err::Success);
    EXPECT_EQ(readMultiByteString(file, &narrow, &gotLine), Err::Success);
    EXPECT_EQ(wide + narrow, u"h\u010A\u00E4");
}

TEST(StringValidationUtility, CanAllowPaths) {
    using Utility = StringValidationUtility;
    EXPECT_TRUE(Utility(Utility::AllProhibited).hasProhibitedChars(u"C:\\a"));
    EXPECT_FALSE(Utility(Utility::AllowBackslashAndColon).hasProhibitedChars(u"C:\\a"));
}

TEST(SmartComma, StandsBetweenItems) {
    SmartComma comma;
    AString text;
    for (const char* item : {"a", "b", "c"}) text.append(comma.get()).append(item);
    comma.restart();
    // After restart the comma is empty for the next item, so d follows c directly.
    EXPECT_EQ(text + comma + u"d", u"a, b, cd");
}
