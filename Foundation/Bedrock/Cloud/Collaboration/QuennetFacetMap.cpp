#include "Bedrock/Cloud/Collaboration/QuennetFacetMap.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Interface/PublicFrame.h"

AString QuennetFacetMap::getConstantString(QuennetFacetConstants::Enum constant) {
    CHECK_ENUM(constant);
    switch (constant) {
#define FACET(name, text)                                                                                    \
    case QuennetFacetConstants::name:                                                                        \
        return text;
#include "Bedrock/Cloud/Collaboration/QuennetFacets.def"
#undef FACET
    }
    dbgWarn("Constant enum was valid but no string exists in the QuennetFacetsConstants map");
    return {};
}
