/*
 * Checks how one format keeps its unit, symbol, accuracy, switches and rounding method consistent
 * with each other. A change of unit drops what the new unit does not support, and an unsuitable
 * argument is refused while the format stays as it was. A format in default mode stands apart: it
 * equals any other such format whatever it carries inside. The journal tests write formats as text
 * and read them back, and there too a rejected text must leave the target untouched.
 */
#include "Bedrock/Units/FormatOptions.h"

#include "Bedrock/Units/UnitTypeInfo.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;

// Meant for EXPECT_PRED2, which prints both texts when the comparison fails.
bool startsWith(const AString& text, const AString& start) { return text.left(start.getLength()) == start; }

// Turns on what fractional feet support. Suppressing trailing zeros is left out because a fraction
// does not accept it, as the last rejected journal string shows.
FormatOptions feetWithAllSwitches() {
    return FormatOptions(DUT_FEET_FRACTIONAL_INCHES)
        .setSuppressLeadingZeros(true)
        .setSuppressSpaces(true)
        .setUsePlusPrefix(true)
        .setUseDigitGrouping(true)
        .setRoundingMethod(RoundingMethod::Down);
}

// The given accuracy is rounded to a multiple of the unit's step: with a step of 1e-12 for meters,
// 1.5e-12 becomes 2e-12. For 0.1 the multiplication ends one bit below, hence 0.09999999999999999.
// Values under the smallest step are raised to it, which is 2^-20 for rise over inches and a
// twelfth of that for rise over foot.
TEST(FormatOptions, AccuracyIsAMultipleOfTheUnitsStep) {
    const struct {
        DisplayUnitType::Enum unit;
        double given;
        double stored;
    } cases[] = {
        {DUT_METERS, 1.5e-12, 2e-12},
        {DUT_METERS, 0.1, 0.09999999999999999},
        {DUT_FRACTIONAL_INCHES, 1.0 / 256, 0.00390625},
        {DUT_RISE_OVER_INCHES, 1e-9, 9.5367431640625e-7},
        {DUT_RISE_OVER_FOOT, 1e-9, 7.947285970052083e-8},
        {DUT_DEGREES_AND_MINUTES, 1e-12, 2.7777777777777777e-12},
        {DUT_GENERAL, 1.0000000005e-6, 1e-6},
    };
    for (const auto& c : cases) {
        // Compared exactly, not within a tolerance, so that the constructor and the setter must
        // store the same double.
        EXPECT_EQ(FormatOptions(c.unit, c.given).getAccuracy(), c.stored) << c.unit;
        EXPECT_EQ(FormatOptions(c.unit).setAccuracy(c.given).getAccuracy(), c.stored) << c.unit;
    }
    EXPECT_TRUE(FormatOptions::isValidAccuracy(DUT_METERS, 1e12));
    // DUT_GENERAL takes 1.0000000005e-6 as 1e-6 above, but not 1e-5, although that is a multiple
    // of it.
    EXPECT_FALSE(FormatOptions::isValidAccuracy(DUT_GENERAL, 1e-5));
    // The upper limit lies between 1e12, which is accepted, and 2e12. Infinity and NaN are refused
    // like zero and negative values.
    for (const double accuracy : {0.0, -1.0, 2e12, double(INFINITY), double(NAN)})
        EXPECT_FALSE(FormatOptions::isValidAccuracy(DUT_METERS, accuracy)) << accuracy;
}

