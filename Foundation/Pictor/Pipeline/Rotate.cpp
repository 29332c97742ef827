#include "Pictor/Pipeline/Rotate.h"

#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/Orient.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pipeline/ShearInterface.h"
#include "Pictor/Pipeline/TiledYShear.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <cmath>

namespace Pictor {

namespace {

constexpr double largestWindowBytes = 30 * 1024 * 1024;

bool fitsScrollingShear(const RowProviderInterface& rows, double shear) {
    const ModelKind kind = rows.dataModel()->kind();
    const double windowRows = std::ceil((rows.size().width - 1) * std::abs(shear)) + 1;
    return (kind == ModelKind::Rgb || kind == ModelKind::Gray) &&
           rows.rowBytes() * windowRows <= largestWindowBytes;
}

// Writing in this orientation and reading plainly equals reading in the given one.
Orientation inverseOf(Orientation orientation) {
    if (orientation == Orientation::RightTop) return Orientation::LeftBottom;
    return orientation == Orientation::LeftBottom ? Orientation::RightTop : orientation;
}

} // namespace

Rotate::Rotate(RowProviderPtr rows, double angle, const ImagePixel& background, bool rounded, bool keepAlpha,
               bool keepDataModel)
    : m_alpha(-std::tan(angle / 2)), m_beta(std::sin(angle)), m_inputSize(rows->size()) {
    rows = createShearFilter(std::move(rows), m_alpha, background, rounded, keepAlpha, keepDataModel);
    if (!rows) throw new ImageFilterException("No valid inputs", FilterFailure::NoInput);
    m_firstShearSize = rows->size();
    m_background = convertedThrough(*rows, background);

    if (fitsScrollingShear(*rows, m_beta))
        rows = createYShearFilter(std::move(rows), -m_beta, m_background, rounded, keepAlpha);
    else
        rows = std::make_unique<TiledYShear>(std::move(rows), m_beta, m_background);
    m_secondShearSize = rows->size();
    auto* const scrolling = dynamic_cast<ShearInterface*>(rows.get());

    rows = createShearFilter(std::move(rows), m_alpha, m_background, rounded, keepAlpha, keepDataModel);
    const Rectangle2i crop = scrolling ? boundsIn(rows->size()) : Rectangle2i({0, 0}, rows->size());
    if (crop.minY > 0) {
        scrolling->skipRows(crop.minY);
        dynamic_cast<ShearInterface&>(*rows).skipRows(crop.minY);
    }
    m_cropOrigin = crop.origin();
    m_line.resize(int(rows->rowBytes()));
    connectInput(std::move(rows));
    init(crop.size());
    m_rowsLeft = size().height;
}

// `snap` is applied to both coordinates after each shear.
template <class Snap> Point2d Rotate::throughShears(Point2d point, Snap snap) const {
    adjustEdge(m_inputSize, m_alpha, point);
    point = {snap(point.x), snap(point.y)};
    mapCorner(m_firstShearSize, m_beta, point);
    point = {snap(point.x), snap(point.y)};
    adjustEdge(m_secondShearSize, m_alpha, point);
    return {snap(point.x), snap(point.y)};
}

Rectangle2i Rotate::boundsIn(const Size2i& lastShearSize) const {
    const auto [right, bottom] = farCorner({0, 0}, m_inputSize);
    Rectangle2i bounds;
    bounds.makeEmpty();
    for (const Point2d& corner :
         {Point2d(0, 0), Point2d(right, 0), Point2d(right, bottom), Point2d(0, bottom)}) {
        const Point2d low = throughShears(corner, truncateToInt);
        const Point2d high = throughShears(corner, roundToInt);
        bounds = {std::min(bounds.minX, int(low.x)), std::min(bounds.minY, int(low.y)),
                  std::max(bounds.maxX, int(high.x)), std::max(bounds.maxY, int(high.y))};
    }
    Rectangle2i crop({0, 0}, lastShearSize);
    bounds.intersect(Rectangle2i(crop), crop);
    return crop;
}

void Rotate::nextRow(DataBuffer& row) {
    if (m_rowsLeft < 1) return;
    input().nextRow(m_line);
    const auto pixelBytes = std::size_t(dataModel()->bitsPerPixel() / 8);
    std::memcpy(row.data(), m_line.constData() + pixelBytes * std::size_t(m_cropOrigin.width),
                pixelBytes * std::size_t(size().width));
    --m_rowsLeft;
}

void Rotate::mapPoint(Size2i& point) const {
    const Point2d moved = throughShears({point.width, point.height}, [](double value) { return value; });
    point = {truncateToInt(std::trunc(moved.x) - m_cropOrigin.width),
             truncateToInt(std::trunc(moved.y) - m_cropOrigin.height)};
}

// Rows are counted from the one that stays in place: the first, or for a negative factor the last.
void Rotate::adjustEdge(const Size2i& size, double shear, Point2d& point) {
    point.x += shear * (shear < 0 ? 1 - (size.height - point.y) : point.y);
}

// An X shear of the image turned by a quarter, in which the columns are rows.
void Rotate::mapCorner(const Size2i& size, double shear, Coord2d& point) {
    Point2d turned(size.height - 1 - point.y, point.x);
    adjustEdge(transposed(size), -shear, turned);
    point.y = ceilToInt(size.height - 1 + std::abs(shear) * (size.width - 1)) - turned.x;
}

OrientedRotate::OrientedRotate(RowProviderPtr source, Orientation orientation, double angle,
                               const ImagePixel& background, bool roundedShears, bool keepAlpha,
                               bool keepDataModel) {
    // The stored rows no longer know the conversions that they came through.
    const ImagePixel fill = convertedThrough(*source, background);
    deliver(
        std::make_unique<Rotate>(std::make_unique<ReorientFilter>(std::move(source), inverseOf(orientation)),
                                 angle, fill, roundedShears, keepAlpha, keepDataModel));
}

} // namespace Pictor
