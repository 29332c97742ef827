// The units of one document: a format for each unit type, the style in which numbers are written, and the
// system of its universal units, those in which it stores values. Universal units are the coherent metric
// units, except that the imperial system counts every power of length in feet.
//
//     AUnits units(UnitSystem::Metric);
//     units.setFormatOptions(UnitType::UT_Length, FormatOptions(DisplayUnitType::DUT_METERS, 0.001));
//     const double meters = units.getDisplayUnits(storedLength, units.getDisplayUnitType());
//
// An enumeration value without a name throws ArgumentOutOfRangeException, and one that needs a catalog row
// and has none ArgumentException. An operation that needs a format that the document lacks throws
// InvalidOperationException. An object is used by one thread at a time; the static operations are
// thread-safe.
#pragma once

#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Units/FormatOptions.h"
#include "Bedrock/Units/UnitDimension.h"

#include <atomic>

// Selects the constructor that makes no formats.
class ConstructEmptyUnits {};

class AUnits : public AObject {
public:
    BEDROCK_PERSISTENT(AUnits, AObject)

    // The default formats of that system, or the metric ones. The universal units are imperial either way.
    AUnits();
    explicit AUnits(UnitSystem::Enum unitSystem);
    explicit AUnits(ConstructEmptyUnits) {}
    AUnits(const AUnits& other) : AObject(other) { assign(other); }
    AUnits& operator=(const AUnits& other) { return assign(other); }
    AUnits& assign(const AUnits& other);
    Owner<AUnits> copy() const { return Owner<AUnits>(copyVirtual()); }
    // The caller owns the result.
    virtual AUnits* copyVirtual() const { return new AUnits(*this); }
    bool operator==(const AUnits& other) const;

    // Both return null if the document has no format for the unit type. The format belongs to this object.
    const FormatOptions* getFormatOptions(UnitType::Enum unitType) const;
    const FormatOptions* getFormatOptionsInternal(UnitType::Enum unitType) const;
    FormatOptions getFormatOptionsForAPI(UnitType::Enum unitType) const;
    // Sets a format as a user does: the formats of sheet lengths, force scales and temperature differences
    // follow those of lengths, forces and temperatures. Throws ArgumentException unless the unit type is
    // modifiable, and `options` is no default format, has a display unit that the unit type allows, and
    // rounds to the nearest.
    void setFormatOptions(UnitType::Enum unitType, const FormatOptions& options);
    // Replaces one format by any other. Warns and changes nothing if the document has none for the unit type.
    void setFormatOptionsInternal(UnitType::Enum unitType, const FormatOptions& options);
    static bool isModifiableUnitType(UnitType::Enum unitType);
    static Arr<UnitType::Enum> getModifiableUnitTypes();

    // The unit in which lengths are shown, and its system.
    DisplayUnitType::Enum getDisplayUnitType() const;
    UnitSystem::Enum getDisplayUnitSystem() const;
    UnitSystem::Enum getUniversalUnitSystem() const { return m_universalUnitSystem; }
    void setUniversalUnitSystem(UnitSystem::Enum underlyingUnitSystem);

    DecimalSymbol::Enum getDecimalSymbol() const { return m_decimalSymbol; }
    void setDecimalSymbol(DecimalSymbol::Enum decimalSymbol);
    DigitGroupingSymbol::Enum getDigitGroupingSymbol() const { return m_digitGroupingSymbol; }
    void setDigitGroupingSymbol(DigitGroupingSymbol::Enum digitGroupingSymbol);
    DigitGroupingAmount::Enum getDigitGroupingAmount() const { return m_digitGroupingAmount; }
    void setDigitGroupingAmount(DigitGroupingAmount::Enum digitGroupingAmount);