TEST(FormatOptions, AnotherUnitClearsExactlyWhatItDoesNotSupport) {
    FormatOptions format = feetWithAllSwitches();
    // Meters drop the switches for leading zeros and spaces but keep the other two and the
    // rounding method.
    EXPECT_EQ(format.setDisplayUnits(DUT_METERS), FormatOptions(DUT_METERS)
                                                      .setUsePlusPrefix(true)
                                                      .setUseDigitGrouping(true)
                                                      .setRoundingMethod(RoundingMethod::Down));

    format = FormatOptions(DUT_METERS, UST_M, 0.01).setSuppressTrailingZeros(true).setUsePlusPrefix(true);
    // The setter changes its object, so each check works on a copy. Setting the same unit again
    // must not reset the symbol or the accuracy of 0.01.
    EXPECT_EQ(FormatOptions(format).setDisplayUnits(DUT_METERS), format);
    EXPECT_EQ(FormatOptions(format).setDisplayUnits(DUT_ACRES),
              FormatOptions(DUT_ACRES).setSuppressTrailingZeros(true));
    // Nothing carries over to this unit: the symbol and both switches go, and the accuracy becomes
    // 0.5.
    EXPECT_EQ(FormatOptions(format).setDisplayUnits(DUT_RISE_OVER_INCHES),
              FormatOptions(DUT_RISE_OVER_INCHES, 0.5));
}

TEST(FormatOptions, OffersNoSymbolFirstAndNoInputOnlySymbols) {
    EXPECT_EQ(FormatOptions::getValidUnitSymbols(DUT_DECIMAL_FEET),
              (Arr{UST_NONE, UST_FOOT_SINGLE_QUOTE, UST_LF, UST_FT}));
    EXPECT_EQ(FormatOptions(DUT_SQUARE_METERS).getValidUnitSymbols(), (Arr{UST_NONE, UST_M_SUP_2}));
    EXPECT_EQ(FormatOptions::getValidUnitSymbols(DUT_GENERAL), Arr<UnitSymbolType::Enum>{UST_NONE});
    // This spelling is understood on input but not offered for output, so it is missing from the
    // list above.
    EXPECT_FALSE(FormatOptions::isValidUnitSymbol(DUT_SQUARE_METERS, UST_M_CARET_2));
    // The list for DUT_GENERAL still holds UST_NONE, but that does not count as having a symbol.
    EXPECT_FALSE(FormatOptions::canHaveUnitSymbol(DUT_GENERAL));
}

TEST(FormatOptions, DefaultFormatsAreAllAlike) {
    FormatOptions other;
    // Gives the default format an inner value that comparison and hash must ignore.
    other.setAccuracyInternal(5);
    EXPECT_EQ(other, FormatOptions());
    EXPECT_NE(other, FormatOptions(DUT_METERS, 5.0));
    // Equal formats need equal hashes, so default formats share one fixed value whatever their
    // inner accuracy.
    EXPECT_EQ(other.getHashCode(), -1);
    EXPECT_TRUE(other.isValidForUnitType(UnitType::UT_Area));
    // A default format as second argument lets the first one through. Any other replaces it whole,
    // so no switch of the feet format reaches the acres.
    EXPECT_EQ(FormatOptions::compose(feetWithAllSwitches(), other), feetWithAllSwitches());
    EXPECT_EQ(FormatOptions::compose(feetWithAllSwitches(), FormatOptions(DUT_ACRES)),
              FormatOptions(DUT_ACRES));
    // Leaving default mode starts afresh with meters, and the accuracy of 5 is lost. On a format
    // that is not in default mode the call changes nothing.
    EXPECT_EQ(other.setUseDefault(false), FormatOptions(DUT_METERS));
    EXPECT_EQ(feetWithAllSwitches().setUseDefault(false), feetWithAllSwitches());
    EXPECT_EQ(refusalOf([] { FormatOptions().getAccuracy(); }).summary,
              u"InvalidOperationException: UseDefault is true in this FormatOptions.");
}

TEST(FormatOptions, HashCoversCodesSwitchesAndAccuracy) {
    FormatOptions format = FormatOptions(DUT_CENTIMETERS, UST_CM)
                               .setRoundingMethod(RoundingMethod::Down)
                               .setUseDigitGrouping(true);
    // Fixes the accuracy at exactly 1.0 so that its bits are known.
    format.setAccuracyInternal(1);
    // The terms are the codes, the one switch that is on, and the upper half of the double 1.0,
    // whose lower half is zero. The last two overlap in a bit, so they must be joined by exclusive
    // or: the result is 0x37950201.
    EXPECT_EQ(format.getHashCode(), 0x00650201 ^ 0x08000000 ^ 0x3FF00000);
}

