// The texts under which facets, and the names of collaboration operations, appear in analytics data.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Interface/CloudEnums.h"

class QuennetFacetMap {
public:
    // Throws ArgumentOutOfRangeException for a value without a name. Thread-safe.
    static AString getConstantString(QuennetFacetConstants::Enum constant);
};
