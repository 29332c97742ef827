#pragma once

#include "Pictor/Codecs/Properties/CommonProperties.h"

namespace Pictor {

// Whole numbers of dots per inch, up to 65535; the setters refuse anything else.
class PcxDensityProperty : public ClonedProperty<PcxDensityProperty, FormatCodecDensity> {
public:
    PcxDensityProperty(std::uint16_t dpiX, std::uint16_t dpiY);

    bool setDensity(double x, double y) override;
    bool setUnits(DensityUnits units) override { return units == DensityUnits::PerInch; }
    int unitChoice() const override { return 1; }
    void getDpi(std::uint16_t& x, std::uint16_t& y) const;
};

} // namespace Pictor
