/*
 * Keeps what a codec and its caller tell each other about an image: density, transparency, a
 * colour, the pixel layout and the no-data value. The plain setters accept whatever they are
 * given, and a codec with stricter files overrides the virtual ones. Transparency and the no-data
 * value are raw bytes under a kind or type, and access under another one is refused, so that tag
 * must be right before a value goes in or out. The layout holds explicit sizes beside defaults,
 * and an explicit size wins.
 */
#include "Pictor/Codecs/Properties/CommonProperties.h"

#include <cstring>

namespace Pictor {

bool FormatCodecDensity::setDensity(double x, double y) {
    m_x = x;
    m_y = y;
    return true;
}

bool FormatCodecDensity::isKnown() const {
    // A ratio such as 4 x 3 counts as known even without a unit, and so does 1 x 1 per inch.
    return m_x > 0 && m_y > 0 && (m_units != DensityUnits::None || m_x != 1 || m_y != 1);
}

bool FormatCodecDensity::setUnits(DensityUnits units) {
    m_units = units;
    return true;
}

bool FormatCodecTransparency::getColors(int bits, std::uint8_t* colors) const {
    if (m_kind != TransparencyKind::Colors || m_bitsPerEntry != bits || m_entryCount < 1) return false;
    // Writes the whole table, so the caller sizes the buffer by entryCount() first: 2 colours of
    // 24 bits take 6 bytes.
    std::memcpy(colors, m_table.data(), m_table.size());
    return true;
}

bool FormatCodecTransparency::getColors24As32(std::uint8_t* colors) const {
    if (m_kind != TransparencyKind::Colors || m_bitsPerEntry != 24) return false;
    for (int i = 0; i < m_entryCount; ++i) {
        std::memcpy(colors + 4 * i, m_table.data() + 3 * i, 3);
        colors[4 * i + 3] = 0;
    }
    return true;
}

void FormatCodecTransparency::setColors(int bits, int count, const std::uint8_t* colors) {
    if (m_kind != TransparencyKind::Colors || count < 0) return;
    m_entryCount = count;
    m_bitsPerEntry = bits;
    m_table.assign(colors, colors + std::size_t(count) * std::size_t(bits / 8));
}

bool FormatCodecTransparency::getTable(TransparencyKind kind, std::uint8_t* table) const {
    if (m_kind != kind || m_table.empty()) return false;
    std::memcpy(table, m_table.data(), m_table.size());
    return true;
}

void FormatCodecTransparency::setTable(TransparencyKind kind, const std::uint8_t* table) {
    if (m_kind != kind) return;
    m_entryCount = 256;
    m_table.assign(table, table + 256);
}

bool FormatCodecColorProperty::setColor(const ImagePixel& color, int colorCode) {
    m_color = color;
    m_colorCode = colorCode;
    return true;
}

bool FormatCodecDataOrganization::setOrganization(int organization) {
    m_organization = organization;
    return true;
}

void FormatCodecDataOrganization::getTileSize(int& width, int& height) const {
    // Each side falls back on its own, and stays -1 while neither an explicit nor a default size
    // has been set.
    width = m_tileWidth > 0 ? m_tileWidth : m_defaultTileWidth;
    height = m_tileHeight > 0 ? m_tileHeight : m_defaultTileHeight;
}

bool FormatCodecDataOrganization::setTileSize(int width, int height) {
    if (width < 1 || height < 1) return false;
    m_tileWidth = width;
    m_tileHeight = height;
    return true;
}

bool FormatCodecDataOrganization::setRowsPerStrip(int rows) {
    if (rows < 1) return false;
    m_rowsPerStrip = rows;
    return true;
}

void FormatCodecDataOrganization::setDefaultTileSize(int width, int height) {
    if (width < 1 || height < 1) return;
    m_defaultTileWidth = width;
    m_defaultTileHeight = height;
}

void FormatCodecDataOrganization::setDefaultRowsPerStrip(int rows) {
    if (rows > 0) m_defaultRowsPerStrip = rows;
}

bool FormatCodecVoidDataProperty::setDataType(int type) {
    // The stored bytes are not converted to the new type, so the value has to be set after the
    // type.
    m_dataType = type;
    return true;
}

bool FormatCodecVoidDataProperty::get(int type, void* value, std::size_t bytes) const {
    if (type != m_dataType) return false;
    std::memcpy(value, m_value, bytes);
    return true;
}

bool FormatCodecVoidDataProperty::set(int type, const void* value, std::size_t bytes) {
    if (type != m_dataType) return false;
    std::memcpy(m_value, value, bytes);
    return true;
}

} // namespace Pictor
