// The arithmetic behind the conversions of AUnits and UnitUtils, which check the arguments. The order of the
// operations is part of the result: documents hold values that were computed this way.
#pragma once

#include "Bedrock/Units/DisplayUnitTypeInfo.h"

namespace UnitConversion {

double betweenSystems(const UnitDimension& dimension, UnitSystem::Enum from, double value,
                      UnitSystem::Enum to);
// The two units must have equal dimensions.
double betweenUnits(const DisplayUnitTypeInfo& from, double value, const DisplayUnitTypeInfo& to);
double toUniversal(const DisplayUnitTypeInfo& unit, double value, UnitSystem::Enum system);
double fromUniversal(UnitSystem::Enum system, double value, const DisplayUnitTypeInfo& unit);

} // namespace UnitConversion
