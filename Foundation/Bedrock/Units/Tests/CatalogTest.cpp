/*
 * Checks the tables of units, symbols, unit types and unit groups, together with the dimension and
 * number style classes beside them. The tables are filled when first used, and a check then runs
 * whose warnings a ReportRecorder collects. Three tests fold whole tables into sums that shift
 * when a row is altered or moved, while others probe lookups with values that have no row or no
 * name. FirstUseRunsTheCheckOnce needs a process in which nothing has used the tables before,
 * because the check does not repeat its warning.
 */
#include "Bedrock/Options/Product/ManageProductDisciplines.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Units/AUnits.h"
#include "Bedrock/Units/DigitGroupingTypeInfo.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitGroupInfo.h"
#include "Bedrock/Units/UnitSymbolTypeInfo.h"
#include "Bedrock/Units/UnitTypeInfo.h"
#include "Testing/PrintText.h"
#include "Testing/ProgramTexts.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <latch>
#include <set>
#include <thread>

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;
using enum UnitType::Enum;

// The length exponent is weighed before those of angle and temperature, so length 1 with angle -9
// still ranks above temperature 1, and length -1 ranks below the empty dimension. The absolute
// flag decides only between equal exponents. The std::set in DisplayUnitsAreUnchanged depends on
// this order to tell dimensions apart.
TEST(UnitDimension, OrdersByExponentsThenByTheAbsoluteFlag) {
    const UnitDimension difference(BaseUnit::Temperature, 1);
    const UnitDimension temperature = UnitDimension(difference).setAbsolute(true);
    EXPECT_NE(difference, temperature);
    EXPECT_LT(difference, temperature);
    EXPECT_LT(UnitDimension(BaseUnit::Length, -1), UnitDimension());
    EXPECT_LT(temperature, UnitDimension(BaseUnit::Length, 1).setExponent(BaseUnit::Angle, -9));
    EXPECT_EQ(UnitDimension(difference).setExponent(BaseUnit::Temperature, 0), UnitDimension());
}

TEST(UnitDimension, IgnoresWhatIsNoBaseQuantity) {
    const ReportRecorder reports;
    // Each pass makes three calls with a bad value, yet both passes together give two warnings, so
    // not every call reports.
    for (const BaseUnit base : {BaseUnit(-1), BaseUnit(8)}) {
        EXPECT_EQ(UnitDimension(base, 1), UnitDimension());
        EXPECT_EQ(UnitDimension().setAbsolute(true).getExponent(base), 0);
        EXPECT_EQ(baseUnitToString(base), u"Unknown");
    }
    EXPECT_EQ(reports.warnings.size(), 2u);
}

template <class E> int countNames() {
    int count = 0;
    // Probes each integer from -10 to 24999 and adds 1 for each that has a name. An enumerator
    // beyond that range would go uncounted, so the bounds must enclose values as large as the
    // 24602 used below.
    for (int value = -10; value < 25000; ++value) count += Enum::isValid(E(value));
    return count;
}

TEST(Catalog, NamesItsEnumerators) {
    EXPECT_EQ(countNames<DisplayUnitType::Enum>(),
              DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr().size() + 3);
    // This is two more than the 130 rows of the unit type table, so some enumerators have a name
    // but no row.
    EXPECT_EQ(countNames<UnitType::Enum>(), 132);
    // UST_NONE accounts for the extra name: its lookup in SymbolsAreUnchanged returns null.
    EXPECT_EQ(countNames<UnitSymbolType::Enum>(), UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr().size() + 1);
    EXPECT_STREQ(Enum::getNameAsConstChar(UnitSymbolType::Enum(24602)), "UST_DELTA_DEGREE_R");
}

TEST(Catalog, FirstUseThroughADocumentFillsEachTableOnceAndFindsNoFault) {
    const ReportRecorder reports;
    const AUnits units;
    EXPECT_EQ(UnitTypeInfo::getUnitTypeInfoArr().size(), 130);
    EXPECT_EQ(reports.warnings, std::vector<AString>());
}

