/*
 * Checks the catalog tables of unit types, display units and symbols for rows that contradict
 * themselves or one another, and reports findings as debug warnings without changing a table. The
 * entry function wraps the tables in one checker and runs five passes. The first three take the
 * rows of one table in turn and warn through a label that names the row. The last two first gather
 * rows by symbol text or by dimension, since such clashes show only across a whole table. No pass
 * uses another's results, so their order affects only the order of the warnings.
 */
#include "Bedrock/Units/CatalogCheck.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Geometry/Vectors/Scalars.h"
#include "Bedrock/Units/CatalogTable.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>

namespace {

using UnitCatalog::loadName;
using UnitSet = std::set<DisplayUnitType::Enum>;
using ExactText = std::u16string; // unlike AString, it orders "t" and "T" apart

constexpr char unknownName[] = "<UNKNOWN>";

// Only the number passes through the format, so a percent sign in the name is harmless: "%" and 5
// give "% (5)".
AString numbered(const AString& name, int value) { return name + AString().format(" (%d)", value); }

// The row that warnings are about. A name may be "%", so it is never part of a format.
class Subject {
public:
    // The label ends in a space so that a complaint can follow directly, as in "Unit type
    // <UNKNOWN> (7) does not specify a name."
    Subject(const char* kind, const AString& name, int value)
        : m_label(AString(kind) + " " + numbered(name.isEmpty() ? AString(unknownName) : name, value) + " ") {
    }

    void warn(const AString& complaint, SourcePlace place = SourcePlace::current()) const {
        dbgWarn(m_label + complaint, DbgWarnSeverity::Warn, place);
    }
    // The place is taken as a default argument and handed on, so that a warning can point to the
    // failed check and not to this function.
    void expect(bool holds, const char* complaint, SourcePlace place = SourcePlace::current()) const {
        if (!holds) warn(complaint, place);
    }

private:
    AString m_label;
};

class CatalogCheck {
public:
    CatalogCheck(const Arr<UnitTypeInfo>& types, const Arr<DisplayUnitTypeInfo>& units,
                 const Arr<UnitSymbolTypeInfo>& symbols)
        : m_types(types), m_units(units), m_symbols(symbols) {}

    void checkTypes() const;
    void checkUnits() const;
    void checkSymbols() const;
    void checkSymbolTexts() const;
    void checkDefaultTypes() const;

private:
    void checkSymbolsOf(const DisplayUnitTypeInfo& unit, const Subject& subject) const;
    bool isStandardSymbolMissingFromFormulas(const DisplayUnitTypeInfo& unit) const;
    void reportShared(const ExactText& text, const UnitSet& units, const char* where) const;
    const DisplayUnitTypeInfo* findUnit(DisplayUnitType::Enum unit) const;

