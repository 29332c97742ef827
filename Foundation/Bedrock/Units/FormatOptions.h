// How values of one kind are shown: display unit, rounding, symbol, and five switches for the text. The
// application makes that text.
//
//     FormatOptions format(DisplayUnitType::DUT_METERS, UnitSymbolType::UST_M, 0.01);
//     format.setSuppressTrailingZeros(true).setUseDigitGrouping(true);
//
// A default format has no settings of its own and stands for the document's format. It refuses to read, test
// or change a setting with InvalidOperationException.
//
// An enumeration value without a name throws ArgumentOutOfRangeException; a display unit or unit type without
// a catalog row, and an accuracy or symbol that does not suit the unit, throw ArgumentException. A refused
// call changes nothing.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Units/UnitEnums.h"

class FormatOptions {
public:
    BEDROCK_PERSISTENT_VALUE(FormatOptions)

    constexpr FormatOptions() = default; // a default format
    // Without an accuracy, the unit's default rounding value applies.
    explicit FormatOptions(DisplayUnitType::Enum displayUnit);
    FormatOptions(DisplayUnitType::Enum displayUnit, double accuracy);
    FormatOptions(DisplayUnitType::Enum displayUnit, UnitSymbolType::Enum unitSymbol);
    FormatOptions(DisplayUnitType::Enum displayUnit, UnitSymbolType::Enum unitSymbol, double accuracy);
    Owner<FormatOptions> copy() const { return makeOwner<FormatOptions>(*this); }

    // Returns `second`, unless it is a default format.
    static FormatOptions compose(const FormatOptions& first, const FormatOptions& second) {
        return second.m_bUseDefault ? first : second;
    }

    // All default formats are equal.
    bool operator==(const FormatOptions& other) const;
    int getHashCode() const;

    bool getUseDefault() const { return m_bUseDefault; }
    bool isNotDefault() const { return !m_bUseDefault; }
    // A change resets all settings: to those of a default format, or to plain meters.
    FormatOptions& setUseDefault(bool useDefault);

    double getAccuracy() const;
    DisplayUnitType::Enum getDisplayUnits() const;
    RoundingMethod::Enum getRoundingMethod() const;
    UnitSymbolType::Enum getUnitSymbol() const;
    bool getSuppressLeadingZeros() const;
    bool getSuppressSpaces() const;
    bool getSuppressTrailingZeros() const;
    bool getUsePlusPrefix() const;
    bool getUseDigitGrouping() const;
    bool isRoundingMethodNearest() const;

    // The accuracy is the rounding increment, in the display unit. It is stored as a multiple of a fine step,
    // so what is read back may differ in the last digits.
    FormatOptions& setAccuracy(double accuracy);
    // Another unit resets the accuracy and the symbol, and clears the switches that it does not support.
    FormatOptions& setDisplayUnits(DisplayUnitType::Enum displayUnit);
    FormatOptions& setRoundingMethod(RoundingMethod::Enum roundingMethod);
    FormatOptions& setUnitSymbol(UnitSymbolType::Enum unitSymbol);
    // Turning on a switch that the unit does not support throws InvalidOperationException.
    FormatOptions& setSuppressLeadingZeros(bool suppress);
    FormatOptions& setSuppressSpaces(bool suppress);
    FormatOptions& setSuppressTrailingZeros(bool suppress);
    FormatOptions& setUsePlusPrefix(bool use);
    FormatOptions& setUseDigitGrouping(bool use);

    // The same setters without a result.
    void setAccuracyNonFluent(double accuracy);
    void setDisplayUnitsNonFluent(DisplayUnitType::Enum displayUnit);
    void setRoundingMethodNonFluent(RoundingMethod::Enum roundingMethod);
    void setUnitSymbolNonFluent(UnitSymbolType::Enum unitSymbol);
    void setSuppressLeadingZerosNonFluent(bool suppress);
    void setSuppressSpacesNonFluent(bool suppress);
    void setSuppressTrailingZerosNonFluent(bool suppress);
    void setUsePlusPrefixNonFluent(bool use);
    void setUseDigitGroupingNonFluent(bool use);
    void setUseDefaultNonFluent(bool useDefault) { setUseDefault(useDefault); }

