/*
 * Checks the formats that an AUnits holds for each unit type, and the conversions that depend on
 * them. Two systems run through the tests: the display system, which follows the formats, and the
 * universal system, which is set separately and gives the unit of converted results. Changing one
 * format can carry others along, so several tests compare whole AUnits objects to catch unwanted
 * changes too. Refused calls are judged by the start or the whole of their exception text, and
 * warnings are gathered by a ReportRecorder.
 */
#include "Bedrock/Units/AUnits.h"

#include "Bedrock/Options/Languages/National.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;
using enum UnitType::Enum;

TEST(AUnits, StartsWithMetricFormatsAndImperialUniversalUnits) {
    const AUnits units;
    EXPECT_EQ(units.getDisplayUnitType(), DUT_MILLIMETERS);
    EXPECT_EQ(units.getDisplayUnitSystem(), UnitSystem::Metric);
    EXPECT_EQ(units.getUniversalUnitSystem(), UnitSystem::Imperial);
    // The accuracy counts in feet: 1/384 foot is 12/384, or 1/32, of an inch.
    EXPECT_EQ(AUnits(UnitSystem::Imperial).getFormatOptionsForAPI(UT_Length),
              FormatOptions(DUT_FEET_FRACTIONAL_INCHES, 1.0 / 384));
    // A type without a format gives a null pointer here, whereas getFormatOptionsForAPI throws.
    EXPECT_EQ(units.getFormatOptions(UT_Custom), nullptr);
}

TEST(AUnits, CopiesAreEqualAndIndependent) {
    AUnits units(UnitSystem::Imperial);
    units.setDecimalSymbol(DecimalSymbol::Comma);
    AUnits copy;
    copy = units;
    // Assigning an object to itself must leave its formats intact.
    EXPECT_EQ(copy.assign(copy), units);
    EXPECT_EQ(*units.copy(), units);
    copy.setFormatOptions(UT_Area, FormatOptions(DUT_ACRES));
    EXPECT_NE(copy, units);
    // Units constructed empty hold no formats, so they differ from the metric default.
    EXPECT_NE(AUnits(ConstructEmptyUnits()), AUnits());
}

// Setting a leader's format must also switch its followers to their own formats of the same
// system. UT_Area has no followers and shows that nothing else moves.
TEST(AUnits, SheetLengthsAndForceScalesFollowTheSystemOfTheirLeader) {
    const AUnits metric(UnitSystem::Metric);
    const AUnits imperial(UnitSystem::Imperial);
    const struct {
        UnitType::Enum leader;
        std::vector<UnitType::Enum> followers;
    } cases[] = {
        {UT_Length, {UT_SheetLength, UT_DecSheetLength}},
        {UT_Force, {UT_ForceScale}},
        {UT_LinearForce, {UT_LinearForceScale}},
        {UT_AreaForce, {UT_AreaForceScale}},
        {UT_Moment, {UT_MomentScale}},
        {UT_LinearMoment, {UT_LinearMomentScale}},
        {UT_Area, {}},
    };
    for (const auto& c : cases) {
        AUnits units = metric;
        units.setFormatOptions(c.leader, *imperial.getFormatOptions(c.leader));
        AUnits expected = metric;
        // The Internal setter changes one format and carries none along, so the expected followers
        // are set one by one.
        expected.setFormatOptionsInternal(c.leader, *imperial.getFormatOptions(c.leader));
        for (const UnitType::Enum follower : c.followers)
            expected.setFormatOptionsInternal(follower, *imperial.getFormatOptions(follower));
        EXPECT_EQ(units, expected) << c.leader;
    }
}

