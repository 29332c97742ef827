// Public enumerations of web services and cloud collaboration.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Interface/PublicEnum.h"

// clang-format off
#define BIM_RESPONSE_CODE_VALUES(VALUE) \
    VALUE(OK, 200) \
    VALUE(BadRequest, 400) \
    VALUE(Unauthorized, 401) \
    VALUE(Forbidden, 403)
// Defines response codes, request methods, parsing modes and facet keys as numbered, named values.
// BimResponseCode uses the numbers of HTTP itself and names four of them: 403 gives "Forbidden",
// while 404 gives null and counts as invalid. The names are C++ identifiers and not protocol text:
// HttpMethod::Get yields "Get", whereas HTTP methods are case-sensitive and written "GET".
PUBLIC_ENUM(BimResponseCode, BIM_RESPONSE_CODE_VALUES)
#undef BIM_RESPONSE_CODE_VALUES

#define HTTP_METHOD_VALUES(VALUE) \
    VALUE(Get, 0) \
    VALUE(Post, 1) \
    VALUE(Head, 2) \
    VALUE(Put, 3) \
    VALUE(Remove, 4)
PUBLIC_ENUM(HttpMethod, HTTP_METHOD_VALUES)
#undef HTTP_METHOD_VALUES

#define PARSING_MODE_VALUES(VALUE) \
    VALUE(ParseForRequestContent, 0) \
    VALUE(ParseForInlineQuery, 1) \
    VALUE(ParseForHeaderArguments, 2) \
    VALUE(ParseForSignatureBaseString, 3)
PUBLIC_ENUM(ParsingMode, PARSING_MODE_VALUES)
#undef PARSING_MODE_VALUES

#define QUENNET_FACET_CONSTANTS_VALUES(VALUE) \
    VALUE(modelSize, 0) \
    VALUE(modelGuid, 1) \
    VALUE(projectGuid, 2) \
    VALUE(elementCount, 3) \
    VALUE(collaboratorCount, 4) \
    VALUE(modelDelta, 5) \
    VALUE(timeDuration, 6) \
    VALUE(apiCategory, 7) \
    VALUE(apiLevel, 8) \
    VALUE(apiMethod, 9) \
    VALUE(apiScope, 10) \
    VALUE(consumerSource, 11) \
    VALUE(contextCall, 12) \
    VALUE(contextIdentity, 13) \
    VALUE(contextJob, 14) \
    VALUE(contextSession, 15) \
    VALUE(contextTenant, 16) \
    VALUE(contextUser, 17) \
    VALUE(duration, 18) \
    VALUE(facetsIncluded, 19) \
    VALUE(originServer, 20) \
    VALUE(sourceService, 21) \
    VALUE(startTime, 22) \
    VALUE(status, 23) \
    VALUE(version, 24) \
    VALUE(correlationId, 25) \
    VALUE(quenbase, 26) \
    VALUE(quenbaseVersion, 27) \
    VALUE(quenclientVersion, 28) \
    VALUE(quenclient, 29) \
    VALUE(swcNormal, 30) \
    VALUE(swcCompact, 31) \
    VALUE(modelOpen, 32) \
    VALUE(elementBorrow, 33) \
    VALUE(reloadLatest, 34) \
    VALUE(initiateCollaboration, 35) \
    VALUE(notApplicable, 36) \
    VALUE(projectTarget, 37) \
    VALUE(modelIsSingleUser, 38)
class QuennetFacetConstants {
public:
    // The class is written out because PUBLIC_ENUM makes one that holds nothing but the
    // enumeration, and this one has a function too. The underlying type must stay int, as the
    // names macro expects.
    enum Enum : int { QUENNET_FACET_CONSTANTS_VALUES(PUBLIC_ENUMERATOR) };
    // The value of `projectTarget` for projects of the maker's cloud document service.
    static AString getZdqProjectTarget() { return "PLEXADocs"; }
};
// Stands outside the class, since it specialises templates of the namespace Enum, and uses the
// same list, so that names and numbers agree.
PUBLIC_ENUM_NAMES(QuennetFacetConstants, QUENNET_FACET_CONSTANTS_VALUES)
#undef QUENNET_FACET_CONSTANTS_VALUES
// clang-format on
