// The consistency check of the unit catalogs. It runs once in a process, after their first use.
#pragma once

#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitSymbolTypeInfo.h"
#include "Bedrock/Units/UnitTypeInfo.h"

// Reports a warning for every duplicate, missing name, ambiguous symbol text and disagreement between the
// tables.
void checkUnitInfoTables(const Arr<UnitTypeInfo>& types, const Arr<DisplayUnitTypeInfo>& units,
                         const Arr<UnitSymbolTypeInfo>& symbols);
