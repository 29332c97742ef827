/*
 * Names the base quantities and changes a dimension in place, returning it so that calls can be
 * chained.
 */
#include "Bedrock/Units/UnitDimension.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

AString baseUnitToString(BaseUnit base) {
    // Indexed by the value of BaseUnit, so the order must follow the enumeration.
    constexpr const char* names[baseUnitCount] = {
        "Length",     "Angle", "Mass", "Time", "Electric_Current", "Temperature", "Luminous_Intensity",
        "Solid_Angle"};
    // As unsigned, a negative value becomes large and also yields "Unknown".
    return unsigned(base) < std::size(names) ? names[int(base)] : "Unknown";
}

UnitDimension& UnitDimension::setExponent(BaseUnit base, int exponent) {
    if (isBase(base))
        m_exponents[std::size_t(base)] = exponent;
    else
        dbgWarn("UnitDimension::setExponent: bad BaseUnit");
    return *this;
}

UnitDimension& UnitDimension::setAbsolute(bool isAbsolute) {
    m_isAbsolute = isAbsolute;
    return *this;
}
