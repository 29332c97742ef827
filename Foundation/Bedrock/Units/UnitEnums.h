// The public enumerations of the unit catalogs. Documents store their values. The enumerators are the rows of
// the files in Data/, and five more that have a name but no catalog row.
#pragma once

#include "Bedrock/Interface/FormatEnums.h"

#define UNIT_ENUMERATOR(name, value, ...) name = value,

// A unit in which values are shown and entered: millimeters, degrees Fahrenheit.
class DisplayUnitType {
public:
    enum Enum : int {
        DUT_UNDEFINED = -2,
        DUT_CUSTOM = -1,
        DUT_CANDLEPOWER = 82,
#define DISPLAY_UNIT UNIT_ENUMERATOR
#include "Bedrock/Units/Data/DisplayUnits.def"
#undef DISPLAY_UNIT
    };
};
DECLARE_PUBLIC_ENUM_NAMES(DisplayUnitType)

// A text that is written beside the values of one display unit.
class UnitSymbolType {
public:
    enum Enum : int {
        UST_NONE = 0,
#define UNIT_SYMBOL UNIT_ENUMERATOR
#include "Bedrock/Units/Data/UnitSymbols.def"
#undef UNIT_SYMBOL
    };
};
DECLARE_PUBLIC_ENUM_NAMES(UnitSymbolType)

// A kind of quantity: length, pipe size, cooling load.
class UnitType {
public:
    enum Enum : int {
        UT_Undefined = -2,
        UT_Custom = -1,
#define UNIT_TYPE UNIT_ENUMERATOR
#include "Bedrock/Units/Data/UnitTypes.def"
#undef UNIT_TYPE
    };
};
DECLARE_PUBLIC_ENUM_NAMES(UnitType)

#undef UNIT_ENUMERATOR
