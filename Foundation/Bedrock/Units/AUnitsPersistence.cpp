// How a document's units are stored, and how those of older files are brought up to date.
//
// The archive starts from the metric defaults, and has upgraded the formats themselves before any of this
// runs. An exception here would end the load of the whole model, and a stored format may be missing, a
// default format, or hold values without a name. So the upgrades use no getter that checks.
#include "Bedrock/Units/AUnits.h"

#include "Bedrock/Archive/Analysis/DD.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"

#include <bit>
#include <cmath>

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;
using enum UnitType::Enum;
using Context = const ClassUpgradeContext&;

// The values of fields that only older files have.
enum class StoredAngleUnits : int { Decimal = 0, DegreesAndMinutes = 1 };
enum class StoredSlopeStyle : int { RiseOverRun = 0, Angle = 1 };

// Metric for a missing format, or one whose unit has no row.
UnitSystem::Enum systemOf(const FormatOptions* format) {
    // A format may hold a unit number that the catalog does not list, so the row is tested for
    // null before it is asked for its system.
    const DisplayUnitTypeInfo* const unit =
        format ? DisplayUnitTypeInfo::getDisplayUnitTypeInfo(format->getDisplayUnitsInternal()) : nullptr;
    return unit ? unit->getUnitSystem() : UnitSystem::Metric;
}

// Up to version 3 the accuracy was a count of digits: binary ones for fractions, else decimal ones.
int digitCount(const FormatOptions& format) {
    // The limit is applied while the count is still a double, so a huge stored value cannot
    // overflow the cast to int.
    constexpr int most = 12; // no finer increment is valid
    // The added half makes the truncating cast round to the nearest: a stored 2.9 becomes 3.4 and
    // gives 3. Negative counts from -0.5 down, and a NaN, fail the comparison below and give 0.
    const double count = format.getAccuracyInternal() + 0.5;
    return count > 0 ? int(std::min(count, double(most))) : 0;
}

// Turns a digit count into a rounding increment in the format's own unit. Three digits give 1/8
// inch for fractional inches, the same eighth divided by 12, about 0.0104, for feet and fractional
// inches because that unit counts in feet, and 0.001 for other units.
double lengthIncrement(const FormatOptions& format) {
    const int digits = digitCount(format);
    switch (format.getDisplayUnitsInternal()) {
    case DUT_FEET_FRACTIONAL_INCHES:
        return std::ldexp(1.0, -digits) / 12;
    case DUT_FRACTIONAL_INCHES:
        return std::ldexp(1.0, -digits);
    default:
        return std::pow(10.0, -digits);
    }
}

// Adapts an upgrade method without parameters to the callback form that the registration takes.
// The context is dropped.
template <void (AUnits::*upgrade)()> void run(AUnits& units, Context) { (units.*upgrade)(); }

// These upgrades are registered by identifier, apart from the numbered version steps in the class
// definition below. An identifier must stay with its upgrade.
const DDInit classUpgrades([](DD& dd) {
    dd.addUpgrade<AUnits>("978AE3B3-FEA6-42EB-9FA3-1D060DEDAB90", run<&AUnits::upgradeFixNumberUnits>);
    dd.addUpgrade<AUnits>("AD9258D6-6FC6-45F4-832D-16FB7FEABAFE",
                          run<&AUnits::upgradeFixLinearMomentScaleUnits>);
    dd.addUpgrade<AUnits>("62FA081B-FC96-4502-81C5-8E63BF4D7278",
                          run<&AUnits::upgradeFixBranchDevelopmentCorruption>);
    dd.addUpgrade<AUnits>("056DD9E0-8584-4B10-B9BE-16C0CC19724B",
                          run<&AUnits::upgradeInitializeFormatOptionsForTemperatureDifference>);
    dd.addUpgrade<AUnits>("44E4D386-7581-4533-8872-B459A1004C5C", run<&AUnits::upgradeFixTemperatureWatts>);
});

} // namespace

