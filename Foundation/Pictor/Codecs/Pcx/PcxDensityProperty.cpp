/*
 * Holds a density as whole dots per inch and checks values on entry, so that getDpi can narrow
 * them without loss.
 */
#include "Pictor/Codecs/Pcx/PcxDensityProperty.h"

#include "Pictor/Codecs/Properties/NamedProperties.h"

#include <cmath>

namespace Pictor {

PcxDensityProperty::PcxDensityProperty(std::uint16_t dpiX, std::uint16_t dpiY)
    : ClonedProperty(0, 0, DensityUnits::PerCentimetre) {
    giveName(*this, {.name = 8103});
    // The base versions are called by name because this class's own setUnits stores nothing.
    FormatCodecDensity::setDensity(dpiX, dpiY);
    FormatCodecDensity::setUnits(DensityUnits::PerInch);
}

bool PcxDensityProperty::setDensity(double x, double y) {
    // NaN fails the comparisons, and 72.5 fails the last one.
    const auto fits = [](double dpi) { return dpi >= 0 && dpi <= UINT16_MAX && dpi == std::floor(dpi); };
    return fits(x) && fits(y) && FormatCodecDensity::setDensity(x, y);
}

void PcxDensityProperty::getDpi(std::uint16_t& x, std::uint16_t& y) const {
    double densityX, densityY;
    getDensity(densityX, densityY);
    x = std::uint16_t(densityX);
    y = std::uint16_t(densityY);
}

} // namespace Pictor
