#include "Bedrock/Units/UnitJson.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Exchange/Json/JSONUtil.h"
#include "Bedrock/Units/CatalogTable.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitGroupInfo.h"
#include "Bedrock/Units/UnitSymbolTypeInfo.h"
#include "Bedrock/Units/UnitTypeInfo.h"

#include <set>

namespace {

using JSON::Value;
using UnitCatalog::loadName;
using Ids = std::vector<AString>;

// The collections: each is the type of its resource objects, and the first part of their paths.
constexpr char domains[] = "domains";
constexpr char quantities[] = "measurable_quantities";
constexpr char units[] = "measurement_units";
constexpr char symbols[] = "unit_symbols";

constexpr char duplicateKey[] = "Duplicate database string";

// --- Keys and ids. A path holds a row's key as it is; its id is that key in upper case, without spaces.

AString makeUnitJsonId(const AString& key) { return UnitCatalog::toKey(key); }

AString makeUnitGroupJsonId(const ResourceId& name) { return makeUnitJsonId(loadName(name)); }

// "{IDS_UST_FT-10161}" becomes "IDS_UST_FT".
AString removeResourceIdDecoration(AString text) {
    text.trimRight(u'}').trimLeft(u'{');
    const int hyphen = text.reverseFind(u'-');
    return hyphen < 0 ? text : text.left(hyphen);
}

AString removePrefix(const AString& text, const AString& prefix) {
    return text.left(prefix.getLength()) == prefix ? text.mid(prefix.getLength()) : text;
}

// "{IDS_UST_FT-10161}" becomes "FT".
AString makeUnitSymbolKey(const AString& databaseString) {
    return removePrefix(removePrefix(removeResourceIdDecoration(databaseString), "IDS_"), "UST_");
}

template <class Record> AString requiredDatabaseString(const Record& record) {
    if (record.getDatabaseString().isEmpty()) dbgWarn("Missing database string");
    return record.getDatabaseString();
}

// --- The pieces of a document

Value makeIdentifier(const char* type, const AString& id) {
    Value identifier;
    identifier["type"] = type;
    identifier["id"] = id;
    return identifier;
}

// A resource object under construction. Members are written in the order of their first use.
class Resource {
public:
    Resource(const char* type, const AString& key, const AString& name, int enumValue,
             const ResourceId& nameId)
        : m_path("/" + AString(type) + "/" + key), m_object(makeIdentifier(type, makeUnitJsonId(key))) {
        attribute("name") = name;
        attribute("enum_value") = enumValue;
        attribute("string_id") = removeResourceIdDecoration(nameId.toString());
    }

    // Both refer into the object: assign to the result at once.
    Value member(const char* name) { return m_object[name]; }
    Value attribute(const AString& name) { return m_object["attributes"][name]; }

    void relateToOne(const AString& name, const char* type, const AString& id) {
        relate(name, makeIdentifier(type, id));
    }
    void relateToMany(const AString& name, const char* type, const Ids& ids) {
        Value identifiers;
        identifiers.SetArray();
        for (const AString& id : ids) identifiers.PushBack(makeIdentifier(type, id));
        relate(name, std::move(identifiers));
    }

    Value finish() { return std::move(m_object); }

private:
    void relate(const AString& name, Value&& data) {
        Value relationship;
        relationship["links"]["related"] = m_path + "/" + name;
        relationship["links"]["self"] = m_path + "/relationships/" + name;
        relationship["data"] = std::move(data);
        m_object["relationships"][name] = std::move(relationship);
    }

