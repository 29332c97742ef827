// How a sequence of rows lies in an upright image: files deliver their rows, and images are read and pasted,
// in one of these eight ways.
#pragma once

#include "Pictor/Pixels/Geometry.h"

namespace Pictor {

// Names where the first row lies, then where its first pixel lies. From LeftTop on, a row is a column of the
// image.
enum class Orientation : int {
    TopLeft,
    TopRight,
    BottomLeft,
    BottomRight,
    LeftTop,
    RightTop,
    LeftBottom,
    RightBottom,
};

constexpr bool isKnown(Orientation orientation) {
    return orientation >= Orientation::TopLeft && orientation <= Orientation::RightBottom;
}

// Whether rows are columns of the image.
constexpr bool isTransposed(Orientation orientation) { return orientation >= Orientation::LeftTop; }

// Converts the size of the rows into that of the upright image, and the other way round.
constexpr Size2i orientedSize(const Size2i& size, Orientation orientation) {
    return isTransposed(orientation) ? Size2i{size.height, size.width} : size;
}

} // namespace Pictor
