/*
 * Pins down how AString formats, shares, compares, parses, cuts and converts text, together with
 * the list helpers and the ids that load strings. Where bad input is tested, a ReportRecorder is
 * created before the calls and its gathered warnings are compared afterwards, in the order in
 * which they were raised.
 */
#include "Bedrock/Core/Text/AString.h"

#include "Bedrock/Core/Text/AStringLists.h"
#include "Bedrock/Core/Text/BString.h"
#include "Bedrock/Core/Values/CoreId.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Testing/PrintText.h"
#include "Testing/ProgramTexts.h"
#include "Testing/ReportRecorder.h"

#include <algorithm>
#include <climits>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::SizeIs;

TEST(AString, IsFormattedFromItsOwnText) {
    AString text(u"wall");
    // The text is target and argument at once, so the result has to be complete before the old
    // characters are given up.
    EXPECT_EQ(text.format(u"%s(%d)", text, 2), u"wall(2)");
    EXPECT_EQ(text.format("%hs %I64d %Iu", "hung", 5LL, std::size_t(7)), u"hung 5 7");
    // The 8 characters of "hung 5 7" double to 16, "-1" and "0.5" add 5, and 1e300 has 301 digits,
    // a point and 6 decimals, which makes 308.
    EXPECT_EQ(text.append(text).append(-1).append(0.5).append(1e300, "%f").getLength(), 16 + 5 + 308);
}

TEST(AString, WarnsOfAFormatThatDoesNotFit) {
    ReportRecorder reports;
    const AString format = u"%s: 50%";
    AString text;
    // An int offered to %s shows as "(?)" and the lone percent sign at the end survives; both
    // together raise a single warning.
    EXPECT_EQ(text.format(format, 5), u"(?): 50%");
    EXPECT_THAT(reports.warnings,
                ElementsAre(AString(u"Invalid string supplied to 'AString::vformat'\r\n   '%s: 50%'\r\n")));
}

TEST(AString, IsFormattedFromMessagesWithNumberedInserts) {
    ReportRecorder reports;
    AString text = u"kept";
    EXPECT_EQ(text.formatRes(u"", 1), u"kept");
    EXPECT_EQ(text.formatRes(u"%2 of %1 ", u"wall", u"part"), u"part of wall ");
    EXPECT_THAT(reports.warnings, ElementsAre());
    // There is no third insert, so the call fails, adds a warning and leaves the former text in
    // place.
    EXPECT_EQ(text.formatRes(u"%3 ", u"wall"), u"part of wall ");
    EXPECT_THAT(reports.warnings, SizeIs(1));
    // A message with printf placeholders is still formatted, but it adds the second warning, the
    // one that names vformatRes.
    EXPECT_EQ(text.formatRes(u"%s.", u"wall"), u"wall.");
    EXPECT_GE(reports.warnings[0].find(u"FormatMessage failed (with error 87)"), 0);
    EXPECT_GE(reports.warnings[1].find(u"'AString::vformatRes'"), 0);
}

TEST(AString, SharesItsCharactersUnlessThatIsDisabled) {
    const std::atomic<bool> disabled = true;
    const AString text(u"wall");
    const AString shared = text;
    EXPECT_EQ(shared.astr(), text.astr());
    // The static member holds a pointer to a flag, not the flag itself. The former pointer must be
    // put back before the local flag goes out of scope.
    const std::atomic<bool>* const former = AString::s_isSharingDisabled.exchange(&disabled);
    const AString copy = text;
    const AString left = text.left(99);
    AString::s_isSharingDisabled = former;
    EXPECT_NE(copy.astr(), text.astr());
    EXPECT_NE(left.astr(), text.astr());
    // Even a const AString can be changed in place by toUpper, so it has to part from the
    // characters that it shares with the other text.
    text.toUpper();
    EXPECT_EQ(text, u"WALL");
    EXPECT_EQ(shared, u"wall");
}

TEST(AString, OrdersWithoutCaseButIsEqualWithIt) {
    EXPECT_LT(AString(u"a"), AString(u"B"));
    EXPECT_LT(AString(u"A"), u"b");
    // The underscore (95) lies between A (65) and a (97), so it comes first only because A is
    // folded to a.
    EXPECT_LT(AString(u"_"), u"A"); // letters fold to lower case
    EXPECT_GT(AString(u"a").compare(u"B"), 0);
    // Neither text is less than the other, yet they are unequal: a container ordered by < takes
    // them for one key, while == tells them apart.
    EXPECT_FALSE(AString(u"a") < AString(u"A"));
    EXPECT_NE(AString(u"a"), AString(u"A"));
}

TEST(AString, IsOrderedByItsTextInGenericAlgorithms) {
    std::vector<AString> texts = {u"b", u"C", u"a"};
    std::ranges::sort(texts);
    EXPECT_EQ(texts, (std::vector<AString>{u"a", u"b", u"C"}));
    std::ranges::sort(texts, std::greater<>());
    EXPECT_EQ(texts, (std::vector<AString>{u"C", u"b", u"a"}));
}

