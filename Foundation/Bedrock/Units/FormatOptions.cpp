// Every public operation makes its checks itself, so that a refusal names the operation that was called.
#include "Bedrock/Units/FormatOptions.h"

#include "Bedrock/Core/Values/Validation.h"
#include "Bedrock/Units/UnitChecks.h"
#include "Bedrock/Units/UnitSymbolTypeInfo.h"

#include <algorithm>
#include <bit>
#include <cmath>

// Guards the operations that have no meaning while the format defers to the defaults. It is a
// macro so that the check expands inside the calling operation.
#define CHECK_NOT_DEFAULT() CHECK_STATE(isNotDefault(), "UseDefault is true in this FormatOptions.")

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;

namespace Message {
// The first two texts are for operations that take the unit as an argument, the others for those
// that judge by the unit already held.
constexpr char accuracy[] = "accuracy is not a valid accuracy for displayUnit.";
constexpr char symbol[] = "unitSymbol is not a valid unit symbol for displayUnit.";
constexpr char ownAccuracy[] = "accuracy is not a valid accuracy for the display unit in this FormatOptions.";
constexpr char ownSymbol[] =
    "unitSymbol is not a valid unit symbol for the display unit in this FormatOptions.";
constexpr char leadingZeros[] = "SuppressLeadingZeros was set to true but leading zeros cannot be suppressed "
                                "for the display unit in this FormatOptions.";
constexpr char spaces[] = "SuppressSpaces was set to true but spaces cannot be suppressed for the display "
                          "unit in this FormatOptions.";
constexpr char trailingZeros[] = "SuppressTrailingZeros was set to true but trailing zeros cannot be "
                                 "suppressed for the display unit in this FormatOptions.";
constexpr char plusPrefix[] = "UsePlusPrefix was set to true but a plus prefix cannot be displayed for the "
                              "display unit in this FormatOptions.";
} // namespace Message

// What a display unit supports. These accept any value: a format from a file may hold one without a row.

const DisplayUnitTypeInfo* rowOf(DisplayUnitType::Enum unit) {
    // Null for a unit without a row. Callers either test for it or run CHECK_DISPLAY_UNIT before
    // they use the result.
    return DisplayUnitTypeInfo::getDisplayUnitTypeInfo(unit);
}

bool hasSymbols(DisplayUnitType::Enum unit) { return rowOf(unit) && rowOf(unit)->getHasSymbol(); }

bool isLength(DisplayUnitType::Enum unit) {
    // Compares the whole dimension, so an area, with length exponent 2, does not count.
    return rowOf(unit) && rowOf(unit)->getUnitDimension() == UnitDimension(BaseUnit::Length, 1);
}

bool showsFeetAndInches(DisplayUnitType::Enum unit) {
    // These units decide more than the look: only they can suppress leading zeros and spaces, and
    // their accuracy step is a fraction of an inch expressed in feet.
    return unit == DUT_FEET_FRACTIONAL_INCHES || unit == DUT_RISE_OVER_FOOT || unit == DUT_RISE_OVER_10_FEET;
}

bool showsFractionalInches(DisplayUnitType::Enum unit) {
    // Here the accuracy counts in inches, so accuracyStep uses the inch fraction undivided.
    return unit == DUT_FRACTIONAL_INCHES || unit == DUT_RISE_OVER_INCHES || unit == DUT_RISE_OVER_120_INCHES;
}

bool showsDecimals(DisplayUnitType::Enum unit) {
    // Whatever has a row and is not one of the special notations counts as decimal. A new unit
    // with a notation of its own must be excluded here, or it will be able to suppress trailing
    // zeros.
    return rowOf(unit) && !showsFeetAndInches(unit) && !showsFractionalInches(unit) &&
           unit != DUT_METERS_CENTIMETERS && unit != DUT_DEGREES_AND_MINUTES && unit != DUT_GENERAL;
}

constexpr double generalAccuracy = 1e-6; // the only one of DUT_GENERAL

