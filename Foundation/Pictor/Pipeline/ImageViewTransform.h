// A view of an image: where the image lands in a target of some size. It builds the chain of filters that
// delivers exactly the rows of the target, reading only the part of the image that is visible.
//
//     ImageViewTransform view(image, {400, 300});
//     view.setView({400, 0}, {0, 300}, {-400, 0}); // fills the target, turned clockwise by a quarter
//     if (RowProviderPtr rows = view.createRowProvider(ResampleKernel::Mitchell))
//         bitmapImage.drawFrom(std::move(rows), {0, 0}, /*transparent=*/false);
#pragma once

#include "Pictor/Pipeline/Resampler.h"
#include "Pictor/Pixels/Orientation.h"
#include "Pictor/Pixels/RowProvider.h"

namespace Pictor {

class Image;

// Splits the axes of a view into the nearest orientation and the angle, in radians, that remains.
void computeViewRotation(const Vector2d& xAxis, const Vector2d& yAxis, Orientation& orientation,
                         double& angle);

class ImageViewTransform {
public:
    // At first the image lies in the corner of the target at its own size. It must outlive the view and every
    // chain built from it. Several threads may build and read views of one image at once.
    ImageViewTransform(const Image& image, const Size2i& targetSize);

    // The image's corner (0, 0) lands on `origin`, its full width on `xAxis` and its full height on `yAxis`;
    // all are in target pixels.
    void setView(const Point2d& origin, const Vector2d& xAxis, const Vector2d& yAxis);
    // Matches an RGBA clear color to the image's palette, and carries it through the conversions of the
    // chain.
    void setAdaptClearColor(bool adapt) { m_adaptClearColor = adapt; }
    // Gray with transparent levels is scaled and turned as RGBA.
    void setKeepAlpha(bool keep) { m_keepAlpha = keep; }
    // Plain 64-bit data is sampled when the view is turned.
    void setKeepDataModel(bool keep) { m_keepDataModel = keep; }

    // Returns the rows of the target; what the image does not cover gets its clear color. Their model is the
    // image's, or what scaling and rotation make of it (see FilterFactory.h). Tiny, skewed and extremely
    // enlarged views, and models that cannot be resampled or sheared, get the nearest pixels.
    //
    // Returns null if nothing of the image is visible or the axes span no area. Exceptions of images and
    // filters pass through. For `useIntermediateScale` and `noDataValue` see `ScaleOptions`.
    RowProviderPtr createRowProvider(ResampleKernel kernel, bool useIntermediateScale = false,
                                     bool roundedShears = false);
    RowProviderPtr buildRowProviderChain(const float* noDataValue, ResampleKernel kernel,
                                         bool useIntermediateScale = false, bool roundedShears = false);

private:
    struct Layout;

    double skew() const;
    bool needsSampler(bool readsReducedSizes) const;
    RowProviderPtr sample() const;
    Layout layOut() const;
    Size2i offsetOf(const Layout& layout) const;
    void coverTurnedTarget(Layout& layout, bool roundedShears) const;
    ImagePixel background() const;

    Rectangle2i m_clip;
    const Image* m_image;
    ImagePixel m_clearColor;
    Point2d m_origin;
    Vector2d m_xAxis;
    Vector2d m_yAxis;
    Size2i m_imageSize;
    Size2i m_targetSize;
    bool m_adaptClearColor = false;
    bool m_keepAlpha = false;
    bool m_keepDataModel = false;
};

} // namespace Pictor
