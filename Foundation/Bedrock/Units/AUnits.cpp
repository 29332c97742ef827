/*
 * Keeps the FormatOptions of the unit types in an array indexed by UnitType, and converts values
 * between display units and universal unit systems. The constructors only note a unit system; the
 * first access through formats() builds the defaults, so code that touches the array directly must
 * have gone through formats() or find() before. A change made with setFormatOptions also carries
 * over to the unit types that follow the changed one. The conversions check their arguments and
 * leave the arithmetic to UnitConversion, with the member overloads supplying the universal system
 * of the object.
 */
#include "Bedrock/Units/AUnits.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Units/UnitChecks.h"
#include "Bedrock/Units/UnitConversion.h"

#include <algorithm>
#include <mutex>

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;
using enum UnitType::Enum;

constexpr char missingFormat[] = "These Units have no FormatOptions for the unit type.";

// Unit types whose formats users cannot set, beside the unit type that they follow.
struct Follower {
    UnitType::Enum leader;
    UnitType::Enum follower;
};
// These take their default format for the system of the leader's unit.
constexpr Follower systemFollowers[] = {
    {UT_Length, UT_SheetLength},
    {UT_Length, UT_DecSheetLength},
    {UT_Force, UT_ForceScale},
    {UT_LinearForce, UT_LinearForceScale},
    {UT_AreaForce, UT_AreaForceScale},
    {UT_Moment, UT_MomentScale},
    {UT_LinearMoment, UT_LinearMomentScale},
};
// Unlike the followers above, these take over the leader's own options, with only the unit and the
// symbol exchanged.
constexpr Follower temperatureDifferences[] = {
    {UT_HVAC_Temperature, UT_HVAC_TemperatureDifference},
    {UT_Piping_Temperature, UT_Piping_TemperatureDifference},
    {UT_Electrical_Temperature, UT_Electrical_TemperatureDifference},
};

// Pairs a temperature unit and its symbol with those for a difference. They must be kept apart
// because scales have different zero points: a temperature of 20 °C is 68 °F, but a difference of
// 20 °C is 36 °F.
struct TemperatureScale {
    DisplayUnitType::Enum unit;
    DisplayUnitType::Enum differenceUnit;
    UnitSymbolType::Enum symbol;
    UnitSymbolType::Enum differenceSymbol;
};
constexpr TemperatureScale temperatureScales[] = {
    {DUT_FAHRENHEIT, DUT_FAHRENHEIT_DIFFERENCE, UST_DEGREE_F, UST_DEGREE_F_DIFFERENCE},
    {DUT_CELSIUS, DUT_CELSIUS_DIFFERENCE, UST_DEGREE_C, UST_DEGREE_C_DIFFERENCE},
    {DUT_KELVIN, DUT_KELVIN_DIFFERENCE, UST_KELVIN, UST_KELVIN_DIFFERENCE},
    {DUT_RANKINE, DUT_RANKINE_DIFFERENCE, UST_DEGREE_R, UST_DEGREE_R_DIFFERENCE},
    {DUT_WATTS, DUT_WATTS, UST_NONE,
     UST_NONE}, // some files have watts, until upgradeFixTemperatureWatts has run
};

// Works on a copy of the leader's options. Unit and symbol are looked up independently, and one
// that is not in the table is left as it is, with a warning.
FormatOptions toTemperatureDifference(FormatOptions format) {
    const auto end = std::end(temperatureScales);
    if (const auto scale =
            std::ranges::find(temperatureScales, format.getDisplayUnitsInternal(), &TemperatureScale::unit);
        scale != end)
        format.setDisplayUnitsInternal(scale->differenceUnit);
    else
        dbgWarn("Unexpected temperature display unit");

    // UST_NONE is found in the row of watts and stays UST_NONE, so a Celsius format without a
    // symbol gets the difference unit and causes no warning.
    if (const auto scale =
            std::ranges::find(temperatureScales, format.getUnitSymbolInternal(), &TemperatureScale::symbol);
        scale != end)
        format.setUnitSymbolInternal(scale->differenceSymbol);
    else
        dbgWarn("Unexpected temperature unit symbol");
    return format;
}

} // namespace