// The limits are 1e-12 and 1e12, each widened by a billionth.
bool allowsAccuracy(DisplayUnitType::Enum unit, double accuracy) {
    // Zero and negative accuracies need no test of their own, since they fail the lower limits
    // below. An accuracy between two steps passes, because setAccuracy_ moves it to a step.
    if (!DoubleValidation::isFinite(accuracy)) return false;
    if (unit == DUT_GENERAL) return 9.99999999e-7 <= accuracy && accuracy <= 1.000000001e-6;
    return 9.99999999e-13 <= accuracy && accuracy <= 1000000001000.0001;
}

// The grid on which accuracies are stored, in the unit itself. An inch fraction of 1/1048576 is
// about 9.5e-7 inches, or 7.9e-8 feet after the division by 12. For degrees and minutes, 1e-8 of a
// second is divided by the 3600 seconds of a degree.
double accuracyStep(DisplayUnitType::Enum unit) {
    constexpr double finestInchFraction = 1.0 / (1 << 20);
    if (showsFractionalInches(unit)) return finestInchFraction;
    if (showsFeetAndInches(unit)) return finestInchFraction / 12;
    return unit == DUT_DEGREES_AND_MINUTES ? 1e-8 / 3600 : 1e-12;
}

bool offersSymbol(DisplayUnitType::Enum unit, const UnitSymbolTypeInfo& symbol) {
    // Belonging to the unit is not enough: symbols that are for input only fail the second test.
    return symbol.getDisplayUnitType() == unit && symbol.getAllowInFormatOptions();
}

bool allowsSymbol(DisplayUnitType::Enum unit, UnitSymbolType::Enum symbol) {
    const UnitSymbolTypeInfo* const row = UnitSymbolTypeInfo::getUnitSymbolTypeInfo_(symbol);
    // UST_NONE suits any unit, even one without symbols. Any other symbol needs a row, and that
    // row must name this very unit.
    return symbol == UST_NONE || (row && offersSymbol(unit, *row));
}

Arr<UnitSymbolType::Enum> symbolsOf(DisplayUnitType::Enum unit) {
    // Starts with UST_NONE, as allowsSymbol accepts it for any unit, so the list is never empty.
    // The rest follow in catalog order.
    Arr<UnitSymbolType::Enum> symbols = {UST_NONE};
    for (const UnitSymbolTypeInfo& row : UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr())
        if (offersSymbol(unit, row)) symbols.appendOne(row.getUnitSymbolType());
    return symbols;
}

} // namespace

// The unit is stored before it is checked, which does no harm as a refusal leaves no object. The
// row check must come before rowOf is dereferenced, and setAccuracy_ needs m_displayUnits to be in
// place.
FormatOptions::FormatOptions(DisplayUnitType::Enum displayUnit)
    : m_displayUnits(displayUnit), m_bUseDefault(false) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    setAccuracy_(rowOf(displayUnit)->getDefaultRoundingValue());
}

FormatOptions::FormatOptions(DisplayUnitType::Enum displayUnit, double accuracy)
    : m_displayUnits(displayUnit), m_bUseDefault(false) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    CHECK_ARGUMENT(allowsAccuracy(displayUnit, accuracy), accuracy, Message::accuracy);
    // What is stored may differ slightly from the argument, since it is rounded to the unit's
    // step.
    setAccuracy_(accuracy);
}

FormatOptions::FormatOptions(DisplayUnitType::Enum displayUnit, UnitSymbolType::Enum unitSymbol)
    : m_displayUnits(displayUnit), m_unitSymbol(unitSymbol), m_bUseDefault(false) {
    CHECK_ENUM(displayUnit);
    // Both values are checked for a name before the unit is checked for a row, so an unnamed
    // symbol is reported ahead of a unit without one.
    CHECK_ENUM(unitSymbol);
    CHECK_DISPLAY_UNIT(displayUnit);
    CHECK_ARGUMENT(allowsSymbol(displayUnit, unitSymbol), unitSymbol, Message::symbol);
    setAccuracy_(rowOf(displayUnit)->getDefaultRoundingValue());
}