// Walks find the formats made. A load that replaces the default ones does not make them first.
class AUnits::StoredFormats final : public ArrCollectionManager<OwnerArr<FormatOptions>> {
public:
    // The flag is cleared before the base class resizes the array. Otherwise the first access to
    // the formats would still build the defaults, although the stored ones are about to fill the
    // slots.
    void clearAndResize(void* field, std::size_t count) const override {
        unitsOf(field).m_awaitsFormats = false;
        ArrCollectionManager::clearAndResize(field, count);
    }
    // The call to formats() is made for its side effect: awaited defaults must exist before a
    // pointer to the first element is handed out.
    void* firstElement(void* field) const override {
        unitsOf(field).formats();
        return ArrCollectionManager::firstElement(field);
    }

private:
    // Gets from the address of the array back to the object that contains it. This holds only for
    // the m_formatOptionsArr field of an AUnits, so the manager must not be attached to any other
    // field.
    static AUnits& unitsOf(void* field) {
        // A pointer to a data member is represented by the member's offset.
        const auto offset = std::bit_cast<std::ptrdiff_t>(&AUnits::m_formatOptionsArr);
        // Steps back by the member's offset in bytes. The bit_cast above does not compile on a
        // platform where a member pointer and ptrdiff_t differ in size.
        return *reinterpret_cast<AUnits*>(static_cast<std::byte*>(field) - offset);
    }
};

// Nested in AUnits so that the steps can reach its private members. It keeps no state: everything
// a step learns or changes is in the units passed to it.
struct AUnits::Upgrades {
    // Answers from the awaited system where the formats are not made yet, so that asking does not
    // force them into being. Otherwise the length format decides, and a missing one counts as
    // metric.
    static UnitSystem::Enum lengthSystem(const AUnits& units) {
        return units.m_awaitsFormats ? units.m_awaitedSystem : systemOf(units.find(UT_Length));
    }

    // Returns the unit type's format, which it adds if need be.
    static FormatOptions& slot(AUnits& units, UnitType::Enum type) {
        // The slot is looked up again after the addition, and dereferenced unchecked:
        // addFormatOptions must have filled it.
        if (!units.find(type)) units.addFormatOptions(type);
        return *units.find(type);
    }

    // Replaces a format by the default one for the system of lengths, losing what was stored.
    // Awaited formats need no reset, as they will be made from the defaults anyway.
    static void reinitialize(AUnits& units, UnitType::Enum type) {
        if (units.m_awaitsFormats) return;
        // The test avoids the warning that removing a missing format gives.
        if (units.find(type)) units.removeFormatOptions(type);
        // The system is read after the removal, so this must not be used for UT_Length, whose own
        // system would then be lost and taken as metric.
        units.initializeFormatOptions(lengthSystem(units), type);
    }

    // Leaves the rounding method and the switches alone.
    static void setUnit(FormatOptions& format, DisplayUnitType::Enum unit, UnitSymbolType::Enum symbol,
                        double accuracy) {
        // With the flag cleared, the unit, symbol and accuracy set below count as the format's
        // own.
        format.m_bUseDefault = false;
        format.m_displayUnits = unit;
        format.m_unitSymbol = symbol;
        format.setAccuracy_(accuracy);
    }

    // Gives slopes the rise-over-run unit that suits the lengths: millimeters with an accuracy of
    // 0.01, or inches with 0.5.
    static void setRiseOverRun(AUnits& units) {
        const FormatOptions* const length = units.find(UT_Length);
        // The null test matters because systemOf calls a missing format metric, while here a
        // missing length format must lead to inches.
        if (length && systemOf(length) == UnitSystem::Metric)
            setUnit(slot(units, UT_Slope), DUT_RISE_OVER_MMS, UST_NONE, 0.01);
        else
            setUnit(slot(units, UT_Slope), DUT_RISE_OVER_INCHES, UST_NONE, 0.5);
    }

    // Fields that the class no longer has.

    static void angleDisplayUnits(AUnits& units, StoredAngleUnits& stored, Context) {
        // Any stored value but DegreesAndMinutes, even one without a name, becomes decimal
        // degrees. Symbol and increment are set later by digitsToIncrements.
        slot(units, UT_Angle).m_displayUnits =
            stored == StoredAngleUnits::DegreesAndMinutes ? DUT_DEGREES_AND_MINUTES : DUT_DECIMAL_DEGREES;
    }

    // The unit is taken as stored, without a check. If it has no catalog row, systemOf later
    // treats the lengths as metric.
    static void displayUnits(AUnits& units, DisplayUnitType::Enum& stored, Context) {
        slot(units, UT_Length).m_displayUnits = stored;
    }

    // Until that step runs, the accuracy field holds a count such as 3 and not an increment such
    // as 0.001.
    template <UnitType::Enum type> static void displayAccuracy(AUnits& units, int& digits, Context) {
        slot(units, type).m_accuracy = digits; // digitsToIncrements completes this
    }

    template <UnitType::Enum type>
    static void formatOptions(AUnits& units, Owner<FormatOptions>& stored, Context) {
        // A null stored format leaves the present one as it is.
        if (stored) slot(units, type) = *stored;
    }

