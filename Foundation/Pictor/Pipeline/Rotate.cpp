/*
 * Rotates an image by three shears in a chain of row filters: along the rows by -tan(angle / 2),
 * along the columns by sin(angle), and along the rows again. The constructor builds the chain and
 * works out a crop, after which `nextRow` pulls a sheared row and copies the wanted part. `fills`
 * retraces the shears backward without reading pixels, to tell whether a box of the output is
 * covered by the input. The filters, `ShearTrace` and `throughShears` must agree on factors, sizes
 * and the kind of column shear, or positions no longer match the pixels.
 */
#include "Pictor/Pipeline/Rotate.h"

#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/Orient.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pipeline/ShearInterface.h"
#include "Pictor/Pipeline/TiledYShear.h"
#include "Pictor/Pipeline/XShear.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <cmath>

namespace Pictor {

namespace {

constexpr double largestWindowBytes = 30 * 1024 * 1024;

bool fitsScrollingShear(int width, double rowBytes, double shear) {
    // The window has one row more than the largest shift of a column. At a shear of 0.5, 4001
    // pixels of 4 bytes need 2001 rows of 16004 bytes, about 32.0 million, which is over the limit
    // of 31457280.
    return rowBytes * (std::ceil((width - 1) * std::abs(shear)) + 1) <= largestWindowBytes;
}

bool fitsScrollingShear(const RowProviderInterface& rows, double shear) {
    // Other kinds go to the tiled shear, whatever their size.
    const ModelKind kind = rows.dataModel()->kind();
    return (kind == ModelKind::Rgb || kind == ModelKind::Gray) &&
           fitsScrollingShear(rows.size().width, rows.rowBytes(), shear);
}

// Writing in this orientation and reading plainly equals reading in the given one.
Orientation inverseOf(Orientation orientation) {
    // The two quarter turns undo each other; the other orientations are their own inverses.
    if (orientation == Orientation::RightTop) return Orientation::LeftBottom;
    return orientation == Orientation::LeftBottom ? Orientation::RightTop : orientation;
}

// Whether a pixel changes that gives this fraction of its value away and gets nothing for it.
bool isLossy(const ShearMethod& method, double fraction) {
    // Rounded shears move whole pixels, so none is split.
    if (method.kind == ShearKind::Rounded) return false;
    // The finer the samples are stored, the smaller the fraction that still changes them.
    switch (method.pixel) {
    case ShearedPixel::Any:
        return false;
    case ShearedPixel::Gray:
    case ShearedPixel::Rgb:
        return isBlendedByte(fraction);
    case ShearedPixel::Data16u:
    case ShearedPixel::Data16s:
    case ShearedPixel::Rgb16i:
        return std::abs(fraction) >= 0x1p-16;
    case ShearedPixel::Half:
    case ShearedPixel::Rgb16f:
        return std::abs(fraction) >= 0x1p-12;
    case ShearedPixel::Data32f:
    case ShearedPixel::Rgb32f:
        return std::abs(fraction) >= 0x1p-25;
    default:
        return std::abs(fraction) >= 0x1p-32;
    }
}

// The pixels of the input that the shears of a rotation combine, as XShear, YShear and TiledYShear do.
class ShearTrace {
public:
    ShearTrace(const Size2i& inputSize, double angle, const DataModel& model, const ShearMethod& method)
        : m_alpha(-std::tan(angle / 2)), m_beta(std::sin(angle)), m_rows(method), m_inputSize(inputSize),
          m_firstSize(shearedSize(inputSize, m_alpha)) {
        const auto [width, height] = m_firstSize;
        const bool isRgb = method.pixel == ShearedPixel::Rgb;
        const bool isGray = method.pixel == ShearedPixel::Gray && model.kind() != ModelKind::Plain;
        // Repeats the choice that the constructor of `Rotate` makes from the rows of the first
        // shear. The two must change together, because the two column shears place and blend
        // pixels differently.
        m_isScrolled = (isRgb || isGray) && fitsScrollingShear(width, isRgb ? 4.0 * width : width, m_beta);
        if (TiledYShear::blendsColumns(model.kind())) m_columns = method;
        m_secondSize = {width, m_isScrolled ? height + ceilToInt((width - 1) * std::abs(m_beta))
                                            : shearedSize(transposed(m_firstSize), m_beta).width};
    }

    Size2i outputPositionOf(const Size2i& inputPosition) const {
        // Takes the steps of `throughShears` without snapping and without the crop, so the result
        // is a position in the whole output of the last shear.
        Point2d point(inputPosition.width, inputPosition.height);
        Rotate::adjustEdge(m_inputSize, m_alpha, point);
        Rotate::mapCorner(m_firstSize, m_beta, point);
        Rotate::adjustEdge(m_secondSize, m_alpha, point);
        return {truncateToInt(point.x), truncateToInt(point.y)};
    }