FormatOptions::FormatOptions(DisplayUnitType::Enum displayUnit, UnitSymbolType::Enum unitSymbol,
                             double accuracy)
    : m_displayUnits(displayUnit), m_unitSymbol(unitSymbol), m_bUseDefault(false) {
    CHECK_ENUM(displayUnit);
    CHECK_ENUM(unitSymbol);
    CHECK_DISPLAY_UNIT(displayUnit);
    // The symbol is judged before the accuracy: if both are wrong, the refusal is about the
    // symbol.
    CHECK_ARGUMENT(allowsSymbol(displayUnit, unitSymbol), unitSymbol, Message::symbol);
    CHECK_ARGUMENT(allowsAccuracy(displayUnit, accuracy), accuracy, Message::accuracy);
    setAccuracy_(accuracy);
}

bool FormatOptions::operator==(const FormatOptions& other) const {
    // Two formats that use the default are equal whatever their other fields hold, and one that
    // does never equals one that does not.
    if (m_bUseDefault || other.m_bUseDefault) return m_bUseDefault == other.m_bUseDefault;
    // Accuracies can be compared exactly because they were rounded to a step: in meters, 0.01 and
    // 0.010000000000000001 are stored as the same number.
    return m_accuracy == other.m_accuracy && m_displayUnits == other.m_displayUnits &&
           m_roundingMethod == other.m_roundingMethod && m_unitSymbol == other.m_unitSymbol &&
           m_bSuppressLeadingZeros == other.m_bSuppressLeadingZeros &&
           m_bSuppressSpaces == other.m_bSuppressSpaces &&
           m_bSuppressTrailingZeros == other.m_bSuppressTrailingZeros &&
           m_bUsePlusPrefix == other.m_bUsePlusPrefix && m_bUseGrouping == other.m_bUseGrouping;
}

// Must stay in line with operator==: equal formats need equal codes. So the default has one fixed
// code, and no field may enter here that the comparison ignores.
int FormatOptions::getHashCode() const {
    if (m_bUseDefault) return -1;
    using Bits = std::uint32_t;
    // The unit starts at bit 0, the rounding method at bit 8 and the symbol at bit 16: unit 2,
    // method 1 and symbol 3 give 0x030102. Larger values overlap, which can only cause collisions.
    const Bits codes = (((Bits(m_unitSymbol) << 8) ^ Bits(m_roundingMethod)) << 8) ^ Bits(m_displayUnits);
    // The switches take bits 27 to 31. The arithmetic is unsigned so that the shift into the top
    // bit is well defined.
    const Bits switches = Bits(m_bSuppressTrailingZeros) << 31 | Bits(m_bSuppressLeadingZeros) << 30 |
                          Bits(m_bSuppressSpaces) << 29 | Bits(m_bUsePlusPrefix) << 28 |
                          Bits(m_bUseGrouping) << 27;
    const auto accuracy = std::bit_cast<std::uint64_t>(m_accuracy);
    // Folds the accuracy's 64 bits into 32, so that both halves of the number count.
    return int(codes ^ switches ^ Bits(accuracy >> 32) ^ Bits(accuracy));
}

FormatOptions& FormatOptions::setUseDefault(bool useDefault) {
    // A real change replaces the whole object. Turning the default on discards every setting, and
    // turning it off starts from meters with their default accuracy. Setting the value it already
    // has keeps everything.
    if (useDefault != m_bUseDefault) *this = useDefault ? FormatOptions() : FormatOptions(DUT_METERS);
    return *this;
}

// Stores the accuracy as a multiple of the unit's step. It checks nothing itself, and it reads
// m_displayUnits, which must be up to date.
void FormatOptions::setAccuracy_(double accuracy) {
    const double step = accuracyStep(m_displayUnits);
    // Adding 0.5 before floor rounds to the nearest step, and the extra 1e-9 lifts a half that
    // came out slightly too small. In fractional inches 0.1 is 104857.6 steps, becomes 104858 and
    // is stored as about 0.10000038.
    const double nearest = std::floor(accuracy / step + 0.5 + 1e-9) * step;
    // An accuracy far below the step would round to 0, as 1e-12 does in feet and fractional
    // inches; the maximum makes it one step instead.
    m_accuracy = m_displayUnits == DUT_GENERAL ? generalAccuracy : std::max(step, nearest);
}

