// Copies an area of one surface onto an area of another: stretched, mirrored, and combined with what is
// there.
#pragma once

#include "Platform/Graphics/Surface.h"

#include <functional>

namespace platform {

// `length` pixels from `start` on; a negative length runs backwards, from the pixel `start` itself.
struct Extent {
    int start;
    int length;
};

struct Area {
    Extent x;
    Extent y;
};

struct Transfer {
    Surface source;
    Area from;
    // A target pixel is the average of the source pixels that it covers, instead of the nearest one.
    bool averages = false;
    // Returns the new target pixel; empty for a plain copy.
    std::function<std::uint32_t(std::uint32_t source, std::uint32_t target)> combine = {};
};

// Target pixels that lie outside of the target, or whose source lies outside of the source, are left out.
// Both surfaces may be the same.
void transferPixels(const Surface& target, const Area& to, const Transfer& transfer);

} // namespace platform