// The difference type takes over accuracy, symbol and digit grouping, with unit and symbol
// replaced by their difference forms. Each discipline stands alone: the electrical difference
// stays in Celsius while piping and HVAC change.
TEST(AUnits, TemperatureDifferencesFollowTheirTemperature) {
    const ReportRecorder reports;
    AUnits units;
    units.setFormatOptions(UT_Piping_Temperature,
                           FormatOptions(DUT_RANKINE, UST_DEGREE_R, 0.5).setUseDigitGrouping(true));
    units.setFormatOptions(UT_HVAC_Temperature, FormatOptions(DUT_KELVIN));
    EXPECT_EQ(*units.getFormatOptions(UT_Piping_TemperatureDifference),
              FormatOptions(DUT_RANKINE_DIFFERENCE, UST_DEGREE_R_DIFFERENCE, 0.5).setUseDigitGrouping(true));
    EXPECT_EQ(*units.getFormatOptions(UT_HVAC_TemperatureDifference), FormatOptions(DUT_KELVIN_DIFFERENCE));
    EXPECT_EQ(units.getFormatOptions(UT_Electrical_TemperatureDifference)->getDisplayUnits(),
              DUT_CELSIUS_DIFFERENCE);
    EXPECT_TRUE(reports.warnings.empty());
}

TEST(AUnits, SetFormatOptionsReportsTheFirstBrokenRule) {
    // Breaks two rules for UT_Area, as meters do not measure an area and the method is not
    // Nearest. The unit is reported first. For UT_Length the unit fits, so the rounding method is
    // what remains.
    const FormatOptions roundsUp = FormatOptions(DUT_METERS).setRoundingMethod(RoundingMethod::Up);
    const struct {
        UnitType::Enum type;
        FormatOptions options;
        AString start;
    } cases[] = {
        {UnitType::Enum(130), {}, u"ArgumentOutOfRangeException(unitType)"},
        {UT_Custom, {}, u"ArgumentException(unitType): unitType is an invalid unit type."},
        {UT_SheetLength, {}, u"ArgumentException(unitType): FormatOptions cannot be modified"},
        {UT_Area, {}, u"ArgumentException(options): UseDefault is true in options."},
        {UT_Area, roundsUp, u"ArgumentException(options): The display unit in options"},
        {UT_Length, roundsUp, u"ArgumentException(options): The rounding method"},
    };
    AUnits units;
    // The cases run in the order of the checks. The first three also pass default options, which
    // would be refused by themselves, yet the unit type is reported. Only the start of each text
    // is compared.
    for (const auto& c : cases)
        EXPECT_EQ(
            refusalOf([&] { units.setFormatOptions(c.type, c.options); }).summary.left(c.start.getLength()),
            c.start);
    // None of the refused calls may have changed a format.
    EXPECT_EQ(units, AUnits());
}

TEST(AUnits, AMissingFormatIsRefused) {
    AUnits units{ConstructEmptyUnits()};
    const AString missing =
        u"InvalidOperationException: These Units have no FormatOptions for the unit type.";
    EXPECT_EQ(refusalOf([&] { units.getFormatOptionsForAPI(UT_Area); }).summary, missing);
    EXPECT_EQ(refusalOf([&] { units.getDisplayUnitSystem(); }).summary, missing);
    // Even a plain choice between two numbers needs a format, because the display system decides
    // which one is taken.
    EXPECT_EQ(refusalOf([&] { units.getUniversalUnits(1.0, 2.0); }).summary, missing);

    // The Internal setter does not throw for a missing entry but warns, and adds no format. The
    // recorder has to exist before the call.
    const ReportRecorder reports;
    units.setFormatOptionsInternal(UT_Area, FormatOptions(DUT_ACRES));
    EXPECT_EQ(reports.warnings,
              std::vector<AString>{u"Tyring to set a unitType which is not in the Array!!"});
    EXPECT_EQ(units.getFormatOptions(UT_Area), nullptr);
}

