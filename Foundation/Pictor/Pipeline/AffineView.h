// Renders any affine view of an image by picking a source pixel for each target pixel. `ImageViewTransform`
// falls back on it for views that its streaming filters cannot express.
#pragma once

#include "Pictor/Pixels/RowLoops.h"
#include "Pictor/Pixels/RowProvider.h"

namespace Pictor {

class Image;

// The image's corner lands on `origin`, its full width on `xAxis` and its full height on `yAxis`; all are in
// target pixels. The rest of the target gets the clear color. The result owns its pixels and has the image's
// model, except that packed and wide RGB is scaled linearly to 8-bit RGBA. With `keepDataModel`, half and
// float RGB keeps its model too.
//
// Returns null without a constructed image, for an empty target, and for axes that span no area.
RowProviderPtr renderAffineView(const Image* image, const Size2i& targetSize, const Point2d& origin,
                                const Vector2d& xAxis, const Vector2d& yAxis, bool keepDataModel = false);

// Whether the kind is half or float RGB, which is tone-mapped for display.
inline bool isHighDynamicRange(ModelKind kind) {
    return kind == ModelKind::Rgb16f || kind == ModelKind::Rgb32f;
}

// Whether the target is a thin strip, one of many that are drawn side by side.
bool isElongated(const Size2i& target);

// Whether all numbers are finite and the axes are neither zero nor parallel.
bool spansArea(const Point2d& origin, const Vector2d& xAxis, const Vector2d& yAxis);

// Each returns a pixel of an RgbModel in the order RedFirst. Floats are clamped to 0 to 1; NaN gives 0.
std::uint32_t unpackRgb16(std::uint16_t pixel, PackedLayout layout, ChannelOrder order);
std::uint32_t unpackRgb10(std::uint32_t pixel, ChannelOrder order);
std::uint32_t unpackRgb16i(const Quad<std::uint16_t>& pixel, ChannelOrder order);
std::uint32_t unpackRgbHalf(const Quad<std::uint16_t>& pixel, ChannelOrder order);
std::uint32_t unpackRgbFloat(const Quad<float>& pixel, ChannelOrder order);

} // namespace Pictor