    static void lengthFormatOptions(AUnits& units, Owner<FormatOptions>& stored, Context) {
        if (!stored) return;
        slot(units, UT_Length) = *stored;
        const FormatOptions* const slope = units.find(UT_Slope);
        // The slope is realigned only if it is missing or still in rise over inches. With metric
        // lengths it then changes to millimeters, while a slope in degrees is kept.
        if (!slope || slope->m_displayUnits == DUT_RISE_OVER_INCHES) setRiseOverRun(units);
    }

    static void riseRunOrAngle(AUnits& units, StoredSlopeStyle& stored, Context) {
        if (stored == StoredSlopeStyle::Angle)
            setUnit(slot(units, UT_Slope), DUT_SLOPE_DEGREES, UST_SLOPE_DEGREE_SYMBOL, 0.01);
        else
            setRiseOverRun(units);
    }

    // Steps from one version to the next. Where no format was stored, the awaited ones are those of this
    // version.

    // Most versions only brought new unit types, here given by their values.
    template <int first, int last = first> static void initialize(AUnits& units, Context) {
        // Awaited formats already cover these types, and adding them here would defeat the delay.
        if (units.m_awaitsFormats) return;
        for (int type = first; type <= last; ++type)
            units.initializeFormatOptions(lengthSystem(units), UnitType::Enum(type));
    }

    // Files up to version 2 take their universal system from the lengths. No test for awaited
    // formats is needed, since lengthSystem answers in that case too.
    static void takeUniversalSystemFromLength(AUnits& units, Context) {
        units.m_universalUnitSystem = lengthSystem(units);
    }

    static void digitsToIncrements(AUnits& units, Context) {
        if (units.m_awaitsFormats) return;
        FormatOptions& length = slot(units, UT_Length);
        // The increment is worked out from the old digit count before setUnit overwrites that
        // count. Running this twice on one format would read the increment as a count.
        setUnit(length, length.m_displayUnits, length.m_unitSymbol, lengthIncrement(length));

        const auto addDerived = [&](UnitType::Enum type, DisplayUnitType::Enum imperial,
                                    DisplayUnitType::Enum metric) {
            units.addFormatOptions(type);
            FormatOptions& format = slot(units, type);
            const DisplayUnitType::Enum unit =
                lengthSystem(units) == UnitSystem::Imperial ? imperial : metric;
            // A symbol belongs to one unit, so the default symbol survives only if the default
            // unit is also the chosen one. The arguments are evaluated before setUnit changes the
            // format, so the comparison sees the old unit.
            setUnit(format, unit, unit == format.m_displayUnits ? format.m_unitSymbol : UST_NONE, 0.01);
        };
        addDerived(UT_Area, DUT_SQUARE_FEET, DUT_SQUARE_METERS);
        addDerived(UT_Volume, DUT_CUBIC_FEET, DUT_CUBIC_METERS);

        FormatOptions& angle = slot(units, UT_Angle);
        // Angles count decimal digits whatever their unit: 2 digits become an increment of 0.01.
        setUnit(angle, angle.m_displayUnits, UST_DEGREE_SYMBOL, std::pow(10.0, -digitCount(angle)));
    }

    // Type 17 is left out because the next step, for versions up to 6, adds it. Adding it here as
    // well would make it a duplicate.
    static void addFirstSystemsTypes(AUnits& units, Context context) {
        initialize<7, 16>(units, context);
        initialize<18, 24>(units, context);
    }

    // The old format has to go first, since adding one that exists changes nothing. A setting made
    // by the user for unit weights is lost.
    static void replaceUnitWeight(AUnits& units, Context context) {
        if (units.m_awaitsFormats) return;
        units.removeFormatOptions(UT_UnitWeight);
        initialize<UT_UnitWeight>(units, context);
    }

    // The handlers of the old length and slope fields may already have made a slope format, and
    // that one is to be kept.
    static void addSlopeIfMissing(AUnits& units, Context context) {
        if (!units.m_awaitsFormats && !units.find(UT_Slope)) initialize<UT_Slope>(units, context);
    }

    // The early return in initialize ends only that call, so the symbols below are set even while
    // the formats are awaited.
    static void addCurrencyAndDigitGrouping(AUnits& units, Context context) {
        initialize<UT_Currency>(units, context);
        if (!::Enum::isValid(units.m_decimalSymbol)) {
            dbgWarn("There was no valid decimal symbol type set, setting to default");
            units.m_decimalSymbol = DecimalSymbol::Dot;
        }
        // Grouping must differ from the decimal symbol, or numbers become ambiguous: a decimal
        // comma gives 1.234,5 and a decimal dot 1,234.5. The decimal symbol is therefore repaired
        // first.
        units.m_digitGroupingSymbol = units.m_decimalSymbol == DecimalSymbol::Comma
                                          ? DigitGroupingSymbol::Dot
                                          : DigitGroupingSymbol::Comma;
        units.m_digitGroupingAmount = DigitGroupingAmount::Three;
    }