TEST(Catalog, FirstUseRunsTheCheckOnce) {
    const ReportRecorder reports;
    // The text must be registered before the first use, because the check reads the names at that
    // moment.
    addProgramText(11313, u""); // IDS_AREA
    // Asking for the groups alone is enough to run the check over the unit types as well.
    UnitGroupInfo::getUnitGroupInfoArr();
    const std::vector<AString> expected = {u"Unit type <UNKNOWN> (1) does not specify a name."};
    EXPECT_EQ(reports.warnings, expected);
    // Building an AUnits goes through the tables again; an unchanged list shows that the check was
    // not repeated.
    const AUnits units;
    EXPECT_EQ(reports.warnings, expected);
}

TEST(Catalog, FirstUseMayComeFromManyThreads) {
    int (*const counters[])() = {
        [] { return DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr().size(); },
        [] { return UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr().size(); },
        [] { return UnitTypeInfo::getUnitTypeInfoArr().size(); },
        [] { return UnitGroupInfo::getUnitGroupInfoArr().size(); },
    };
    // Sized before the threads start, so each thread writes an element of its own and no lock is
    // needed.
    std::vector<int> counts(8);
    std::latch start(8);
    std::vector<std::jthread> threads;
    // The index is captured by value because the loop goes on changing it while the threads run.
    for (std::size_t i = 0; i < counts.size(); ++i)
        threads.emplace_back([&, i] {
            // Holds every thread until all eight have arrived, so that their first uses collide as
            // closely as possible.
            start.arrive_and_wait();
            // Two threads share each table: 0 and 4 both take the display units, 1 and 5 the
            // symbols.
            counts[i] = counters[i % 4]();
        });
    // Destroying a jthread joins it, so the counts are complete before they are read below.
    threads.clear();
    for (std::size_t i = 0; i < counts.size(); ++i) EXPECT_EQ(counts[i], counters[i % 4]());
}

// Documents depend on the data files. The sums in the next three tests change with any value, factor or order
// of the units up to this one. Newer ones do not count.
constexpr DisplayUnitType::Enum lastSummedUnit = DUT_RANKINE_DIFFERENCE;

TEST(Catalog, DisplayUnitsAreUnchanged) {
    int row = 0, weightedValues = 0, resourceIds = 0, withoutSymbol = 0, largestValue = 0;
    double logFactors = 0, maxAccuracies = 0;
    std::set<UnitDimension> dimensions;
    std::set<AString> keys;
    for (const DisplayUnitTypeInfo& unit : DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr()) {
        // Stands before the cut-off, so newer units are checked too. The lookup must return the
        // row in the table itself, not a copy.
        EXPECT_EQ(DisplayUnitTypeInfo::getDisplayUnitTypeInfo(unit.getDisplayUnitType()), &unit);
        keys.insert(unit.getDatabaseString());
        largestValue = std::max<int>(largestValue, unit.getDisplayUnitType());
        // Skips before `row` is advanced, so a newer unit does not shift the weights of those
        // after it.
        if (unit.getDisplayUnitType() > lastSummedUnit) continue;
        // Weighting by row makes the sum depend on order: values 3 and 7 give 1*3 + 2*7 = 17, but
        // 13 when swapped.
        weightedValues += ++row * unit.getDisplayUnitType();
        resourceIds += unit.getNameResId().id();
        withoutSymbol += !unit.getHasSymbol();
        // Adding logarithms stands for multiplying the factors, so a relative change weighs the
        // same in a tiny factor as in a huge one. A factor of zero would make the sum infinite.
        logFactors += std::log(unit.getConversionFactor());
        maxAccuracies += unit.getMaxAccuracy();
        dimensions.insert(unit.getUnitDimension());
    }
    EXPECT_EQ(weightedValues, 4'581'250);
    EXPECT_EQ(resourceIds, 10'068'788);
    EXPECT_EQ(withoutSymbol, 11);
    EXPECT_NEAR(logFactors, 36.031389213, 1e-9);
    // The tolerance is wider than for the logarithms because neighbouring doubles near 5,000,000
    // already lie about 9.3e-10 apart.
    EXPECT_NEAR(maxAccuracies, 5'000'039.77628412, 1e-7);
    EXPECT_EQ(dimensions.size(), 51u);
    // The keys come from all rows, newer ones included, so equal sizes mean that no two units
    // share a database string.
    EXPECT_EQ(int(keys.size()), DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr().size());
    // Values without a row yield null here instead of a refusal. One past the largest value is
    // computed, so it moves along when units are added.
    for (const int value : {-2, -1, 82, largestValue + 1, INT_MIN})
        EXPECT_EQ(DisplayUnitTypeInfo::getDisplayUnitTypeInfo(DisplayUnitType::Enum(value)), nullptr);
}

