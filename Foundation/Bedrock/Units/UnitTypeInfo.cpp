#include "Bedrock/Units/UnitTypeInfo.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Options/Product/ManageProductDisciplines.h"
#include "Bedrock/Units/CatalogTable.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"

#include <optional>

namespace {

using namespace UnitCatalog;
using enum DisplayUnitType::Enum;
using enum UnitGroup::Enum;
using enum UnitSymbolType::Enum;
using enum UnitType::Enum;

// Whether the unit type is the one that stands for its dimension.
enum Role { DefaultOfDimension, Alternative };
// What users may do: change its format and give it to parameters, only the latter, or neither.
enum Access { Modifiable, FixedFormat, Hidden };

struct TypeRow {
    UnitType::Enum type;
    UnitGroup::Enum group;
    const TCHAR* databaseString;
    Exponents dimension;
    Role role;
    int disciplines;
    Access access;
    AConstResourceId name;
};
constexpr TypeRow typeRows[] = {
#define UNIT_TYPE(type, value, ...) {type, __VA_ARGS__},
#include "Bedrock/Units/Data/UnitTypes.def"
};

struct DefaultFormat {
    DisplayUnitType::Enum unit;
    std::optional<double> accuracy = {};
    UnitSymbolType::Enum symbol = UST_NONE;

    FormatOptions toOptions() const {
        return accuracy ? FormatOptions(unit, symbol, *accuracy) : FormatOptions(unit, symbol);
    }
};
struct FormatRow {
    UnitType::Enum type;
    DefaultFormat imperial;
    DefaultFormat metric;
};
constexpr FormatRow formatRows[] = {
#define DEFAULT_FORMATS(...) {__VA_ARGS__},
#include "Bedrock/Units/Data/DefaultFormats.def"
};

struct AllowedRow {
    UnitType::Enum type;
    std::initializer_list<DisplayUnitType::Enum> units;
};
constexpr AllowedRow allowedRows[] = {
#define ALLOWED_UNITS(...) {__VA_ARGS__},
#include "Bedrock/Units/Data/AllowedUnits.def"
};

} // namespace

Arr<UnitTypeInfo> UnitTypeInfo::makeRecords() {
    Arr<UnitTypeInfo> records;
    for (const TypeRow& row : typeRows) {
        UnitTypeInfo record(row.type);
        record.setUnitGroup(row.group)
            .setNameResId(row.name)
            .setDatabaseString(row.databaseString)
            .setUnitDisciplines(row.disciplines)
            .setUnitDimension(row.dimension.toDimension())
            .setIsDefaultForUnitDimension(row.role == DefaultOfDimension)
            .setAllowInUserParams(row.access != Hidden)
            .setHasProjectFormatOptions(row.access == Modifiable);
        for (const FormatRow& formats : formatRows) {
            if (formats.type != row.type) continue;
            record.setFormatOptions(UnitSystem::Imperial, formats.imperial.toOptions());
            record.setFormatOptions(UnitSystem::Metric, formats.metric.toOptions());
        }
        for (const AllowedRow& allowed : allowedRows) {
            if (allowed.type != row.type) continue;
            for (const DisplayUnitType::Enum unit : allowed.units) record.addAllowedDisplayUnitType(unit);
        }
        records.appendOne(std::move(record));
    }
    return records;
}

const auto& UnitTypeInfo::catalog() { return table<UnitTypeInfo, makeRecords, &UnitTypeInfo::getUnitType>(); }

const Arr<UnitTypeInfo>& UnitTypeInfo::getUnitTypeInfoArr() { return catalog().records(); }

const UnitTypeInfo* UnitTypeInfo::getUnitTypeInfo(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    return getUnitTypeInfo_(unitType);
}

const UnitTypeInfo* UnitTypeInfo::getUnitTypeInfo_(UnitType::Enum unitType) {
    return catalog().find(unitType);
}

const UnitTypeInfo* UnitTypeInfo::findDefault(const Arr<UnitTypeInfo>& types,
                                              const UnitDimension& dimension) {
    for (const UnitTypeInfo& type : types)
        if (type.m_isDefaultForUnitDimension && type.m_dimension == dimension) return &type;
    return nullptr;
}

bool UnitTypeInfo::getIsDisciplineEnabled(int disciplines) {
    if (disciplines & UnitDiscipline::EveryProduct) return true;
    const ManageProductDisciplines& product = getManageProductDisciplines();
    return ((disciplines & UnitDiscipline::Architectural) && product.architecturalEnabled()) ||
           ((disciplines & UnitDiscipline::Structural) && product.structuralEnabled()) ||
           ((disciplines & UnitDiscipline::Mechanical) && product.mechanicalEnabled()) ||
           ((disciplines & UnitDiscipline::Electrical) && product.electricalEnabled()) ||
           ((disciplines & UnitDiscipline::Piping) && product.pipingEnabled());
}

UnitTypeInfo::UnitTypeInfo(UnitType::Enum unitType) : m_unitType(unitType) { CHECK_ENUM(unitType); }

UnitTypeInfo& UnitTypeInfo::setUnitType(UnitType::Enum unitType) {
    CHECK_ENUM(unitType);
    m_unitType = unitType;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::setUnitGroup(UnitGroup::Enum unitGroup) {
    CHECK_ENUM(unitGroup);
    m_unitGroup = unitGroup;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::setNameResId(const ResourceId& nameResId) {
    m_name = nameResId;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::setDatabaseString(const AString& databaseString) {
    m_databaseString = databaseString;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::setUnitDisciplines(int unitDisciplines) {
    m_disciplines = unitDisciplines;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::setUnitDimension(const UnitDimension& unitDimension) {
    m_dimension = unitDimension;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::setIsDefaultForUnitDimension(bool isDefaultForUnitDimension) {
    m_isDefaultForUnitDimension = isDefaultForUnitDimension;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::setAllowInUserParams(bool allowInUserParams) {
    m_allowInUserParams = allowInUserParams;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::setHasProjectFormatOptions(bool hasProjectFormatOptions) {
    m_hasProjectFormatOptions = hasProjectFormatOptions;
    return *this;
}

const FormatOptions& UnitTypeInfo::getFormatOptions(UnitSystem::Enum unitSystem) const {
    CHECK_ENUM(unitSystem);
    return unitSystem == UnitSystem::Imperial ? m_imperialFormat : m_metricFormat;
}

UnitTypeInfo& UnitTypeInfo::setFormatOptions(UnitSystem::Enum unitSystem, const FormatOptions& options) {
    CHECK_ENUM(unitSystem);
    (unitSystem == UnitSystem::Imperial ? m_imperialFormat : m_metricFormat) = options;
    return *this;
}

UnitTypeInfo& UnitTypeInfo::addAllowedDisplayUnitType(DisplayUnitType::Enum displayUnitType) {
    CHECK_ENUM(displayUnitType);
    m_allowedDisplayUnitTypes.insert(displayUnitType);
    return *this;
}

bool UnitTypeInfo::allows(const DisplayUnitTypeInfo& displayUnit) const {
    return displayUnit.getUnitDimension() == m_dimension &&
           (m_allowedDisplayUnitTypes.empty() ||
            m_allowedDisplayUnitTypes.count(displayUnit.getDisplayUnitType()));
}