    // Whether none of the pixels behind that one of the output lies outside of the input.
    bool isInside(int x, int y) const {
        // Undoes the shears from the last to the first. Each step leads to one or two pixels of
        // the image before it, so up to eight input pixels are looked at.
        return isRowInside(m_rows, m_secondSize, m_alpha, x, y, [this](int column, int row) {
            const auto isFirstInside = [this](int firstX, int firstY) {
                return isRowInside(m_rows, m_inputSize, m_alpha, firstX, firstY,
                                   [](int, int) { return true; });
            };
            return m_isScrolled ? isScrolledColumnInside(column, row, isFirstInside)
                                : isTiledColumnInside(column, row, isFirstInside);
        });
    }

private:
    template <class Next>
    static bool isRowInside(const ShearMethod& method, const Size2i& size, double shear, int x, int y,
                            Next next) {
        if (y < 0 || y >= size.height) return false;
        const double shift = lineShift(y, size.height, shear);
        // A shift of 2.3 gives an offset of 2, so output pixel 10 comes from pixel 8 and, if the
        // remaining 0.3 is lossy, from pixel 9 too.
        const int offset = std::clamp(roundToInt(shift), 0, shearedSize(size, shear).width - size.width);
        const int source = x - offset;
        const int last = source + (isLossy(method, offset - shift) ? 1 : 0);
        // A pixel that needs a neighbor beyond the end of the row counts as outside.
        return source >= 0 && last < size.width && next(source, y) && (last == source || next(last, y));
    }

    // Columns are sheared as rows that begin at the bottom.
    template <class Next> bool isTiledColumnInside(int x, int y, Next next) const {
        // Heights are flipped on the way in and back on the way out. If the shear grows the height
        // from 80 to 100, row 99 is position 0, and with no offset that is row 79 of the image
        // before.
        return isRowInside(
            m_columns, transposed(m_firstSize), -m_beta, m_secondSize.height - 1 - y, x,
            [&](int height, int column) { return next(column, m_firstSize.height - 1 - height); });
    }

    template <class Next> bool isScrolledColumnInside(int x, int y, Next next) const {
        const bool isBlended = m_rows.kind == ShearKind::Interpolated;
        const double shift = lineShift(x, m_firstSize.width, -m_beta);
        // With 20 rows added, a shift of 5.25 and y = 30, blending takes window row 6 and thus
        // source row 16; row 15 joins in if 0.75 counts as blended.
        const int windowRow = isBlended ? ceilToInt(shift) : roundToInt(shift);
        const int source = y - (m_secondSize.height - m_firstSize.height) + windowRow;
        const int first = source - (isBlended && isBlendedByte(windowRow - shift) ? 1 : 0);
        return first >= 0 && source < m_firstSize.height && next(x, source) &&
               (first == source || next(x, first));
    }

    const double m_alpha;
    const double m_beta;
    const ShearMethod m_rows;
    ShearMethod m_columns; // of a TiledYShear
    bool m_isScrolled = false;
    const Size2i m_inputSize;
    const Size2i m_firstSize;
    Size2i m_secondSize;
};

} // namespace

bool Rotate::fills(const Size2i& boxSize, const Size2i& corner, const Size2i& inputSize, double angle,
                   const DataModel& model, bool rounded, bool keepAlpha,
                   const std::function<bool(int x, int y)>& counts) {
    const std::optional<ShearMethod> method = shearMethodFor(model, rounded, keepAlpha);
    // Without a shear method for the model nothing is traced, and the box counts as filled.
    if (!method) return true;
    const ShearTrace trace(inputSize, angle, model, *method);
    // `corner` is a position in the input; the output pixel that it maps to becomes the origin of
    // the box.
    const auto [left, top] = trace.outputPositionOf(corner);
    // `counts` gets positions within the box and is asked only about pixels that are not inside.
    // The corners lie on two borders, so it may be asked about them twice.
    const auto isMissing = [&](int x, int y) { return !trace.isInside(left + x, top + y) && counts(x, y); };
    // The input is convex, so the border of the box tells.
    for (int x = 0; x < boxSize.width; ++x)
        if (isMissing(x, 0) || isMissing(x, boxSize.height - 1)) return false;
    for (int y = 0; y < boxSize.height; ++y)
        if (isMissing(0, y) || isMissing(boxSize.width - 1, y)) return false;
    return true;
}

Rotate::Rotate(RowProviderPtr rows, double angle, const ImagePixel& background, bool rounded, bool keepAlpha,
               bool keepDataModel)
    : m_alpha(-std::tan(angle / 2)), m_beta(std::sin(angle)), m_inputSize(rows->size()) {
    rows = createShearFilter(std::move(rows), m_alpha, background, rounded, keepAlpha, keepDataModel);
    if (!rows) throw new ImageFilterException("No valid inputs", FilterFailure::NoInput);
    m_firstShearSize = rows->size();
    // Converted while the first shear is still at hand; a last shear behind the tiled one needs
    // it.
    m_background = convertedThrough(*rows, background);

    // The two column shears take the factor with opposite signs.
    if (fitsScrollingShear(*rows, m_beta))
        rows = createYShearFilter(std::move(rows), -m_beta, background, rounded, keepAlpha);
    else
        rows = std::make_unique<TiledYShear>(std::move(rows), m_beta, background);
    m_secondShearSize = rows->size();
    // Null for the tiled shear. The pointer is used after the move below, while the last shear
    // holds the object.
    auto* const scrolling = dynamic_cast<ShearInterface*>(rows.get());

    // Each shear converts the background by itself, but the tiled one passes stored rows on, which no longer
    // know the conversions.
    rows = createShearFilter(std::move(rows), m_alpha, scrolling ? background : m_background, rounded,
                             keepAlpha, keepDataModel);
    const Rectangle2i crop = scrolling ? boundsIn(rows->size()) : Rectangle2i({0, 0}, rows->size());
    // Both shears must skip the same rows. The shift of the last one depends on the row number, so
    // skipping in the column shear alone would give each row the shift of another.
    if (crop.minY > 0) {
        scrolling->skipRows(crop.minY);
        dynamic_cast<ShearInterface&>(*rows).skipRows(crop.minY);
    }
    m_cropOrigin = crop.origin();
    // Holds a whole row before the crop, so it is sized while `rows` is still here.
    m_line.resize(int(rows->rowBytes()));
    connectInput(std::move(rows));
    init(crop.size());
    m_rowsLeft = size().height;
}

// `snap` is applied to both coordinates after each shear.
template <class Snap> Point2d Rotate::throughShears(Point2d point, Snap snap) const {
    // Each step takes the size of the image that enters that shear, in the order in which the
    // constructor chains them.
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
        // Snapping by truncation and by rounding can end on different pixels, so the bounds take
        // the lower from one and the upper from the other.
        const Point2d low = throughShears(corner, truncateToInt);
        const Point2d high = throughShears(corner, roundToInt);
        bounds = {std::min(bounds.minX, int(low.x)), std::min(bounds.minY, int(low.y)),
                  std::max(bounds.maxX, int(high.x)), std::max(bounds.maxY, int(high.y))};
    }
    Rectangle2i crop({0, 0}, lastShearSize);
    // `crop` also receives the result, so a copy of it is passed as the operand.
    bounds.intersect(Rectangle2i(crop), crop);
    return crop;
}

