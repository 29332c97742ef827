#include "Bedrock/Units/UnitSymbolTypeInfo.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Units/CatalogTable.h"

namespace {

using namespace UnitCatalog;
using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;

struct SymbolRow {
    UnitSymbolType::Enum symbol;
    DisplayUnitType::Enum unit;
    AConstResourceId name = {};
    const TCHAR* text = nullptr;       // in place of `name`, for a symbol that is the same in every language
    const TCHAR* databaseString = u""; // empty: derived from `name`
    bool needsSpace = true;
    bool isPrefix = false;
    bool inFormats = true;
    bool inFormulas = true;
};
constexpr SymbolRow symbolRows[] = {
#define UNIT_SYMBOL(enumerator, value, owner, ...) {.symbol = enumerator, .unit = owner, __VA_ARGS__},
#include "Bedrock/Units/Data/UnitSymbols.def"
};

Arr<UnitSymbolTypeInfo> makeRecords() {
    Arr<UnitSymbolTypeInfo> records;
    for (const SymbolRow& row : symbolRows) {
        UnitSymbolTypeInfo record(row.symbol);
        record.setDisplayUnitType(row.unit)
            .setDatabaseString(row.databaseString)
            .setSymbolNeedsSpace(row.needsSpace)
            .setIsPrefix(row.isPrefix)
            .setAllowInFormatOptions(row.inFormats)
            .setAllowInFormulas(row.inFormulas);
        records.appendOne(row.text ? record.setResId(row.text) : record.setResId(row.name));
    }
    return records;
}

const Table<UnitSymbolTypeInfo>& catalog() {
    return table<UnitSymbolTypeInfo, makeRecords, &UnitSymbolTypeInfo::getUnitSymbolType>();
}

} // namespace

const Arr<UnitSymbolTypeInfo>& UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr() { return catalog().records(); }

const UnitSymbolTypeInfo* UnitSymbolTypeInfo::getUnitSymbolTypeInfo(UnitSymbolType::Enum unitSymbolType) {
    CHECK_ENUM(unitSymbolType);
    return getUnitSymbolTypeInfo_(unitSymbolType);
}

const UnitSymbolTypeInfo* UnitSymbolTypeInfo::getUnitSymbolTypeInfo_(UnitSymbolType::Enum unitSymbolType) {
    return catalog().find(unitSymbolType);
}

UnitSymbolTypeInfo::UnitSymbolTypeInfo(UnitSymbolType::Enum unitSymbolType)
    : m_unitSymbolType(unitSymbolType) {
    CHECK_ENUM(unitSymbolType);
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setResId(const ResourceId& name) {
    m_name = name;
    if (m_databaseString.isEmpty()) m_databaseString = name.toString();
    m_symbolName.loadStr(name);
    return *this;
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setResId(const AString& text) {
    if (m_databaseString.isEmpty()) m_databaseString = toKey(text);
    m_symbolName = text;
    return *this;
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setDisplayUnitType(DisplayUnitType::Enum displayUnitType) {
    CHECK_ENUM(displayUnitType);
    m_displayUnitType = displayUnitType;
    return *this;
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setUnitSymbolType(UnitSymbolType::Enum unitSymbolType) {
    CHECK_ENUM(unitSymbolType);
    m_unitSymbolType = unitSymbolType;
    return *this;
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setDatabaseString(const AString& databaseString) {
    m_databaseString = databaseString;
    return *this;
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setSymbolNeedsSpace(bool symbolNeedsSpace) {
    m_symbolNeedsSpace = symbolNeedsSpace;
    return *this;
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setIsPrefix(bool isPrefix) {
    m_isPrefix = isPrefix;
    return *this;
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setAllowInFormatOptions(bool allowInFormatOptions) {
    m_allowInFormatOptions = allowInFormatOptions;
    return *this;
}

UnitSymbolTypeInfo& UnitSymbolTypeInfo::setAllowInFormulas(bool allowInFormulas) {
    m_allowInFormulas = allowInFormulas;
    return *this;
}
