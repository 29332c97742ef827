/*
 * Turns the blocks of a trailer into the properties of a frame: placement, density, color,
 * reference and edits. The frames of both codecs call addImageProperties and addRasterEdits for
 * each of their entries, and each call adds what fits the kind of the entry. What differs between
 * the formats, such as names and numbers, comes from familyOf, so that the templates serve both.
 */
#include "Pictor/Codecs/TrailerRaster/TrailerProperties.h"

#include "Pictor/Codecs/Streams/ByteCursor.h"

#include <numbers>

namespace Pictor {

namespace {

// Property numbers start at 1, and the name of number n is names[n - 1].
struct Family {
    std::span<const int> names;
    int correlationName;
    int densityName;
    int editsNumber; // the kinds of edits follow it
    PixelType foregroundType;
};

constexpr Family familyOf(TrailerFormat format) {
    // The kinds of edits thus start at 3 in IG4 and at 4 in RLC, where 2 is the image reference.
    if (format == TrailerFormat::Ig4) return {ig4PropertyNames, 6104, 6120, 2, PixelType::Bitonal};
    return {rlcPropertyNames, 12104, 12122, 3, PixelType::Palette};
}

constexpr int foregroundNumber = 1;
constexpr int referenceNumber = 2;
constexpr int foregroundColorCode = 1;
// The name fills the reference block from byte 56 to its end: 200 - 56 = 144.
constexpr int longestReference = 144;

constexpr std::uint64_t editBytes = 168;
constexpr int editFlag = 4; // a record with any other flag is skipped
constexpr int mostPolygonPoints = 10;

PropertyLabel labelOf(int nameText) { return {.name = nameText, .usage = PropertyUsage::Choice}; }
PropertyLabel labelOf(TrailerFormat format, int number) {
    return labelOf(familyOf(format).names[std::size_t(number - 1)]);
}

// Reads one record, and adds its edit unless it is of an unknown sort.
template <TrailerFormat Format> void readEdit(ByteCursor& input, RasterEdits<Format>& edits) {
    const auto kind = input.little<RasterEditKind>();
    const int flags = input.little<std::uint8_t>();
    const int pointCount = input.little<std::int16_t>();
    input.skip(4);
    std::array<double, 2 * mostPolygonPoints> values;
    // All 20 doubles are read whatever the kind, so that a record skipped below still leaves the
    // cursor at the next one.
    for (double& value : values) value = input.little<double>();
    // Flags of 0 and 4 pass; 1 or 5 do not.
    if (flags & ~editFlag) return;

    const auto add = [&]<class Shape>(Shape shape) {
        // An arc, kind 4, gets 2 + 1 + 4 = 7 in IG4 and 8 in RLC.
        const int number = familyOf(Format).editsNumber + 1 + int(Shape::kind);
        addMember(edits, labelOf(Format, number),
                  ShapedRasterEdit<Format, Shape>(number, std::move(shape), flags == editFlag));
    };
    const Point2d center(values[0], values[1]);
    // The kind comes from the file and may be none of these. Then nothing is added.
    switch (kind) {
    case RasterEditKind::Rectangle:
        return add(RectangleShape{{values[0], values[3], values[2], values[1]}});
    case RasterEditKind::Polygon: {
        if (pointCount < 1 || pointCount > mostPolygonPoints) return;
        PolygonShape polygon;
        for (std::size_t i = 0; i < std::size_t(pointCount); ++i)
            polygon.points.emplace_back(values[2 * i], values[2 * i + 1]);
        return add(std::move(polygon));
    }
    case RasterEditKind::Circle:
        return add(CircleShape{center, values[2]});
    case RasterEditKind::Donut:
        return add(DonutShape{center, {values[2], values[3]}});
    case RasterEditKind::Arc:
        return add(ArcShape{center, {values[2], values[3], values[4], values[5]}});
    }
}

} // namespace

TrailerDensity::TrailerDensity(double pixelsPerInch) : ClonedProperty(0, 0, DensityUnits::PerInch) {
    FormatCodecDensity::setDensity(pixelsPerInch, pixelsPerInch);
}

TrailerCorrelation::TrailerCorrelation(const PlacementBlock& block) {
    // A resolution of 0 would divide by zero, so a pixel then counts as one inch.
    const double inchesPerPixel = block.resolution == 0 ? 1 : 1 / block.resolution;
    // The scale and the size of a pixel are kept apart. A scale of 50 at 200 pixels per inch is 50
    // times 0.005, or 0.25 on the ground.
    m_origin = {block.originX, block.originY, 0};
    m_firstVector = {block.scale, block.scale};
    m_secondVector = {inchesPerPixel, inchesPerPixel};
    m_units = GroundUnits::Inch;
    m_isValid = isPlausible();
}

TrailerCorrelation::TrailerCorrelation(const PlacementBlock& block, const Size2i& size)
    : TrailerCorrelation(block) {
    using std::numbers::pi;
    m_rotation = block.degrees * pi / 180 + block.quarterTurns * pi / 2;
    const double groundWidth = size.width * m_secondVector.x * m_firstVector.x;
    const double groundHeight = size.height * m_secondVector.y * m_firstVector.y;
    // Only rotations of exactly 90, 180 or 270 degrees move the origin, by the sides of the image
    // on the ground. At 200 x 40, a quarter turn adds 40 to x. Other angles leave the origin as
    // stored.
    if (m_rotation == pi / 2) {
        m_origin.x += groundHeight;
    } else if (m_rotation == pi) {
        m_origin.x += groundWidth;
        m_origin.y += groundHeight;
    } else if (m_rotation == 3 * pi / 2) {
        m_origin.y += groundWidth;
    }
    // The constructor called first has judged the placement without the rotation, so it is judged
    // again.
    m_isValid = isPlausible();
}

template <TrailerFormat Format>
std::unique_ptr<FormatCodecPropertyInterface> TrailerFrame<Format>::property(const StringBuffer& name) const {
    return copyOf(properties()->findByName(name));
}

template <TrailerFormat Format>
std::unique_ptr<FormatCodecPropertyInterface> TrailerFrame<Format>::property(int id) const {
    // The id for codec-specific properties is looked up among the frame's own; other ids are left
    // to the base class.
    return id == PropertyId::CodecSpecific ? copyOf(ownProperties().findById(id))
                                           : ReadFrameBase::property(id);
}

template <TrailerFormat Format>
void TrailerFrame<Format>::addImageProperties(const BoundedReader& file, const TrailerEntry& entry,
                                              FormatCodecPropertySetIterator& list) {
    constexpr Family family = familyOf(Format);
    constexpr bool isRlc = Format == TrailerFormat::Rlc;
    const bool isReference = entry.kind == TrailerEntryKind::ImageReference;
    const std::optional<PlacementBlock> block = PlacementBlock::read(file, entry);
    // Entries without a placement block end here, and so do references in IG4, which has no such
    // property.
    if (!block || (isReference && !isRlc)) return;

    // A reference is placed by the size of the image that refers to it.
    const Size2i size = isReference ? readStoredSize(file) : Size2i{block->columns, block->rows};
    // Only RLC uses the size and the rotation.
    list.add(named(isRlc ? TrailerCorrelation(*block, size) : TrailerCorrelation(*block),
                   labelOf(family.correlationName)));
    list.add(named(TrailerDensity(block->resolution), labelOf(family.densityName)));
    if (isReference)
        list.add(RlcImageReference(RlcProperty(referenceNumber), labelOf(Format, referenceNumber),
                                   AsciiStringBuffer(block->fileName.c_str()), longestReference));

    ImagePixel pixel;
    // The same byte is a bitonal value in IG4 and a palette index in RLC.
    pixel.set(family.foregroundType, block->foreground);
    ForegroundColor<Format> foreground(TrailerProperty<Format>(foregroundNumber),
                                       labelOf(Format, foregroundNumber), foregroundColorCode);
    foreground.setColor(pixel, foregroundColorCode);
    list.add(foreground);
}

template <TrailerFormat Format>
void TrailerFrame<Format>::addRasterEdits(const BoundedReader& file, const TrailerEntry& entry,
                                          FormatCodecPropertySetIterator& list) {
    if (entry.kind != TrailerEntryKind::RasterEdits || !file.holds(entry.offset, entry.lengthOrEnd)) return;
    constexpr int number = familyOf(Format).editsNumber;
    RasterEdits<Format> edits(TrailerProperty<Format>(number), labelOf(Format, number));
    ByteCursor input(file.slice(entry.offset, entry.lengthOrEnd));
    // Both limits are needed: the count may be larger than the block, and the block may have bytes
    // left after the last edit. A remainder below 168 bytes is not read.
    for (int i = 0; i < entry.itemCount && input.bytesLeft() >= editBytes; ++i)
        readEdit<Format>(input, edits);
    // The set is added even when no edit was kept.
    list.add(edits);
}

// The members are defined in this file, so the codecs can link only to the formats named here.
// Another format needs a line of its own.
template class TrailerFrame<TrailerFormat::Ig4>;
template class TrailerFrame<TrailerFormat::Rlc>;

} // namespace Pictor