AUnits::AUnits() { initializeFormatOptions(UnitSystem::Metric); }

AUnits::AUnits(UnitSystem::Enum unitSystem) {
    CHECK_ENUM(unitSystem);
    initializeFormatOptions(unitSystem);
}

// Makes deep copies, and builds the formats of the other object first if they are still awaited.
// Empty slots are copied as null to keep the indexes equal to the unit types. This object is
// changed only after the copying has succeeded.
AUnits& AUnits::assign(const AUnits& other) {
    if (&other == this) return *this;
    OwnerArr<FormatOptions> copies;
    copies.reserve(other.formats().size());
    for (const Owner<FormatOptions>& format : other.formats())
        copies.appendOne(format ? format->copy() : nullptr);
    m_formatOptionsArr.swap(copies);
    // Without this, the next access would replace the copies with defaults.
    m_awaitsFormats = false;
    m_universalUnitSystem = other.m_universalUnitSystem;
    m_decimalSymbol = other.m_decimalSymbol;
    m_digitGroupingSymbol = other.m_digitGroupingSymbol;
    m_digitGroupingAmount = other.m_digitGroupingAmount;
    return *this;
}

// Compares formats by value, and an empty slot equals only another empty slot. Awaited formats are
// built on both sides first, so units that have not been read yet compare by their defaults. The
// lengths of the arrays count too.
bool AUnits::operator==(const AUnits& other) const {
    const auto isSame = [](const Owner<FormatOptions>& a, const Owner<FormatOptions>& b) {
        return a && b ? *a == *b : !a && !b;
    };
    return std::ranges::equal(formats(), other.formats(), isSame) &&
           m_universalUnitSystem == other.m_universalUnitSystem && m_decimalSymbol == other.m_decimalSymbol &&
           m_digitGroupingSymbol == other.m_digitGroupingSymbol &&
           m_digitGroupingAmount == other.m_digitGroupingAmount;
}

OwnerArr<FormatOptions>& AUnits::formats() const {
    // The acquire pairs with the release in makeAwaitedFormats: a thread that reads false here
    // also sees the finished array. Only this first building is locked, not later changes by the
    // setters.
    if (m_awaitsFormats.load(std::memory_order_acquire)) makeAwaitedFormats();
    return m_formatOptionsArr;
}

void AUnits::makeAwaitedFormats() const {
    // One mutex serves all objects, which is enough because an object needs it only until its
    // formats are built.
    static constinit std::mutex making; // several threads may read the same units
    const std::lock_guard lock(making);
    // Another thread may have built the formats while this one waited for the lock.
    if (!m_awaitsFormats) return;
    const Arr<UnitTypeInfo>& types = UnitTypeInfo::getUnitTypeInfoArr();
    OwnerArr<FormatOptions> defaults;
    defaults.reserve(types.size());
    for (const UnitTypeInfo& type : types) {
        // The number of the unit type is the index, so the array has to reach one past it.
        defaults.expand(type.getUnitType() + 1);
        defaults[type.getUnitType()] = makeOwner<FormatOptions>(type.getFormatOptions(m_awaitedSystem));
    }
    // The array is filled aside and swapped in before the flag is cleared. In the opposite order,
    // a reader that skips the lock could meet an array without its formats.
    m_formatOptionsArr.swap(defaults);
    m_awaitsFormats.store(false, std::memory_order_release);
}

// Returns null for a negative unit type, one beyond the end of the array, or an empty slot. It
// also builds awaited formats, which addFormatOptions and removeFormatOptions rely on before they
// use the array directly.
FormatOptions* AUnits::find(UnitType::Enum unitType) const {
    const OwnerArr<FormatOptions>& all = formats();
    return unitType >= 0 && unitType < all.size() ? all[unitType].get() : nullptr;
}

const FormatOptions* AUnits::getFormatOptions(UnitType::Enum unitType) const {
    CHECK_ENUM(unitType);
    return find(unitType);
}

