// Which running class a file describes. Its name alone does not always say so: add-ins that are loaded
// together today may each have stored a class of that name when they were alone, and a class may have been
// given another name in files since.
#pragma once

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/ClassMaps/ClassDefinition.h"

// Returns the class that can take most of the definition: all of it, or a part. Of equals, that is the one
// which files know by the name today. If another may be meant, a warning names both. Returns null if this
// program has no such class. `maps` has the classes that were defined earlier.
const ARuntimeClass* chooseRunningClass(const ClassDefinition& definition, const ClassPlace& place,
                                        const ArchiveClassMaps& maps, int version);
