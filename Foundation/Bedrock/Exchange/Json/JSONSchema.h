// Validation of JSON texts by draft 4 of JSON Schema. The schema and the reasons for a failure are written to
// the journal. Nothing is thrown for bad texts, and no file or address is opened.
//
// A schema cannot be loaded if it refers to another document, if its references lead in a circle without
// descending into the value, or if a pattern or a "multipleOf" is invalid. A text whose validation would take
// unreasonably long counts as not conforming.
#pragma once

#include "Bedrock/Core/Values/Err.h"

class AString;

namespace JSONSchema {

// Returns Success, Failure if the text is not JSON, or InvalidInput if it is not a schema that can be loaded.
Err validateSchema(const AString& schema);
// Returns the schema's failure as above; otherwise Success, Failure if `json` is not JSON, or DoesNotConform.
Err validateAgainstSchema(const AString& json, const AString& schema);

} // namespace JSONSchema