TEST(Catalog, SymbolsAreUnchanged) {
    int row = 0, weightedValues = 0, resourceIds = 0, withoutSpace = 0, prefixes = 0, inputOnly = 0,
        notInFormulas = 0;
    std::set<AString> keys;
    for (const UnitSymbolTypeInfo& symbol : UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr()) {
        keys.insert(symbol.getDatabaseString());
        if (symbol.getDisplayUnitType() > lastSummedUnit) continue;
        weightedValues += ++row * symbol.getUnitSymbolType();
        // A symbol named by plain text can have a negative resource id, such as the -1 of a
        // default ResourceId; it counts as 0.
        resourceIds += std::max(symbol.getNameResId().id(), 0);
        withoutSpace += !symbol.getSymbolNeedsSpace();
        prefixes += symbol.getIsPrefix();
        inputOnly += !symbol.getAllowInFormatOptions();
        notInFormulas += !symbol.getAllowInFormulas();
    }
    EXPECT_EQ(weightedValues, 751'935'936);
    EXPECT_EQ(resourceIds, 12'400'188);
    // The extra parentheses keep the commas inside the braces from splitting the macro's
    // arguments.
    EXPECT_EQ((std::array{withoutSpace, prefixes, inputOnly, notInFormulas}), (std::array{20, 10, 15, 21}));
    EXPECT_EQ(int(keys.size()), UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr().size());
    EXPECT_EQ(UnitSymbolTypeInfo::getUnitSymbolTypeInfo(UST_M)->getDatabaseString(), u"{IDS_UST_M-10166}");
    EXPECT_EQ(UnitSymbolTypeInfo::getUnitSymbolTypeInfo(UST_EURO_PREFIX)->getSymbolName(), u"\u20AC");
    // UST_NONE is a named value, so it gives null, whereas the nameless 304 is refused in
    // RefusesValuesWithoutAName.
    EXPECT_EQ(UnitSymbolTypeInfo::getUnitSymbolTypeInfo(UST_NONE), nullptr);
}