    // The tables are held by reference and must outlive this object.
    const Arr<UnitTypeInfo>& m_types;
    const Arr<DisplayUnitTypeInfo>& m_units;
    const Arr<UnitSymbolTypeInfo>& m_symbols;
};

// Returns the first row of the unit, or null if it has none. The pointer leads into the table
// itself.
const DisplayUnitTypeInfo* CatalogCheck::findUnit(DisplayUnitType::Enum unit) const {
    const auto found = std::ranges::find(m_units, unit, &DisplayUnitTypeInfo::getDisplayUnitType);
    return found == m_units.end() ? nullptr : found;
}

void CatalogCheck::checkTypes() const {
    std::set<UnitType::Enum> seen;
    std::set<AString, AStringLessWithCase> databaseStrings;
    for (const UnitTypeInfo& type : m_types) {
        const AString name = loadName(type.getNameResId());
        const AString databaseString = type.getDatabaseString();
        const Subject subject("Unit type", name, type.getUnitType());
        // The insertion fails for a value already seen, so a value with three rows is reported
        // twice.
        subject.expect(seen.insert(type.getUnitType()).second, "has duplicate UnitTypeInfoArr entries.");
        subject.expect(!name.isEmpty(), "does not specify a name.");
        subject.expect(!type.getAllowInUserParams() || !databaseString.isEmpty(),
                       "supports user defined parameters but does not specify a database string.");
        // Empty strings stay out of the set, or all types without one would clash with each other.
        if (!databaseString.isEmpty() && !databaseStrings.insert(databaseString).second)
            dbgWarn("Unit type database string " + databaseString + " is used more than once.");
        subject.expect(type.getFormatOptions(UnitSystem::Imperial).isNotDefault() &&
                           type.getFormatOptions(UnitSystem::Metric).isNotDefault(),
                       "does not specify default format options.");
    }
}

void CatalogCheck::checkUnits() const {
    UnitSet seen;
    for (const DisplayUnitTypeInfo& unit : m_units) {
        const AString name = loadName(unit.getNameResId());
        const Subject subject("Display unit type", name, unit.getDisplayUnitType());
        subject.expect(seen.insert(unit.getDisplayUnitType()).second,
                       "has duplicate DisplayUnitTypeInfoArr entries.");
        subject.expect(!name.isEmpty(), "does not specify a name.");
        subject.expect(unit.getIsUnitSystemSet(), "does not have Unit System set.");
        checkSymbolsOf(unit, subject);

        const Arr<double>& values = unit.getAllowedRoundingValues();
        // Rounding values are compared with a tolerance, as fractions such as 1/12 have no exact
        // double.
        const auto isDefault = [&](double value) {
            return almostEqual(value, unit.getDefaultRoundingValue());
        };
        // An empty list means that the unit has no custom set, so there is nothing for the default
        // to be missing from.
        subject.expect(
            values.empty() || std::ranges::any_of(values, isDefault),
            "has a custom set of rounding values but the default rounding value is not on that list.");
    }
}

void CatalogCheck::checkSymbolsOf(const DisplayUnitTypeInfo& unit, const Subject& subject) const {
    // Only symbols offered in format options count here. A symbol allowed in formulas alone
    // neither satisfies nor violates the unit's claim.
    const bool hasFormatSymbols = std::ranges::any_of(m_symbols, [&](const UnitSymbolTypeInfo& symbol) {
        return symbol.getDisplayUnitType() == unit.getDisplayUnitType() && symbol.getAllowInFormatOptions();
    });
    // The checks of the standard symbol make sense only for a unit with symbols, so a unit without
    // them ends here.
    if (!unit.getHasSymbol())
        return subject.expect(!hasFormatSymbols,
                              "supposedly does not have symbols but corresponding symbols were found.");
    subject.expect(hasFormatSymbols, "supposedly has symbols but no corresponding symbols were found.");
    subject.expect(unit.getStandardUnitSymbol() != UnitSymbolType::UST_NONE,
                   "has symbols but does not specify a standard unit symbol.");
    subject.expect(!isStandardSymbolMissingFromFormulas(unit),
                   "has a standard unit symbol which is not allowed in formulas.");
}

// A formula shows a value in a unit that the default unit type of its dimension lists.
bool CatalogCheck::isStandardSymbolMissingFromFormulas(const DisplayUnitTypeInfo& unit) const {
    const auto symbol =
        std::ranges::find(m_symbols, unit.getStandardUnitSymbol(), &UnitSymbolTypeInfo::getUnitSymbolType);
    // A standard symbol without a row gives no complaint about formulas, since there is no
    // permission to read.
    if (symbol == m_symbols.end() || symbol->getAllowInFormulas()) return false;
    // If the dimension has no default type, no formula is taken to show the unit, and the answer
    // is false.
    const UnitTypeInfo* const type = UnitTypeInfo::findDefault(m_types, unit.getUnitDimension());
    return type && type->getAllowedDisplayUnitTypes().count(unit.getDisplayUnitType());
}

void CatalogCheck::checkSymbols() const {
    std::set<UnitSymbolType::Enum> seen;
    for (const UnitSymbolTypeInfo& symbol : m_symbols) {
        const Subject subject("Unit symbol type", symbol.getSymbolName(), symbol.getUnitSymbolType());
        subject.expect(seen.insert(symbol.getUnitSymbolType()).second,
                       "has duplicate UnitSymbolTypeInfoArr entries.");
        subject.expect(!symbol.getSymbolName().isEmpty(), "does not specify a name.");

        const int unit = symbol.getDisplayUnitType();
        // Integer division drops the last two digits: symbol 4203 gives 42 and fits unit 42, but
        // listed under unit 41 it is reported.
        if (symbol.getUnitSymbolType() / 100 == unit) continue;
        subject.warn(AString().format(
            "does not match the numerical value of display unit type %d.  The numerical value of a unit "
            "symbol enum value must be 100 times the numerical value of the corresponding display unit enum "
            "value plus a number from 1 to 99 for the specific unit symbol.  For example: %d, %d, %d, etc.",
            unit, 100 * unit + 1, 100 * unit + 2, 100 * unit + 3));
    }
}

// A text must tell its unit: in a formula among all units, in an input field among those of one dimension.
void CatalogCheck::checkSymbolTexts() const {
    // Sets of units are kept, not counts of symbols, so two symbols of the same unit may share a
    // text without a warning.
    std::map<ExactText, UnitSet> inFormulas;
    std::map<std::pair<ExactText, UnitDimension>, UnitSet> inDimensions;
    for (const UnitSymbolTypeInfo& symbol : m_symbols) {
        const ExactText text = symbol.getSymbolName().astr();
        // Empty texts are reported by checkSymbols and would only clash with each other here.
        if (text.empty()) continue;
        if (symbol.getAllowInFormulas()) inFormulas[text].insert(symbol.getDisplayUnitType());
        // A symbol whose unit has no row has no known dimension, so it can take part only in the
        // comparison for formulas.
        if (const DisplayUnitTypeInfo* const unit = findUnit(symbol.getDisplayUnitType()))
            inDimensions[{text, unit->getUnitDimension()}].insert(symbol.getDisplayUnitType());
    }
    for (const auto& [text, units] : inFormulas) reportShared(text, units, "");
    // A text shared within one dimension and allowed in formulas for both units is reported by
    // both loops, as each concerns a different use.
    for (const auto& [key, units] : inDimensions) reportShared(key.first, units, " in the same dimension");
}

void CatalogCheck::reportShared(const ExactText& text, const UnitSet& units, const char* where) const {
    if (units.size() < 2) return;
    AString list;
    // The set is ordered, so units are listed by rising number. One without a row still appears,
    // with the placeholder name.
    for (const DisplayUnitType::Enum unit : units) {
        const DisplayUnitTypeInfo* const row = findUnit(unit);
        UnitCatalog::appendToList(list,
                                  numbered(row ? loadName(row->getNameResId()) : AString(unknownName), unit));
    }
    dbgWarn(AString().format("Symbol \"%s\" is used by more than one display unit type%s: %s", text.c_str(),
                             where, list));
}

void CatalogCheck::checkDefaultTypes() const {
    std::map<UnitDimension, int> defaultCounts;
    // Each type adds 0 or 1. Adding 0 still creates the entry, so a dimension whose types include
    // no default is found with a count of 0.
    for (const UnitTypeInfo& type : m_types)
        defaultCounts[type.getUnitDimension()] += type.getIsDefaultForUnitDimension();
    for (const auto& [dimension, count] : defaultCounts) {
        // Both 0 and 2 or more are reported. The types are gathered only then, by a second walk
        // through the table.
        if (count == 1) continue;
        AString list;
        for (const UnitTypeInfo& type : m_types)
            if (type.getUnitDimension() == dimension)
                UnitCatalog::appendToList(list, numbered(loadName(type.getNameResId()), type.getUnitType()));
        dbgWarn(AString().format(
            "Every UnitDimension must have exactly one default UnitType.  Some UnitDimension has %d.  "
            "Unit types for that dimension: %s",
            count, list));
    }
}

} // namespace

void checkUnitInfoTables(const Arr<UnitTypeInfo>& types, const Arr<DisplayUnitTypeInfo>& units,
                         const Arr<UnitSymbolTypeInfo>& symbols) {
    const CatalogCheck check(types, units, symbols);
    check.checkTypes();
    check.checkUnits();
    check.checkSymbols();
    check.checkSymbolTexts();
    check.checkDefaultTypes();
}
