/*
 * Builds the catalog of display units from two data files and gives access to it. The unit rows
 * and the rounding rows are compiled into constant arrays; on first use makeRecord joins them by
 * unit into one record each, and the shared table keeps the records in file order with an index by
 * enumeration value. The setters return the record itself so that makeRecord can chain them.
 */
#include "Bedrock/Units/DisplayUnitTypeInfo.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Units/CatalogTable.h"

namespace {

using namespace UnitCatalog;
using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;
using enum UnitSystem::Enum;

// One entry of DisplayUnits.def without its numeric value, which the macro drops. The entry fills
// the fields by position, so their order must match the columns of the file.
struct UnitRow {
    DisplayUnitType::Enum unit;
    const TCHAR* databaseString;
    Exponents dimension;
    UnitSystem::Enum system;
    double factor;
    double offset;
    double maxAccuracy;
    UnitSymbolType::Enum standardSymbol;
    AConstResourceId name;
};
constexpr UnitRow unitRows[] = {
#define DISPLAY_UNIT(unit, value, ...) {unit, __VA_ARGS__},
#include "Bedrock/Units/Data/DisplayUnits.def"
};

// The rounding increments of one unit, kept apart because a unit need not have any.
struct RoundingRow {
    DisplayUnitType::Enum unit;
    double defaultValue;
    std::initializer_list<double> values;
};
constexpr RoundingRow roundingRows[] = {
#define ROUNDING_VALUES(...) {__VA_ARGS__},
#include "Bedrock/Units/Data/RoundingValues.def"
};

DisplayUnitTypeInfo makeRecord(const UnitRow& row) {
    DisplayUnitTypeInfo record(row.unit);
    record.setNameResId(row.name)
        .setDatabaseString(row.databaseString)
        .setUnitDimension(row.dimension.toDimension())
        .setUnitSystem(row.system)
        .setConversionFactor(row.factor)
        .setConversionOffset(row.offset)
        .setMaxAccuracy(row.maxAccuracy)
        .setHasSymbol(row.standardSymbol != UST_NONE)
        .setStandardUnitSymbol(row.standardSymbol);
    // A unit without a rounding row keeps the record's initial values: no allowed increments and a
    // default of 1.
    for (const RoundingRow& rounding : roundingRows) {
        if (rounding.unit != row.unit) continue;
        for (const double value : rounding.values) record.addAllowedRoundingValue(value);
        record.setDefaultRoundingValue(rounding.defaultValue);
    }
    return record;
}

Arr<DisplayUnitTypeInfo> makeRecords() {
    Arr<DisplayUnitTypeInfo> records;
    for (const UnitRow& row : unitRows) records.appendOne(makeRecord(row));
    return records;
}

const Table<DisplayUnitTypeInfo>& catalog() {
    return table<DisplayUnitTypeInfo, makeRecords, &DisplayUnitTypeInfo::getDisplayUnitType>();
}

} // namespace

const Arr<DisplayUnitTypeInfo>& DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr() {
    return catalog().records();
}

const DisplayUnitTypeInfo*
DisplayUnitTypeInfo::getDisplayUnitTypeInfo(DisplayUnitType::Enum displayUnitType) {
    // The table turns the key into an unsigned index, so a negative value becomes a huge one and
    // gives null like any other value out of range.
    return catalog().find(displayUnitType);
}

DisplayUnitTypeInfo::DisplayUnitTypeInfo(DisplayUnitType::Enum displayUnitType)
    : m_displayUnitType(displayUnitType) {
    CHECK_ENUM(displayUnitType);
}

// Changes only the key; the name, dimension, factors and symbol of the former unit stay.
DisplayUnitTypeInfo& DisplayUnitTypeInfo::setDisplayUnitType(DisplayUnitType::Enum displayUnitType) {
    CHECK_ENUM(displayUnitType);
    m_displayUnitType = displayUnitType;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setUnitSystem(UnitSystem::Enum unitSystem) {
    CHECK_ENUM(unitSystem);
    m_unitSystem = unitSystem;
    // Tells a system that was set from the initial Imperial, which looks the same.
    m_isUnitSystemSet = true;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setNameResId(const ResourceId& nameResId) {
    m_name = nameResId;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setDatabaseString(const AString& databaseString) {
    m_databaseString = databaseString;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setUnitDimension(const UnitDimension& unitDimension) {
    m_dimension = unitDimension;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setConversionFactor(double conversionFactor) {
    m_conversionFactor = conversionFactor;
    return *this;
}

// The offset is added before the factor applies: with offset 459.67 and factor 5/9, 32 becomes
// 491.67 * 5/9 = 273.15.
DisplayUnitTypeInfo& DisplayUnitTypeInfo::setConversionOffset(double conversionOffset) {
    m_conversionOffset = conversionOffset;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setHasSymbol(bool hasSymbol) {
    m_hasSymbol = hasSymbol;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setStandardUnitSymbol(UnitSymbolType::Enum standardUnitSymbol) {
    CHECK_ENUM(standardUnitSymbol);
    m_standardUnitSymbol = standardUnitSymbol;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setMaxAccuracy(double maxAccuracy) {
    m_maxAccuracy = maxAccuracy;
    return *this;
}

DisplayUnitTypeInfo& DisplayUnitTypeInfo::setDefaultRoundingValue(double defaultRoundingValue) {
    m_defaultRoundingValue = defaultRoundingValue;
    return *this;
}

// Appends as given, without sorting or dropping duplicates, so the list keeps the order of the
// calls.
DisplayUnitTypeInfo& DisplayUnitTypeInfo::addAllowedRoundingValue(double value) {
    m_allowedRoundingValues.appendOne(value);
    return *this;
}
