// The physical dimension of a quantity: an exponent for each base quantity. Only units of equal dimensions
// convert into each other.
//
//     const auto pressure =
//         UnitDimension(BaseUnit::Length, -1).setExponent(BaseUnit::Mass, 1).setExponent(BaseUnit::Time, -2);
#pragma once

#include "Bedrock/Core/Text/AString.h"

#include <array>

enum class BaseUnit : int {
    Length,
    Angle,
    Mass,
    Time,
    ElectricCurrent,
    Temperature,
    LuminousIntensity,
    SolidAngle
};
inline constexpr int baseUnitCount = 8;

// Returns a name such as "Electric_Current", or "Unknown".
AString baseUnitToString(BaseUnit base);

class UnitDimension {
public:
    UnitDimension() = default; // dimensionless
    UnitDimension(BaseUnit base, int exponent) { setExponent(base, exponent); }

    // A value that is no base quantity has the exponent 0; setting it warns and changes nothing.
    int getExponent(BaseUnit base) const { return isBase(base) ? m_exponents[std::size_t(base)] : 0; }
    UnitDimension& setExponent(BaseUnit base, int exponent);

    // Tells a value on a scale, such as a temperature, from a difference of two such values.
    bool isAbsolute() const { return m_isAbsolute; }
    UnitDimension& setAbsolute(bool isAbsolute);

    // Orders by the exponents, length first; then a difference comes before its absolute quantity.
    friend auto operator<=>(const UnitDimension&, const UnitDimension&) = default;
    // Every conversion asks this; the default would call memcmp.
    friend bool operator==(const UnitDimension& a, const UnitDimension& b) {
        int differences = a.m_isAbsolute != b.m_isAbsolute;
        for (std::size_t i = 0; i < a.m_exponents.size(); ++i)
            differences |= a.m_exponents[i] ^ b.m_exponents[i];
        return differences == 0;
    }

private:
    static bool isBase(BaseUnit base) { return unsigned(base) < unsigned(baseUnitCount); }

    std::array<int, baseUnitCount> m_exponents = {};
    bool m_isAbsolute = false;
};
