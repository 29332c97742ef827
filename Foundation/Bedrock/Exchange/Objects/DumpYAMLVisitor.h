// Any persistent object, with all that it owns, as indented text in the manner of YAML. It is meant for
// people and for comparing dumps: nothing reads it back, texts are not escaped, and numbers have six
// decimals.
#pragma once

#include "Bedrock/Archive/Walks/StructureVisitor.h"

class ADumpContext;

// Owned and shared objects are written where their pointers stand, whatever traversal `options` asks for.
void dumpObjectYAML(const void* object, const ARuntimeClass* cls, ADumpContext& dc,
                    const StructureVisitingOptions& options = {});

inline void dumpObjectVorlo(const void* object, const ARuntimeClass* cls, ADumpContext& dc,
                            const StructureVisitingOptions& options = {}) {
    dumpObjectYAML(object, cls, dc, options);
}
