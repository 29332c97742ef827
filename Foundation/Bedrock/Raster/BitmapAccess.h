// How the operations of `ARasterImage` reach the pixels of its bitmap, and how they refuse.
#pragma once

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Raster/ARasterImage.h"

#include <algorithm>

namespace Raster {

using platform::Surface;

inline constexpr std::uint32_t alphaMask = 0xFF000000;
constexpr bool isMarked(std::uint32_t pixel) { return (pixel & alphaMask) == 0; }

// Warns and returns false.
bool refuse(const AString& warning, SourcePlace place = SourcePlace::current());

// Null if there is no image or it has no bitmap. Valid as long as the bitmap.
const Surface* surfaceOf(const ARasterImage* image);
// The same, but with a warning, also if the bitmap has not 32 bits.
const Surface* checkSourceBitmap(const ARasterImage* image, SourcePlace place = SourcePlace::current());
// Returns the surface, or warns and returns null if the area is not inside it. Stands on a line of its own,
// since the journal limits the warnings of a line.
const Surface* checkSourceArea(const Surface* surface, const CRect& area,
                               SourcePlace place = SourcePlace::current());

constexpr CRect boundsOf(const Surface& surface) { return {0, 0, surface.width, surface.height}; }
constexpr bool hasNoArea(const CRect& area) { return area.Width() == 0 || area.Height() == 0; }
// An empty area may be inside, a mirrored one is not.
bool isInside(const CRect& area, const Surface& surface);

// The pixels of row `y` between the sides of the area, in a surface of 32 bits.
inline std::span<std::uint32_t> wordsOf(const Surface& surface, const CRect& area, int y) {
    return {reinterpret_cast<std::uint32_t*>(surface.row(y)) + area.left, std::size_t(area.Width())};
}

// Whether some pixel has an alpha above 0. What a device context paints has none anywhere, and is opaque.
bool hasAlpha(const Surface& surface);

// Changes with any pixel.
std::size_t fingerprintOf(const Surface& surface);

// Reads a row, from any depth, as an image has it: red first.
void readRedFirst(const Surface& surface, int y, std::uint32_t leastAlpha, std::span<std::uint32_t> row);

// Copies an area, in any depths, to the same size at (x, y).
void copyArea(const Surface& target, int x, int y, const Surface& source, const CRect& area);

} // namespace Raster