    AString m_path;
    Value m_object;
};

Value unitDimensionToJson(const UnitDimension& dimension) {
    Value object;
    object["is_absolute"] = dimension.isAbsolute();
    object["powers"].SetArray();
    for (int i = 0; i < baseUnitCount; ++i) {
        const int exponent = dimension.getExponent(BaseUnit(i));
        if (exponent == 0) continue;
        Value power;
        power["base_quantity"] = baseUnitToString(BaseUnit(i)).toUpper();
        power["power"] = exponent;
        object["powers"].PushBack(std::move(power));
    }
    return object;
}

// --- One resource object for each kind of row

Value unitGroupToJson(const UnitGroupInfo& group) {
    const AString name = loadName(group.getNameResId());
    return Resource(domains, name, name, group.getUnitGroup(), group.getNameResId()).finish();
}

Value productsToJson(int disciplines) {
    constexpr struct {
        int disciplines;
        const char* name;
    } products[] = {
        {UnitDiscipline::EveryProduct, "Ostin"},
        {UnitDiscipline::Architectural, "Ostin Architecture"},
        {UnitDiscipline::Structural, "Ostin Structure"},
        {UnitDiscipline::Mechanical | UnitDiscipline::Electrical | UnitDiscipline::Piping, "Ostin Systems"},
    };
    Value names;
    names.SetArray();
    for (const auto& product : products)
        if (disciplines & product.disciplines) names.PushBack(product.name);
    return names;
}

void addDefaultFormatOptionsToJson(Resource& resource, const FormatOptions& format, const AString& system) {
    if (format.getUseDefault()) return;
    resource.attribute("default_accuracy_" + system) = format.getAccuracy();
    if (const auto* const unit = DisplayUnitTypeInfo::getDisplayUnitTypeInfo(format.getDisplayUnits()))
        resource.relateToOne("default_unit_" + system, units, makeUnitJsonId(unit->getDatabaseString()));
    if (const auto* const symbol = UnitSymbolTypeInfo::getUnitSymbolTypeInfo(format.getUnitSymbol()))
        resource.relateToOne("default_unit_symbol_" + system, symbols,
                             makeUnitSymbolKey(symbol->getDatabaseString()));
}

Value unitTypeToJson(const UnitTypeInfo& type) {
    Resource resource(quantities, requiredDatabaseString(type), loadName(type.getNameResId()),
                      type.getUnitType(), type.getNameResId());
    resource.attribute("allow_in_user_params") = type.getAllowInUserParams();
    resource.attribute("has_project_format_options") = type.getHasProjectFormatOptions();
    resource.attribute("is_default_for_quantity_dimension") = type.getIsDefaultForUnitDimension();
    resource.attribute("quantity_dimensions") = unitDimensionToJson(type.getUnitDimension());
    resource.member("products") = productsToJson(type.getUnitDisciplines());

    Ids unitIds;
    for (const DisplayUnitTypeInfo& unit : DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr())
        if (type.allows(unit)) unitIds.push_back(makeUnitJsonId(unit.getDatabaseString()));
    resource.relateToMany("units", units, unitIds);
    resource.relateToOne(
        "domain", domains,
        makeUnitGroupJsonId(UnitGroupInfo::getUnitGroupInfo(type.getUnitGroup())->getNameResId()));
    addDefaultFormatOptionsToJson(resource, type.getFormatOptions(UnitSystem::Metric), "metric");
    addDefaultFormatOptionsToJson(resource, type.getFormatOptions(UnitSystem::Imperial), "imperial");
    return resource.finish();
}

void relateToSymbols(Resource& resource, const DisplayUnitTypeInfo& unit) {
    if (const auto* const standard = UnitSymbolTypeInfo::getUnitSymbolTypeInfo(unit.getStandardUnitSymbol()))
        resource.relateToOne("default_symbol", symbols, makeUnitSymbolKey(standard->getDatabaseString()));
    else
        dbgWarn("Missing default unit symbol");

    Ids keys;
    for (const UnitSymbolTypeInfo& symbol : UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr())
        if (symbol.getDisplayUnitType() == unit.getDisplayUnitType())
            keys.push_back(makeUnitSymbolKey(symbol.getDatabaseString()));
    resource.relateToMany("all_symbols", symbols, keys);
    if (keys.empty()) dbgWarn("Missing unit symbols for display type that claims to have symbols");
}

Value displayUnitTypeToJson(const DisplayUnitTypeInfo& unit) {
    Resource resource(units, requiredDatabaseString(unit), loadName(unit.getNameResId()),
                      unit.getDisplayUnitType(), unit.getNameResId());
    resource.attribute("unit_system") = Enum::getNameAsConstChar(unit.getUnitSystem());
    resource.attribute("conversion_factor") = unit.getConversionFactor();
    resource.attribute("conversion_offset") = unit.getConversionOffset();
    resource.attribute("max_accuracy") = unit.getMaxAccuracy();
    resource.attribute("default_rounding_value") = unit.getDefaultRoundingValue();
    Value roundingValues;
    roundingValues.SetArray();
    for (const double value : unit.getAllowedRoundingValues()) roundingValues.PushBack(value);
    resource.attribute("allowedRoundingValues") = std::move(roundingValues);
    resource.attribute("unit_dimensions") = unitDimensionToJson(unit.getUnitDimension());
    resource.attribute("has_symbol") = unit.getHasSymbol();

    if (unit.getHasSymbol()) relateToSymbols(resource, unit);
    Ids typeIds;
    for (const UnitTypeInfo& type : UnitTypeInfo::getUnitTypeInfoArr())
        if (type.allows(unit)) typeIds.push_back(makeUnitJsonId(type.getDatabaseString()));
    resource.relateToMany("quantities", quantities, typeIds);
    return resource.finish();
}

Value unitSymbolTypeToJson(const UnitSymbolTypeInfo& symbol) {
    const auto* const unit = DisplayUnitTypeInfo::getDisplayUnitTypeInfo(symbol.getDisplayUnitType());
    if (!unit) dbgWarn("Missing DUT");
    Resource resource(symbols, makeUnitSymbolKey(requiredDatabaseString(symbol)), symbol.getSymbolName(),
                      symbol.getUnitSymbolType(), symbol.getNameResId());
    resource.attribute("symbol_needs_space") = symbol.getSymbolNeedsSpace();
    resource.attribute("is_prefix") = symbol.getIsPrefix();
    resource.attribute("allow_in_format_options") = symbol.getAllowInFormatOptions();
    resource.attribute("allow_in_formulas") = symbol.getAllowInFormulas();
    resource.relateToOne("measurement_unit", units,
                         unit ? makeUnitJsonId(unit->getDatabaseString()) : AString("NONE"));
    return resource.finish();
}

// --- The documents

template <class Record>
Value makeJsonDocument(const char* collection, const Arr<Record>& records, Value (*toJson)(const Record&)) {
    Value document;
    document["links"]["self"] = "/" + AString(collection);
    document["data"].SetArray();
    for (const Record& record : records) document["data"].PushBack(toJson(record));
    return document;
}

Value unitGroupsToJsonDocument() {
    return makeJsonDocument(domains, UnitGroupInfo::getUnitGroupInfoArr(), unitGroupToJson);
}

Value unitTypesToJsonDocument() {
    const Arr<UnitTypeInfo>& types = UnitTypeInfo::getUnitTypeInfoArr();
    std::set<AString> keys;
    for (const UnitTypeInfo& type : types) keys.insert(type.getDatabaseString());
    if (std::ssize(keys) < types.size()) dbgWarn(duplicateKey);
    return makeJsonDocument(quantities, types, unitTypeToJson);
}

Value displayUnitTypesToJsonDocument() {
    const Arr<DisplayUnitTypeInfo>& rows = DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr();
    std::set<AString> keys;
    for (const DisplayUnitTypeInfo& unit : rows)
        if (!keys.insert(unit.getDatabaseString()).second) dbgWarn(duplicateKey);
    return makeJsonDocument(units, rows, displayUnitTypeToJson);
}

Value unitSymbolTypesToJsonDocument() {
    const Arr<UnitSymbolTypeInfo>& rows = UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr();
    std::set<AString> keys;
    for (const UnitSymbolTypeInfo& symbol : rows)
        if (!keys.insert(makeUnitSymbolKey(symbol.getDatabaseString())).second) dbgWarn(duplicateKey);
    return makeJsonDocument(symbols, rows, unitSymbolTypeToJson);
}

} // namespace

void dumpUnitInfoToJson(ADumpContext& dc) {
    // Readers look for these lines as they stand, with their one or two spaces.
    constexpr struct {
        const char* start;
        Value (*makeDocument)();
        const char* end;
    } blocks[] = {
        {"\nSTART domains\n\n", unitGroupsToJsonDocument, "END domains\n"},
        {"\nSTART unit types\n\n", unitTypesToJsonDocument, "END  unit types\n"},
        {"\nSTART display types\n\n", displayUnitTypesToJsonDocument, "END  display types\n"},
        {"\nSTART unit symbols\n\n", unitSymbolTypesToJsonDocument, "END  unit symbols\n"},
    };
    for (const auto& block : blocks)
        dc.printf("%s%s\n\n%s", block.start, JSON::stringify(block.makeDocument()), block.end);
    dc.Flush();
}
