// Files of older versions are spelled out as bytes.
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Units/AUnits.h"
#include "Bedrock/Units/UnitUtils.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

using namespace spelled;

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;
using enum UnitType::Enum;
using Warnings = std::vector<AString>;

// One member of a stored class: its description goes into the class definition, its value into the
// record. Keeping both together makes the two follow the same order.
struct Field {
    std::string description;
    std::string value;
};
using Fields = std::vector<Field>;

// Negative values are stored as their 32-bit two's complement, so -99 becomes 0xFFFFFF9D.
Field intField(const char* name, int value) { return {field(name, Int), u32(std::uint32_t(value))}; }
Field boolField(const char* name, bool value) { return {field(name, Bool), u8(value)}; }

// The definition lists the members in the order of `fields`. recordOf must be given the same
// order, because the values are stored without names or separators.
std::string definitionOf(const char* name, std::uint16_t tag, int version, const Fields& fields) {
    NewClass cls = {.name = name, .tag = tag, .schema = version};
    for (const Field& member : fields) cls.fields.push_back(member.description);
    return define(cls);
}

std::string recordOf(const Fields& fields) {
    std::string bytes;
    for (const Field& member : fields) bytes += member.value;
    return bytes;
}

// Builds the file of one AUnits. All of its formats must have the same fields.
class OldFile {
public:
    // The first number is the schema of AUnits, the second that of the FormatOptions it owns. They
    // select upgrades independently of each other.
    OldFile(int version, int formatVersion) : m_version(version), m_formatVersion(formatVersion) {}

    // Appends to this file for good, so a file that has been loaded once can be extended and
    // loaded again.
    OldFile& add(const Field& member) {
        m_fields.push_back(member);
        return *this;
    }
    // A format without fields is stored as a null pointer.
    OldFile& addOwned(const char* name, const Fields& format) {
        return add({field(name, Object | Owned), pointerTo(format)});
    }
    OldFile& addArray(const std::vector<Fields>& formats) {
        // An array is its element count followed by one pointer for each element, null ones
        // included.
        std::string value = u32(std::uint32_t(formats.size()));
        for (const Fields& format : formats) value += pointerTo(format);
        return add({field("m_formatOptionsArr", Object | Owned | Collection), value});
    }

    AUnits load() const {
        // The owned formats' records come after the whole AUnits record, in the order in which
        // their pointers were written. The result is copied out, since the reader lives only until
        // the end of this statement.
        return *TestReader(definitionOf("AUnits", 12, m_version, m_fields) + recordOf(m_fields) + m_records)
                    .load<AUnits>();
    }

private:
    std::string pointerTo(const Fields& format) {
        if (format.empty()) return u32(0);
        // Has to be determined before the record is appended, as `m_records` is no longer empty
        // afterwards.
        const bool isFirst = m_records.empty();
        m_records += recordOf(format);
        // The first format brings the class definition along and thereby introduces tag 13; later
        // ones give just the tag. This is why all formats of a file need the same fields.
        return u32(untagged) +
               (isFirst ? definitionOf("FormatOptions", 13, m_formatVersion, format) : u16(13));
    }

    int m_version;
    int m_formatVersion;
    Fields m_fields;
    std::string m_records;
};

// The defaults describe a valid format in meters, so a test names only the members that matter to
// it.
struct Format {
    int unit = DUT_METERS;
    int symbol = UST_NONE;
    double accuracy = 1;
    bool useDefault = false;
};
Fields fieldsOf(const Format& format) {
    return {{field("m_accuracy", Double), f64(format.accuracy)},
            intField("m_displayUnits", format.unit),
            intField("m_unitSymbol", format.symbol),
            boolField("m_bUseDefault", format.useDefault)};
}

// The first `count` formats of `units`.
std::vector<Fields> formatsOf(const AUnits& units, int count) {
    // Relies on the unit types being numbered from 0 without gaps up to `count`, and on each
    // having a format that is not in default mode, whose accuracy could not be read. Only unit,
    // symbol and accuracy are taken over, not the switches.
    std::vector<Fields> formats;
    for (int type = 0; type < count; ++type) {
        const FormatOptions& format = *units.getFormatOptions(UnitType::Enum(type));
        formats.push_back(fieldsOf({format.getDisplayUnits(), format.getUnitSymbol(), format.getAccuracy()}));
    }
    return formats;
}

