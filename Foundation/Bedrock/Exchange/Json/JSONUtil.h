// JSON values as text. Doubles are written so that they read back bit for bit, always with a fraction or an
// exponent. JSON has no infinity and no NaN: they are written as null, with a warning.
#pragma once

#include "Bedrock/Exchange/Json/JSONDocument.h"

#include <string>
#include <vector>

namespace JSON {

// As `Document::parse`. A null document is a warning and Err::Failure.
Err parse(const AString& text, Document* document);

// Return the text with one member or element a line, indented by three blanks a level, without a final line
// break.
AString stringify(const Value& value);
std::string stringify(const RapidValue& value);
// Writes the text without any white space, in UTF-8. Throws CFileException* on failure, and leaves an old
// file as it was.
void stringify(const Value& value, const std::u16string& path);

// Returns the UTF-8 pieces between runs of white space. Leading white space gives an empty first token.
std::vector<std::string> tokenizeJSONString(const AString& text);
// Orders two texts by their tokens, and returns a negative number, 0 or a positive number. It does not
// understand JSON: the amount of white space is ignored even inside strings, but not whether there is any.
int compareJSONStrings(const AString& a, const AString& b);

} // namespace JSON
