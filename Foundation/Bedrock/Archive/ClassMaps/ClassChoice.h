// Which running class a file describes, where several have or had its name in files.
#pragma once

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/ClassMaps/ClassDefinition.h"

// See "Classes" in FORMAT.md. Returns null if this program has no such class. `maps` has the classes that
// were defined earlier.
const ARuntimeClass* chooseRunningClass(const ClassDefinition& definition, const ClassPlace& place,
                                        ArchiveClassMaps& maps, const AArchiveImpl& archive);
