/*
 * Searches a text for forbidden characters: first the printable ones, which depend on the filter
 * and which a subclass can replace, then the fixed set of control characters.
 */
#include "Bedrock/Core/Text/StringValidationUtility.h"

AString StringValidationUtility::getPrintableProhibitedChars() const {
    const TCHAR* const all = u"\\:{}[]|;<>?`~";
    // Skipping two characters drops the backslash and the colon, so these two must stay first in
    // the list.
    return m_filter == AllowBackslashAndColon ? all + 2 : all;
}

AString StringValidationUtility::getUnprintableProhibitedChars() { return u"\r\n\f\t\v"; }

bool StringValidationUtility::hasProhibitedChars(const AString& text) const {
    return text.findOneOf(getPrintableProhibitedChars()) >= 0 || hasUnprintableProhibitedChars(text);
}

bool StringValidationUtility::hasUnprintableProhibitedChars(const AString& text) {
    return text.findOneOf(getUnprintableProhibitedChars()) >= 0;
}