TEST(AString, ReadsNumbersOnlyFromWholeTexts) {
    // Leading blanks are accepted, trailing ones are not. INT_MAX itself is refused by toInt,
    // whereas toULong accepts a number that is too large and gives UINT_MAX.
    const struct {
        const TCHAR* text;
        int base;
        int asInt; // -1: refused
        Int64 asULong;
    } cases[] = {
        {u" 12", 10, 12, 12},
        {u"12 ", 10, -1, -1},
        {u"", 10, -1, -1},
        {u"ff", 16, 255, 255},
        {u"2147483646", 10, INT_MAX - 1, INT_MAX - 1},
        {u"2147483647", 10, -1, INT_MAX},
        {u"99999999999", 10, -1, UINT_MAX},
    };
    for (const auto& c : cases) {
        // Starting at -1 lets the comparison with asInt also check that a refused text leaves no
        // other value behind.
        int value = -1;
        EXPECT_EQ(AString(c.text).toInt(&value, c.base), c.asInt != -1) << readable(c.text);
        EXPECT_EQ(value, c.asInt);
        DWORD large = DWORD(-1);
        EXPECT_EQ(AString(c.text).toULong(&large, c.base), c.asULong != -1) << readable(c.text);
        EXPECT_EQ(large, DWORD(c.asULong));
    }
    double real = 0;
    EXPECT_TRUE(AString(u" -1.5e3").toDouble(&real));
    EXPECT_EQ(real, -1500);
    EXPECT_FALSE(AString(u"1,5").toDouble(&real));
}

TEST(AString, WarnsOfNegativePositions) {
    ReportRecorder reports;
    const AString text(u"a wall");
    EXPECT_EQ(text.find(u"a", -1), 0);
    EXPECT_EQ(text.mid(-2, 1), u"a");
    // A negative count and a start beyond the end give an empty text without a warning; only the
    // two negative starts above are reported.
    EXPECT_EQ(text.left(-3) + text.mid(10) + text.mid(0, -1), u"");
    EXPECT_THAT(reports.warnings, ElementsAre(AString("Negative start index passed to AString::find"),
                                              AString("Negative index passed to AString::mid")));
}

TEST(AString, IsSplitAndJoined) {
    EXPECT_THAT(splitString(u",a,", u','), ElementsAre(AString(), AString(u"a"), AString()));
    EXPECT_THAT(splitString(u"", u','), ElementsAre(AString()));
    EXPECT_EQ(joinStrings(u"; ", splitString(u"a,,b", u',')), u"a; ; b");
    // Empty parts are skipped, but a part that is no number counts as 0.
    EXPECT_THAT(parseCommaSeparatedInts(u",1,,x, 3,"), ElementsAre(1, 0, 3));
    // The pair \r\n shrinks to \r, the pair \n\r vanishes and a lone \n turns into \r.
    EXPECT_EQ(removeLineFeeds(u"a\r\nb\n\rc\nd"), u"a\rbc\rd");
    EXPECT_EQ(stripNumbers(u"-12.5e3 mm, x2-3"), u"# mm, x#");
}

TEST(AString, TakesTheValueOfAVariable) {
    AString text = u"TEMP";
    // The same object supplies the variable's name and receives its value, so the name must be
    // used up before the text is overwritten.
    EXPECT_TRUE(text.getEnvironmentVariable(text));
    EXPECT_EQ(text.find(u"C:\\"), 0);
    EXPECT_FALSE(text.getEnvironmentVariable(u"NO_SUCH_VARIABLE"));
    EXPECT_EQ(text, u"");
}

TEST(AString, TravelsAsComText) {
    const AString text(u"wall");
    const _variant_t value = text;
    EXPECT_EQ(AString(value.bstrVal), u"wall");
    BString com(text);
    EXPECT_EQ(com.astr(), u"wall");
    *com.addr() = SysAllocString(u"door");
    // The string was exchanged through its address, so astr has to read the present pointer and
    // not one remembered from construction.
    EXPECT_EQ(com.astr(), u"door");
}

TEST(CoreId, NamesTheStringsOfTheCore) {
    addProgramText(7, u"seven");
    ReportRecorder reports;
    AString text = u"kept";
    EXPECT_EQ(CoreId(u"", 7).getCoreString(), u"seven");
    EXPECT_EQ(text.loadStr(CoreId()), u"kept");
    EXPECT_THAT(reports.warnings, ElementsAre(AString("Failed to load string from resource!")));
    EXPECT_EQ(text.formatRes(ResourceId(u"", 7)), u"seven");
    // As an unsigned number -1 is 4294967295, which places the invalid id after 7.
    EXPECT_FALSE(CoreId() < CoreId(u"", 7)); // compared without sign
}

TEST(ResourceId, OrdersByNameThenNumber) {
    // Subtracting these two numbers would overflow, so this pair catches a comparison made by
    // difference.
    EXPECT_LT(ResourceId(u"a", INT_MIN), ResourceId(u"a", INT_MAX));
    EXPECT_LT(ResourceId(u"B", 2), ResourceId(u"a", 1));
    EXPECT_FALSE(ResourceId().isValid());
}
