/*
 * Turns the entries of the data files into dimensions, texts and keys, and runs the fills of the
 * catalogs. After the outermost fill on a thread has ended, the first one to get that far in the
 * process also starts the consistency check.
 */
#include "Bedrock/Units/CatalogTable.h"

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Units/CatalogCheck.h"

namespace UnitCatalog {

UnitDimension Exponents::toDimension() const {
    return UnitDimension(BaseUnit::Length, length)
        .setExponent(BaseUnit::Angle, angle)
        .setExponent(BaseUnit::Mass, mass)
        .setExponent(BaseUnit::Time, time)
        .setExponent(BaseUnit::ElectricCurrent, current)
        .setExponent(BaseUnit::Temperature, temperature)
        .setExponent(BaseUnit::LuminousIntensity, luminousIntensity)
        .setExponent(BaseUnit::SolidAngle, solidAngle)
        .setAbsolute(isAbsolute);
}

AString loadName(const ResourceId& name) {
    AString text;
    if (name != ResourceId()) text.loadString(name);
    return text;
}

AString toKey(AString text) {
    text.toUpper();
    text.replace(u' ', u'_');
    return text;
}

void appendToList(AString& list, const AString& item, const char* separator) {
    if (!list.isEmpty()) list += separator;
    list += item;
}

void fillAndCheck(void (*fill)()) {
    thread_local bool isFilling = false;
    {
        // The old value comes back at the end of this block. A fill nested in another therefore
        // still finds true below and returns, while the outermost finds false.
        const TemporaryValueSetter<bool> filling(isFilling, true);
        fill();
    }
    if (isFilling) return;

    // Set before the check runs, so a fill that the check itself sets off returns here instead of
    // checking again.
    static constinit std::atomic_flag isChecked;
    if (isChecked.test_and_set()) return;
    checkUnitInfoTables(UnitTypeInfo::getUnitTypeInfoArr(), DisplayUnitTypeInfo::getDisplayUnitTypeInfoArr(),
                        UnitSymbolTypeInfo::getUnitSymbolTypeInfoArr());
}

} // namespace UnitCatalog
