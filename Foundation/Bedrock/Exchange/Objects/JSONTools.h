// Works on the JSON form of persistent objects (JSONWriter.h).
#pragma once

#include "Bedrock/Exchange/Objects/JSONWriter.h"

namespace JSON {

// Hands each value that stands for an ElementId to `visitor`, which may change it. `fieldFilter` chooses
// among the outermost fields; below them `shouldSerializeField` does. An object of an unknown class is
// reported and skipped.
void visitElementIds(Value& json, const Reflection::Type& type, const std::function<void(Value& id)>& visitor,
                     const FieldFilter& fieldFilter = shouldSerializeField);

// Writes the object, reads it into a new one and warns of each difference. Both texts go to the debug output.
void testRoundTrip(const void* object, const ARuntimeClass* cls);

} // namespace JSON
