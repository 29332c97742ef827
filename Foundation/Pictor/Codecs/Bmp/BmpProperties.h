/*
 * Gives the density and channel order of a bitmap the form of codec properties. The reader can
 * list both, the writer adds only the density.
 */
#pragma once

#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"

namespace Pictor {

// Stored per metre, so a density per inch is refused: its owner converts it.
class BmpDensityProperty : public ClonedProperty<BmpDensityProperty, FormatCodecDensity> {
public:
    BmpDensityProperty(double x, double y) : ClonedProperty(x, y, DensityUnits::PerCentimetre) {
        describe(localizedText(106), localizedText(106), PropertyUsage::Ordinary);
    }
    bool setUnits(DensityUnits units) override { return units == DensityUnits::PerCentimetre; }
};

class BmpChannelOrderProperty
    : public ClonedProperty<BmpChannelOrderProperty, FormatCodecChannelOrderProperty> {
public:
    // The reader passes true for packed 16-bit pixels, which it delivers as stored, with blue in
    // the lowest bits.
    explicit BmpChannelOrderProperty(bool isBlueFirst) : ClonedProperty(0, isBlueFirst) {
        describe(localizedText(108), localizedText(109), PropertyUsage::Ordinary);
    }
};

} // namespace Pictor
