/*
 * Turns the tags and keys of a GeoTIFF directory into a placement on the ground, and a placement
 * back into tags and keys. The constructor copies the tag values and opens the keys; the other
 * methods compute from those, with toGround as the mapping from image points. It dereferences the
 * optionals unchecked, so isUsable must hold before corners, origin, rotation or pixelSize is
 * called. The coordinate system follows from the model type and then from the definition of the
 * keys, which is worked out once and kept.
 */
#include "Pictor/Codecs/Tiff/GeoTIFFUtils.h"

#include "Pictor/Codecs/Tiff/TiffHandle.h"

#include <cmath>

namespace Pictor {

namespace {

// The fields are in the order in which the tag stores its values, because toGround reads the whole
// struct from the start of that array.
struct TiePoint {
    double column, row, k, x, y, z;
};
constexpr std::size_t tiePointValues = 6;

// The first row with the units is the one that is written.
constexpr struct UnitCodes {
    std::uint16_t epsg;
    GroundUnits units;
} unitCodes[] = {
    {Epsg::Metre, GroundUnits::Metre},
    {Epsg::Foot, GroundUnits::Foot},
    {Epsg::ModifiedAmericanFoot, GroundUnits::Foot},
    {Epsg::ClarkesFoot, GroundUnits::Foot},
    {Epsg::IndianFoot, GroundUnits::Foot},
    {Epsg::UsSurveyFoot, GroundUnits::UsSurveyFoot},
    {Epsg::Radian, GroundUnits::Radian},
    {Epsg::Degree, GroundUnits::Degree},
    {Epsg::ArcSecond, GroundUnits::ArcSecond},
    {Epsg::UserDefined, GroundUnits::Unknown},
};

// Codes that the table lacks, such as Grad, DegreesMinutesSeconds or 0, give Unknown.
GroundUnits unitsFromEpsg(std::uint16_t epsg) {
    const UnitCodes* const row = std::ranges::find(unitCodes, epsg, &UnitCodes::epsg);
    return row != std::end(unitCodes) ? row->units : GroundUnits::Unknown;
}

// Several codes read as Foot, but Foot is written as 9002, the first of them. Units without a row
// give 0.
std::uint16_t epsgFromUnits(GroundUnits units) {
    const UnitCodes* const row = std::ranges::find(unitCodes, units, &UnitCodes::units);
    return row != std::end(unitCodes) ? row->epsg : 0;
}

// A placement has its origin at the lower left, while the tags count from the start of the first
// row, so the height of the image is added. With origin (100, 200), pixels of 2 by 2 and 50 rows,
// the tie point puts (0, 0) at (100, 300).
bool writeTags(TIFF* tiff, const FormatCodecCorrelation& placement, int height) {
    const auto set = [tiff](std::uint32_t tag, const std::vector<double>& values) {
        // The count goes through a variadic call, which converts nothing, hence the cast to int.
        return TIFFSetField(tiff, tag, int(values.size()), values.data()) == 1;
    };
    Point3d origin;
    double rotation;
    placement.origin(origin);
    placement.rotation(rotation);
    const Vector2d size = placement.pixelSize();
    if (rotation == 0)
        return set(GeoTiffTag::TiePoints, {0, 0, 0, origin.x, origin.y + height * size.y, origin.z}) &&
               set(GeoTiffTag::PixelScale, {size.x, size.y, 0});
    // The matrix steps along rotated axes, and its translation is the origin moved up the rotated
    // image. With the numbers above and a quarter turn, (0, 0) lies at (0, 200) and each row adds
    // 2 to x, so row 50 is back at (100, 200).
    const double sin = std::sin(rotation), cos = std::cos(rotation);
    return set(GeoTiffTag::Transformation,
               {size.x * cos, size.y * sin, 0, origin.x - size.y * sin * height,  //
                size.x * sin, -size.y * cos, 0, origin.y + size.y * cos * height, //
                0, 0, 1, origin.z,                                                //
                0, 0, 0, 1});
}

void setKeys(GeoKeys& keys, const FormatCodecGeoCorrelation& placement) {
    RasterType rasterType;
    placement.rasterType(rasterType);
    // Whatever is not explicitly a point is written as an area.
    if (rasterType != RasterType::PixelIsPoint) rasterType = RasterType::PixelIsArea;
    keys.set(GeoKey::RasterType, std::uint16_t(rasterType));

    std::uint32_t system;
    placement.coordinateSystemCode(system);
    // A code of neither kind gets no model type and no system key, and its units are written as
    // linear ones.
    const std::optional<GeoKey> systemKind = GeoKeys::kindOf(system);
    if (systemKind == GeoKey::GeographicSystem) {
        keys.set(GeoKey::ModelType, std::uint16_t(GeoModelType::Geographic));
        keys.set(GeoKey::GeographicSystem, std::uint16_t(system));
    } else if (systemKind == GeoKey::ProjectedSystem) {
        keys.set(GeoKey::ModelType, std::uint16_t(GeoModelType::Projected));
        keys.set(GeoKey::ProjectedSystem, std::uint16_t(system));
    }
    GroundUnits units;
    placement.units(units);
    keys.set(systemKind == GeoKey::GeographicSystem ? GeoKey::AngularUnits : GeoKey::LinearUnits,
             epsgFromUnits(units));

    // The variables are reused for the vertical system from here on, so the horizontal keys must
    // be set before.
    placement.verticalSystemCode(system);
    if (placement.hasVerticalSystemCode()) keys.set(GeoKey::VerticalSystem, std::uint16_t(system));
    placement.verticalUnits(units);
    if (placement.hasVerticalUnits()) keys.set(GeoKey::VerticalUnits, epsgFromUnits(units));
    StringBuffer citation;
    placement.coordinateSystemText(citation);
    if (!citation.isEmpty()) keys.set(GeoKey::Citation, citation.utf8());
}

} // namespace

GeoTIFFUtils::GeoTIFFUtils(tiff* handle, const Size2i& size, const StringBuffer& csvDirectory)
    : m_size(size), m_usesRegistry(!csvDirectory.isEmpty()) {
    // A tag with a wrong number of values counts as present, but holds nothing.
    if (const auto values = findArrayTag<double>(handle, GeoTiffTag::PixelScale))
        m_scale = values->size() == 3 ? Vector2d((*values)[0], (*values)[1]) : Vector2d();
    if (const auto values = findArrayTag<double>(handle, GeoTiffTag::TiePoints))
        m_tiePoints.emplace(values->begin(), values->end());
    if (const auto values = findArrayTag<double>(handle, GeoTiffTag::Transformation)) {
        // Starts as zeros and stays so when the number of values is wrong, which gives a pixel
        // size of 0.
        m_matrix.emplace();
        if (values->size() == m_matrix->size()) std::ranges::copy(*values, m_matrix->begin());
    }
    // Without a key directory no GeoKeys object is made, so a plain TIFF does not load the
    // libraries here.
    if (findArrayTag<std::uint16_t>(handle, GeoTiffTag::KeyDirectory)) m_keys.emplace(handle);
}

// Once there is a key directory it alone decides: if its keys cannot be opened, the tags do not
// count.
bool GeoTIFFUtils::hasGeoreference() const {
    return m_keys ? m_keys->isOpen() : m_scale || m_tiePoints || m_matrix;
}

bool GeoTIFFUtils::isUsable() const {
    return hasGeoreference() && modelType() != GeoModelType::Geocentric &&
           (m_matrix || (m_scale && m_tiePoints && m_tiePoints->size() == tiePointValues));
}

// Needs a matrix, or a scale and a tie point. With (0, 0) tied to (100, 300) and a scale of 2, the
// point (10, 50) lies at (120, 200). The matrix terms for a third image coordinate are left out,
// as that is taken as 0.
Point2d GeoTIFFUtils::toGround(double column, double row) const {
    if (m_matrix) {
        const std::array<double, 16>& m = *m_matrix;
        return {m[0] * column + m[1] * row + m[3], m[4] * column + m[5] * row + m[7]};
    }
    const auto tie = littleEndian<TiePoint>(m_tiePoints->data());
    return {tie.x + (column - tie.column) * m_scale->x, tie.y - (row - tie.row) * m_scale->y};
}

bool GeoTIFFUtils::mirrorsRows() const {
    if (m_scale) return m_scale->y < 0;
    if (!m_matrix) return false;
    // The sign of the cross product tells the handedness. Columns running east (10, 0) and rows
    // running south (0, -10) give -100, which is upright; rows running north give +100.
    const Vector2d u = alongColumns(), v = alongRows();
    return u.x * v.y - u.y * v.x > 0;
}

GeoTiffCorners GeoTIFFUtils::corners() const {
    // For a mirroring matrix, row -height is taken, the same distance on the other side of the
    // first row.
    const double lastRow = !m_scale && mirrorsRows() ? -m_size.height : m_size.height;
    return {toGround(0, 0), toGround(m_size.width, 0), toGround(0, lastRow), toGround(m_size.width, lastRow)};
}

// Mirrored columns have their left edge at the full width, and mirrored rows have their lower edge
// at row 0.
Point2d GeoTIFFUtils::origin() const {
    return toGround(mirrorsColumns() ? m_size.width : 0, mirrorsRows() ? 0 : m_size.height);
}

double GeoTIFFUtils::rotation() const { return m_scale ? 0 : alongColumns().angle(); }

Vector2d GeoTIFFUtils::pixelSize() const {
    if (m_scale) return {std::abs(m_scale->x), std::abs(m_scale->y)};
    const std::array<double, 16>& m = *m_matrix;
    // The lengths of the ground steps for one column and one row: m[0] = 3 and m[4] = 4 make a
    // pixel 5 wide.
    return {std::hypot(m[0], m[4]), std::hypot(m[1], m[5])};
}

std::optional<std::uint16_t> GeoTIFFUtils::code(GeoKey key) const {
    return hasKeys() ? m_keys->code(key) : std::nullopt;
}

const GeoKeys::Definition& GeoTIFFUtils::definition() const {
    if (!m_definition) m_definition = hasKeys() ? m_keys->definition() : GeoKeys::Definition();
    return *m_definition;
}

// A geocentric system is stored under the geographic key. Any result implies that the keys are
// open, so callers may then use m_keys.
std::optional<GeoKey> GeoTIFFUtils::systemKey() const {
    switch (modelType()) {
    case GeoModelType::Projected:
        return GeoKey::ProjectedSystem;
    case GeoModelType::Geographic:
    case GeoModelType::Geocentric:
        return GeoKey::GeographicSystem;
    default:
        return {};
    }
}

std::uint16_t GeoTIFFUtils::coordinateSystemCode() const {
    const std::optional<GeoKey> key = systemKey();
    if (!key) return 0;
    return key == GeoKey::ProjectedSystem ? definition().projectedSystem : definition().geographicSystem;
}

std::string GeoTIFFUtils::coordinateSystemName() const {
    const std::optional<GeoKey> key = systemKey();
    if (!key) return {};
    // The short name serves unless the registry was asked for or libgeotiff does not know the
    // code; if the registry has no name either, the short one is returned after all.
    const std::string shortName = m_keys->shortName(*key, coordinateSystemCode());
    if (!m_usesRegistry && !shortName.starts_with("Unknown-")) return shortName;
    const std::string name = m_keys->registeredName(*key, coordinateSystemCode());
    return name.empty() ? shortName : name;
}

GroundUnits GeoTIFFUtils::units() const {
    const std::uint16_t system = coordinateSystemCode();
    const auto unitsOf = [&](GeoKey kind, GeoKey unitKey, std::uint16_t definedUnit) {
        // A unit key in the file goes before anything derived from the system.
        if (const auto unitCode = code(unitKey)) return unitsFromEpsg(*unitCode);
        return unitsFromEpsg(m_usesRegistry ? definedUnit : m_keys->usualUnit(kind, system));
    };
    // The code decides here, not the model type. A code of either kind is at least 2000, so it
    // came from open keys and unitsOf may use m_keys.
    const std::optional<GeoKey> systemKind = GeoKeys::kindOf(system);
    if (systemKind == GeoKey::GeographicSystem)
        return unitsOf(GeoKey::GeographicSystem, GeoKey::AngularUnits, definition().angleUnit);
    if (systemKind == GeoKey::ProjectedSystem)
        return unitsOf(GeoKey::ProjectedSystem, GeoKey::LinearUnits, definition().lengthUnit);
    // A named system of unknown kind has unknown units. A user-defined one, or none at all, falls
    // through to the length unit of the definition, which without keys is Unknown too.
    if (systemKey() && system != Epsg::UserDefined) return GroundUnits::Unknown;
    return unitsFromEpsg(definition().lengthUnit);
}

// The key goes first, then the unit of the vertical system in the registry; 0 stands for neither
// and gives Unknown.
GroundUnits GeoTIFFUtils::verticalUnits() const {
    if (const auto unitCode = code(GeoKey::VerticalUnits)) return unitsFromEpsg(*unitCode);
    const std::uint16_t system = verticalSystemCode();
    const std::optional<GeoKeys::Axes> axes = system ? GeoKeys::axesOf(system) : std::nullopt;
    return unitsFromEpsg(axes ? axes->unit : 0);
}

std::optional<RasterType> GeoTIFFUtils::rasterType() const {
    const auto type = RasterType(code(GeoKey::RasterType).value_or(0));
    if (type != RasterType::PixelIsArea && type != RasterType::PixelIsPoint) return {};
    return type;
}

std::string GeoTIFFUtils::citation() const { return hasKeys() ? m_keys->text(GeoKey::Citation) : ""; }

bool GeoTIFFUtils::writeBack(tiff* handle, const FormatCodecGeoCorrelation& placement, int height) {
    // Opened before any tag is set, so a missing library leaves the tags alone. The keys only
    // reach the handle with the final write.
    GeoKeys keys(handle);
    if (!keys.isOpen() || !writeTags(handle, placement, height)) return false;
    setKeys(keys, placement);
    return keys.write();
}

} // namespace Pictor