// The accuracy is NaN throughout, so each call has at least one bad argument. Every step repairs
// what the previous one was blamed for, which shows the order of the checks: range of the unit,
// range of the symbol, unit without a format, symbol against unit, and accuracy last.
TEST(FormatOptions, ConstructorsReportTheFirstBadArgument) {
    const auto refusal = [](int unit, int symbol) {
        return refusalOf(
                   [&] { FormatOptions(DisplayUnitType::Enum(unit), UnitSymbolType::Enum(symbol), NAN); })
            .summary;
    };
    EXPECT_PRED2(startsWith, refusal(10'000, 150), u"ArgumentOutOfRangeException(displayUnit)");
    EXPECT_PRED2(startsWith, refusal(DUT_CUSTOM, 150), u"ArgumentOutOfRangeException(unitSymbol)");
    EXPECT_PRED2(startsWith, refusal(DUT_CUSTOM, UST_FT), u"ArgumentException(displayUnit)");
    EXPECT_EQ(refusal(DUT_METERS, UST_FT),
              u"ArgumentException(unitSymbol): unitSymbol is not a valid unit symbol for displayUnit.");
    EXPECT_EQ(refusal(DUT_METERS, UST_M),
              u"ArgumentException(accuracy): accuracy is not a valid accuracy for displayUnit.");
}

// Calls a setter and its twin without a result with the same argument.
// clang-format off
#define TWINS(setter, ...) \
    #setter, \
    [](FormatOptions& format) { format.setter(__VA_ARGS__); }, \
    [](FormatOptions& format) { format.setter##NonFluent(__VA_ARGS__); }
// clang-format on

TEST(FormatOptions, SettersAndTheirTwinsRefuseAlikeUnderTheirOwnNames) {
    // TWINS fills the first three members. For setAccuracy and 0.5 these are the text
    // "setAccuracy", a call of setAccuracy(0.5) and a call of setAccuracyNonFluent(0.5).
    const struct {
        AString name;
        void (*fluent)(FormatOptions&);
        void (*nonFluent)(FormatOptions&);
        const TCHAR* refusal; // by a format in DUT_GENERAL
    } cases[] = {
        {TWINS(setAccuracy, 0.5), u"ArgumentException(accuracy)"},
        {TWINS(setDisplayUnits, DUT_CANDLEPOWER), u"ArgumentException(displayUnit)"},
        {TWINS(setRoundingMethod, RoundingMethod::Enum(3)), u"ArgumentOutOfRangeException(roundingMethod)"},
        {TWINS(setUnitSymbol, UST_M), u"ArgumentException(unitSymbol)"},
        {TWINS(setSuppressLeadingZeros, true), u"InvalidOperationException: SuppressLeadingZeros was"},
        {TWINS(setSuppressSpaces, true), u"InvalidOperationException: SuppressSpaces was"},
        {TWINS(setSuppressTrailingZeros, true), u"InvalidOperationException: SuppressTrailingZeros was"},
        {TWINS(setUsePlusPrefix, true), u"InvalidOperationException: UsePlusPrefix was"},
    };
    for (const auto& c : cases) {
        FormatOptions format(DUT_GENERAL);
        const Refusal fluent = refusalOf([&] { c.fluent(format); });
        const Refusal nonFluent = refusalOf([&] { c.nonFluent(format); });
        EXPECT_PRED2(startsWith, fluent.summary, c.refusal);
        EXPECT_EQ(nonFluent.summary, fluent.summary);
        // The parenthesis keeps "setAccuracy(" from matching inside "setAccuracyNonFluent(", so
        // each setter must report its own name. A position above 0 also demands some text before
        // the name.
        EXPECT_GT(fluent.id.getFunction().find(c.name + "("), 0);
        EXPECT_GT(nonFluent.id.getFunction().find(c.name + "NonFluent("), 0);
        EXPECT_EQ(format, FormatOptions(DUT_GENERAL));
    }
}

// The order of the fields and the 20 decimals of the accuracy are part of the format, as are the
// labels, letter for letter.
TEST(FormatOptions, JournalStringHasTenFields) {
    EXPECT_EQ(FormatOptions(DUT_FRACTIONAL_INCHES, 0.25)
                  .setUsePlusPrefix(true)
                  .setRoundingMethod(RoundingMethod::Down)
                  .toJournalString(),
              u"accu<0.25000000000000000000>_symbol<0>_units<5>_suppressLead<0>_plusPrefix<1>_useDefault<0>"
              "_supppressTrail<0>_suppressSpace<0>_Grouping<0>_roundingMethod<2>");
    EXPECT_EQ(FormatOptions().toJournalString(),
              u"accu<1.00000000000000000000>_symbol<0>_units<17>_suppressLead<0>_plusPrefix<0>_useDefault<1>"
              "_supppressTrail<0>_suppressSpace<0>_Grouping<0>_roundingMethod<0>");
}

TEST(FormatOptions, JournalStringsComeBack) {
    std::vector formats = {FormatOptions(), feetWithAllSwitches(),
                           FormatOptions(DUT_METERS).setSuppressTrailingZeros(true),
                           FormatOptions(DUT_RISE_OVER_FOOT).setSuppressSpaces(true)};
    for (const UnitTypeInfo& type : UnitTypeInfo::getUnitTypeInfoArr())
        for (const UnitSystem::Enum system : {UnitSystem::Metric, UnitSystem::Imperial})
            formats.push_back(type.getFormatOptions(system));
    for (const FormatOptions& format : formats) {
        // Starts from an unrelated unit so that a field left unread would show.
        FormatOptions read(DUT_THERMS);
        EXPECT_TRUE(read.fromJournalString(format.toJournalString()));
        // Comparing the texts as well is needed because default formats are equal even when their
        // inner values differ.
        EXPECT_EQ(read.toJournalString(), format.toJournalString());
        EXPECT_EQ(read, format);
    }
}

TEST(FormatOptions, ARejectedJournalStringChangesNothing) {
    FormatOptions format;
    // Labels do not matter on reading: only the ten values between angle brackets count, here
    // accuracy 1, symbol 1 and unit 0.
    ASSERT_TRUE(format.fromJournalString(u"x<1><1><0><0><0><0><0><0><0><0>"));
    // The text with an empty pair of brackets holds ten filled fields besides, so skipping the
    // empty one would wrongly make it acceptable.
    for (const TCHAR* const text : {
             u"",
             u"<1><0><2><0><0><0><0><0><0>",       // nine fields
             u"<1><0><2><0><0><0><0><0><0><0><0>", // eleven
             u"<1><0><2><0><><0><0><0><0><0><0>", u"<1><0><2><0><0><0><0><0><0><0",
             u"<1><0><2><x><0><0><0><0><0><0>",
             u"<0><0><2><0><0><0><0><0><0><0>",  // accuracy
             u"<1><1><2><0><0><0><0><0><0><0>",  // another unit's symbol
             u"<1><0><82><0><0><0><0><0><0><0>", // no row
             u"<1><0><4><0><0><0><1><0><0><0>",  // trailing zeros of a fraction
         }) {
        EXPECT_FALSE(format.fromJournalString(text)) << testing::PrintToString(AString(text));
        EXPECT_EQ(format, FormatOptions(DUT_METERS, UST_M));
    }
    // An unknown rounding method is refused with an exception, not with false, and even then no
    // field may have been written.
    EXPECT_PRED2(startsWith,
                 refusalOf([&] { format.fromJournalString(u"<1><0><2><0><0><0><0><0><0><3>"); }).summary,
                 u"ArgumentOutOfRangeException(roundingMethod)");
    EXPECT_EQ(format, FormatOptions(DUT_METERS, UST_M));
}

} // namespace