    static void resetMaterialTypes(AUnits& units, Context) {
        for (const UnitType::Enum type :
             {UT_MassDensity, UT_MassPerUnitArea, UT_HVAC_ThermalConductivity, UT_HVAC_SpecificHeat,
              UT_HVAC_SpecificHeatOfVaporization, UT_HVAC_Permeability, UT_Electrical_Resistivity})
            reinitialize(units, type);
    }

    static void resetImperialThermalTypes(AUnits& units, Context) {
        // Metric documents keep their stored formats for these types.
        if (lengthSystem(units) != UnitSystem::Imperial) return;
        for (const UnitType::Enum type : {UT_HVAC_ThermalConductivity, UT_HVAC_SpecificHeat,
                                          UT_HVAC_SpecificHeatOfVaporization, UT_HVAC_Permeability})
            reinitialize(units, type);
    }
};

// The last steps end at version 48, one below the schema, so a file of the current version runs
// none. A new unit type needs a higher schema and a step that ends at the version before it.
BEDROCK_DEFINE_PERSISTENT(AUnits, .schema = 49) {
    // The special manager ties loading and walking of the array to the awaited flag, which is
    // itself not an entry here.
    DD_ENTRY(m_formatOptionsArr).managedBy(DDImpl::theManager<StoredFormats>());
    DD_ENTRY(m_universalUnitSystem);
    DD_ENTRY(m_decimalSymbol);
    DD_ENTRY(m_digitGroupingSymbol);
    DD_ENTRY(m_digitGroupingAmount);

    // These names exist only in older files. Each value read goes to its handler, which moves it
    // into the format array.
    dd.detached<StoredAngleUnits>("m_angleDisplayUnits", Upgrades::angleDisplayUnits);
    dd.detached<int>("m_angleDisplayAccuracy", Upgrades::displayAccuracy<UT_Angle>);
    dd.detached<DisplayUnitType::Enum>("m_displayUnits", Upgrades::displayUnits);
    dd.detached<int>("m_displayAccuracy", Upgrades::displayAccuracy<UT_Length>);
    dd.detached<Owner<FormatOptions>>("m_pLengthFormatOptions", Upgrades::lengthFormatOptions);
    dd.detached<Owner<FormatOptions>>("m_pAreaFormatOptions", Upgrades::formatOptions<UT_Area>);
    dd.detached<Owner<FormatOptions>>("m_pVolumeFormatOptions", Upgrades::formatOptions<UT_Volume>);
    dd.detached<Owner<FormatOptions>>("m_pAngleFormatOptions", Upgrades::formatOptions<UT_Angle>);
    dd.detached<StoredSlopeStyle>("m_riseRunOrAngle", Upgrades::riseRunOrAngle);

    // Each step runs for the stored versions from its first number to its second.
    dd.upgrader(0, 2, Upgrades::takeUniversalSystemFromLength);
    // The ranges decide what a file goes through. One of version 40 skips every step that ends
    // below 40 and starts with types 92 to 116.
    dd.upgrader(0, 3, Upgrades::digitsToIncrements);
    dd.upgrader(0, 4, Upgrades::initialize<4, 6>);
    dd.upgrader(0, 5, Upgrades::addFirstSystemsTypes);
    dd.upgrader(0, 6, Upgrades::initialize<17>);
    dd.upgrader(0, 7, Upgrades::initialize<25>);
    dd.upgrader(0, 8, Upgrades::initialize<26, 33>);
    dd.upgrader(0, 9, Upgrades::initialize<34, 35>);
    dd.upgrader(0, 10, Upgrades::initialize<36, 43>);
    dd.upgrader(0, 11, Upgrades::initialize<44>);
    dd.upgrader(0, 12, Upgrades::initialize<45, 47>);
    dd.upgrader(0, 13, Upgrades::replaceUnitWeight);
    dd.upgrader(0, 14, Upgrades::initialize<48, 49>);
    dd.upgrader(0, 15, Upgrades::initialize<50, 54>);
    dd.upgrader(0, 20, Upgrades::initialize<55>);
    dd.upgrader(0, 21, Upgrades::initialize<56>);
    dd.upgrader(0, 22, Upgrades::initialize<57>);
    dd.upgrader(0, 23, Upgrades::initialize<58>);
    dd.upgrader(0, 24, Upgrades::addSlopeIfMissing);
    dd.upgrader(0, 25, Upgrades::initialize<60, 68>);
    dd.upgrader(0, 26, Upgrades::initialize<69, 71>);
    dd.upgrader(0, 27, Upgrades::addCurrencyAndDigitGrouping);
    dd.upgrader(0, 28, Upgrades::initialize<73, 74>);
    dd.upgrader(0, 29, Upgrades::initialize<75>);
    dd.upgrader(0, 30, Upgrades::initialize<76>);
    dd.upgrader(0, 31, Upgrades::initialize<77, 78>);
    dd.upgrader(0, 32, Upgrades::initialize<79>);
    dd.upgrader(0, 33, Upgrades::initialize<80>);
    dd.upgrader(0, 34, Upgrades::initialize<81>);
    dd.upgrader(0, 35, Upgrades::initialize<82, 83>);
    dd.upgrader(0, 36, Upgrades::initialize<84, 85>);
    dd.upgrader(0, 37, Upgrades::initialize<86>);
    dd.upgrader(0, 38, Upgrades::initialize<87, 89>);
    dd.upgrader(0, 39, Upgrades::initialize<90, 91>);
    dd.upgrader(0, 41, Upgrades::initialize<92, 116>);
    dd.upgrader(0, 42, Upgrades::initialize<117, 118>);
    dd.upgrader(0, 43, Upgrades::initialize<119, 121>);
    dd.upgrader(0, 44, Upgrades::initialize<122, 123>);
    // The only step that does not start at 0. A file of version 44 passes it by, yet still runs
    // the steps just before and after it.
    dd.upgrader(45, 45, Upgrades::resetMaterialTypes);
    dd.upgrader(0, 46, Upgrades::resetImperialThermalTypes);
    dd.upgrader(0, 47, Upgrades::initialize<124>);
    dd.upgrader(0, 48, Upgrades::initialize<125, 126>);
}

