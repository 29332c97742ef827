/*
 * Answers questions about unit types and display units from two catalogs of rows, and converts
 * numbers between units. A function that takes enumeration values first checks that they are
 * named, then looks up their rows, then reads a property, compares two rows or hands them to
 * UnitConversion. The only state is in the catalogs, which are read here and not changed.
 */
#include "Bedrock/Units/UnitUtils.h"

#include "Bedrock/Core/Values/Validation.h"
#include "Bedrock/Units/UnitChecks.h"
#include "Bedrock/Units/UnitConversion.h"

namespace {

// Both internal conversions below name this one system, so that a value taken in by one comes back
// unchanged in meaning from the other. With feet for length, 2400 millimetres go in as about
// 7.874.
constexpr UnitSystem::Enum internalSystem = UnitSystem::Imperial;
constexpr char notFinite[] = "The given value for value is not finite";

} // namespace

bool UnitUtils::isValidUnitType(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    // The outcome of the lookup is the answer: a named value without a row gives false and does
    // not throw.
    return UnitTypeInfo::getUnitTypeInfo_(unitType);
}

bool UnitUtils::isValidDisplayUnit(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    return DisplayUnitTypeInfo::getDisplayUnitTypeInfo(displayUnit);
}

bool UnitUtils::isValidDisplayUnit(UnitType::Enum unitType, DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(unitType);
    CHECK_ENUM(displayUnit);
    // The two lookups differ on purpose of the question: a unit type without a row throws here,
    // while a display unit without one only makes the answer false.
    const UnitTypeInfo& type = CHECK_UNIT_TYPE(unitType);
    const DisplayUnitTypeInfo* const unit = DisplayUnitTypeInfo::getDisplayUnitTypeInfo(displayUnit);
    return unit && type.allows(*unit);
}

bool UnitUtils::areUnitDimensionsEqual(DisplayUnitType::Enum firstDisplayUnit,
                                       DisplayUnitType::Enum secondDisplayUnit) {
    CHECK_ENUM(firstDisplayUnit);
    CHECK_ENUM(secondDisplayUnit);
    const DisplayUnitTypeInfo& first = CHECK_DISPLAY_UNIT(firstDisplayUnit);
    const DisplayUnitTypeInfo& second = CHECK_DISPLAY_UNIT(secondDisplayUnit);
    return first.getUnitDimension() == second.getUnitDimension();
}

Arr<UnitType::Enum> UnitUtils::getValidUnitTypes() {
    Arr<UnitType::Enum> types;
    for (const UnitTypeInfo& type : UnitTypeInfo::getUnitTypeInfoArr()) types.appendOne(type.getUnitType());
    return types;
}

Arr<DisplayUnitType::Enum> UnitUtils::getValidDisplayUnits() {
    Arr<DisplayUnitType::Enum> units;
    for (const DisplayUnitTypeInfo& unit : DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr())
        units.appendOne(unit.getDisplayUnitType());
    return units;
}

Arr<DisplayUnitType::Enum> UnitUtils::getValidDisplayUnits(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    const UnitTypeInfo& type = CHECK_UNIT_TYPE(unitType);
    Arr<DisplayUnitType::Enum> units;
    // Filters by the same allows() test as isValidDisplayUnit, so the list and that function agree
    // on each unit.
    for (const DisplayUnitTypeInfo& unit : DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr())
        if (type.allows(unit)) units.appendOne(unit.getDisplayUnitType());
    return units;
}

UnitGroup::Enum UnitUtils::getUnitGroup(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    return CHECK_UNIT_TYPE(unitType).getUnitGroup();
}

AString UnitUtils::getTypeCatalogString(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    return CHECK_UNIT_TYPE(unitType).getDatabaseString();
}

AString UnitUtils::getTypeCatalogString(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    return CHECK_DISPLAY_UNIT(displayUnit).getDatabaseString();
}

double UnitUtils::convert(double value, DisplayUnitType::Enum currentDisplayUnit,
                          DisplayUnitType::Enum desiredDisplayUnit) {
    CHECK_ENUM(currentDisplayUnit);
    CHECK_ENUM(desiredDisplayUnit);
    // Tested before the rows are looked up, so a NaN together with an invalid unit is reported as
    // a fault of the value.
    CHECK_ARGUMENT(DoubleValidation::isFinite(value), value, notFinite);
    const DisplayUnitTypeInfo& from = CHECK_DISPLAY_UNIT(currentDisplayUnit);
    const DisplayUnitTypeInfo& to = CHECK_DISPLAY_UNIT(desiredDisplayUnit);
    // The same comparison as in areUnitDimensionsEqual. It has to come before the conversion,
    // which would otherwise relate, say, a length to an angle.
    CHECK(from.getUnitDimension() == to.getUnitDimension(), ArgumentsInconsistentException,
          "desiredDisplayUnit", "currentDisplayUnit and desiredDisplayUnit have different dimensions.");
    return UnitConversion::betweenUnits(from, value, to);
}

double UnitUtils::convertToInternalUnits(double value, DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_ARGUMENT(DoubleValidation::isFinite(value), value, notFinite);
    return UnitConversion::toUniversal(CHECK_DISPLAY_UNIT(displayUnit), value, internalSystem);
}

double UnitUtils::convertFromInternalUnits(double value, DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_ARGUMENT(DoubleValidation::isFinite(value), value, notFinite);
    // The arguments run from source to target, so the system stands first here and last in
    // convertToInternalUnits.
    return UnitConversion::fromUniversal(internalSystem, value, CHECK_DISPLAY_UNIT(displayUnit));
}