// Other warnings may be present as well; tests that allow none compare the whole list.
bool contains(const Warnings& warnings, const AString& warning) {
    return std::ranges::count(warnings, warning) > 0;
}

TEST(Persistence, UnitsComeBackUnchangedAndNoUpgradeRuns) {
    const ReportRecorder reports;
    // Stores untouched units first. The changes below then cover the separators, a format in
    // default mode and the switches, each of which must survive on its own.
    EXPECT_EQ(*storedAndLoaded(AUnits(UnitSystem::Imperial)), AUnits(UnitSystem::Imperial));
    AUnits units(UnitSystem::Imperial);
    units.setUniversalUnitSystem(UnitSystem::Metric);
    units.setDecimalSymbol(DecimalSymbol::Comma);
    units.setDigitGroupingSymbol(DigitGroupingSymbol::Space);
    units.setDigitGroupingAmount(DigitGroupingAmount::Two);
    units.setFormatOptionsInternal(
        UT_Number, FormatOptions(DUT_FIXED).setSuppressTrailingZeros(true).setUseDigitGrouping(true));
    units.setFormatOptionsInternal(UT_Area, FormatOptions());
    units.setFormatOptionsInternal(UT_Length, FormatOptions(DUT_FEET_FRACTIONAL_INCHES)
                                                  .setSuppressLeadingZeros(true)
                                                  .setSuppressSpaces(true)
                                                  .setUsePlusPrefix(true)
                                                  .setRoundingMethod(RoundingMethod::Up));
    EXPECT_EQ(*storedAndLoaded(units), units);
    EXPECT_EQ(*storedAndLoaded(AUnits(ConstructEmptyUnits())), AUnits(ConstructEmptyUnits()));
    // An upgrade or a repair of the stored values would have no reason to speak up here, so even
    // one warning is a failure.
    EXPECT_EQ(reports.warnings, Warnings());
}

TEST(Persistence, EveryVersionGainsExactlyTheUnitTypesThatItLacks) {
    // The number of unit types in a file of version 4, 5 and so on.
    constexpr int typeCounts[] = {4,  7,  25, 25, 26, 34, 36,  44,  45,  48,  48,  50,  55,  55, 55, 55,
                                  55, 56, 57, 58, 59, 60, 69,  72,  73,  75,  76,  77,  79,  80, 81, 82,
                                  84, 86, 87, 90, 92, 92, 117, 119, 122, 124, 124, 124, 125, 127};
    for (const UnitSystem::Enum system : {UnitSystem::Metric, UnitSystem::Imperial})
        for (int version = 4; version <= 49; ++version) {
            const ReportRecorder reports;
            const AUnits expected(system);
            // The file stores nothing but this array, so whether the added types get metric or
            // imperial formats must follow from the formats that are there.
            std::vector<Fields> formats = formatsOf(expected, typeCounts[version - 4]);
            // A file of version 6 may hold a null pointer for this type, and loading must replace
            // it with the default format.
            if (version == 6) formats[UT_HVAC_CrossSection] = {};
            EXPECT_EQ(OldFile(version, 12).addArray(formats).load(), expected) << version;
            EXPECT_EQ(reports.warnings, Warnings()) << version;
        }
}

TEST(Persistence, UnitsWithoutStoredFormatsHaveTheDefaultOnes) {
    const ReportRecorder reports;
    // No array is added at all, which differs from an array of length 0. The result must equal
    // freshly built units before and after the array came into use.
    for (const int version : {3, 30, 49}) EXPECT_EQ(OldFile(version, 12).load(), AUnits()) << version;
    EXPECT_EQ(reports.warnings, Warnings());
}