TEST(Catalog, UnitTypesAreUnchanged) {
    int row = 0, weightedValues = 0, resourceIds = 0, allowedUnits = 0, weightedMetricUnits = 0;
    double accuracies = 0;
    for (const UnitTypeInfo& type : UnitTypeInfo::getUnitTypeInfoArr()) {
        weightedValues += ++row * type.getUnitType();
        resourceIds += type.getNameResId().id();
        // Counts only units up to the cut-off, so allowing a newer unit for an existing type
        // leaves the sum alone.
        allowedUnits += int(std::ranges::count_if(type.getAllowedDisplayUnitTypes(),
                                                  [](auto unit) { return unit <= lastSummedUnit; }));
        weightedMetricUnits += row * type.getFormatOptions(UnitSystem::Metric).getDisplayUnits();
        for (const UnitSystem::Enum system : {UnitSystem::Metric, UnitSystem::Imperial}) {
            accuracies += type.getFormatOptions(system).getAccuracy();
            EXPECT_TRUE(type.getFormatOptions(system).isValidForUnitType(type.getUnitType())) << row;
        }
    }
    EXPECT_EQ(weightedValues, 671'442);
    EXPECT_EQ(resourceIds, 5'815'402);
    EXPECT_EQ(allowedUnits, 483);
    EXPECT_EQ(weightedMetricUnits, 871'413);
    EXPECT_NEAR(accuracies, 71.1495685 + 2 * (1e-6 + 1.0 / 3600),
                1e-9); // four formats take their unit's default
    EXPECT_EQ(AUnits::getModifiableUnitTypes().size(), 118);
}

TEST(Catalog, SymbolDerivesADatabaseStringOnlyIfItHasNone) {
    const ResourceId feet(u"IDS_UST_FT", 10161);
    // Without a text of its own, the symbol takes the resource's name and number as its key; from
    // plain text it takes the upper-case form with underscores.
    EXPECT_EQ(UnitSymbolTypeInfo().setResId(feet).getDatabaseString(), u"{IDS_UST_FT-10161}");
    EXPECT_EQ(UnitSymbolTypeInfo().setResId(u"x y").getDatabaseString(), u"X_Y");
    EXPECT_EQ(UnitSymbolTypeInfo().setResId(u"x y").getSymbolName(), u"x y");
    // The key set by the first call survives the second, so the order of the two calls matters.
    EXPECT_EQ(UnitSymbolTypeInfo().setResId(u"x y").setResId(feet).getDatabaseString(), u"X_Y");
    // The first hyphen separates name and number, the second is the sign of -1.
    EXPECT_EQ(ResourceId().toString(), u"{--1}");
}

TEST(Catalog, RefusesValuesWithoutAName) {
    EXPECT_EQ(refusalOf([] { UnitSymbolTypeInfo::getUnitSymbolTypeInfo(UnitSymbolType::Enum(304)); }).summary,
              u"ArgumentOutOfRangeException(unitSymbolType): Please refer to UnitSymbolType.");
    EXPECT_EQ(refusalOf([] { UnitTypeInfo::getUnitTypeInfo(UnitType::Enum(130)); }).summary,
              u"ArgumentOutOfRangeException(unitType): Please refer to UnitType.");
    EXPECT_EQ(refusalOf([] { UnitTypeInfo().getFormatOptions(UnitSystem::Enum(2)); }).summary,
              u"ArgumentOutOfRangeException(unitSystem): Please refer to UnitSystem.");
    EXPECT_EQ(refusalOf([] {
                  DigitGroupingTypeInfo(DecimalSymbol::Dot, DigitGroupingSymbol::Enum(4),
                                        DigitGroupingAmount::Enum(2));
              }).summary,
              u"ArgumentOutOfRangeException(dgst): Please refer to DigitGroupingSymbol.");
    // The variant with the trailing underscore answers with null for the same value that
    // getUnitTypeInfo refuses.
    EXPECT_EQ(UnitTypeInfo::getUnitTypeInfo_(UnitType::Enum(130)), nullptr);
}

TEST(Catalog, HasGroupsAndNumberStyles) {
    EXPECT_EQ(UnitGroupInfo::getUnitGroupInfo(UnitGroup::Energy)->getNameResId(),
              ResourceId(u"IDS_UNITDISCIPLINE_ENERGY", 11967));
    const Arr<DigitGroupingTypeInfo>& styles = DigitGroupingTypeInfo::getDigitGroupingTypeInfoArr();
    // Stops the test on a wrong size, before the first element is accessed.
    ASSERT_EQ(styles.size(), 8);
    EXPECT_EQ(styles[0], DigitGroupingTypeInfo());
}

TEST(Catalog, OffersTheUnitTypesOfEnabledDisciplines) {
    const std::pair<DisciplineOption::Enum, int> cases[] = {
        {DisciplineOption::ArchitectureTab, UnitDiscipline::Architectural},
        {DisciplineOption::StructureTab, UnitDiscipline::Structural},
        {DisciplineOption::MechanicalTools, UnitDiscipline::Mechanical},
        {DisciplineOption::ElectricalTools, UnitDiscipline::Electrical},
        {DisciplineOption::PipingTools, UnitDiscipline::Piping},
    };
    for (const auto& [option, enabled] : cases) {
        // Setting an option replaces the discipline enabled by the previous pass; otherwise the
        // expected masks would have to accumulate.
        getOptionsForWrite()->setDisciplineOption(option);
        // Tries each combination of bits. One shared bit suffices, so with the architecture tab a
        // purely structural mask is off and a mask with both bits is on; mask 0 is always off.
        for (int mask = 0; mask <= UnitDiscipline::All; ++mask)
            EXPECT_EQ(UnitTypeInfo::getIsDisciplineEnabled(mask),
                      bool(mask & (enabled | UnitDiscipline::EveryProduct)))
                << mask;
    }
}

} // namespace
