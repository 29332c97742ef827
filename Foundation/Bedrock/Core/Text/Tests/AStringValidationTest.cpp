/*
 * Runs each validator over texts that it must accept and texts that it must refuse, and prints the
 * text concerned when an expectation fails.
 */
#include "Bedrock/Core/Text/AStringValidation.h"

#include "Testing/PrintText.h"

TEST(AStringValidation, JudgesEachText) {
    using V = AStringValidation;
    // Some limits are not plain from the names: 30'000 characters still pass, a vertical tab is no
    // whitespace to hasNoWhitespace, and hasNoDuplicateCharacters tells a from A.
    const struct {
        bool (*isValid)(const AString&);
        std::initializer_list<AString> valid, invalid;
    } cases[] = {
        {V::isNonEmptyTrimmed, {u" a "}, {u"", u" \t"}},
        {V::is30KOrLess, {AString(u'a', 30'000)}, {AString(u'a', 30'001)}},
        {V::hasNoWhitespace, {u"", u"a\vb"}, {u"a b", u"\n"}},
        {V::hasNoUnprintableWhitespaceChars, {u"a b"}, {u"a\vb"}},
        {V::hasNoNumbers, {u"a##b", u"-#"}, {u"a1"}},
        {V::hasNoDuplicateCharacters, {u"aA", u""}, {u"abca"}},
        {V::isValidName, {u"Level 1 (North)"}, {u"a:b", u"x~", u"a\tb"}},
        {V::isAValidOldStyleFormatString, {u"100%%", u"%-8.3f", u"%hs", u""}, {u"50%", u"%!", u"%12"}},
        {V::isAValidGlobalizationFormatString,
         {u"%1!s! files", u"%1 of %2 ", u"%1\u00A0: %2\u202F! %3\u3000"},
         {u"%1.", u"%s", u"of %2", u"% "}},
    };
    for (const auto& c : cases) {
        for (const AString& text : c.valid) EXPECT_TRUE(c.isValid(text)) << readable(text);
        for (const AString& text : c.invalid) EXPECT_FALSE(c.isValid(text)) << readable(text);
    }
}
