// The catalog of unit types, and the record that describes one kind of quantity: its dimension, the display
// units that may show it, and its default formats. The catalog is filled on first use, may be read from any
// thread, and lasts as long as the process. Operations that take an enumeration value throw
// ArgumentOutOfRangeException if it has no name.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Units/FormatOptions.h"
#include "Bedrock/Units/UnitDimension.h"

class DisplayUnitTypeInfo;

// The bits of a unit type's disciplines.
struct UnitDiscipline {
    enum Bit : int {
        Architectural = 1,
        Structural = 2,
        Mechanical = 4,
        Electrical = 8,
        Piping = 16,
        EveryProduct = 32,
        All = 63
    };
};

class UnitTypeInfo {
public:
    static const Arr<UnitTypeInfo>& getUnitTypeInfoArr();
    // Returns null for UT_Undefined and UT_Custom.
    static const UnitTypeInfo* getUnitTypeInfo(UnitType::Enum unitType);
    // For values from a file: returns null for a value without a name, too.
    static const UnitTypeInfo* getUnitTypeInfo_(UnitType::Enum unitType);
    // Returns the first of `types` that is the default for the dimension, or null.
    static const UnitTypeInfo* findDefault(const Arr<UnitTypeInfo>& types, const UnitDimension& dimension);
    // Returns whether the running product offers a unit type with these `UnitDiscipline` bits.
    static bool getIsDisciplineEnabled(int disciplines);

    UnitTypeInfo() = default;
    explicit UnitTypeInfo(UnitType::Enum unitType);
    Owner<UnitTypeInfo> copy() const { return makeOwner<UnitTypeInfo>(*this); }

    UnitType::Enum getUnitType() const { return m_unitType; }
    UnitTypeInfo& setUnitType(UnitType::Enum unitType);
    UnitGroup::Enum getUnitGroup() const { return m_unitGroup; }
    UnitTypeInfo& setUnitGroup(UnitGroup::Enum unitGroup);
    ResourceId getNameResId() const { return m_name; }
    UnitTypeInfo& setNameResId(const ResourceId& nameResId);
    // The unit type's key in type catalogs; the same in every language.
    AString getDatabaseString() const { return m_databaseString; }
    UnitTypeInfo& setDatabaseString(const AString& databaseString);
    int getUnitDisciplines() const { return m_disciplines; }
    UnitTypeInfo& setUnitDisciplines(int unitDisciplines);

    UnitDimension getUnitDimension() const { return m_dimension; }
    UnitTypeInfo& setUnitDimension(const UnitDimension& unitDimension);
    // Each dimension has one unit type that is chosen when only the dimension is known.
    bool getIsDefaultForUnitDimension() const { return m_isDefaultForUnitDimension; }
    UnitTypeInfo& setIsDefaultForUnitDimension(bool isDefaultForUnitDimension);

    bool getAllowInUserParams() const { return m_allowInUserParams; }
    UnitTypeInfo& setAllowInUserParams(bool allowInUserParams);
    // Whether users may change a document's format for this unit type.
    bool getHasProjectFormatOptions() const { return m_hasProjectFormatOptions; }
    UnitTypeInfo& setHasProjectFormatOptions(bool hasProjectFormatOptions);
    // The format with which a new document of that system starts.
    const FormatOptions& getFormatOptions(UnitSystem::Enum unitSystem) const;

    // An empty set allows every display unit of the dimension.
    const vmk::Set<DisplayUnitType::Enum>& getAllowedDisplayUnitTypes() const {
        return m_allowedDisplayUnitTypes;
    }
    UnitTypeInfo& addAllowedDisplayUnitType(DisplayUnitType::Enum displayUnitType);
    // Returns whether the unit has this dimension and the set allows it.
    bool allows(const DisplayUnitTypeInfo& displayUnit) const;

private:
    static Arr<UnitTypeInfo> makeRecords();
    static const auto& catalog();
    UnitTypeInfo& setFormatOptions(UnitSystem::Enum unitSystem, const FormatOptions& options);

    UnitType::Enum m_unitType = UnitType::UT_Number;
    UnitGroup::Enum m_unitGroup = UnitGroup::Common;
    bool m_allowInUserParams = true;
    bool m_hasProjectFormatOptions = true;
    ResourceId m_name;
    AString m_databaseString;
    UnitDimension m_dimension;
    bool m_isDefaultForUnitDimension = false;
    FormatOptions m_imperialFormat;
    FormatOptions m_metricFormat;
    vmk::Set<DisplayUnitType::Enum> m_allowedDisplayUnitTypes;
    int m_disciplines = UnitDiscipline::All;
};
