/*
 * Fixes the results of UnitUtils: known conversions, internal units, the display units each unit
 * type allows, and the errors for bad arguments. One test also compares every convertible pair
 * with the route through AUnits, so the two interfaces must agree. Several expectations are exact
 * to the last bit, so a reordering of the arithmetic can fail them.
 */
#include "Bedrock/Units/UnitUtils.h"

#include "Bedrock/Units/AUnits.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using enum DisplayUnitType::Enum;
using enum UnitType::Enum;

TEST(UnitUtils, ConvertsKnownValues) {
    // The temperature rows show the role of the offset: 100 degrees Celsius is 212 Fahrenheit, but
    // a difference of 100 is one of 180. The slope rows pass through rise over run: 1 : 50 is
    // 0.02, thus 2 percent, and 45 degrees is 1, thus 12 inches of rise. A slope of 0 must stay 0
    // and not be divided into.
    const struct {
        double value;
        DisplayUnitType::Enum from;
        double expected;
        DisplayUnitType::Enum to;
    } cases[] = {
        {1, DUT_DECIMAL_INCHES, 25.4, DUT_MILLIMETERS},
        {1, DUT_ACRES, 43560, DUT_SQUARE_FEET},
        {100, DUT_CELSIUS, 212, DUT_FAHRENHEIT},
        {100, DUT_CELSIUS_DIFFERENCE, 180, DUT_FAHRENHEIT_DIFFERENCE},
        {50, DUT_1_RATIO, 2, DUT_PERCENTAGE},
        {0, DUT_PERCENTAGE, 0, DUT_1_RATIO},
        {45, DUT_SLOPE_DEGREES, 12, DUT_RISE_OVER_INCHES},
        {1, DUT_1_RATIO, 45, DUT_SLOPE_DEGREES},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(UnitUtils::convert(c.value, c.from, c.to), c.expected, 1e-9) << c.from;
}

TEST(UnitUtils, InternalUnitsCountLengthsInFeet) {
    EXPECT_EQ(UnitUtils::convertToInternalUnits(1, DUT_METERS), 1 / 0.3048);
    EXPECT_EQ(UnitUtils::convertFromInternalUnits(1, DUT_DECIMAL_FEET), 1);
    EXPECT_DOUBLE_EQ(UnitUtils::convertToInternalUnits(1, DUT_CUBIC_FEET), 1);
    // A pascal has length to the power -1, so going from meters to feet multiplies by 0.3048
    // instead of dividing.
    EXPECT_EQ(UnitUtils::convertToInternalUnits(1, DUT_PASCALS), 0.3048);
    // Temperature has no length in it, so the result is in kelvins. The trailing digits are part
    // of the expected value.
    EXPECT_EQ(UnitUtils::convertToInternalUnits(32, DUT_FAHRENHEIT), 273.15000000000003);
    EXPECT_EQ(UnitUtils::convertToInternalUnits(50, DUT_1_RATIO), 0.02);
}

TEST(UnitUtils, VerticalSlopesStayFinite) {
    for (const double degrees : {90.0, 90.005, 270.0, -90.0})
        EXPECT_NEAR(UnitUtils::convertFromInternalUnits(
                        UnitUtils::convertToInternalUnits(degrees, DUT_SLOPE_DEGREES), DUT_SLOPE_DEGREES),
                    89.99, 1e-9)
            << degrees;
}

TEST(UnitUtils, EveryPairOfOneDimensionConvertsThereAndBackAsThroughUniversalUnits) {
    constexpr double value = 7.25;
    const Arr<DisplayUnitType::Enum> units = UnitUtils::getValidDisplayUnits();
    for (const DisplayUnitType::Enum from : units)
        for (const DisplayUnitType::Enum to : units) {
            // Units of different dimensions cannot be converted, so only matching pairs are
            // tested, each unit with itself included.
            if (!UnitUtils::areUnitDimensionsEqual(from, to)) continue;
            SCOPED_TRACE(testing::Message() << from << " to " << to);
            const double converted = AUnits::convertDisplayUnits(from, value, to);
            ASSERT_NEAR(UnitUtils::convert(converted, to, from), value, 1e-11);
            for (const UnitSystem::Enum system : {UnitSystem::Metric, UnitSystem::Imperial}) {
                const double universal = AUnits::getUniversalUnits(from, value, system);
                // Compares the ratio with 1 because the converted values differ widely in size,
                // and a fixed tolerance would be too strict for large ones and too loose for small
                // ones.
                ASSERT_NEAR(AUnits::getDisplayUnits(system, universal, to) / converted, 1, 1e-12);
            }
        }
}

TEST(UnitUtils, UnitTypesRestrictTheirDisplayUnits) {
    // The arrays are compared element by element, so the order of the units is checked too.
    EXPECT_EQ(UnitUtils::getValidDisplayUnits(UT_Pipe_Dimension),
              (Arr{DUT_DECIMAL_INCHES, DUT_FRACTIONAL_INCHES, DUT_CENTIMETERS, DUT_MILLIMETERS}));
    EXPECT_TRUE(UnitUtils::isValidDisplayUnit(UT_Area, DUT_HECTARES));
    // Validity depends on the pair: the same unit is refused for one kind of power and accepted
    // for another.
    EXPECT_FALSE(UnitUtils::isValidDisplayUnit(UT_HVAC_Power, DUT_VOLT_AMPERES));
    EXPECT_TRUE(UnitUtils::isValidDisplayUnit(UT_Electrical_Power, DUT_VOLT_AMPERES));
    EXPECT_FALSE(UnitUtils::isValidDisplayUnit(UT_HVAC_Temperature, DUT_CELSIUS_DIFFERENCE));
    EXPECT_EQ(UnitUtils::getTypeCatalogString(UT_Displacement_Deflection), u"DISPLACEMENT/DEFLECTION");
    EXPECT_EQ(UnitUtils::getUnitGroup(UT_HVAC_Energy), UnitGroup::Energy);
}

TEST(UnitUtils, ValuesWithoutARowAreInvalid) {
    // These values have names, so they pass a check of the enumeration, but no catalog row, which
    // is what validity asks for.
    for (const DisplayUnitType::Enum unit : {DUT_UNDEFINED, DUT_CUSTOM, DUT_CANDLEPOWER}) {
        EXPECT_FALSE(UnitUtils::isValidDisplayUnit(unit));
        EXPECT_FALSE(UnitUtils::isValidDisplayUnit(UT_Area, unit));
        // The text repeats the name of the parameter, so renaming the parameter in UnitUtils
        // changes the message.
        EXPECT_EQ(refusalOf([&] { UnitUtils::getTypeCatalogString(unit); }).summary,
                  u"ArgumentException(displayUnit): displayUnit is an invalid display unit.  See "
                  "UnitUtils.IsValidDisplayUnit(DisplayUnitType) and UnitUtils.GetValidDisplayUnits().");
    }
    for (const UnitType::Enum type : {UT_Undefined, UT_Custom}) {
        EXPECT_FALSE(UnitUtils::isValidUnitType(type));
        EXPECT_EQ(refusalOf([&] { UnitUtils::getTypeCatalogString(type); }).summary,
                  u"ArgumentException(unitType): unitType is an invalid unit type.  See "
                  u"UnitUtils.IsValidUnitType() "
                  "and UnitUtils.GetValidUnitTypes().");
    }
}

// Most rows hold several bad arguments to fix the order of the checks: a desired unit without a
// name, a value that is not finite, a current unit without a row, then unequal dimensions. In the
// last row the two units differ in being absolute or a difference.
TEST(UnitUtils, ConvertReportsTheFirstBadArgument) {
    const struct {
        double value;
        DisplayUnitType::Enum from;
        DisplayUnitType::Enum to;
        const TCHAR* start;
    } cases[] = {
        {NAN, DUT_UNDEFINED, DisplayUnitType::Enum(10'000),
         u"ArgumentOutOfRangeException(desiredDisplayUnit)"},
        {NAN, DUT_UNDEFINED, DUT_METERS,
         u"ArgumentException(value): The given value for value is not finite"},
        {1, DUT_UNDEFINED, DUT_UNDEFINED,
         u"ArgumentException(currentDisplayUnit): currentDisplayUnit is an invalid"},
        {1, DUT_CELSIUS, DUT_CELSIUS_DIFFERENCE, u"ArgumentsInconsistentException(desiredDisplayUnit)"},
    };
    for (const auto& c : cases) {
        const Refusal refusal = refusalOf([&] { UnitUtils::convert(c.value, c.from, c.to); });
        // Only the beginning is compared, cut to the length of the expected text.
        EXPECT_EQ(refusal.summary.left(AString(c.start).getLength()), c.start);
        EXPECT_EQ(refusal.id.getFunction(), u"double __cdecl UnitUtils::convert(double,enum "
                                            u"DisplayUnitType::Enum,enum DisplayUnitType::Enum)");
    }
}

} // namespace
