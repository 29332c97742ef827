/*
 * Converts values by way of a stored form: the offset is added, the factor applied, and a slope
 * given as an angle or as 1 : x becomes rise over run; the way back undoes these steps in reverse.
 * The catalog factors are metric, so the universal conversions first rescale them by the length
 * exponent of the unit. Nothing is checked here.
 */
#include "Bedrock/Units/UnitConversion.h"

#include "Bedrock/Geometry/Vectors/Scalars.h"

#include <cmath>

namespace UnitConversion {
namespace {

using enum DisplayUnitType::Enum;

constexpr double metersPerFoot = 0.3048;

// Two units of slope are not proportional to the stored ratio of rise to run: an angle, and the x of 1 : x.
bool isLinear(const DisplayUnitTypeInfo& unit) {
    return unit.getDisplayUnitType() != DUT_SLOPE_DEGREES && unit.getDisplayUnitType() != DUT_1_RATIO;
}

// An angle within 0.01 degrees of the vertical, up or down, counts as 89.99 degrees.
double slopeOfAngle(double radians) {
    constexpr double steepest = 1.5706217938696954;
    constexpr double tolerance = 1e-9;
    // The ranges run from 89.99 to 90.01 and from 269.99 to 270.01 degrees. Both give the same
    // positive slope, about 5729.58, so the sign of a downward vertical is lost.
    const bool isVertical = angleBetween(steepest, 1.5709708597200944, radians, tolerance) ||
                            angleBetween(4.712214447459486, 4.712563513309884, radians, tolerance);
    return std::tan(isVertical ? steepest : radians);
}

// A level slope stays 0.
double reciprocal(double ratio) { return std::abs(ratio) > 1e-9 ? 1 / ratio : ratio; }

double toStored(const DisplayUnitTypeInfo& unit, double scaled) {
    if (isLinear(unit)) return scaled;
    return unit.getDisplayUnitType() == DUT_SLOPE_DEGREES ? slopeOfAngle(scaled) : reciprocal(scaled);
}

// Undoes toStored. The reciprocal is its own inverse, so 1 : x uses the same function both ways.
double fromStored(const DisplayUnitTypeInfo& unit, double stored) {
    if (isLinear(unit)) return stored;
    return unit.getDisplayUnitType() == DUT_SLOPE_DEGREES ? std::atan(stored) : reciprocal(stored);
}

double factorIn(UnitSystem::Enum system, const DisplayUnitTypeInfo& unit) {
    return betweenSystems(unit.getUnitDimension(), UnitSystem::Metric, unit.getConversionFactor(), system);
}

} // namespace

double betweenSystems(const UnitDimension& dimension, UnitSystem::Enum from, double value,
                      UnitSystem::Enum to) {
    const std::int64_t exponent = dimension.getExponent(BaseUnit::Length);
    if (from == to || exponent == 0) return value;
    double factor = metersPerFoot;
    for (std::int64_t power = std::abs(exponent); power > 1; --power) factor *= metersPerFoot;
    // A positive exponent multiplies on the way to metric and divides on the way back; a negative
    // one does the opposite. One square meter has exponent 2, so in feet it is 1 / 0.09290304,
    // about 10.764.
    return (to == UnitSystem::Metric) == (exponent > 0) ? value * factor : value / factor;
}

double betweenUnits(const DisplayUnitTypeInfo& from, double value, const DisplayUnitTypeInfo& to) {
    // The same record means the same unit, and the value comes back without any rounding.
    if (&from == &to) return value;
    const double shifted = value + from.getConversionOffset();
    // Proportional units need no stored form. For 1 inch in millimeters the factors give 0.0254 /
    // 0.001, which is then multiplied by 1 to make 25.4.
    if (isLinear(from) && isLinear(to))
        return from.getConversionFactor() / to.getConversionFactor() * shifted - to.getConversionOffset();
    // For 1 : 50 in percent, 50 is stored as 0.02 and then divided by 0.01, which gives 2.
    const double stored = toStored(from, shifted * from.getConversionFactor());
    return fromStored(to, stored) / to.getConversionFactor() - to.getConversionOffset();
}

double toUniversal(const DisplayUnitTypeInfo& unit, double value, UnitSystem::Enum system) {
    return toStored(unit, factorIn(system, unit) * (unit.getConversionOffset() + value));
}

double fromUniversal(UnitSystem::Enum system, double value, const DisplayUnitTypeInfo& unit) {
    return fromStored(unit, value) / factorIn(system, unit) - unit.getConversionOffset();
}

} // namespace UnitConversion
