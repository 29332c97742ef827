// What the writer, the reader and the visitor of JSON objects share. Not for callers.
#pragma once

#include "Bedrock/Archive/Reflection/Reflection.h"
#include "Bedrock/Exchange/Json/JSONValue.h"

namespace JSON {

inline constexpr char typeMember[] = "type";
inline constexpr char numberMember[] = "&";
inline constexpr char referenceMember[] = "*";

// In UTF-8. `cls` is the class of the whole object.
std::string memberNameOf(const ARuntimeClass* cls, const Reflection::Field& field);
// The text of an object's "type"; empty if it has none.
std::string classNameIn(const Value& object);
bool isReference(const Value& object);

// These two classes are the application's.
bool isElementClass(const ARuntimeClass* cls);
bool isDocumentClass(const ARuntimeClass* cls);

// Throws InvalidOperationException for a value that lies deeper than any text can hold it.
void checkDepth(std::size_t depth);

} // namespace JSON
