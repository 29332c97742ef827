// What IG4 and RLC files say besides their pixels. Each format has classes of its own, made from the same
// templates; callers use the names at the end.
//
// Raster edits are shapes that a drawing application has recorded against the image. They are handed on as
// they are stored, and change no pixel.
#pragma once

#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/TrailerRaster/Trailer.h"

#include <array>

namespace Pictor {

// The second base of a format's numbered properties.
template <TrailerFormat Format> class TrailerProperty {
public:
    explicit TrailerProperty(int number) : m_number(number) {}
    TrailerProperty(const TrailerProperty&) = default;
    TrailerProperty& operator=(const TrailerProperty&) = default;
    virtual ~TrailerProperty() = default;

    // From 1 on: foreground color, image reference (RLC only), the set of edits, then each RasterEditKind.
    int propertyNumber() const { return m_number; }

private:
    int m_number;
};

// The texts that name those properties, in the order of their numbers.
inline constexpr int ig4PropertyNames[] = {6106, 6108, 6110, 6112, 6114, 6116, 6118};
inline constexpr int rlcPropertyNames[] = {12108, 12106, 12110, 12112, 12114, 12116, 12118, 12120};

// An edit is stored in 168 bytes: its kind (1), flags (1), the points of a polygon (2), 4 not read, 20
// doubles.
enum class RasterEditKind : std::uint8_t { Rectangle, Polygon, Circle, Donut, Arc };

struct RectangleShape {
    static constexpr RasterEditKind kind = RasterEditKind::Rectangle;
    std::array<double, 4> values; // the first, fourth, third and second stored
};
struct PolygonShape {
    static constexpr RasterEditKind kind = RasterEditKind::Polygon;
    std::vector<Point2d> points; // 1 to 10
};
struct CircleShape {
    static constexpr RasterEditKind kind = RasterEditKind::Circle;
    Point2d center;
    double radius;
};
struct DonutShape {
    static constexpr RasterEditKind kind = RasterEditKind::Donut;
    Point2d center;
    std::array<double, 2> values;
};
struct ArcShape {
    static constexpr RasterEditKind kind = RasterEditKind::Arc;
    Point2d center;
    std::array<double, 4> values;
};

template <TrailerFormat Format>
class RasterEdit : public FormatCodecPropertyInterface, public TrailerProperty<Format> {
public:
    RasterEditKind kind() const { return m_kind; }
    bool isFlagged() const { return m_isFlagged; }

protected:
    RasterEdit(int number, RasterEditKind kind, bool isFlagged)
        : FormatCodecPropertyInterface(PropertyId::CodecSpecific, PropertyValue::None,
                                       /*valueCount=*/Format == TrailerFormat::Ig4 ? -1 : 1),
          TrailerProperty<Format>(number), m_kind(kind), m_isFlagged(isFlagged) {}

private:
    RasterEditKind m_kind;
    bool m_isFlagged;
};

template <TrailerFormat Format, class Shape>
class ShapedRasterEdit : public ClonedProperty<ShapedRasterEdit<Format, Shape>, RasterEdit<Format>> {
public:
    ShapedRasterEdit(int number, Shape shape, bool isFlagged)
        : ClonedProperty<ShapedRasterEdit, RasterEdit<Format>>(number, Shape::kind, isFlagged),
          m_shape(std::move(shape)) {}
    const Shape& shape() const { return m_shape; }

private:
    Shape m_shape;
};

template <TrailerFormat Format>
using RasterEdits = CodedProperty<FormatCodecInclusivePropertySetInterface, TrailerProperty<Format>>;
template <TrailerFormat Format>
using ForegroundColor = CodedProperty<FormatCodecColorProperty, TrailerProperty<Format>>;

class TrailerDensity : public ClonedProperty<TrailerDensity, FormatCodecDensity> {
public:
    explicit TrailerDensity(double pixelsPerInch);
    int unitChoice() const override { return 2; }
};

// In inches. Not valid when a number is not finite or a pixel has no size.
class TrailerCorrelation : public ClonedProperty<TrailerCorrelation, FormatCodecCorrelation> {
public:
    // Without the block's rotation.
    explicit TrailerCorrelation(const PlacementBlock& block);
    // With it. For an image of that size that is turned by exactly one to three quarters, the stored origin
    // is the lower-left corner of the area that it covers.
    TrailerCorrelation(const PlacementBlock& block, const Size2i& size);
};

// A frame of either format; look-ups search the whole list of `properties`.
template <TrailerFormat Format> class TrailerFrame : public ReadFrameBase {
public:
    using ReadFrameBase::ReadFrameBase;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override;

protected:
    // Appends placement, density, the name of the file if the entry is a reference, and foreground color.
    // Appends nothing for an entry without a PlacementBlock.
    static void addImageProperties(const BoundedReader& file, const TrailerEntry& entry,
                                   FormatCodecPropertySetIterator& list);
    // Appends a set of edits, if the entry has one that the file holds.
    static void addRasterEdits(const BoundedReader& file, const TrailerEntry& entry,
                               FormatCodecPropertySetIterator& list);
};

using Ig4Property = TrailerProperty<TrailerFormat::Ig4>;
using Ig4RasterEdit = RasterEdit<TrailerFormat::Ig4>;
using Ig4RectangleEdit = ShapedRasterEdit<TrailerFormat::Ig4, RectangleShape>;
using Ig4PolygonEdit = ShapedRasterEdit<TrailerFormat::Ig4, PolygonShape>;
using Ig4CircleEdit = ShapedRasterEdit<TrailerFormat::Ig4, CircleShape>;
using Ig4DonutEdit = ShapedRasterEdit<TrailerFormat::Ig4, DonutShape>;
using Ig4ArcEdit = ShapedRasterEdit<TrailerFormat::Ig4, ArcShape>;
using Ig4RasterEdits = RasterEdits<TrailerFormat::Ig4>;
using Ig4ForegroundColor = ForegroundColor<TrailerFormat::Ig4>;
using Ig4Density = TrailerDensity;
using Ig4Correlation = TrailerCorrelation;

using RlcProperty = TrailerProperty<TrailerFormat::Rlc>;
using RlcRasterEdit = RasterEdit<TrailerFormat::Rlc>;
using RlcRectangleEdit = ShapedRasterEdit<TrailerFormat::Rlc, RectangleShape>;
using RlcPolygonEdit = ShapedRasterEdit<TrailerFormat::Rlc, PolygonShape>;
using RlcCircleEdit = ShapedRasterEdit<TrailerFormat::Rlc, CircleShape>;
using RlcDonutEdit = ShapedRasterEdit<TrailerFormat::Rlc, DonutShape>;
using RlcArcEdit = ShapedRasterEdit<TrailerFormat::Rlc, ArcShape>;
using RlcRasterEdits = RasterEdits<TrailerFormat::Rlc>;
using RlcForegroundColor = ForegroundColor<TrailerFormat::Rlc>;
using RlcImageReference = CodedProperty<FormatCodecStringProperty, RlcProperty>;
using RlcDensity = TrailerDensity;
using RlcCorrelation = TrailerCorrelation;

} // namespace Pictor
