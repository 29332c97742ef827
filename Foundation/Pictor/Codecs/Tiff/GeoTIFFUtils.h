// The placement in the tags and keys of a GeoTIFF directory, as plain values; and the way back.
//
// A directory ties pixels to the ground either by a pixel scale and one tie point, or by a matrix. Image
// points are (column, row) with (0, 0) at the start of the first stored row; a positive y scale makes rows
// run south.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Tiff/GeoKeys.h"

#include <array>

namespace Pictor {

// The ground positions of the image points (0, 0), (width, 0), (0, height) and (width, height).
struct GeoTiffCorners {
    Point2d upperLeft, upperRight, lowerLeft, lowerRight;
};

class GeoTIFFUtils {
public:
    // Reads the handle's current directory; the handle must outlive this object. The size is that of the
    // image which the tags describe. With a CSV directory, whatever it names, coordinate systems get their
    // names and units from the EPSG registry: libgeotiff no longer reads such files. Without one, only those
    // get their names there that libgeotiff has no short name for.
    GeoTIFFUtils(tiff* handle, const Size2i& size, const StringBuffer& csvDirectory = {});

    const Size2i& imageSize() const { return m_size; }
    bool hasGeoreference() const;
    // Whether the tags give a placement: a matrix, or a scale with one tie point, and not geocentric.
    bool isUsable() const;
    bool mirrorsColumns() const { return m_scale && m_scale->x < 0; }
    bool mirrorsRows() const;

    // --- For a usable placement.

    // Of a matrix that mirrors the rows, the lower corners are those that it would have without mirroring.
    GeoTiffCorners corners() const;
    // The ground position of the lower-left corner of the upright image.
    Point2d origin() const;
    double rotation() const;
    Vector2d pixelSize() const;

    // --- Unknown, 0 or empty when the keys do not say.

    GroundUnits units() const;
    GroundUnits verticalUnits() const;
    std::uint16_t coordinateSystemCode() const;
    std::uint16_t verticalSystemCode() const { return code(GeoKey::VerticalSystem).value_or(0); }
    std::optional<RasterType> rasterType() const;
    std::string citation() const;
    std::string coordinateSystemName() const;

    // Sets the tags and keys of a directory that is being written, for an image of that many rows.
    static bool writeBack(tiff* handle, const FormatCodecGeoCorrelation& placement, int height);

private:
    Point2d toGround(double column, double row) const;
    Vector2d alongColumns() const { return toGround(m_size.width, 0) - toGround(0, 0); }
    Vector2d alongRows() const { return toGround(0, m_size.height) - toGround(0, 0); }
    std::optional<std::uint16_t> code(GeoKey key) const;
    GeoModelType modelType() const { return GeoModelType(code(GeoKey::ModelType).value_or(0)); }
    // The key that names the coordinate system; nothing without a model type.
    std::optional<GeoKey> systemKey() const;
    const GeoKeys::Definition& definition() const;
    bool hasKeys() const { return m_keys && m_keys->isOpen(); }

    const Size2i m_size;
    const bool m_usesRegistry;
    std::optional<Vector2d> m_scale;
    std::optional<std::vector<double>> m_tiePoints;
    std::optional<std::array<double, 16>> m_matrix;
    std::optional<GeoKeys> m_keys; // nothing without a key directory
    mutable std::optional<GeoKeys::Definition> m_definition;
};

} // namespace Pictor
