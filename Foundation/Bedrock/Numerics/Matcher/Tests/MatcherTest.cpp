/*
 * Tests both entry points of Matcher: whether words find separate places, and which ranges are
 * highlighted. Some cases are built so that a naive search would take far too long. A random
 * comparison runs the search with and without its shortcuts, switched by a debug mode, and expects
 * equal answers.
 */
#include "Bedrock/Numerics/Matcher/Matcher.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"

#include <gtest/gtest.h>
#include <random>

namespace {

TEST(Matcher, EachWordNeedsAPlaceOfItsOwn) {
    // The \t is a tab, so the words are "bas" and "ext", found in different strings.
    EXPECT_TRUE(Matcher::match({"wall basic", "Exterior"}, "BAS\text"));
    EXPECT_TRUE(Matcher::match({u"Über"}, u"über"));
    EXPECT_TRUE(Matcher::match({}, " \r\n"));
    EXPECT_FALSE(Matcher::match({}, "a"));
    EXPECT_FALSE(Matcher::match({"aaa"}, "aa aa"));

    AString text, search = "a";
    for (int i = 0; i < 40; ++i) {
        text += "a";
        search += " a";
    }
    // 41 equal words meet 40 places. The first word already fails, as its 40 later equals leave no
    // choice open.
    EXPECT_FALSE(Matcher::match({text}, search)) << "and the answer comes at once";
    EXPECT_TRUE(Matcher::match({text, "a"}, search));
}

TEST(Matcher, CommonWordsDoNotMultiplyAConflictOfRareOnes) {
    Arr<AString> strings = {"xyz"};
    for (int i = 0; i < 20; ++i) strings.push_back("abcdefghij");
    // "xy" and "yz" both need the only y of "xyz". With one occurrence each, they are sorted
    // before the ten letters that occur 20 times, so the conflict is met first.
    EXPECT_FALSE(Matcher::match(strings, "a b c d e f g h i j xy yz"));
    EXPECT_TRUE(Matcher::match(strings, "a b c d e f g h i j xy z"));
}

TEST(Matcher, SkippingChoicesChangesNoAnswer) {
    std::mt19937 random(1);
    const auto any = [&](int length) {
        // Few letters and many blanks make short, repeated words, which compete for the same
        // places.
        std::string text;
        while (length-- > 0) text += "aab  "[random() % 5];
        return AString(text.c_str());
    };
    for (int trial = 0; trial < 1000; ++trial) {
        const Arr<AString> strings = {any(8), any(5)};
        const AString search = any(9);
        DebugModes::DebugModeManager::getInstance().setMode("UsingOldMatachAlgorithm", true);
        const bool expected = Matcher::match(strings, search);
        // The mode is global, so it is switched off again before anything can end the test.
        DebugModes::DebugModeManager::getInstance().setMode("UsingOldMatachAlgorithm", false);
        ASSERT_EQ(Matcher::match(strings, search), expected) << trial;
    }
}

TEST(Matcher, HighlightsAreMergedOnlyWhereTheyOverlap) {
    const struct {
        const char *text, *search, *ranges;
    } cases[] = {{"Basic Wall", "wall as", "1+2 6+4 "},
                 {"aaaa", "aa", "0+2 2+2 "},
                 {"abc", "bc ab ab", "0+3 "},
                 {"abcd", "abcd b x", "0+4 "},
                 {"a b", " ", ""}};
    // Ranges are written as start+length: "wall" in "Basic Wall" is 6+4.
    for (const auto& c : cases) {
        std::string ranges;
        for (const MatchItem& item : Matcher::computeHighlightMatchItems(c.text, c.search))
            ranges += std::to_string(item.getStartIndex()) + "+" + std::to_string(item.getLength()) + " ";
        EXPECT_EQ(ranges, c.ranges);
    }
}

} // namespace
