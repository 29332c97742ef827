/*
 * Turns the values of the three unit enumerations into their names, with switches built from the
 * same data files that define the enumerators.
 */
#include "Bedrock/Units/UnitEnums.h"

// Takes the name from a row and ignores its other columns.
#define NAME_CASE(name, ...) PUBLIC_ENUM_CASE(name, name)

template <> const char* Enum::getNameAsConstChar(DisplayUnitType::Enum value) noexcept {
    using enum DisplayUnitType::Enum;
    switch (value) {
        // Enumerators without a row in the data file have to be listed by hand.
        NAME_CASE(DUT_UNDEFINED)
        NAME_CASE(DUT_CUSTOM)
        NAME_CASE(DUT_CANDLEPOWER)
#define DISPLAY_UNIT NAME_CASE
#include "Bedrock/Units/Data/DisplayUnits.def"
    }
    return nullptr;
}

template <> const char* Enum::getNameAsConstChar(UnitSymbolType::Enum value) noexcept {
    using enum UnitSymbolType::Enum;
    switch (value) {
        NAME_CASE(UST_NONE)
#define UNIT_SYMBOL NAME_CASE
#include "Bedrock/Units/Data/UnitSymbols.def"
    }
    return nullptr;
}

template <> const char* Enum::getNameAsConstChar(UnitType::Enum value) noexcept {
    using enum UnitType::Enum;
    switch (value) {
        NAME_CASE(UT_Undefined)
        NAME_CASE(UT_Custom)
#define UNIT_TYPE NAME_CASE
#include "Bedrock/Units/Data/UnitTypes.def"
    }
    return nullptr;
}
