// What journal entries, their states and their values are called in usage data. The names of the waypoints
// are also the vocabulary of the journal: an entry of the waypoint `Command` begins with "Jrn.Command".
#pragma once

#include "Platform/Base/Types.h"

#define INVOLVEMENT_NAME(name, ...) name,

enum class InvolvementWaypoints : std::int32_t {
#define WAYPOINT INVOLVEMENT_NAME
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};

enum class InvolvementStates : std::int32_t {
#define STATE INVOLVEMENT_NAME
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};

enum class InvolvementStringAttributes : std::int32_t {
#define STRING_ATTRIBUTE INVOLVEMENT_NAME
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};

enum class InvolvementIntAttributes : std::int32_t {
#define INT_ATTRIBUTE INVOLVEMENT_NAME
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};

enum class InvolvementDoubleAttributes : std::int32_t {
#define DOUBLE_ATTRIBUTE INVOLVEMENT_NAME
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};

enum class InvolvementBoolAttributes : std::int32_t {
#define BOOL_ATTRIBUTE INVOLVEMENT_NAME
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};

#undef INVOLVEMENT_NAME