void Rotate::nextRow(DataBuffer& row) {
    // Calls after the last cropped row leave `row` unchanged.
    if (m_rowsLeft < 1) return;
    input().nextRow(m_line);
    const auto pixelBytes = std::size_t(dataModel()->bitsPerPixel() / 8);
    // Rows above the crop were skipped in the constructor, so only columns are cut here: with 4
    // bytes a pixel and an origin of 12, the copy begins at byte 48.
    std::memcpy(row.data(), m_line.constData() + pixelBytes * std::size_t(m_cropOrigin.width),
                pixelBytes * std::size_t(size().width));
    --m_rowsLeft;
}

void Rotate::mapPoint(Size2i& point) const {
    const Point2d moved = throughShears({point.width, point.height}, [](double value) { return value; });
    // Truncation comes before the subtraction: 2.5 with an origin of 3 gives -1, where truncating
    // the difference would give 0.
    point = {truncateToInt(std::trunc(moved.x) - m_cropOrigin.width),
             truncateToInt(std::trunc(moved.y) - m_cropOrigin.height)};
}

// Rows are counted from the one that stays in place: the first, or for a negative factor the last.
void Rotate::adjustEdge(const Size2i& size, double shear, Point2d& point) {
    // No row of the image moves to the left. With a factor of -0.5 and a height of 11, row 0 moves
    // right by 5 and row 10 stays.
    point.x += shear * (shear < 0 ? 1 - (size.height - point.y) : point.y);
}

// An X shear of the image turned by a quarter, in which the columns are rows.
void Rotate::mapCorner(const Size2i& size, double shear, Coord2d& point) {
    // For a size of 21 by 11 and a factor of 0.5, (0, 0) stays in place and (20, 0) moves down to
    // y = 10. The x coordinate is not changed.
    Point2d turned(size.height - 1 - point.y, point.x);
    adjustEdge(transposed(size), -shear, turned);
    point.y = ceilToInt(size.height - 1 + std::abs(shear) * (size.width - 1)) - turned.x;
}

OrientedRotate::OrientedRotate(RowProviderPtr source, Orientation orientation, double angle,
                               const ImagePixel& background, bool roundedShears, bool keepAlpha,
                               bool keepDataModel) {
    // The stored rows no longer know the conversions that they came through.
    const ImagePixel fill = convertedThrough(*source, background);
    // The rotation works on the image as reading it in `orientation` gives it. `fill` has to be
    // computed before this, since `source` is moved away here.
    deliver(
        std::make_unique<Rotate>(std::make_unique<ReorientFilter>(std::move(source), inverseOf(orientation)),
                                 angle, fill, roundedShears, keepAlpha, keepDataModel));
}

} // namespace Pictor