// Moves the format to another unit and repairs what depended on the old one. The caller must have
// checked the unit's row and that the default is not in use, since the queries below refuse in
// that state.
void FormatOptions::setDisplayUnits_(DisplayUnitType::Enum displayUnit) {
    // Setting the same unit again keeps the chosen symbol and accuracy.
    if (displayUnit == m_displayUnits) return;
    // Must come first: setAccuracy_ and the queries below judge by this field.
    m_displayUnits = displayUnit;
    // A symbol belongs to one unit, so the old one cannot be carried over.
    m_unitSymbol = UST_NONE;
    setAccuracy_(rowOf(displayUnit)->getDefaultRoundingValue());
    // A switch is cleared only if the new unit does not support it. Going from feet and fractional
    // inches to meters clears leading zeros and spaces. The rounding method and digit grouping
    // suit any unit and stay.
    if (!canSuppressLeadingZeros()) m_bSuppressLeadingZeros = false;
    if (!canSuppressSpaces()) m_bSuppressSpaces = false;
    if (!canSuppressTrailingZeros()) m_bSuppressTrailingZeros = false;
    if (!canUsePlusPrefix()) m_bUsePlusPrefix = false;
}

double FormatOptions::getAccuracy() const {
    // The getters refuse rather than return a field that has no effect while the default is in
    // use.
    CHECK_NOT_DEFAULT();
    return m_accuracy;
}

DisplayUnitType::Enum FormatOptions::getDisplayUnits() const {
    CHECK_NOT_DEFAULT();
    return m_displayUnits;
}

RoundingMethod::Enum FormatOptions::getRoundingMethod() const {
    CHECK_NOT_DEFAULT();
    return m_roundingMethod;
}

UnitSymbolType::Enum FormatOptions::getUnitSymbol() const {
    CHECK_NOT_DEFAULT();
    return m_unitSymbol;
}

bool FormatOptions::getSuppressLeadingZeros() const {
    CHECK_NOT_DEFAULT();
    return m_bSuppressLeadingZeros;
}

bool FormatOptions::getSuppressSpaces() const {
    CHECK_NOT_DEFAULT();
    return m_bSuppressSpaces;
}

bool FormatOptions::getSuppressTrailingZeros() const {
    CHECK_NOT_DEFAULT();
    return m_bSuppressTrailingZeros;
}

bool FormatOptions::getUsePlusPrefix() const {
    CHECK_NOT_DEFAULT();
    return m_bUsePlusPrefix;
}

bool FormatOptions::getUseDigitGrouping() const {
    CHECK_NOT_DEFAULT();
    return m_bUseGrouping;
}

bool FormatOptions::isRoundingMethodNearest() const {
    CHECK_NOT_DEFAULT();
    return m_roundingMethod == RoundingMethod::Nearest;
}

FormatOptions& FormatOptions::setAccuracy(double accuracy) {
    CHECK_NOT_DEFAULT();
    // Judged by the unit now held, so set the unit first; a later change of unit replaces the
    // accuracy by that unit's default.
    CHECK_ARGUMENT(isValidAccuracy(accuracy), accuracy, Message::ownAccuracy);
    setAccuracy_(accuracy);
    return *this;
}

// Repeats setAccuracy without the returned reference. The two bodies, like those of the other
// pairs below, must be changed together.
void FormatOptions::setAccuracyNonFluent(double accuracy) {
    CHECK_NOT_DEFAULT();
    CHECK_ARGUMENT(isValidAccuracy(accuracy), accuracy, Message::ownAccuracy);
    setAccuracy_(accuracy);
}

FormatOptions& FormatOptions::setDisplayUnits(DisplayUnitType::Enum displayUnit) {
    // A value without a name is refused even while the default is in use, because this check comes
    // before the one of the state.
    CHECK_ENUM(displayUnit);
    CHECK_NOT_DEFAULT();
    CHECK_DISPLAY_UNIT(displayUnit);
    setDisplayUnits_(displayUnit);
    return *this;
}

void FormatOptions::setDisplayUnitsNonFluent(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_NOT_DEFAULT();
    CHECK_DISPLAY_UNIT(displayUnit);
    setDisplayUnits_(displayUnit);
}

FormatOptions& FormatOptions::setRoundingMethod(RoundingMethod::Enum roundingMethod) {
    CHECK_ENUM(roundingMethod);
    CHECK_NOT_DEFAULT();
    m_roundingMethod = roundingMethod;
    return *this;
}