void AUnits::upgradeFixNumberUnits() {
    if (m_awaitsFormats) return;
    // Replaces the format whatever it held. If the document has none for numbers, the call only
    // warns.
    setFormatOptionsInternal(UT_Number, FormatOptions(DUT_GENERAL));
}

void AUnits::upgradeFixLinearMomentScaleUnits() {
    if (m_awaitsFormats) return;
    // The system comes from the moment format and not from the lengths, so that the scale matches
    // the moments it belongs to. Without a moment format nothing changes.
    if (const FormatOptions* const moment = find(UT_LinearMoment))
        resetFormatOptions(systemOf(moment), UT_LinearMomentScale);
}

void AUnits::upgradeFixBranchDevelopmentCorruption() {
    if (m_awaitsFormats) return;
    // A missing reinforcement length marks an affected document. Its reinforcement volume is then
    // reset as well, even if a format for it was stored.
    if (find(UT_Reinforcement_Length)) return;
    Upgrades::reinitialize(*this, UT_Reinforcement_Volume);
    Upgrades::reinitialize(*this, UT_Reinforcement_Length);
}

void AUnits::upgradeInitializeFormatOptionsForTemperatureDifference() {
    if (m_awaitsFormats) return;
    // All three differences get a default first, so that each has a format for the loop below to
    // adjust.
    for (const UnitType::Enum difference : {UT_HVAC_TemperatureDifference, UT_Piping_TemperatureDifference,
                                            UT_Electrical_TemperatureDifference})
        initializeFormatOptions(Upgrades::lengthSystem(*this), difference);
    for (const UnitType::Enum temperature :
         {UT_HVAC_Temperature, UT_Piping_Temperature, UT_Electrical_Temperature}) {
        const FormatOptions* const format = find(temperature);
        // A missing or default temperature format has no choice to pass on, so its difference
        // stays at the default just made.
        if (format && format->isNotDefault()) updateTemperatureDifference(temperature, *format);
    }
}

void AUnits::upgradeFixTemperatureWatts() {
    if (m_awaitsFormats) return;
    const auto replaceWatts = [this](UnitType::Enum type, const FormatOptions& replacement) {
        FormatOptions* const format = find(type);
        // Only a custom format in watts is replaced, and always by Celsius, even where lengths are
        // imperial. Any other choice is left alone.
        if (format && format->isNotDefault() && format->getDisplayUnitsInternal() == DUT_WATTS)
            *format = replacement;
    };
    replaceWatts(UT_HVAC_Temperature, FormatOptions(DUT_CELSIUS, UST_DEGREE_C));
    replaceWatts(UT_HVAC_TemperatureDifference,
                 FormatOptions(DUT_CELSIUS_DIFFERENCE, UST_DEGREE_C_DIFFERENCE));
}
