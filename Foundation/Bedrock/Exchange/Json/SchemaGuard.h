// Examines a schema before the validation library sees it. That library follows references by recursion and trusts
// what it finds, so a wrong schema would end the process.
#pragma once

#include "Bedrock/Exchange/Json/JSONValue.h"

namespace JSONSchema {

// Added to every subschema, so that the validation can count its steps.
inline constexpr char stepKeyword[] = "$step";
// Replaces "format", which the library would also apply to values that are not strings.
inline constexpr char stringFormatKeyword[] = "$format";

struct SchemaExtent {
    std::size_t subschemas = 0;
    // The longest chain of subschemas that apply to one value, through references, "allOf" and the like.
    std::size_t longestChain = 0;
};

// Throws std::runtime_error for a schema that is not safe to load. Otherwise adds the two keywords above.
SchemaExtent guardSchema(JSON::RapidValue& schema);

} // namespace JSONSchema
