// Renumbers a structure: rewrites every `Identifier`, and so every `ElementId`, in an object and all that it
// owns. Each is rewritten once, so 5 -> 7 and 7 -> 9 in one map turn 5 into 7.
#pragma once

#include "Bedrock/Core/Containers/Closure.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Values/ElementId.h"

// Both throw InternalException if two keys of a set or map become equal, or if an object would have to be
// copied that cannot be (UnsharedObjects.h); what has been rewritten by then stays so. Identifiers that the
// map lacks are left alone. The function may be called several times for one identifier.
void remapIdentifiers(void* object, const ARuntimeClass* cls,
                      const vmk::Map<Identifier, Identifier>& newIdentifiers);
void remapIdentifiers(void* object, const ARuntimeClass* cls,
                      const vmk::Closure1<Identifier, Identifier>& newIdentifierOf);
