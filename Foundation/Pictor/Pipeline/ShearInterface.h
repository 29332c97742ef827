// What the stages of a rotation by three shears have in common.
#pragma once

#include "Pictor/Pixels/ImageFilter.h"

namespace Pictor {

class ShearInterface {
public:
    // Passes over `count` output rows, from 0 to the number of rows left, without delivering them. An X shear
    // only counts them: the caller makes its input skip the same rows. A Y shear reads what they need.
    virtual void skipRows(int count) = 0;
    virtual ~ShearInterface() = default;
};

enum class ShearKind {
    Interpolated, // neighbors are blended by the fraction of a pixel that a line moves
    Rounded,      // lines move by whole pixels
};

// How far a shear moves a line of `lineCount`. None is moved back: with a negative factor the last one stays.
inline double lineShift(int line, int lineCount, double shear) {
    return (shear < 0 ? line + 1 - lineCount : line) * shear;
}

// Whether a pixel of 8-bit samples has a share to give away.
inline bool isBlendedByte(double fraction) { return fraction * 255 >= 1; }

// The share of each byte value that moves on to the neighbor, for a fraction from 0 up to 1.
inline void fillShareTable(std::uint8_t* table, double fraction) {
    for (int value = 0; value < 256; ++value) table[value] = static_cast<std::uint8_t>(value * fraction);
}

// The pixel as one of the provider's output: carried down its chain if the provider is a filter.
inline ImagePixel convertedThrough(const RowProviderInterface& rows, ImagePixel pixel) {
    if (const auto* filter = dynamic_cast<const ImageFilter*>(&rows)) filter->convertPixel(pixel);
    return pixel;
}

} // namespace Pictor
