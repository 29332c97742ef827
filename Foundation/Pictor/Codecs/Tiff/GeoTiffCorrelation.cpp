/*
 * Fills the correlation property from GeoTIFF tags, or with defaults for writing, and hands it to
 * GeoTIFFUtils to be stored.
 */
#include "Pictor/Codecs/Tiff/GeoTiffCorrelation.h"

#include "Pictor/Codecs/Properties/LocalizedText.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Tiff/TiffHandle.h"

namespace Pictor {

namespace {

constexpr int nameText = 14177;
constexpr int unnamedSystemText = 14179;

} // namespace

GeoTiffCorrelation::GeoTiffCorrelation(TiffDialect dialect) {
    giveName(*this, {.name = textIn(dialect, nameText), .usage = PropertyUsage::Choice});
    m_units = GroundUnits::Metre;
    setVerticalUnits(GroundUnits::Metre);
    setCoordinateSystemName(AsciiStringBuffer());
}

GeoTiffCorrelation::GeoTiffCorrelation(const GeoTIFFUtils& tags, TiffDialect dialect)
    : GeoTiffCorrelation(dialect) {
    // The delegated constructor leaves a valid default behind, so the flag is cleared before the
    // early return.
    m_isValid = false;
    if (!tags.isUsable()) return;
    setImageSize(tags.imageSize());
    m_corners = tags.corners();
    // The tags give only a position on the plane, so the height of the origin is 0.
    m_origin = {tags.origin().x, tags.origin().y, 0};
    m_rotation = tags.rotation();
    m_secondVector = tags.pixelSize();
    m_units = tags.units();
    setVerticalUnits(tags.verticalUnits());
    setCoordinateSystemCode(tags.coordinateSystemCode());
    setVerticalSystemCode(tags.verticalSystemCode());
    if (const std::optional<RasterType> type = tags.rasterType()) setRasterType(*type);
    if (const std::string citation = tags.citation(); !citation.empty())
        setCoordinateSystemText(AsciiStringBuffer(citation.c_str()));
    const std::string system = tags.coordinateSystemName();
    setCoordinateSystemName(system.empty() ? localizedText(textIn(dialect, unnamedSystemText))
                                           : AsciiStringBuffer(system.c_str()));
    // Comes last, because it judges the values set above.
    m_isValid = isPlausible();
}

bool GeoTiffCorrelation::writeToTiff(tiff* handle) const {
    // The row count is read from the handle, since the tags tie the first row to the ground while
    // the origin lies at the last.
    return GeoTIFFUtils::writeBack(handle, *this, int(tagValue<std::uint32_t>(handle, TIFFTAG_IMAGELENGTH)));
}

} // namespace Pictor
