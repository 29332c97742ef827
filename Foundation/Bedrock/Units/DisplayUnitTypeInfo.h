// The catalog of display units, and the record that describes one. The catalog is filled on first use, may be
// read from any thread, and lasts as long as the process. Operations that take an enumeration value throw
// ArgumentOutOfRangeException if it has no name, except for the lookup.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Units/UnitDimension.h"
#include "Bedrock/Units/UnitEnums.h"

class DisplayUnitTypeInfo {
public:
    static const Arr<DisplayUnitTypeInfo>& getDisplayUnitTypeInfoArr();
    // Returns null for any value without a row.
    static const DisplayUnitTypeInfo* getDisplayUnitTypeInfo(DisplayUnitType::Enum displayUnitType);

    DisplayUnitTypeInfo() = default;
    explicit DisplayUnitTypeInfo(DisplayUnitType::Enum displayUnitType);
    Owner<DisplayUnitTypeInfo> copy() const { return makeOwner<DisplayUnitTypeInfo>(*this); }

    DisplayUnitType::Enum getDisplayUnitType() const { return m_displayUnitType; }
    DisplayUnitTypeInfo& setDisplayUnitType(DisplayUnitType::Enum displayUnitType);
    UnitSystem::Enum getUnitSystem() const { return m_unitSystem; }
    DisplayUnitTypeInfo& setUnitSystem(UnitSystem::Enum unitSystem);
    bool getIsUnitSystemSet() const { return m_isUnitSystemSet; }
    ResourceId getNameResId() const { return m_name; }
    DisplayUnitTypeInfo& setNameResId(const ResourceId& nameResId);
    // The unit's key in type catalogs; the same in every language.
    AString getDatabaseString() const { return m_databaseString; }
    DisplayUnitTypeInfo& setDatabaseString(const AString& databaseString);
    const UnitDimension& getUnitDimension() const { return m_dimension; }
    DisplayUnitTypeInfo& setUnitDimension(const UnitDimension& unitDimension);

    // A value in this unit is (value + offset) * factor in the coherent metric unit of its dimension.
    double getConversionFactor() const { return m_conversionFactor; }
    DisplayUnitTypeInfo& setConversionFactor(double conversionFactor);
    double getConversionOffset() const { return m_conversionOffset; }
    DisplayUnitTypeInfo& setConversionOffset(double conversionOffset);

    bool getHasSymbol() const { return m_hasSymbol; }
    DisplayUnitTypeInfo& setHasSymbol(bool hasSymbol);
    // A few standard symbols are for input only, and FormatOptions refuses them.
    UnitSymbolType::Enum getStandardUnitSymbol() const { return m_standardUnitSymbol; }
    DisplayUnitTypeInfo& setStandardUnitSymbol(UnitSymbolType::Enum standardUnitSymbol);

    // Accuracies and rounding increments count in this unit. No allowed values: any increment may be offered.
    double getMaxAccuracy() const { return m_maxAccuracy; }
    DisplayUnitTypeInfo& setMaxAccuracy(double maxAccuracy);
    const Arr<double>& getAllowedRoundingValues() const { return m_allowedRoundingValues; }
    DisplayUnitTypeInfo& addAllowedRoundingValue(double value);
    double getDefaultRoundingValue() const { return m_defaultRoundingValue; }
    DisplayUnitTypeInfo& setDefaultRoundingValue(double defaultRoundingValue);

private:
    DisplayUnitType::Enum m_displayUnitType = DisplayUnitType::DUT_DECIMAL_FEET;
    UnitSystem::Enum m_unitSystem = UnitSystem::Imperial;
    bool m_isUnitSystemSet = false;
    ResourceId m_name;
    AString m_databaseString;
    UnitDimension m_dimension;
    double m_conversionFactor = 1;
    double m_conversionOffset = 0;
    double m_maxAccuracy = 1;
    bool m_hasSymbol = true;
    UnitSymbolType::Enum m_standardUnitSymbol = UnitSymbolType::UST_NONE;
    Arr<double> m_allowedRoundingValues;
    double m_defaultRoundingValue = 1;
};
