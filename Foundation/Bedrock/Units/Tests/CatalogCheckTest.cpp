/*
 * Feeds small, deliberately faulty tables to checkUnitInfoTables and compares the complete list of
 * warnings, in order. Most rows are copies of real catalog rows, altered where a fault is wanted;
 * rows built from a bare enumeration value lack nearly everything. Since the lists must match
 * exactly, a new check or another order of checks shows up here as well.
 */
#include "Bedrock/Units/CatalogCheck.h"

#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;
using enum UnitType::Enum;
using Warnings = std::vector<AString>;

// This and the next two helpers return a copy, so a test can alter the row without touching the
// catalog. The value must have a catalog row, as the pointer is not tested.
UnitTypeInfo type(UnitType::Enum value) { return *UnitTypeInfo::getUnitTypeInfo(value); }
DisplayUnitTypeInfo unit(DisplayUnitType::Enum value) {
    return *DisplayUnitTypeInfo::getDisplayUnitTypeInfo(value);
}
UnitSymbolTypeInfo symbol(UnitSymbolType::Enum value) {
    return *UnitSymbolTypeInfo::getUnitSymbolTypeInfo(value);
}

// The recorder is created before the check so that it catches its warnings.
Warnings check(const Arr<UnitTypeInfo>& types, const Arr<DisplayUnitTypeInfo>& units,
               const Arr<UnitSymbolTypeInfo>& symbols) {
    const ReportRecorder reports;
    checkUnitInfoTables(types, units, symbols);
    return reports.warnings;
}

// The repeated length row breaks three rules: its number, its database string and the count of 2
// default types for its dimension. The bare slope row leaves its own dimension with 0. Dimensions
// are reported after the single rows.
TEST(CatalogCheck, ReportsFaultyUnitTypes) {
    EXPECT_EQ(check({type(UT_Length), type(UT_Length), UnitTypeInfo(UT_Slope)}, {}, {}),
              (Warnings{u"Unit type Length (0) has duplicate UnitTypeInfoArr entries.",
                        u"Unit type database string LENGTH is used more than once.",
                        u"Unit type <UNKNOWN> (59) does not specify a name.",
                        u"Unit type <UNKNOWN> (59) supports user defined parameters but does not specify a "
                        u"database string.",
                        u"Unit type <UNKNOWN> (59) does not specify default format options.",
                        u"Every UnitDimension must have exactly one default UnitType.  Some UnitDimension "
                        u"has 0.  Unit types for that dimension:  (59)",
                        u"Every UnitDimension must have exactly one default UnitType.  Some UnitDimension "
                        u"has 2.  Unit types for that dimension: Length (0), Length (0)"}));
}

// The acres symbol is in the table but not allowed in format options, so it does not count as a
// symbol of its unit. The second meters row denies having symbols although UST_M belongs to it.
TEST(CatalogCheck, ReportsFaultyDisplayUnits) {
    EXPECT_EQ(
        check({type(UT_Length)},
              {unit(DUT_METERS), unit(DUT_METERS).setHasSymbol(false),
               DisplayUnitTypeInfo(DUT_ACRES).addAllowedRoundingValue(0.5)},
              {symbol(UST_M).setAllowInFormulas(false), symbol(UST_ACRES).setAllowInFormatOptions(false)}),
        (Warnings{
            u"Display unit type Meters (0) has a standard unit symbol which is not allowed in formulas.",
            u"Display unit type Meters (0) has duplicate DisplayUnitTypeInfoArr entries.",
            u"Display unit type Meters (0) supposedly does not have symbols but corresponding symbols were "
            u"found.",
            u"Display unit type <UNKNOWN> (7) does not specify a name.",
            u"Display unit type <UNKNOWN> (7) does not have Unit System set.",
            u"Display unit type <UNKNOWN> (7) supposedly has symbols but no corresponding symbols were "
            u"found.",
            u"Display unit type <UNKNOWN> (7) has symbols but does not specify a standard unit symbol.",
            u"Display unit type <UNKNOWN> (7) has a custom set of rounding values but the default rounding "
            u"value is not on that list."}));
}

// A symbol's number divided by 100 gives its unit: 1901 belongs to 19. The bare UST_M row has
// number 1 but names unit 3, which would need 301 to 399.
TEST(CatalogCheck, ReportsFaultySymbols) {
    EXPECT_EQ(check({}, {}, {symbol(UST_PERCENT_SIGN), symbol(UST_PERCENT_SIGN), UnitSymbolTypeInfo(UST_M)}),
              (Warnings{u"Unit symbol type % (1901) has duplicate UnitSymbolTypeInfoArr entries.",
                        u"Unit symbol type <UNKNOWN> (1) does not specify a name.",
                        u"Unit symbol type <UNKNOWN> (1) does not match the numerical value of display unit "
                        u"type 3.  The numerical value of a unit symbol enum value must be 100 times the "
                        u"numerical value of the corresponding display unit enum value plus a number from 1 "
                        u"to 99 for the specific unit symbol.  For example: 301, 302, 303, etc."}));
}

// Two rules overlap here. Across dimensions, centimeters are left out because their symbol is not
// allowed in formulas. Within a dimension they count, while acres measure an area and unit 3 has
// no row to give a dimension. Millimeters appear in neither list, since "M" differs from "m".
// Units are listed by number, not in table order.
TEST(CatalogCheck, ReportsTextsThatDoNotIdentifyTheirUnit) {
    EXPECT_EQ(
        check({}, {unit(DUT_METERS), unit(DUT_CENTIMETERS), unit(DUT_MILLIMETERS), unit(DUT_ACRES)},
              {symbol(UST_ACRES).setResId(u"m"), symbol(UST_M),
               symbol(UST_CM).setResId(u"m").setAllowInFormulas(false), symbol(UST_MM).setResId(u"M"),
               symbol(UST_FT).setResId(u"m")}),
        (Warnings{
            u"Symbol \"m\" is used by more than one display unit type: Meters (0), <UNKNOWN> (3), Acres (7)",
            u"Symbol \"m\" is used by more than one display unit type in the same dimension: Meters (0), "
            u"Centimeters (1)"}));
}

} // namespace