TEST(AUnits, ConvertsWithTheDocumentsSystems) {
    AUnits units(UnitSystem::Metric);
    // The first number is the imperial value and the second the metric one, in meters. Metric
    // formats pick 0.3048 m, which is 1 foot in the imperial universal system; imperial formats
    // pick 7, already in feet.
    EXPECT_DOUBLE_EQ(units.getUniversalUnits(7.0, 0.3048), 1);
    EXPECT_EQ(AUnits(UnitSystem::Imperial).getUniversalUnits(7.0, 0.3048), 7);
    units.setUniversalUnitSystem(UnitSystem::Metric);
    units.setFormatOptions(UT_Area, FormatOptions(DUT_ACRES));
    // Acres make the area format imperial, so 1 square foot is taken rather than 1 hectare. In the
    // metric universal system that is 0.3048 * 0.3048 = 0.09290304 square meters.
    EXPECT_EQ(units.getUniversalUnits(UT_Area, DUT_SQUARE_FEET, 1, DUT_HECTARES, 1), 0.09290304);
    EXPECT_EQ(units.getDisplayUnits(2, DUT_MILLIMETERS), 2000);

    EXPECT_EQ(
        AUnits::convertUniversalUnits({BaseUnit::Length, 2}, UnitSystem::Imperial, 1, UnitSystem::Metric),
        0.09290304);
    // The exponent applies to the length factor: 1 per foot is 1 / 0.3048, about 3.28, per meter.
    EXPECT_EQ(
        AUnits::convertUniversalUnits({BaseUnit::Length, -1}, UnitSystem::Imperial, 1, UnitSystem::Metric),
        1 / 0.3048);
}

TEST(AUnits, ConversionsThrowForUnitsThatDoNotFit) {
    // A custom unit converts to itself with the number unchanged, but not from meters.
    EXPECT_EQ(AUnits::convertDisplayUnits(DUT_CUSTOM, 3, DUT_CUSTOM), 3);
    EXPECT_EQ(refusalOf([] {
                  AUnits::convertDisplayUnits(DUT_METERS, 1, DUT_CUSTOM);
              }).summary.find(u"ArgumentException(outType)"),
              0);
    EXPECT_EQ(refusalOf([] { AUnits::convertDisplayUnits(DUT_METERS, 1, DUT_ACRES); }).summary,
              u"ArgumentsInconsistentException(outType): inType and outType have different dimensions.");
}

TEST(AUnits, FindsTheDefaultUnitTypeOfADimension) {
    UnitType::Enum type = UT_Undefined;
    EXPECT_TRUE(AUnits::getDefaultUnitTypeForUnitDimension(AUnits::getUnitDimension(UT_HVAC_Power), &type));
    // No unit type has length to the fifth power as its dimension. The failed search must leave
    // the output as the search before it set it.
    EXPECT_FALSE(AUnits::getDefaultUnitTypeForUnitDimension({BaseUnit::Length, 5}, &type));
    EXPECT_EQ(type, UT_Electrical_Power);
    // The output pointer may be null when only the answer matters.
    EXPECT_TRUE(AUnits::getDefaultUnitTypeForUnitDimension(AUnits::getUnitDimension(DUT_KELVIN), nullptr));
}

// The system is worked out once and kept until the language is set again, even to the same one.
// Changing LC_ALL alone therefore has no effect at first. Imperial needs both ENU and an American
// locale, so DEU gives metric although LC_ALL is still en_US.
TEST(AUnits, OnlyAmericansGetImperialUnitsAndTheChoiceLastsAsLongAsTheLanguage) {
    setenv("LC_ALL", "en_GB.UTF-8", /*overwrite=*/1);
    National::setActualXXX(u"ENU", /*remember=*/0);
    EXPECT_EQ(AUnits::getUnitSystemForLocale(), UnitSystem::Metric);
    setenv("LC_ALL", "en_US.UTF-8", /*overwrite=*/1);
    EXPECT_EQ(AUnits::getUnitSystemForLocale(), UnitSystem::Metric);
    National::setActualXXX(u"ENU", /*remember=*/0);
    EXPECT_EQ(AUnits::getUnitSystemForLocale(), UnitSystem::Imperial);
    National::setActualXXX(u"DEU", /*remember=*/0);
    EXPECT_EQ(AUnits::getUnitSystemForLocale(), UnitSystem::Metric);
}

} // namespace