    // Conversions between a display unit and this document's universal units.
    double getDisplayUnits(double universalValue, DisplayUnitType::Enum newDisplayType) const;
    double getUniversalUnits(DisplayUnitType::Enum knownDisplayType, double value) const;
    // These convert one of two values: the one whose system the document uses for lengths, or for the unit
    // type.
    double getUniversalUnits(double feet, double meters) const;
    double getUniversalUnits(UnitType::Enum unitType, DisplayUnitType::Enum displayImperialType,
                             double imperialValue, DisplayUnitType::Enum displayMetricType,
                             double metricValue) const;

    // Conversions without a document. Units of different dimensions throw ArgumentsInconsistentException.
    static double convertDisplayUnits(DisplayUnitType::Enum inType, double value,
                                      DisplayUnitType::Enum outType);
    static double convertUniversalUnits(UnitDimension dimension, UnitSystem::Enum inSystem, double value,
                                        UnitSystem::Enum outSystem);
    static double getDisplayUnits(UnitSystem::Enum universalUnitSystem, double universalValue,
                                  DisplayUnitType::Enum displayUnits);
    static double getUniversalUnits(DisplayUnitType::Enum displayUnits, double value,
                                    UnitSystem::Enum universalUnitSystem);

    static UnitSystem::Enum getUnitSystem(DisplayUnitType::Enum type);
    static UnitDimension getUnitDimension(DisplayUnitType::Enum displayUnits);
    static UnitDimension getUnitDimension(UnitType::Enum unitType);
    // Returns false, leaving `unitType` alone, if no unit type has the dimension. `unitType` may be null.
    static bool getDefaultUnitTypeForUnitDimension(const UnitDimension& dimension, UnitType::Enum* unitType);
    // Imperial only for an American user of a language that prefers it. The result holds until the language
    // changes.
    static UnitSystem::Enum getUnitSystemForLocale();

    // Class upgrades: each repairs what some earlier release stored. The archive runs them.
    void upgradeFixNumberUnits();
    void upgradeFixLinearMomentScaleUnits();
    void upgradeFixBranchDevelopmentCorruption();
    void upgradeInitializeFormatOptionsForTemperatureDifference();
    void upgradeFixTemperatureWatts();

private:
    struct Upgrades; // of older versions
    class StoredFormats;

    OwnerArr<FormatOptions>& formats() const;
    void makeAwaitedFormats() const;
    FormatOptions* find(UnitType::Enum unitType) const;
    DisplayUnitType::Enum displayUnitOf(UnitType::Enum unitType) const;
    // Adding a format that exists, or removing one that does not, warns and changes nothing.
    void addFormatOptions(UnitType::Enum unitType);
    void removeFormatOptions(UnitType::Enum unitType);
    // Adds the default formats of all unit types to a new object.
    void initializeFormatOptions(UnitSystem::Enum unitSystem);
    void initializeFormatOptions(UnitSystem::Enum unitSystem, UnitType::Enum unitType);
    void resetFormatOptions(UnitSystem::Enum unitSystem, UnitType::Enum unitType);
    // Gives the temperature difference that belongs to a temperature the matching format. Ignores other unit
    // types.
    void updateTemperatureDifference(UnitType::Enum temperature, const FormatOptions& options);

    // Indexed by unit type; a slot may be null. To be read through `formats`.
    mutable OwnerArr<FormatOptions> m_formatOptionsArr;
    UnitSystem::Enum m_universalUnitSystem = UnitSystem::Imperial;
    DecimalSymbol::Enum m_decimalSymbol = DecimalSymbol::Dot;
    DigitGroupingSymbol::Enum m_digitGroupingSymbol = DigitGroupingSymbol::Comma;
    DigitGroupingAmount::Enum m_digitGroupingAmount = DigitGroupingAmount::Three;
    // The default formats are many, and are made when they are first needed: a few bytes of a model can stand
    // for thousands of units.
    UnitSystem::Enum m_awaitedSystem = UnitSystem::Metric;
    mutable std::atomic<bool> m_awaitsFormats = false;
};
