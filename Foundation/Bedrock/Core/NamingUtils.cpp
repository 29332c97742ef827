/*
 * Compares and validates names by forwarding to StringUtil and AStringValidation; no naming rule
 * is kept here.
 */
#include "Bedrock/Core/NamingUtils.h"

#include "Bedrock/Core/AStringValidation.h"
#include "Bedrock/Core/StringUtil.h"

int NamingUtils::compareNames(const AString& a, const AString& b) {
    return StringUtil::compareAlphaNumericNames(a, b);
}
bool NamingUtils::isValidName(const AString& name) { return AStringValidation::isValidName(name); }
