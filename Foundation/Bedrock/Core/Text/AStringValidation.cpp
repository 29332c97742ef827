/*
 * Answers yes-or-no questions about a text without changing it or reporting anything. Most look
 * for forbidden units; the two format checks share `fitsAfterPercent`, which finds each insert and
 * leaves its syntax to a rule. `AString` uses them to decide on its warnings.
 */
#include "Bedrock/Core/Text/AStringValidation.h"

#include "Bedrock/Core/Text/StringValidationUtility.h"

#include <algorithm>
#include <string>

bool AStringValidation::isNonEmpty(const AString& text) { return !text.isEmpty(); }

bool AStringValidation::isNonEmptyTrimmed(const AString& text) {
    // This also holds for no units at all, so an empty text fails like a blank one.
    return !std::all_of(text.astr(), text.astr() + text.getLength(),
                        [](TCHAR unit) { return iswspace(unit); });
}

bool AStringValidation::is30KOrLess(const AString& text) { return text.getLength() <= 30'000; }
bool AStringValidation::hasNoWhitespace(const AString& text) { return text.findOneOf(u"\t\n\r ") < 0; }

bool AStringValidation::hasNoUnprintableWhitespaceChars(const AString& text) {
    return !StringValidationUtility::hasUnprintableProhibitedChars(text);
}

bool AStringValidation::hasNoNumbers(const AString& text) { return text.findOneOf(u"0123456789") < 0; }

bool AStringValidation::hasNoDuplicateCharacters(const AString& text) {
    std::u16string units(text, std::size_t(text.getLength()));
    // Sorting brings equal units together: "aba" becomes "aab", whose neighbours match. Case
    // counts, so "aA" has no duplicate.
    std::ranges::sort(units);
    return std::ranges::adjacent_find(units) == units.end();
}

bool AStringValidation::isValidName(const AString& text) {
    return !StringValidationUtility(StringValidationUtility::AllProhibited).hasProhibitedChars(text);
}

namespace {

// Whether what follows each single "%" fits the rule, which gets the text behind it.
template <class Rule> bool fitsAfterPercent(const TCHAR* at, Rule fits) {
    // In "100%% of %d" the pair is stepped over and the rule sees only "d". A "%" at the very end
    // hands it the terminator, which both rules below refuse.
    while ((at = wcschr(at, u'%'))) {
        ++at;
        if (*at == u'%')
            ++at;
        else if (!fits(at))
            return false;
    }
    return true;
}

} // namespace

bool AStringValidation::isAValidOldStyleFormatString(const AString& text) {
    // For "%-5.2f" it skips "-5.2" and accepts the "f"; the letter itself is not checked further.
    return fitsAfterPercent(text, [](const TCHAR* at) {
        while (*at && wcschr(u"0123456789 #*+-.", *at)) ++at;
        return iswalpha(*at);
    });
}

bool AStringValidation::isAValidGlobalizationFormatString(const AString& text) {
    // "%1!s!" and "%2 of" pass, "%s" and "%1," do not. `wcschr` also finds the terminator, so
    // without the test of `*at` a "%1" at the end would pass.
    return fitsAfterPercent(text, [](const TCHAR* at) {
        if (!iswdigit(*at)) return false;
        while (iswdigit(*at)) ++at;
        // French puts a no-break space before some punctuation, and East Asian texts have a wide one.
        return iswspace(*at) || (*at && wcschr(u"!\u00A0\u202F\u3000", *at));
    });
}