    // What a display unit supports. The forms without a unit apply to this format's.
    static bool canHaveUnitSymbol(DisplayUnitType::Enum displayUnit);
    bool canHaveUnitSymbol() const;
    static bool canSuppressLeadingZeros(DisplayUnitType::Enum displayUnit);
    bool canSuppressLeadingZeros() const;
    static bool canSuppressSpaces(DisplayUnitType::Enum displayUnit);
    bool canSuppressSpaces() const;
    static bool canSuppressTrailingZeros(DisplayUnitType::Enum displayUnit);
    bool canSuppressTrailingZeros() const;
    static bool canUsePlusPrefix(DisplayUnitType::Enum displayUnit);
    bool canUsePlusPrefix() const;
    static bool isValidAccuracy(DisplayUnitType::Enum displayUnit, double accuracy);
    bool isValidAccuracy(double accuracy) const;
    static bool isValidUnitSymbol(DisplayUnitType::Enum displayUnit, UnitSymbolType::Enum unitSymbol);
    bool isValidUnitSymbol(UnitSymbolType::Enum unitSymbol) const;
    // UST_NONE comes first, then the symbols in catalog order.
    static Arr<UnitSymbolType::Enum> getValidUnitSymbols(DisplayUnitType::Enum displayUnit);
    Arr<UnitSymbolType::Enum> getValidUnitSymbols() const;
    // A default format suits every unit type.
    bool isValidForUnitType(UnitType::Enum unitType) const;

    // The one-line text in which a journal records a format.
    AString toJournalString() const;
    // Returns false, with this format unchanged, for a malformed text or settings that do not suit each
    // other.
    bool fromJournalString(const AString& text);

    // Raw access, also to a default format. The setters refuse only a value without a name, and change only
    // their field.
    double getAccuracyInternal() const { return m_accuracy; }
    DisplayUnitType::Enum getDisplayUnitsInternal() const { return m_displayUnits; }
    RoundingMethod::Enum getRoundingMethodInternal() const { return m_roundingMethod; }
    UnitSymbolType::Enum getUnitSymbolInternal() const { return m_unitSymbol; }
    bool getSuppressLeadingZerosInternal() const { return m_bSuppressLeadingZeros; }
    bool getSuppressSpacesInternal() const { return m_bSuppressSpaces; }
    bool getSuppressTrailingZerosInternal() const { return m_bSuppressTrailingZeros; }
    bool getUsePlusPrefixInternal() const { return m_bUsePlusPrefix; }
    bool getUseDigitGroupingInternal() const { return m_bUseGrouping; }
    bool getUseDefaultInternal() const { return m_bUseDefault; }
    void setAccuracyInternal(double accuracy) { m_accuracy = accuracy; }
    void setDisplayUnitsInternal(DisplayUnitType::Enum displayUnit);
    void setRoundingMethodInternal(RoundingMethod::Enum roundingMethod);
    void setUnitSymbolInternal(UnitSymbolType::Enum unitSymbol);
    void setSuppressLeadingZerosInternal(bool suppress) { m_bSuppressLeadingZeros = suppress; }
    void setSuppressSpacesInternal(bool suppress) { m_bSuppressSpaces = suppress; }
    void setSuppressTrailingZerosInternal(bool suppress) { m_bSuppressTrailingZeros = suppress; }
    void setUsePlusPrefixInternal(bool use) { m_bUsePlusPrefix = use; }
    void setUseDigitGroupingInternal(bool use) { m_bUseGrouping = use; }
    void setUseDefaultInternal(bool useDefault) { m_bUseDefault = useDefault; }

    // Class upgrade: drops what older files kept in the unused fields of a default format.
    void upgradeNormalizeDefaultFormatOptions();

private:
    friend class AUnits; // its upgrades carry over display units that have no name

    // These check nothing.
    void setAccuracy_(double accuracy);
    void setDisplayUnits_(DisplayUnitType::Enum displayUnit);
    bool validateSetSuppressLeadingZeros(bool value) const { return !value || canSuppressLeadingZeros(); }
    bool validateSetSuppressSpaces(bool value) const { return !value || canSuppressSpaces(); }
    bool validateSetSuppressTrailingZeros(bool value) const { return !value || canSuppressTrailingZeros(); }
    bool validateSetUsePlusPrefix(bool value) const { return !value || canUsePlusPrefix(); }

    double m_accuracy = 1;
    DisplayUnitType::Enum m_displayUnits = DisplayUnitType::DUT_METERS;
    RoundingMethod::Enum m_roundingMethod = RoundingMethod::Nearest;
    UnitSymbolType::Enum m_unitSymbol = UnitSymbolType::UST_NONE;
    bool m_bSuppressLeadingZeros = false;
    bool m_bSuppressSpaces = false;
    bool m_bSuppressTrailingZeros = false;
    bool m_bUseDefault = true;
    bool m_bUseGrouping = false;
    bool m_bUsePlusPrefix = false;
};
static_assert(sizeof(FormatOptions) == 32 && alignof(FormatOptions) == 8);