const FormatOptions* AUnits::getFormatOptionsInternal(UnitType::Enum unitType) const {
    CHECK_ENUM(unitType);
    return find(unitType);
}

// Treats missing options as an error where getFormatOptions returns null, and hands out a copy
// that callers cannot use to change these units.
FormatOptions AUnits::getFormatOptionsForAPI(UnitType::Enum unitType) const {
    CHECK_ENUM(unitType);
    CHECK_UNIT_TYPE(unitType);
    CHECK_STATE(find(unitType), missingFormat);
    return *find(unitType);
}

void AUnits::setFormatOptions(UnitType::Enum unitType, const FormatOptions& options) {
    CHECK_ENUM(unitType);
    CHECK_UNIT_TYPE(unitType);
    CHECK_ARGUMENT(isModifiableUnitType(unitType), unitType,
                   "FormatOptions cannot be modified for unitType.  See Units.IsModifiableUnitType() and "
                   "Units.GetModifiableUnitTypes().");
    CHECK_ARGUMENT(options.isNotDefault(), options, "UseDefault is true in options.");
    CHECK_ARGUMENT(options.isValidForUnitType(unitType), options,
                   "The display unit in options is not a valid display unit for unitType.  See "
                   "UnitUtils.IsValidDisplayUnit(UnitType, DisplayUnitType) and "
                   "UnitUtils.GetValidDisplayUnits(UnitType).");
    CHECK_ARGUMENT(options.isRoundingMethodNearest(), options,
                   "The rounding method in options is not set to Nearest.");

    const UnitSystem::Enum system = getUnitSystem(options.getDisplayUnits());
    setFormatOptionsInternal(unitType, options);
    updateTemperatureDifference(unitType, options);
    // A new format for UT_Length, for example, resets UT_SheetLength and UT_DecSheetLength to the
    // defaults for the system of its display unit, even if that system is the same as before.
    for (const auto [leader, follower] : systemFollowers)
        if (leader == unitType) resetFormatOptions(system, follower);
}

// Overwrites existing options only. A unit type without any must go through addFormatOptions
// first.
void AUnits::setFormatOptionsInternal(UnitType::Enum unitType, const FormatOptions& options) {
    CHECK_ENUM(unitType);
    FormatOptions* const format = find(unitType);
    if (!format) return dbgWarn("Tyring to set a unitType which is not in the Array!!");
    *format = options;
}

void AUnits::updateTemperatureDifference(UnitType::Enum temperature, const FormatOptions& options) {
    for (const auto [leader, follower] : temperatureDifferences)
        if (leader == temperature) setFormatOptionsInternal(follower, toTemperatureDifference(options));
}

void AUnits::addFormatOptions(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    if (find(unitType)) return dbgWarn("AUnits::addFormatOptions: UnitType already has FormatOptions");
    if (unitType < 0) return dbgWarn("AUnits::addFormatOptions: bad UnitType");
    // Made before the array grows, so that a failed allocation leaves the array as it was. The
    // options are default ones, not those of a unit system; initializeFormatOptions sets these
    // afterwards.
    Owner<FormatOptions> format = makeOwner<FormatOptions>();
    m_formatOptionsArr.expand(unitType + 1);
    m_formatOptionsArr[unitType] = std::move(format);
}

void AUnits::removeFormatOptions(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    if (!find(unitType)) return dbgWarn("AUnits::removeFormatOptions: UnitType does not have FormatOptions");
    m_formatOptionsArr[unitType].destroy();
    // Drops the empty slots at the end, since operator== compares lengths. If slot 4 of six is
    // empty and slot 5 is removed, the size goes from 6 to 4, while gaps further down stay.
    int size = m_formatOptionsArr.size();
    while (size > 0 && !m_formatOptionsArr[size - 1]) --size;
    m_formatOptionsArr.shrink(size);
}

void AUnits::initializeFormatOptions(UnitSystem::Enum unitSystem) {
    // Only notes the system. Formats that the object already has are replaced at the next access.
    m_awaitedSystem = unitSystem;
    m_awaitsFormats = true;
}

