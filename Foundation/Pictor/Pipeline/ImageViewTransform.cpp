#include "Pictor/Pipeline/ImageViewTransform.h"

#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageContext.h"
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pipeline/AffineView.h"
#include "Pictor/Pipeline/AlignToBox.h"
#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/Orient.h"
#include "Pictor/Pipeline/Rotate.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pipeline/ShearInterface.h"
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Rows/TileBand.h"

#include <climits>
#include <cmath>
#include <numbers>

namespace Pictor {

namespace {

// The perpendicular of `xAxis` that is as long as `yAxis` and lies on its side.
Vector2d idealYAxis(const Vector2d& xAxis, const Vector2d& yAxis) {
    const Vector2d ideal = xAxis.perpendicular().normalized() * yAxis.length();
    return ideal.dot(yAxis) < 0 ? -ideal : ideal;
}

bool areOrthogonal(const Vector2d& xAxis, const Vector2d& yAxis) {
    constexpr double halfDegree = 0.0087222;
    return (idealYAxis(xAxis, yAxis) - yAxis).length() <= 1.0 ||
           std::abs(xAxis.angleTo(yAxis) - std::numbers::pi / 2) <= halfDegree;
}

// Whether a strip of this length may be drawn without the rotation.
bool isNegligible(double angle, double length) {
    Vector2d end(length, 0);
    end.rotate(-angle);
    return Point2d(length, 0.0).distance({end.x, end.y}) < 5.0 && end.y / length < 0.001;
}

// A region of the oriented image as a region of the stored one.
Rectangle2i storedRegion(Rectangle2i region, Orientation orientation, const Size2i& imageSize) {
    const LineOrder order(orientation);
    const auto [right, bottom] = farCorner({0, 0}, orientedSize(imageSize, orientation));
    if (order.mirrored) region = {right - region.maxX, region.minY, right - region.minX, region.maxY};
    if (order.reversed) region = {region.minX, bottom - region.maxY, region.maxX, bottom - region.minY};
    return order.columns ? Rectangle2i(region.minY, region.minX, region.maxY, region.maxX) : region;
}

// Rounding errors must not make it a pixel longer, or a view at the image's own size is resampled.
Size2i wholePixels(const Vector2d& size) {
    constexpr double roundingError = 1e-6;
    return {ceilToInt(size.x - roundingError), ceilToInt(size.y - roundingError)};
}

// Returns null if the file cannot deliver the region near the requested size.
RowProviderPtr readReduced(const FileReadDescriptor& file, const Rectangle2i& region, const Size2i& request,
                           const DataModel& imageModel) {
    Size2i lower, upper;
    if (!file.chooseSubSampling(region.size(), request, lower, upper)) return nullptr;
    const bool isLowerNearer = std::abs(lower.width - request.width) < std::abs(upper.width - request.width);
    RowProviderPtr rows =
        file.subSampledRowProvider(region.size(), region.origin(), isLowerNearer ? lower : upper);
    if (!rows || !rows->isValid()) return nullptr;
    if (imageModel.kind() != ModelKind::Gray || rows->dataModel()->kind() != ModelKind::Gray) return rows;
    // The image may have been given opacities that its file does not have.
    return convertRows(std::move(rows), imageModel, {PixelType::Gray}, unchanged<std::uint8_t>());
}

// Rounding may place the scaled region so that a target pixel on the image gets none of its pixels. `corner`
// and `extent` are those of a Layout.
void coverTarget(int& offset, int& scaledLength, double corner, double extent, int targetLength) {
    const bool beginsInside = corner >= 0;
    const bool endsInside = corner + targetLength - 1 < extent;
    if (beginsInside && endsInside) offset = std::min(offset, scaledLength - targetLength);
    if (beginsInside) offset = std::max(offset, 0);
    if (!beginsInside && endsInside) scaledLength = std::max(scaledLength, offset + targetLength);
}

struct Source {
    RowProviderPtr rows;
    Orientation pending; // still to be applied to the rows
};

Source openSource(ImageRep& image, const FileReadDescriptor* file, const Rectangle2i& region,
                  Orientation orientation, const Size2i& scaledSize) {
    if (file) {
        const Size2i request = orientedSize(scaledSize, orientation);
        if (RowProviderPtr rows = readReduced(*file, region, request, *image.dataModel()))
            return {std::move(rows), orientation};
    }
    // Reading columns is slow: a region that shrinks much is turned after it has been scaled.
    const Size2i size = region.size();
    if (isTransposed(orientation) &&
        double(size.width) * size.height > 2.0 * scaledSize.width * scaledSize.height)
        return {image.read(size, region.origin()), orientation};
    return {image.read(size, region.origin(), orientation), Orientation::TopLeft};
}

} // namespace

// The view with its rotation taken out. "Oriented" is the image after the orientation, before the rotation.
struct ImageViewTransform::Layout {
    Orientation orientation = Orientation::TopLeft;
    double angle = 0;
    Vector2d extent;    // of the oriented image, in target pixels
    Point2d corner;     // of the target, from that of the oriented image, in target pixels
    Vector2d scale;     // target pixels for one oriented pixel
    Rectangle2i region; // the visible oriented pixels
    bool isVisible = false;
    bool isCovered = false; // the whole target lies on the image