TEST(Persistence, EveryVersionLoadsWithMissingAndUnknownValues) {
    const ReportRecorder reports;
    // None of the three values is acceptable: the unit and the symbol are unknown, and the
    // accuracy is not a number.
    const Fields unknown = fieldsOf({.unit = 9999, .symbol = 150, .accuracy = NAN});
    // The arrays are empty, all null, all unknown, or all in default mode. Two of them have 200
    // entries, more than there are unit types, so the surplus must not upset the loader.
    const std::vector<Fields> arrays[] = {{},
                                          std::vector(200, Fields()),
                                          std::vector(200, unknown),
                                          std::vector(130, fieldsOf({.useDefault = true}))};
    for (int version = 0; version <= 49; ++version)
        for (const std::vector<Fields>& formats : arrays) {
            const AUnits units =
                OldFile(version, 10).addArray(formats).add(intField("m_decimalSymbol", 7)).load();
            // Up to version 27 the stored 7 is replaced by the dot. From version 28 on it is kept
            // as read, although it is no known symbol.
            EXPECT_EQ(units.getDecimalSymbol(), version <= 27 ? DecimalSymbol::Dot : 7);
            // Only files up to version 3 are sure to end with a format for each valid type. Later
            // ones may keep a null, as the area does in the test on formats in fields of their
            // own.
            if (version > 3) continue;
            for (const UnitType::Enum type : UnitUtils::getValidUnitTypes())
                ASSERT_NE(units.getFormatOptions(type), nullptr) << type;
        }
    // Warnings are expected with such input; only crashes count as failures.
    EXPECT_TRUE(reports.crashes.empty());
}

// Digits turn into an increment by the kind of unit. Two decimals of a meter give 10^-2, and eight
// binary digits of an inch give 2^-8 = 1/256. Three digits for feet and inches give an eighth of
// an inch, which is 1/96 of a foot. INT_MAX ends at the smallest accuracy, 1e-12, and an unknown
// unit gets 1 whatever its digits.
TEST(Persistence, DigitCountsBecomeIncrements) {
    const struct {
        int unit;
        int digits;
        double increment;
        UnitSystem::Enum system;
    } cases[] = {
        {DUT_METERS, 2, 0.01, UnitSystem::Metric},
        {DUT_FRACTIONAL_INCHES, 8, 1.0 / 256, UnitSystem::Imperial},
        {DUT_FEET_FRACTIONAL_INCHES, 3, 1.0 / 96, UnitSystem::Imperial},
        {DUT_METERS, INT_MAX, 1e-12, UnitSystem::Metric},
        {9999, INT_MIN, 1, UnitSystem::Metric},
    };
    const ReportRecorder reports;
    for (const auto& c : cases) {
        const AUnits units = OldFile(2, 0)
                                 .add(intField("m_displayUnits", c.unit))
                                 .add(intField("m_displayAccuracy", c.digits))
                                 .add(intField("m_angleDisplayUnits", 0))
                                 .add(intField("m_angleDisplayAccuracy", 3))
                                 .load();
        const bool isMetric = c.system == UnitSystem::Metric;
        // The unit is kept even when it is the unknown 9999.
        EXPECT_EQ(units.getDisplayUnitType(), c.unit);
        EXPECT_DOUBLE_EQ(units.getFormatOptions(UT_Length)->getAccuracy(), c.increment);
        // The system is derived from the length unit: fractional inches make it imperial, while
        // meters and the unknown unit make it metric.
        EXPECT_EQ(units.getUniversalUnitSystem(), c.system);
        EXPECT_EQ(*units.getFormatOptions(UT_Angle),
                  FormatOptions(DUT_DECIMAL_DEGREES, UST_DEGREE_SYMBOL, 0.001));
        // Area and volume follow that system, since a file this old stores units only for lengths
        // and angles. The three digits stored for angles become 0.001 in the check above.
        EXPECT_EQ(*units.getFormatOptions(UT_Area), isMetric
                                                        ? FormatOptions(DUT_SQUARE_METERS, UST_M_SUP_2, 0.01)
                                                        : FormatOptions(DUT_SQUARE_FEET, 0.01));
        EXPECT_EQ(units.getFormatOptions(UT_Volume)->getDisplayUnits(),
                  isMetric ? DUT_CUBIC_METERS : DUT_CUBIC_FEET);
    }
}