void AUnits::initializeFormatOptions(UnitSystem::Enum unitSystem, UnitType::Enum unitType) {
    // If the unit type already has options, this only warns, and the next call still resets them.
    addFormatOptions(unitType);
    resetFormatOptions(unitSystem, unitType);
}

void AUnits::resetFormatOptions(UnitSystem::Enum unitSystem, UnitType::Enum unitType) {
    setFormatOptionsInternal(unitType, CHECK_UNIT_TYPE(unitType).getFormatOptions(unitSystem));
}

bool AUnits::isModifiableUnitType(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    const UnitTypeInfo* const type = UnitTypeInfo::getUnitTypeInfo_(unitType);
    // A unit type without any information counts as not modifiable.
    return type && type->getHasProjectFormatOptions();
}

Arr<UnitType::Enum> AUnits::getModifiableUnitTypes() {
    Arr<UnitType::Enum> types;
    for (const UnitTypeInfo& type : UnitTypeInfo::getUnitTypeInfoArr())
        if (type.getHasProjectFormatOptions()) types.appendOne(type.getUnitType());
    return types;
}

DisplayUnitType::Enum AUnits::displayUnitOf(UnitType::Enum unitType) const {
    CHECK_STATE(find(unitType), missingFormat);
    return find(unitType)->getDisplayUnits();
}

// The unit of UT_Length stands for the whole object here and in getDisplayUnitSystem, although
// other unit types may be set to units of another system.
DisplayUnitType::Enum AUnits::getDisplayUnitType() const { return displayUnitOf(UT_Length); }

UnitSystem::Enum AUnits::getDisplayUnitSystem() const { return getUnitSystem(getDisplayUnitType()); }

void AUnits::setUniversalUnitSystem(UnitSystem::Enum underlyingUnitSystem) {
    CHECK_ENUM(underlyingUnitSystem);
    // Affects later conversions by this object; the display formats stay as they are.
    m_universalUnitSystem = underlyingUnitSystem;
}

void AUnits::setDecimalSymbol(DecimalSymbol::Enum decimalSymbol) {
    CHECK_ENUM(decimalSymbol);
    m_decimalSymbol = decimalSymbol;
}

void AUnits::setDigitGroupingSymbol(DigitGroupingSymbol::Enum digitGroupingSymbol) {
    CHECK_ENUM(digitGroupingSymbol);
    m_digitGroupingSymbol = digitGroupingSymbol;
}

void AUnits::setDigitGroupingAmount(DigitGroupingAmount::Enum digitGroupingAmount) {
    CHECK_ENUM(digitGroupingAmount);
    m_digitGroupingAmount = digitGroupingAmount;
}

double AUnits::getDisplayUnits(double universalValue, DisplayUnitType::Enum newDisplayType) const {
    CHECK_ENUM(newDisplayType);
    CHECK_DISPLAY_UNIT(newDisplayType);
    return getDisplayUnits(m_universalUnitSystem, universalValue, newDisplayType);
}

double AUnits::getUniversalUnits(DisplayUnitType::Enum knownDisplayType, double value) const {
    CHECK_ENUM(knownDisplayType);
    CHECK_DISPLAY_UNIT(knownDisplayType);
    return getUniversalUnits(knownDisplayType, value, m_universalUnitSystem);
}

// Takes the same quantity as two alternatives and uses one. With 1.0 and 0.3, units that show
// lengths in an imperial unit yield 1 foot, others 0.3 meters, so the two need not be exactly
// equal.
double AUnits::getUniversalUnits(double feet, double meters) const {
    return getUniversalUnits(UT_Length, DUT_DECIMAL_FEET, feet, DUT_METERS, meters);
}

