// Validity checks for strings that the library is given: names, format strings, lengths.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class AStringValidation {
public:
    static bool isNonEmpty(const AString& text);
    static bool isNonEmptyTrimmed(const AString& text);
    static bool is30KOrLess(const AString& text);
    static bool hasNoWhitespace(const AString& text); // tab, LF, CR, space
    static bool hasNoUnprintableWhitespaceChars(const AString& text);
    static bool hasNoNumbers(const AString& text);
    static bool hasNoDuplicateCharacters(const AString& text);
    static bool isValidName(const AString& text);

    // "%-8.3f", "%hs", "100%%"
    static bool isAValidOldStyleFormatString(const AString& text);
    // "%1!s! files", "%1 of %2 ": the number of an insert is followed by "!" or white space
    static bool isAValidGlobalizationFormatString(const AString& text);
};
