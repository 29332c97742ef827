// What add-ins ask about units, and conversions to and from internal units. Internal units are those in which
// models keep their values: feet for every power of length, and otherwise radians, kilograms, seconds,
// amperes, kelvins, candelas and steradians. A slope is rise over run.
//
//     const double feet = UnitUtils::convertToInternalUnits(2400, DisplayUnitType::DUT_MILLIMETERS);
//
// An enumeration value without a name throws ArgumentOutOfRangeException. A value is valid if it also has a
// catalog row; an invalid one throws ArgumentException, unless its validity is the question. Thread-safe.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Units/UnitEnums.h"

class UnitUtils {
public:
    static bool isValidUnitType(UnitType::Enum unitType);
    static bool isValidDisplayUnit(DisplayUnitType::Enum displayUnit);
    // Returns whether the display unit may show values of the unit type.
    static bool isValidDisplayUnit(UnitType::Enum unitType, DisplayUnitType::Enum displayUnit);
    static bool areUnitDimensionsEqual(DisplayUnitType::Enum firstDisplayUnit,
                                       DisplayUnitType::Enum secondDisplayUnit);

    // In catalog order.
    static Arr<UnitType::Enum> getValidUnitTypes();
    static Arr<DisplayUnitType::Enum> getValidDisplayUnits();
    static Arr<DisplayUnitType::Enum> getValidDisplayUnits(UnitType::Enum unitType);

    static UnitGroup::Enum getUnitGroup(UnitType::Enum unitType);
    // The key under which type catalogs write the value, such as "LENGTH".
    static AString getTypeCatalogString(UnitType::Enum unitType);
    static AString getTypeCatalogString(DisplayUnitType::Enum displayUnit);

    // A value that is not finite throws ArgumentException; units of different dimensions throw
    // ArgumentsInconsistentException. A vertical slope in degrees counts as 89.99 degrees.
    static double convert(double value, DisplayUnitType::Enum currentDisplayUnit,
                          DisplayUnitType::Enum desiredDisplayUnit);
    static double convertToInternalUnits(double value, DisplayUnitType::Enum displayUnit);
    static double convertFromInternalUnits(double value, DisplayUnitType::Enum displayUnit);
};