void FormatOptions::setRoundingMethodNonFluent(RoundingMethod::Enum roundingMethod) {
    CHECK_ENUM(roundingMethod);
    CHECK_NOT_DEFAULT();
    m_roundingMethod = roundingMethod;
}

FormatOptions& FormatOptions::setUnitSymbol(UnitSymbolType::Enum unitSymbol) {
    CHECK_ENUM(unitSymbol);
    CHECK_NOT_DEFAULT();
    // The same symbol may be valid for one unit and refused for another, so the unit has to be set
    // before the symbol.
    CHECK_ARGUMENT(isValidUnitSymbol(unitSymbol), unitSymbol, Message::ownSymbol);
    m_unitSymbol = unitSymbol;
    return *this;
}

void FormatOptions::setUnitSymbolNonFluent(UnitSymbolType::Enum unitSymbol) {
    CHECK_ENUM(unitSymbol);
    CHECK_NOT_DEFAULT();
    CHECK_ARGUMENT(isValidUnitSymbol(unitSymbol), unitSymbol, Message::ownSymbol);
    m_unitSymbol = unitSymbol;
}

FormatOptions& FormatOptions::setSuppressLeadingZeros(bool suppress) {
    CHECK_NOT_DEFAULT();
    // A refusal here is about the state, not the argument: the same call can succeed once another
    // unit is set.
    CHECK_STATE(validateSetSuppressLeadingZeros(suppress), Message::leadingZeros);
    m_bSuppressLeadingZeros = suppress;
    return *this;
}

void FormatOptions::setSuppressLeadingZerosNonFluent(bool suppress) {
    CHECK_NOT_DEFAULT();
    CHECK_STATE(validateSetSuppressLeadingZeros(suppress), Message::leadingZeros);
    m_bSuppressLeadingZeros = suppress;
}

FormatOptions& FormatOptions::setSuppressSpaces(bool suppress) {
    CHECK_NOT_DEFAULT();
    CHECK_STATE(validateSetSuppressSpaces(suppress), Message::spaces);
    m_bSuppressSpaces = suppress;
    return *this;
}

void FormatOptions::setSuppressSpacesNonFluent(bool suppress) {
    CHECK_NOT_DEFAULT();
    CHECK_STATE(validateSetSuppressSpaces(suppress), Message::spaces);
    m_bSuppressSpaces = suppress;
}

FormatOptions& FormatOptions::setSuppressTrailingZeros(bool suppress) {
    CHECK_NOT_DEFAULT();
    CHECK_STATE(validateSetSuppressTrailingZeros(suppress), Message::trailingZeros);
    m_bSuppressTrailingZeros = suppress;
    return *this;
}

void FormatOptions::setSuppressTrailingZerosNonFluent(bool suppress) {
    CHECK_NOT_DEFAULT();
    CHECK_STATE(validateSetSuppressTrailingZeros(suppress), Message::trailingZeros);
    m_bSuppressTrailingZeros = suppress;
}

FormatOptions& FormatOptions::setUsePlusPrefix(bool use) {
    CHECK_NOT_DEFAULT();
    CHECK_STATE(validateSetUsePlusPrefix(use), Message::plusPrefix);
    m_bUsePlusPrefix = use;
    return *this;
}

void FormatOptions::setUsePlusPrefixNonFluent(bool use) {
    CHECK_NOT_DEFAULT();
    CHECK_STATE(validateSetUsePlusPrefix(use), Message::plusPrefix);
    m_bUsePlusPrefix = use;
}

FormatOptions& FormatOptions::setUseDigitGrouping(bool use) {
    CHECK_NOT_DEFAULT();
    // Needs no check against the unit, and setDisplayUnits_ leaves it alone.
    m_bUseGrouping = use;
    return *this;
}

void FormatOptions::setUseDigitGroupingNonFluent(bool use) {
    CHECK_NOT_DEFAULT();
    m_bUseGrouping = use;
}

// Sets the field alone: it works while the default is in use, accepts a named unit without a row,
// and leaves symbol, accuracy and switches as they are.
void FormatOptions::setDisplayUnitsInternal(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    m_displayUnits = displayUnit;
}

