// The catalog of unit symbols, and the record that describes one: its text and how it is written. The catalog
// is filled on first use, which loads the texts; it may be read from any thread, and lasts as long as the
// process. Operations that take an enumeration value throw ArgumentOutOfRangeException if it has no name.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Units/UnitEnums.h"

class UnitSymbolTypeInfo {
public:
    static const Arr<UnitSymbolTypeInfo>& getUnitSymbolTypeInfoArr();
    // Returns null for UST_NONE.
    static const UnitSymbolTypeInfo* getUnitSymbolTypeInfo(UnitSymbolType::Enum unitSymbolType);
    // For values from a file: returns null for a value without a name, too.
    static const UnitSymbolTypeInfo* getUnitSymbolTypeInfo_(UnitSymbolType::Enum unitSymbolType);

    UnitSymbolTypeInfo() = default;
    explicit UnitSymbolTypeInfo(UnitSymbolType::Enum unitSymbolType);
    Owner<UnitSymbolTypeInfo> copy() const { return makeOwner<UnitSymbolTypeInfo>(*this); }

    DisplayUnitType::Enum getDisplayUnitType() const { return m_displayUnitType; }
    UnitSymbolTypeInfo& setDisplayUnitType(DisplayUnitType::Enum displayUnitType);
    UnitSymbolType::Enum getUnitSymbolType() const { return m_unitSymbolType; }
    UnitSymbolTypeInfo& setUnitSymbolType(UnitSymbolType::Enum unitSymbolType);

    AString getSymbolName() const { return m_symbolName; }
    ResourceId getNameResId() const { return m_name; }
    // Both set the symbol's text, and derive a database string if there is none yet: "{IDS_UST_M-10166}" from
    // a resource, "X_Y" from the text "x y". A resource without a text is reported as a warning.
    UnitSymbolTypeInfo& setResId(const ResourceId& name);
    UnitSymbolTypeInfo& setResId(const AString& text);
    AString getDatabaseString() const { return m_databaseString; }
    UnitSymbolTypeInfo& setDatabaseString(const AString& databaseString);

    // Whether a space separates number and symbol, and whether the symbol comes first.
    bool getSymbolNeedsSpace() const { return m_symbolNeedsSpace; }
    UnitSymbolTypeInfo& setSymbolNeedsSpace(bool symbolNeedsSpace);
    bool getIsPrefix() const { return m_isPrefix; }
    UnitSymbolTypeInfo& setIsPrefix(bool isPrefix);
    // A symbol that format options may not choose is accepted in input only.
    bool getAllowInFormatOptions() const { return m_allowInFormatOptions; }
    UnitSymbolTypeInfo& setAllowInFormatOptions(bool allowInFormatOptions);
    bool getAllowInFormulas() const { return m_allowInFormulas; }
    UnitSymbolTypeInfo& setAllowInFormulas(bool allowInFormulas);

private:
    DisplayUnitType::Enum m_displayUnitType = DisplayUnitType::DUT_DECIMAL_FEET;
    UnitSymbolType::Enum m_unitSymbolType = UnitSymbolType::UST_NONE;
    AString m_symbolName;
    bool m_symbolNeedsSpace = true;
    bool m_allowInFormatOptions = true;
    bool m_allowInFormulas = true;
    bool m_isPrefix = false;
    ResourceId m_name;
    AString m_databaseString;
};
