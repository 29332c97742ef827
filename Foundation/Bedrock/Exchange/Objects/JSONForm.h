// What the writer, the reader and the visitor of JSON objects share. Not for callers.
#pragma once

#include "Bedrock/Archive/Reflection/Reflection.h"
#include "Bedrock/Exchange/Json/JSONValue.h"

#include <map>

namespace JSON {

inline constexpr char typeMember[] = "type";
inline constexpr char numberMember[] = "&";
inline constexpr char referenceMember[] = "*";

// In UTF-8. `cls` is the class of the whole object.
std::string memberNameOf(const ARuntimeClass* cls, const Reflection::Field& field);
// Returns the member of `object` for the field, if there is one. To be called for each field in turn, with
// the same `repetitions`.
using Repetitions = std::map<std::string, unsigned>;
std::optional<Value> memberFor(const Reflection::Field& field, const ARuntimeClass* cls, const Value& object,
                               Repetitions& repetitions);
// The text of an object's "type"; empty if it has none.
std::string classNameIn(const Value& object);
bool isReference(const Value& object);
// An `int`, which other programs may write as 5.0 or 5e0; null for any other value.
std::optional<int> wholeNumberIn(const Value& json);

// These two classes are the application's.
bool isElementClass(const ARuntimeClass* cls);
bool isDocumentClass(const ARuntimeClass* cls);

// Throws InvalidOperationException for a value that lies deeper than any text can hold it.
void checkDepth(std::size_t depth);

} // namespace JSON