TEST(Persistence, FormatsInFieldsOfTheirOwnMoveIntoTheArrayAlreadyUpgraded) {
    const ReportRecorder reports;
    // The array is present but empty, so the formats can only come from the separate fields.
    OldFile file(4, 10);
    file.addArray({})
        .addOwned("m_pLengthFormatOptions", fieldsOf({.unit = DUT_DECIMAL_FEET, .symbol = 3}))
        .addOwned("m_pAreaFormatOptions", {})
        .addOwned("m_pVolumeFormatOptions", fieldsOf({.unit = DUT_LITERS}))
        .add(intField("m_decimalSymbol", DecimalSymbol::Comma));
    const AUnits units = file.load();
    EXPECT_EQ(*units.getFormatOptions(UT_Length), FormatOptions(DUT_DECIMAL_FEET, UST_FT));
    // A stored null pointer stays null here; it is not replaced by a default format.
    EXPECT_EQ(units.getFormatOptions(UT_Area), nullptr);
    EXPECT_EQ(*units.getFormatOptions(UT_Volume), FormatOptions(DUT_LITERS));
    EXPECT_EQ(*units.getFormatOptions(UT_Slope), FormatOptions(DUT_RISE_OVER_INCHES, 0.5));
    // The file names no grouping symbol. With the comma as decimal symbol, the dot is chosen for
    // grouping.
    EXPECT_EQ(units.getDigitGroupingSymbol(), DigitGroupingSymbol::Dot);
    // Adds to the same file, so the second load sees all earlier fields too. The value 1 turns the
    // slope from rise and run, which it gets when nothing is stored, into degrees.
    EXPECT_EQ(*file.add(intField("m_riseRunOrAngle", 1)).load().getFormatOptions(UT_Slope),
              FormatOptions(DUT_SLOPE_DEGREES, UST_SLOPE_DEGREE_SYMBOL, 0.01));
    EXPECT_EQ(reports.warnings, Warnings());
}

// Wraps the fields as the only element of the array and reads it back as the length format. The
// format schema of 10 makes the upgrades of FormatOptions run. Returns a copy, because the loaded
// units are gone after this statement.
FormatOptions loadFormat(const Fields& fields) {
    return *OldFile(49, 10).addArray({fields}).load().getFormatOptions(UT_Length);
}

TEST(Persistence, SuffixesBecomeSymbols) {
    const TCHAR* const unresolved = u"Was not able to set to valid UnitSymbolType::Enum setting to none";
    // The suffix is read in relation to the unit: 1 means UST_M for meters, but nothing for
    // DUT_GENERAL or an unknown unit. A number that is too high is kept and reported, whereas 7
    // and -99 fall back to UST_NONE with another warning.
    const struct {
        int unit;
        int suffix;
        int symbol;
        const TCHAR* warning = nullptr;
    } cases[] = {
        {DUT_METERS, 1, UST_M},
        {DUT_CELSIUS, 2, UST_DEGREE_C},
        {DUT_GENERAL, 1, UST_NONE},
        {9999, 1, UST_NONE},
        {DUT_METERS, 150, 150, u"The UnitSymbolType::Enum could not be resolved, too high"},
        {DUT_METERS, 7, UST_NONE, unresolved},
        {DUT_DECIMAL_FEET, -99, UST_NONE, unresolved},
    };
    for (const auto& c : cases) {
        // A new recorder for each case, so that a warning from an earlier one cannot satisfy the
        // check.
        const ReportRecorder reports;
        const FormatOptions format =
            loadFormat({intField("m_displayUnits", c.unit), intField("m_unitSuffix", c.suffix),
                        boolField("m_bHasUnitSuffix", true)});
        EXPECT_EQ(format.getUnitSymbol(), c.symbol) << c.unit << " " << c.suffix;
        // Cases without an expected text leave the warnings unchecked.
        EXPECT_TRUE(!c.warning || contains(reports.warnings, c.warning)) << c.suffix;
    }
}

