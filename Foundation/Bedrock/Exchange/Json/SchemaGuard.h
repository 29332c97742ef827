// Examines a schema before the validation library sees it. That library follows references by recursion and
// trusts what it finds, so a wrong schema would end the process.
#pragma once

#include "Bedrock/Exchange/Json/JSONValue.h"

namespace JSONSchema {

// Added to every subschema, so that the validation can count its steps. Its value is what it costs to go
// through the subschema's entries.
inline constexpr char stepKeyword[] = "$step";
// These replace the keywords of the same name without the "$". The library applies the first two to values of
// any kind, truncates and misrounds multiples, rounds limits, and compares every item with every other.
inline constexpr char formatKeyword[] = "$format";
inline constexpr char multipleOfKeyword[] = "$multipleOf";
inline constexpr char uniqueItemsKeyword[] = "$uniqueItems";
inline constexpr char enumKeyword[] = "$enum";
inline constexpr char minimumKeyword[] = "$minimum";
inline constexpr char maximumKeyword[] = "$maximum";
// These hold the limit itself, as in later drafts.
inline constexpr char exclusiveMinimumKeyword[] = "$exclusiveMinimum";
inline constexpr char exclusiveMaximumKeyword[] = "$exclusiveMaximum";

struct SchemaExtent {
    std::size_t subschemas = 0;
    // The longest chain of subschemas that apply to one value, through references, "allOf" and the like.
    std::size_t longestChain = 0;
};

// Throws std::runtime_error for a schema that is not safe to load. Otherwise puts in the keywords above.
SchemaExtent guardSchema(JSON::Value& schema);

} // namespace JSONSchema