    Vector2d scaledSize() const { return {region.size().width * scale.x, region.size().height * scale.y}; }
};

void computeViewRotation(const Vector2d& xAxis, const Vector2d& yAxis, Orientation& orientation,
                         double& angle) {
    const Vector2d axis = xAxis.nearestAxis();
    angle = axis.angleTo(xAxis);
    if (axis.perpendicular().dot(xAxis) < 0 && angle != 0) angle = -angle;

    const Vector2d side = idealYAxis(axis, yAxis);
    if (std::abs(axis.x) > std::abs(axis.y)) {
        if (axis.x > 0)
            orientation = side.y > 0 ? Orientation::TopLeft : Orientation::BottomLeft;
        else
            orientation = side.y > 0 ? Orientation::TopRight : Orientation::BottomRight;
    } else if (axis.y > 0) {
        orientation = side.x > 0 ? Orientation::LeftTop : Orientation::LeftBottom;
    } else {
        orientation = side.x > 0 ? Orientation::RightTop : Orientation::RightBottom;
    }
}

ImageViewTransform::ImageViewTransform(const Image& image, const Size2i& targetSize)
    : m_clip({0, 0}, image.rep()->size()), m_image(&image), m_clearColor(image.rep()->clearColor()),
      m_xAxis(image.rep()->size().width, 0), m_yAxis(0, image.rep()->size().height),
      m_imageSize(image.rep()->size()), m_targetSize(targetSize) {}

void ImageViewTransform::setView(const Point2d& origin, const Vector2d& xAxis, const Vector2d& yAxis) {
    m_origin = origin;
    m_xAxis = xAxis;
    m_yAxis = yAxis;
}

double ImageViewTransform::skew() const { return m_xAxis.angleTo(m_xAxis.nearestAxis()); }

bool ImageViewTransform::needsSampler(bool readsReducedSizes) const {
    const DataModel& model = *m_image->rep()->dataModel();
    const bool isPlain64 = model.kind() == ModelKind::Plain && model.hasPixelSizeCode(PixelSize::Bits64);
    if (m_keepDataModel && isPlain64 && m_xAxis.angle() != m_xAxis.nearestAxis().angle()) return true;
    if (m_targetSize.width <= 2 || m_targetSize.height <= 2 || m_imageSize.width <= 3 ||
        m_imageSize.height <= 3)
        return true;
    return (readsReducedSizes && isElongated(m_targetSize) && skew() > 0.008) ||
           !areOrthogonal(m_xAxis, m_yAxis);
}

RowProviderPtr ImageViewTransform::sample() const {
    // The filters leave tone mapping to the caller. So must the sampler, or the brightness would jump with
    // the zoom.
    const bool keepDataModel = m_keepDataModel || isHighDynamicRange(m_image->rep()->dataModel()->kind());
    return renderAffineView(m_image, m_targetSize, m_origin, m_xAxis, m_yAxis, keepDataModel);
}

ImageViewTransform::Layout ImageViewTransform::layOut() const {
    Layout layout;
    computeViewRotation(m_xAxis, m_yAxis, layout.orientation, layout.angle);

    Vector2d across(m_targetSize.width - 1, 0);
    Vector2d down(0, m_targetSize.height - 1);
    Vector2d toCorner = Point2d(0, 0) - m_origin;
    if (layout.angle != 0) {
        const Matrix3x3 back = Matrix3x3::rotationAbout(-layout.angle, m_origin);
        toCorner.transform(back);
        // The rotation is dropped only inside the strip: it begins where a square window there would.
        if (isElongated(m_targetSize) &&
            isNegligible(layout.angle, std::max(m_targetSize.width, m_targetSize.height) - 1)) {
            layout.angle = 0;
        } else {
            across.transform(back);
            down.transform(back);
        }
    }

    const LineOrder order(layout.orientation);
    const Size2i size = orientedSize(m_imageSize, layout.orientation);
    const Vector2d extent = order.columns ? Vector2d(m_yAxis.length(), m_xAxis.length())
                                          : Vector2d(m_xAxis.length(), m_yAxis.length());
    layout.extent = extent;
    layout.scale = {extent.x / size.width, extent.y / size.height};
    layout.corner = {toCorner.x + (order.mirrored ? extent.x : 0),
                     toCorner.y + (order.reversed ? extent.y : 0)};

    Point2d outline[] = {layout.corner, layout.corner + across, layout.corner + across + down,
                         layout.corner + down};
    layout.isCovered = true;
    for (Point2d& point : outline) {
        point = {point.x * (size.width / extent.x), point.y * (size.height / extent.y)};
        layout.isCovered &= point.x >= 0 && point.x < size.width && point.y >= 0 && point.y < size.height;
    }
    const Rectangle2i whole({0, 0}, size);
    layout.isVisible = clipPolygonBounds(whole, outline, layout.region) &&
                       whole.intersect(Rectangle2i(layout.region), layout.region);
    return layout;
}

// The corner of the target in the scaled region.
Size2i ImageViewTransform::offsetOf(const Layout& layout) const {
    const auto along = [this](double corner, double regionStart) {
        const int rounded = roundToInt(corner - regionStart);
        if (!isElongated(m_targetSize)) return rounded;
        // Neighboring strips meet without a seam when they start at whole pixels.
        const int snapped = truncateToInt(std::floor(corner - roundToInt(regionStart)));
        if (skew() > 0.01) return snapped;
        if (std::abs(double(snapped)) > std::abs(double(rounded))) return rounded;
        return std::abs(double(snapped)) <= 1 ? 0 : snapped;
    };
    return {along(layout.corner.x, layout.region.minX * layout.scale.x),
            along(layout.corner.y, layout.region.minY * layout.scale.y)};
}

// The corners of a turned target touch the borders of the region. Where rounding leaves them without pixels,
// more of the image is read.
void ImageViewTransform::coverTurnedTarget(Layout& layout, bool roundedShears) const {
    constexpr int mostMargins = 4;
    constexpr double edge = 3; // in target pixels; rounding moves the borders of a turned image
    const Rectangle2i whole({0, 0}, orientedSize(m_imageSize, layout.orientation));
    // One target pixel on each side, and at least one of the image.
    const int across = std::clamp(ceilToInt(1 / layout.scale.x), 1, whole.size().width),
              down = std::clamp(ceilToInt(1 / layout.scale.y), 1, whole.size().height);
    const auto liesOnImage = [&layout](int x, int y) {
        if (layout.isCovered) return true;
        Vector2d toPixel(x, y);
        toPixel.rotate(-layout.angle);
        const auto [left, top] = layout.corner + toPixel;
        return std::min({left, top, layout.extent.x - left, layout.extent.y - top}) >= edge;
    };
    for (int margin = 0; margin < mostMargins && layout.region != whole; ++margin) {
        const Vector2d size = layout.scaledSize();
        if (std::max(size.x, size.y) > INT_MAX ||
            Rotate::fills(m_targetSize, offsetOf(layout), wholePixels(size), layout.angle,
                          *m_image->rep()->dataModel(), roundedShears, m_keepAlpha, liesOnImage))
            return;
        const Rectangle2i& region = layout.region;
        const Rectangle2i larger(region.minX - across, region.minY - down, region.maxX + across,
                                 region.maxY + down);
        whole.intersect(Rectangle2i(larger), layout.region);
    }
}

ImagePixel ImageViewTransform::background() const {
    ImagePixel pixel = m_clearColor;
    const auto* const palette = dynamic_cast<const RgbPaletteModel*>(m_image->rep()->dataModel());
    if (m_adaptClearColor && palette && pixel.dataType == PixelType::Rgba)
        pixel.set(PixelType::Palette, std::uint8_t(palette->findNearestEntry(pixel.get<std::uint32_t>())));
    return pixel;
}

RowProviderPtr ImageViewTransform::createRowProvider(ResampleKernel kernel, bool useIntermediateScale,
                                                     bool roundedShears) {
    return buildRowProviderChain(nullptr, kernel, useIntermediateScale, roundedShears);
}

RowProviderPtr ImageViewTransform::buildRowProviderChain(const float* noDataValue, ResampleKernel kernel,
                                                         bool useIntermediateScale, bool roundedShears) {
    ImageRep& image = *m_image->rep();
    if (!image.isConstructed() || isEmpty(m_targetSize) || !spansArea(m_origin, m_xAxis, m_yAxis))
        return nullptr;
    const DataModel& model = *image.dataModel();
    auto* const tiled = dynamic_cast<TiledImage*>(&image);
    if (tiled) tiled->releaseWritableContexts();
    const std::unique_ptr<FileReadDescriptor> file = tiled ? tiled->openSubSamplingSource() : nullptr;
    if (needsSampler(/*readsReducedSizes=*/file != nullptr)) return sample();

    Layout layout = layOut();
    if (layout.angle != 0 && layout.isVisible) coverTurnedTarget(layout, roundedShears);
    // The outline of the image runs through the corners of its last pixels, not around them.
    if (!layout.isVisible) return layout.isCovered ? sample() : nullptr;
    // Beyond this enlargement most of the scaled region would be thrown away.
    const bool isExtreme =
        layout.scale.x > 1.5 * m_targetSize.width && layout.scale.y > 1.5 * m_targetSize.height;
    const Vector2d exactSize = layout.scaledSize();
    if (!isExtreme && std::max(exactSize.x, exactSize.y) > INT_MAX) return nullptr;
    Size2i scaledSize = wholePixels(exactSize);
    if (isEmpty(scaledSize)) return nullptr;
    Size2i offset = offsetOf(layout);
    if (layout.angle == 0) {
        coverTarget(offset.width, scaledSize.width, layout.corner.x, layout.extent.x, m_targetSize.width);
        coverTarget(offset.height, scaledSize.height, layout.corner.y, layout.extent.y, m_targetSize.height);
    }

    Rectangle2i region = storedRegion(layout.region, layout.orientation, m_imageSize);
    m_clip.intersect(Rectangle2i(region), region);
    if (region.size().width <= 2 && region.size().height <= 2 && layout.isCovered) {
        const auto context = m_image->createContext(ContextAccess::Read, m_imageSize, {0, 0}, 1);
        return std::make_unique<BlankSource>(m_targetSize, context->getPixel(region.minX, region.minY),
                                             model);
    }
    const bool isWasteful =
        std::max(layout.scale.x, layout.scale.y) > 8.0 * std::max(m_targetSize.width, m_targetSize.height);
    if (isExtreme || isWasteful || (layout.angle != 0 && !canShear(model))) return sample();

    auto [rows, orientation] = openSource(image, file.get(), region, layout.orientation, scaledSize);
    const Size2i request = orientedSize(scaledSize, orientation);
    if (rows->size() != request) {
        const ScaleOptions options{.useIntermediateScale = useIntermediateScale,
                                   .keepAlpha = m_keepAlpha,
                                   .noDataValue = noDataValue};
        rows = createScaleFilter(std::move(rows), request, canScale(model) ? kernel : ResampleKernel::Nearest,
                                 options);
        if (!rows) return nullptr;
    }

    // It follows the pixels through their conversions: a white bit must not become the gray 0.
    ImagePixel fill = convertedThrough(*rows, background());
    if (layout.angle != 0 && orientation != Orientation::TopLeft) {
        auto rotation = std::make_unique<OrientedRotate>(std::move(rows), orientation, layout.angle, fill,
                                                         roundedShears, m_keepAlpha, m_keepDataModel);
        mapPointThroughRotate(*rotation, offset);
        fill = rotation->rotation().background();
        rows = std::move(rotation);
    } else if (layout.angle != 0) {
        auto rotation = std::make_unique<Rotate>(std::move(rows), layout.angle, fill, roundedShears,
                                                 m_keepAlpha, m_keepDataModel);
        rotation->mapPoint(offset);
        fill = rotation->background();
        rows = std::move(rotation);
    } else if (orientation != Orientation::TopLeft) {
        rows = std::make_unique<Orient>(std::move(rows), orientation);
    }

    // A clear color of another model is the caller's wish for the output, unless it is to be adapted.
    if (m_clearColor.dataType != model.dataType() && !m_adaptClearColor) fill = m_clearColor;
    if (offset == Size2i{0, 0} && rows->size() == m_targetSize) return std::move(rows);
    return std::make_unique<AlignToBox>(std::move(rows), offset, m_targetSize, fill);
}

} // namespace Pictor