TEST(Persistence, AnglesAndNumbersHadUnitFieldsOfTheirOwn) {
    const ReportRecorder reports;
    const auto unitOf = [](const char* name, int value) {
        // The ordinary unit is stored as well, to show which field wins. An angle value of 0
        // leaves decimal feet in place; the other values tried replace it.
        return loadFormat({intField("m_displayUnits", DUT_DECIMAL_FEET), intField(name, value),
                           boolField("m_bHasAccuracy", true)})
            .getDisplayUnits();
    };
    EXPECT_EQ(unitOf("m_angleDisplayUnits", 0), DUT_DECIMAL_FEET);
    EXPECT_EQ(unitOf("m_angleDisplayUnits", 1), DUT_DEGREES_AND_MINUTES);
    EXPECT_EQ(unitOf("m_angleDisplayUnits", 2), DUT_DECIMAL_DEGREES);
    EXPECT_EQ(unitOf("m_doubleDisplayUnits", 1), DUT_FIXED);
    EXPECT_EQ(unitOf("m_doubleDisplayUnits", 2), DUT_PERCENTAGE);
    EXPECT_EQ(unitOf("m_doubleDisplayUnits", 3), DUT_GENERAL);
    // A format in default mode does not keep its stored unit: acres give way to meters.
    EXPECT_EQ(loadFormat(fieldsOf({.unit = DUT_ACRES, .useDefault = true})).getDisplayUnitsInternal(),
              DUT_METERS);
}

TEST(Persistence, ClassUpgradesRepairWhatEarlierReleasesStored) {
    const ReportRecorder reports;
    AUnits expected;
    // Takes 127 formats, the full count for version 49, so that differences come only from the
    // entries changed below.
    std::vector<Fields> formats = formatsOf(expected, 127);
    // This entry and the two for reinforcement must load as the defaults, since `expected` is not
    // adjusted for them. One of them is a volume stored in meters, another a null pointer.
    formats[UT_Number] = fieldsOf({.unit = DUT_FIXED});
    formats[UT_Reinforcement_Volume] = fieldsOf({.unit = DUT_METERS});
    formats[UT_Reinforcement_Length] = {};
    // Watts are no unit of temperature, so this becomes Celsius with its symbol. The kelvin entry
    // is a valid choice and must survive unchanged, as must the linear moment.
    formats[UT_HVAC_Temperature] = fieldsOf({.unit = DUT_WATTS});
    formats[UT_Piping_Temperature] = fieldsOf({.unit = DUT_KELVIN, .symbol = UST_KELVIN});
    formats[UT_LinearMoment] = fieldsOf({.unit = DUT_KIP_FEET_PER_FOOT});

    expected.setFormatOptions(UT_HVAC_Temperature, FormatOptions(DUT_CELSIUS, UST_DEGREE_C));
    expected.setFormatOptions(UT_Piping_Temperature, FormatOptions(DUT_KELVIN, UST_KELVIN));
    expected.setFormatOptions(UT_LinearMoment, FormatOptions(DUT_KIP_FEET_PER_FOOT));
    EXPECT_EQ(OldFile(49, 12).addArray(formats).load(), expected);
    EXPECT_EQ(reports.warnings, Warnings());
}

TEST(Persistence, ThermalFormatsAreResetOnlyWhereTheyWereWrong) {
    // Tells whether the stored specific heat was replaced. Its accuracy of 7 is not the default
    // one, so the loaded units equal fresh ones only if the format was reset.
    const auto isReset = [](int version, UnitSystem::Enum system, int typeCount) {
        std::vector<Fields> formats = formatsOf(AUnits(system), typeCount);
        formats[UT_HVAC_SpecificHeat] = fieldsOf({.unit = DUT_JOULES_PER_GRAM_CELSIUS, .accuracy = 7});
        return OldFile(version, 12).addArray(formats).load() == AUnits(system);
    };
    // Metric files are reset from version 45 but no longer from 46, imperial ones from 46 but no
    // longer from 47. The type counts are those listed for these versions in `typeCounts`; a wrong
    // count would disturb the comparison for another reason.
    EXPECT_FALSE(isReset(44, UnitSystem::Metric, 122));
    EXPECT_TRUE(isReset(45, UnitSystem::Metric, 124));
    EXPECT_FALSE(isReset(46, UnitSystem::Metric, 124));
    EXPECT_TRUE(isReset(46, UnitSystem::Imperial, 124));
    EXPECT_FALSE(isReset(47, UnitSystem::Imperial, 124));
}

} // namespace