void FormatOptions::setRoundingMethodInternal(RoundingMethod::Enum roundingMethod) {
    CHECK_ENUM(roundingMethod);
    m_roundingMethod = roundingMethod;
}

void FormatOptions::setUnitSymbolInternal(UnitSymbolType::Enum unitSymbol) {
    CHECK_ENUM(unitSymbol);
    // Not compared with the unit, so the internal setters can be called in any order.
    m_unitSymbol = unitSymbol;
}

// The static queries take a unit from the caller and so check its name and row. The member
// versions check only the state and answer false for a held unit without a row.
bool FormatOptions::canHaveUnitSymbol(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    return hasSymbols(displayUnit);
}

bool FormatOptions::canHaveUnitSymbol() const {
    CHECK_NOT_DEFAULT();
    return hasSymbols(m_displayUnits);
}

bool FormatOptions::canSuppressLeadingZeros(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    return showsFeetAndInches(displayUnit);
}

bool FormatOptions::canSuppressLeadingZeros() const {
    CHECK_NOT_DEFAULT();
    return showsFeetAndInches(m_displayUnits);
}

bool FormatOptions::canSuppressSpaces(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    // The same rule as for leading zeros: both depend on the notation in feet and inches.
    return showsFeetAndInches(displayUnit);
}

bool FormatOptions::canSuppressSpaces() const {
    CHECK_NOT_DEFAULT();
    return showsFeetAndInches(m_displayUnits);
}

bool FormatOptions::canSuppressTrailingZeros(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    return showsDecimals(displayUnit);
}

bool FormatOptions::canSuppressTrailingZeros() const {
    CHECK_NOT_DEFAULT();
    return showsDecimals(m_displayUnits);
}

bool FormatOptions::canUsePlusPrefix(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    // Depends on the dimension rather than the notation, so fractional inches and decimal lengths
    // qualify alike.
    return isLength(displayUnit);
}

bool FormatOptions::canUsePlusPrefix() const {
    CHECK_NOT_DEFAULT();
    return isLength(m_displayUnits);
}

bool FormatOptions::isValidAccuracy(DisplayUnitType::Enum displayUnit, double accuracy) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    return allowsAccuracy(displayUnit, accuracy);
}

bool FormatOptions::isValidAccuracy(double accuracy) const {
    CHECK_NOT_DEFAULT();
    // The same test that setAccuracy makes, so a caller can ask first and avoid a refusal.
    return allowsAccuracy(m_displayUnits, accuracy);
}

bool FormatOptions::isValidUnitSymbol(DisplayUnitType::Enum displayUnit, UnitSymbolType::Enum unitSymbol) {
    CHECK_ENUM(displayUnit);
    CHECK_ENUM(unitSymbol);
    CHECK_DISPLAY_UNIT(displayUnit);
    return allowsSymbol(displayUnit, unitSymbol);
}

bool FormatOptions::isValidUnitSymbol(UnitSymbolType::Enum unitSymbol) const {
    CHECK_ENUM(unitSymbol);
    CHECK_NOT_DEFAULT();
    return allowsSymbol(m_displayUnits, unitSymbol);
}

Arr<UnitSymbolType::Enum> FormatOptions::getValidUnitSymbols(DisplayUnitType::Enum displayUnit) {
    CHECK_ENUM(displayUnit);
    CHECK_DISPLAY_UNIT(displayUnit);
    return symbolsOf(displayUnit);
}

Arr<UnitSymbolType::Enum> FormatOptions::getValidUnitSymbols() const {
    CHECK_NOT_DEFAULT();
    // Each returned symbol passes isValidUnitSymbol, as both rest on offersSymbol.
    return symbolsOf(m_displayUnits);
}

bool FormatOptions::isValidForUnitType(UnitType::Enum unitType) const {
    CHECK_ENUM(unitType);
    // The type is checked before the default is considered, so an invalid one is refused for any
    // format.
    const UnitTypeInfo& type = CHECK_UNIT_TYPE(unitType);
    const DisplayUnitTypeInfo* const unit = rowOf(m_displayUnits);
    // Unlike the other queries, this one answers while the default is in use, and the answer is
    // then true. Otherwise the held unit needs a row, and the type must allow it.
    return m_bUseDefault || (unit && type.allows(*unit));
}