double AUnits::getUniversalUnits(UnitType::Enum unitType, DisplayUnitType::Enum displayImperialType,
                                 double imperialValue, DisplayUnitType::Enum displayMetricType,
                                 double metricValue) const {
    CHECK_ENUM(unitType);
    CHECK_ENUM(displayImperialType);
    CHECK_ENUM(displayMetricType);
    CHECK_UNIT_TYPE(unitType);
    // Anything that is not imperial takes the metric value. Only the display unit that is used
    // goes through CHECK_DISPLAY_UNIT.
    if (getUnitSystem(displayUnitOf(unitType)) == UnitSystem::Imperial) {
        CHECK_DISPLAY_UNIT(displayImperialType);
        return getUniversalUnits(displayImperialType, imperialValue, m_universalUnitSystem);
    }
    CHECK_DISPLAY_UNIT(displayMetricType);
    return getUniversalUnits(displayMetricType, metricValue, m_universalUnitSystem);
}

double AUnits::convertDisplayUnits(DisplayUnitType::Enum inType, double value,
                                   DisplayUnitType::Enum outType) {
    CHECK_ENUM(inType);
    CHECK_ENUM(outType);
    // Returns the value unchanged, without rounding from a conversion there and back.
    if (inType == outType) return value;
    const DisplayUnitTypeInfo& from = CHECK_DISPLAY_UNIT(inType);
    const DisplayUnitTypeInfo& to = CHECK_DISPLAY_UNIT(outType);
    CHECK(from.getUnitDimension() == to.getUnitDimension(), ArgumentsInconsistentException, "outType",
          "inType and outType have different dimensions.");
    return UnitConversion::betweenUnits(from, value, to);
}

// The dimension is needed because the factor between two systems depends on it: for an area it is
// the square of that for a length.
double AUnits::convertUniversalUnits(UnitDimension dimension, UnitSystem::Enum inSystem, double value,
                                     UnitSystem::Enum outSystem) {
    CHECK_ENUM(inSystem);
    CHECK_ENUM(outSystem);
    return UnitConversion::betweenSystems(dimension, inSystem, value, outSystem);
}

double AUnits::getDisplayUnits(UnitSystem::Enum universalUnitSystem, double universalValue,
                               DisplayUnitType::Enum displayUnits) {
    CHECK_ENUM(universalUnitSystem);
    CHECK_ENUM(displayUnits);
    return UnitConversion::fromUniversal(universalUnitSystem, universalValue,
                                         CHECK_DISPLAY_UNIT(displayUnits));
}

double AUnits::getUniversalUnits(DisplayUnitType::Enum displayUnits, double value,
                                 UnitSystem::Enum universalUnitSystem) {
    CHECK_ENUM(displayUnits);
    CHECK_ENUM(universalUnitSystem);
    return UnitConversion::toUniversal(CHECK_DISPLAY_UNIT(displayUnits), value, universalUnitSystem);
}

UnitSystem::Enum AUnits::getUnitSystem(DisplayUnitType::Enum type) {
    CHECK_ENUM(type);
    return CHECK_DISPLAY_UNIT(type).getUnitSystem();
}

UnitDimension AUnits::getUnitDimension(DisplayUnitType::Enum displayUnits) {
    CHECK_ENUM(displayUnits);
    return CHECK_DISPLAY_UNIT(displayUnits).getUnitDimension();
}

UnitDimension AUnits::getUnitDimension(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    return CHECK_UNIT_TYPE(unitType).getUnitDimension();
}

bool AUnits::getDefaultUnitTypeForUnitDimension(const UnitDimension& dimension, UnitType::Enum* unitType) {
    const UnitTypeInfo* const type = UnitTypeInfo::findDefault(UnitTypeInfo::getUnitTypeInfoArr(), dimension);
    // Callers that only want to know whether there is a default may pass null. If none is found,
    // the output is left untouched.
    if (type && unitType) *unitType = type->getUnitType();
    return type;
}

UnitSystem::Enum AUnits::getUnitSystemForLocale() {
    static constinit std::mutex deciding;
    // Makes the test and the latching one step, so that two threads cannot both decide.
    const std::lock_guard lock(deciding);
    Latch<UnitSystem::Enum>& system = National::getUnits();
    // American users get the value that the latch already holds, others get Metric. Once latched,
    // the answer stays the same even if the user's locale changes.
    if (!system.isLatched()) system.latch(National::isUserAmerican() ? system.get() : UnitSystem::Metric);
    return system.get();
}
