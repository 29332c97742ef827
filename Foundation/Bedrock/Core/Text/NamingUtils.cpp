/*
 * Forwards the order of names to `StringUtil` and their validity to `AStringValidation`, keeping
 * no state.
 */
#include "Bedrock/Core/Text/NamingUtils.h"

#include "Bedrock/Core/Text/AStringValidation.h"
#include "Bedrock/Core/Text/StringUtil.h"

int NamingUtils::compareNames(const AString& a, const AString& b) {
    return StringUtil::compareAlphaNumericNames(a, b);
}
bool NamingUtils::isValidName(const AString& name) { return AStringValidation::isValidName(name); }
