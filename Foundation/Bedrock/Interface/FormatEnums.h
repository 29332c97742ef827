// Public enumerations of number formats and unit systems.
#pragma once

#include "Bedrock/Interface/PublicEnum.h"

// clang-format off
#define DECIMAL_SYMBOL_VALUES(VALUE) \
    VALUE(Dot, 0) \
    VALUE(Comma, 1)
// Defines the symbols, digit groups, rounding and units of formatted numbers as numbered, named
// values. The numbers are codes and not amounts: DigitGroupingAmount::Two is 0 and Three is 1. Dot
// and Comma have the same codes in DecimalSymbol and DigitGroupingSymbol, but nothing here stops a
// caller from choosing the same character for both, as the two enumerations are independent.
PUBLIC_ENUM(DecimalSymbol, DECIMAL_SYMBOL_VALUES)
#undef DECIMAL_SYMBOL_VALUES

#define DIGIT_GROUPING_AMOUNT_VALUES(VALUE) \
    VALUE(Two, 0) \
    VALUE(Three, 1)
PUBLIC_ENUM(DigitGroupingAmount, DIGIT_GROUPING_AMOUNT_VALUES)
#undef DIGIT_GROUPING_AMOUNT_VALUES

#define DIGIT_GROUPING_SYMBOL_VALUES(VALUE) \
    VALUE(Dot, 0) \
    VALUE(Comma, 1) \
    VALUE(Space, 2) \
    VALUE(Apostrophe, 3)
PUBLIC_ENUM(DigitGroupingSymbol, DIGIT_GROUPING_SYMBOL_VALUES)
#undef DIGIT_GROUPING_SYMBOL_VALUES

#define ROUNDING_METHOD_VALUES(VALUE) \
    VALUE(Nearest, 0) \
    VALUE(Up, 1) \
    VALUE(Down, 2)
PUBLIC_ENUM(RoundingMethod, ROUNDING_METHOD_VALUES)
#undef ROUNDING_METHOD_VALUES

#define UNIT_GROUP_VALUES(VALUE) \
    VALUE(Common, 0) \
    VALUE(Structural, 1) \
    VALUE(HVAC, 2) \
    VALUE(Electrical, 3) \
    VALUE(Piping, 4) \
    VALUE(Energy, 5)
PUBLIC_ENUM(UnitGroup, UNIT_GROUP_VALUES)
#undef UNIT_GROUP_VALUES

#define UNIT_SYSTEM_VALUES(VALUE) \
    VALUE(Metric, 0) \
    VALUE(Imperial, 1)
PUBLIC_ENUM(UnitSystem, UNIT_SYSTEM_VALUES)
#undef UNIT_SYSTEM_VALUES
// clang-format on
