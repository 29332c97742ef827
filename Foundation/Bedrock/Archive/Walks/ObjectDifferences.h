// Says where two persistent objects differ, one line for each difference. For diagnosis: differences of plain
// pointers go unnoticed, so use areObjectsSame to decide whether there is any.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

class ADDEntry;
class ARuntimeClass;

enum class ObjectDifferences : std::int32_t {
    None = 0,
    Unreported = 1, // floating-point values that are almost equal, or objects without a partner
    Reported = 3,
};

// The lines are appended to `report`, separated by "\n". If that is null they are warnings with `warn`, and
// otherwise findings of the WDMError type that `leftName` names, or comments in the journal. The fields in
// `ignoredFields` (may be null) and all that they own are passed over.
ObjectDifferences debugObjectDifferences(const AString& leftName, const AString& rightName, const void* left,
                                         const void* right, const ARuntimeClass* cls, bool warn,
                                         const vmk::Set<const ADDEntry*>* ignoredFields, AString* report);
