#include "Bedrock/Units/UnitReport.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Units/CatalogTable.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitGroupInfo.h"
#include "Bedrock/Units/UnitSymbolTypeInfo.h"
#include "Bedrock/Units/UnitTypeInfo.h"

#include <algorithm>

namespace {

using UnitCatalog::appendToList;
using UnitCatalog::loadName;

// In the order of their first use, group by group.
std::vector<UnitDimension> collectDimensions() {
    std::vector<UnitDimension> dimensions;
    for (const UnitGroupInfo& group : UnitGroupInfo::getUnitGroupInfoArr())
        for (const UnitTypeInfo& type : UnitTypeInfo::getUnitTypeInfoArr())
            if (type.getUnitGroup() == group.getUnitGroup() &&
                !std::ranges::count(dimensions, type.getUnitDimension()))
                dimensions.push_back(type.getUnitDimension());
    return dimensions;
}

AString toText(const UnitDimension& dimension) {
    AString text;
    for (int i = 0; i < baseUnitCount; ++i)
        if (const int exponent = dimension.getExponent(BaseUnit(i)))
            appendToList(text, AString().format("%s^%d", baseUnitToString(BaseUnit(i)), exponent), " * ");
    return text.isEmpty() ? AString("(unitless)") : text;
}

void dumpType(ADumpContext& dc, const UnitTypeInfo& type) {
    const UnitGroupInfo* const group = UnitGroupInfo::getUnitGroupInfo_(type.getUnitGroup());
    const auto& allowed = type.getAllowedDisplayUnitTypes();
    dc.printf("  %s%s, \"%s\", %s%s\n", loadName(type.getNameResId()),
              type.getAllowInUserParams() ? "" : " (hidden in UI)", type.getDatabaseString(),
              group ? loadName(group->getNameResId()) : AString("Unknown"),
              allowed.empty() ? "" : ", has restricted display unit type list:");
    if (allowed.empty()) return;
    AString names;
    for (const DisplayUnitTypeInfo& unit : DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr())
        if (allowed.count(unit.getDisplayUnitType())) appendToList(names, loadName(unit.getNameResId()));
    dc.printf("    %s\n", names);
}

void dumpUnit(ADumpContext& dc, const DisplayUnitTypeInfo& unit) {
    AString symbols;
    for (const UnitSymbolTypeInfo& symbol : UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr())
        if (symbol.getDisplayUnitType() == unit.getDisplayUnitType())
            appendToList(symbols,
                         symbol.getSymbolName() + (symbol.getAllowInFormatOptions() ? "" : " (input only)"));

    AString line;
    line.format("  %s, \"%s\"", loadName(unit.getNameResId()), unit.getDatabaseString());
    if (!symbols.isEmpty()) line += "; symbols: " + symbols;
    line += AString().format("; accuracy: %.12f; conversion factor: %.12f", unit.getMaxAccuracy(),
                             unit.getConversionFactor());
    if (unit.getConversionOffset() != 0)
        line += AString().format("; conversion offset: %.12f", unit.getConversionOffset());
    dc.printf("%s\n", line);
}

void dumpDimension(ADumpContext& dc, const UnitDimension& dimension) {
    dc.printf("\nDimension: %s\n", toText(dimension));
    dc.printf("Unit types:\n");
    for (const UnitTypeInfo& type : UnitTypeInfo::getUnitTypeInfoArr())
        if (type.getUnitDimension() == dimension) dumpType(dc, type);
    dc.printf("All display unit types:\n");
    for (const DisplayUnitTypeInfo& unit : DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr())
        if (unit.getUnitDimension() == dimension) dumpUnit(dc, unit);
}

void dumpTypeCatalogKeys(ADumpContext& dc, const UnitTypeInfo& type) {
    AString keys;
    for (const DisplayUnitTypeInfo& unit : DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr())
        if (type.allows(unit) && !unit.getDatabaseString().isEmpty())
            appendToList(keys, unit.getDatabaseString());
    if (type.getDatabaseString().isEmpty() || keys.isEmpty()) return;
    dc.printf("%s:\n%s\n\n", type.getDatabaseString().toLower(), keys.toLower());
}

} // namespace

void dumpUnitInfo(ADumpContext& dc) {
    const std::vector<UnitDimension> dimensions = collectDimensions();
    dc.printf("BEGIN unit info\n");
    for (const UnitDimension& dimension : dimensions) dumpDimension(dc, dimension);

    dc.printf("\nType catalog information for documentation purposes:\n\n");
    for (const UnitDimension& dimension : dimensions)
        for (const UnitTypeInfo& type : UnitTypeInfo::getUnitTypeInfoArr())
            if (type.getUnitDimension() == dimension &&
                UnitTypeInfo::getIsDisciplineEnabled(type.getUnitDisciplines()))
                dumpTypeCatalogKeys(dc, type);
    dc.printf("END unit info\n");
    dc.Flush();
}
