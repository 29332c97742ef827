// How formats are stored, and how those of older files are brought up to date. A stored value may be
// anything, so the upgrades use no getter that checks.
#include "Bedrock/Units/FormatOptions.h"

#include "Bedrock/Archive/Analysis/DD.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitSymbolTypeInfo.h"

namespace {

using enum DisplayUnitType::Enum;
using enum UnitSymbolType::Enum;
using Context = const ClassUpgradeContext&;

// Older files kept the units of lengths, angles and plain numbers in three fields. The two that were not in
// use held their defaults: these, or decimal feet.
enum class AngleDisplayUnitType : int { Default = 0, DegreesAndMinutes = 1 };
enum class DoubleDisplayUnitType : int { Default = 0, Fixed = 1, Percentage = 2 };
// Up to version 11, a symbol was stored as its number among those of its display unit.
enum class UnitSuffixType : int { None = 0, Highest = 100 };

// Older files said for each setting whether the format has its own.
void upgradeHasSetting(FormatOptions& format, bool& hasSetting, Context) {
    if (hasSetting) format.setUseDefaultInternal(false);
}

void upgradeAngleDisplayUnits(FormatOptions& format, AngleDisplayUnitType& stored, Context) {
    if (stored == AngleDisplayUnitType::Default) return;
    if (format.getDisplayUnitsInternal() != DUT_DECIMAL_FEET)
        dbgWarn("Display units and angle display units are both non-default");
    if (stored == AngleDisplayUnitType::DegreesAndMinutes)
        return format.setDisplayUnitsInternal(DUT_DEGREES_AND_MINUTES);
    dbgWarn("Unexpected angle display units in upgrade");
    format.setDisplayUnitsInternal(DUT_DECIMAL_DEGREES);
}

void upgradeDoubleDisplayUnits(FormatOptions& format, DoubleDisplayUnitType& stored, Context) {
    if (stored == DoubleDisplayUnitType::Default) return;
    if (format.getDisplayUnitsInternal() != DUT_DECIMAL_FEET)
        dbgWarn("Display units and double display units are both non-default");
    if (stored == DoubleDisplayUnitType::Fixed) return format.setDisplayUnitsInternal(DUT_FIXED);
    if (stored == DoubleDisplayUnitType::Percentage) return format.setDisplayUnitsInternal(DUT_PERCENTAGE);
    dbgWarn("Unexpected double display units in upgrade");
    format.setDisplayUnitsInternal(DUT_GENERAL);
}

// Ten suffixes had another number than their symbols have now.
UnitSymbolType::Enum symbolOfSuffix(DisplayUnitType::Enum unit, int suffix) {
    const int value = 100 * unit + suffix;
    for (const int renumbered : {3404, 3802, 4204, 4602, 4802, 5702, 6103, 6403, 8303, 8407})
        if (value == renumbered) return UnitSymbolType::Enum(100 * (value / 100) + 1);
    return UnitSymbolType::Enum(value);
}

void upgradeSuffixToSymbol(FormatOptions& format, Context) {
    const int suffix = format.getUnitSymbolInternal();
    if (suffix == int(UnitSuffixType::None)) return;
    if (suffix > int(UnitSuffixType::Highest))
        return dbgWarn("The UnitSymbolType::Enum could not be resolved, too high");

    format.setUnitSymbolInternal(UST_NONE);
    const DisplayUnitType::Enum unit = format.getDisplayUnitsInternal();
    const DisplayUnitTypeInfo* const unitRow = DisplayUnitTypeInfo::getDisplayUnitTypeInfo(unit);
    if (!unitRow || !unitRow->getHasSymbol()) return;

    const UnitSymbolTypeInfo* const symbol =
        UnitSymbolTypeInfo::getUnitSymbolTypeInfo_(symbolOfSuffix(unit, suffix));
    if (!symbol || symbol->getDisplayUnitType() != unit)
        return dbgWarn("Was not able to set to valid UnitSymbolType::Enum setting to none");
    format.setUnitSymbolInternal(symbol->getUnitSymbolType());
}

const DDInit classUpgrades([](DD& dd) {
    dd.addUpgrade<FormatOptions>("22E6AB03-1807-4AD2-B70F-828171BA8096", [](FormatOptions& format, Context) {
        format.upgradeNormalizeDefaultFormatOptions();
    });
});

} // namespace

BEDROCK_DEFINE_PERSISTENT(FormatOptions, .schema = 12) {
    DD_ENTRY(m_accuracy);
    DD_ENTRY(m_displayUnits);
    DD_ENTRY(m_roundingMethod);
    DD_ENTRY(m_unitSymbol);
    DD_ENTRY(m_bSuppressLeadingZeros);
    DD_ENTRY(m_bSuppressSpaces);
    DD_ENTRY(m_bSuppressTrailingZeros);
    DD_ENTRY(m_bUseDefault);
    DD_ENTRY(m_bUseGrouping);
    DD_ENTRY(m_bUsePlusPrefix);

    for (const char* const name : {"m_bHasAccuracy", "m_bHasUnitSuffix", "m_bHasDisplayUnits",
                                   "m_bHasAngleDisplayUnits", "m_bHasSuppressLeadingZeros"})
        dd.detached<bool>(name, upgradeHasSetting);
    dd.detached<AngleDisplayUnitType>("m_angleDisplayUnits", upgradeAngleDisplayUnits);
    dd.detached<DoubleDisplayUnitType>("m_doubleDisplayUnits", upgradeDoubleDisplayUnits);
    // The suffix waits in the symbol's field for the step below, which needs the final display unit.
    dd.detached<UnitSuffixType>("m_unitSuffix", [](FormatOptions& format, UnitSuffixType& suffix, Context) {
        format.m_unitSymbol = UnitSymbolType::Enum(suffix);
    });
    dd.upgrader(0, 11, upgradeSuffixToSymbol);
}

void FormatOptions::upgradeNormalizeDefaultFormatOptions() {
    if (m_bUseDefault) *this = FormatOptions();
}
