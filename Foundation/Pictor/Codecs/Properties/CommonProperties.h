// The properties that mean the same in many formats. A codec derives from one of them to give it a name and
// to refuse what its files cannot store.
#pragma once

#include "Pictor/Codecs/Properties/CodecProperties.h"

namespace Pictor {

enum class DensityUnits : int { None, PerCentimetre, PerInch };

class FormatCodecDensity : public ClonedProperty<FormatCodecDensity> {
public:
    FormatCodecDensity(double x, double y, DensityUnits units)
        : ClonedProperty(PropertyId::Density, PropertyValue::Structured), m_defaultX(x), m_defaultY(y),
          m_x(x), m_y(y), m_defaultUnits(units), m_units(units) {}

    void getDefaultDensity(double& x, double& y) const {
        x = m_defaultX;
        y = m_defaultY;
    }
    virtual bool setDensity(double x, double y);
    void getDensity(double& x, double& y) const {
        x = m_x;
        y = m_y;
    }
    // False for what writers store when they know no density: 0, or 1 x 1 without a unit.
    bool isKnown() const;
    void getDefaultUnits(DensityUnits& units) const { units = m_defaultUnits; }
    void getUnits(DensityUnits& units) const { units = m_units; }
    // False when the format cannot store densities in these units.
    virtual bool setUnits(DensityUnits units);
    virtual int unitChoice() const { return 3; }

private:
    double m_defaultX, m_defaultY, m_x, m_y;
    DensityUnits m_defaultUnits, m_units;
};

enum class TransparencyKind : int {
    AlphaChannel, // in the pixels
    PaletteAlpha, // a byte for each of 256 palette entries
    GrayTable,    // 256 bytes, 0 at a transparent value
    Colors,       // a list of transparent colours
};

// Each getter and setter belongs to one kind, and the colour getters to one width; the others return false
// and change nothing.
class FormatCodecTransparency : public ClonedProperty<FormatCodecTransparency> {
public:
    explicit FormatCodecTransparency(TransparencyKind kind)
        : ClonedProperty(PropertyId::Transparency, PropertyValue::Structured), m_kind(kind) {}

    TransparencyKind kind() const { return m_kind; }
    int entryCount() const { return m_entryCount; }
    int bitsPerEntry() const { return m_bitsPerEntry; }

    bool getColors64(std::uint8_t* colors) const { return getColors(64, colors); }
    bool getColors32(std::uint8_t* colors) const { return getColors(32, colors); }
    bool getColors16(std::uint8_t* colors) const { return getColors(16, colors); }
    bool getColors24As32(std::uint8_t* colors) const;
    bool getColors24(std::uint8_t* colors) const { return getColors(24, colors); }
    void setColors64(int count, const std::uint8_t* colors) { setColors(64, count, colors); }
    void setColors32(int count, const std::uint8_t* colors) { setColors(32, count, colors); }
    void setColors16(int count, const std::uint8_t* colors) { setColors(16, count, colors); }
    void setColors24(int count, const std::uint8_t* colors) { setColors(24, count, colors); }

    bool getPaletteAlpha(std::uint8_t* table) const {
        return getTable(TransparencyKind::PaletteAlpha, table);
    }
    void setPaletteAlpha(const std::uint8_t* table) { setTable(TransparencyKind::PaletteAlpha, table); }
    bool getGrayTable(std::uint8_t* table) const { return getTable(TransparencyKind::GrayTable, table); }
    void setGrayTable(const std::uint8_t* table) { setTable(TransparencyKind::GrayTable, table); }

private:
    bool getColors(int bits, std::uint8_t* colors) const;
    void setColors(int bits, int count, const std::uint8_t* colors);
    bool getTable(TransparencyKind kind, std::uint8_t* table) const;
    void setTable(TransparencyKind kind, const std::uint8_t* table);

    TransparencyKind m_kind;
    int m_entryCount = 0;
    int m_bitsPerEntry = 0;
    std::vector<std::uint8_t> m_table;
};

// The colour code says how the pixel is meant.
namespace ColorCode {
enum : int { Foreground = 1, Background = 2, Bitonal = 6, Gray = 7, PaletteIndex = 8, Rgb = 9 };
}

class FormatCodecColorProperty : public ClonedProperty<FormatCodecColorProperty> {
public:
    explicit FormatCodecColorProperty(int colorCode, int id = PropertyId::Color)
        : ClonedProperty(id, PropertyValue::Structured), m_colorCode(colorCode) {}

    void getColor(ImagePixel& color) const { color = m_color; }
    int colorCode() const { return m_colorCode; }
    bool setColor(const ImagePixel& color, int colorCode);

private:
    ImagePixel m_color;
    int m_colorCode;
};

class FormatCodecAssociation : public ClonedProperty<FormatCodecAssociation> {
public:
    FormatCodecAssociation(int first, int second, int id = PropertyId::Association)
        : ClonedProperty(id, PropertyValue::Structured), m_first(first), m_second(second) {}

    int firstCode() const { return m_first; }
    void setFirstCode(int code) { m_first = code; }
    int secondCode() const { return m_second; }
    void setSecondCode(int code) { m_second = code; }

private:
    int m_first, m_second;
};

// How a file lays out its pixels: strips of rows, or tiles. The codes are the codec's.
class FormatCodecDataOrganization : public ClonedProperty<FormatCodecDataOrganization> {
public:
    explicit FormatCodecDataOrganization(int organization)
        : ClonedProperty(PropertyId::DataOrganization, PropertyValue::Structured),
          m_organization(organization) {}

    int organization() const { return m_organization; }
    virtual bool setOrganization(int organization);
    void getTileSize(int& width, int& height) const;
    virtual bool setTileSize(int width, int height);
    void getRowsPerStrip(int& rows) const {
        rows = m_rowsPerStrip > 0 ? m_rowsPerStrip : m_defaultRowsPerStrip;
    }
    virtual bool setRowsPerStrip(int rows);

    void setDefaultTileSize(int width, int height);
    void setDefaultRowsPerStrip(int rows);

private:
    int m_tileWidth = -1, m_defaultTileWidth = -1;
    int m_tileHeight = -1, m_defaultTileHeight = -1;
    int m_rowsPerStrip = 0, m_defaultRowsPerStrip = 0;
    int m_organization;
};

class FormatCodecSampleFormatProperty : public ClonedProperty<FormatCodecSampleFormatProperty> {
public:
    explicit FormatCodecSampleFormatProperty(int format)
        : ClonedProperty(PropertyId::SampleFormat, PropertyValue::Structured), m_format(format) {}

    int format() const { return m_format; }

private:
    int m_format;
};

// The value that marks a pixel as having no data. Each accessor acts only when the data type is its own.
class FormatCodecVoidDataProperty : public ClonedProperty<FormatCodecVoidDataProperty> {
public:
    enum DataType : int { Unset, Int16, Int32, Float, Double };

    FormatCodecVoidDataProperty() : FormatCodecVoidDataProperty(PropertyValue::Structured) {}
    explicit FormatCodecVoidDataProperty(int valueType) : ClonedProperty(PropertyId::VoidData, valueType) {
        describe({}, {}, PropertyUsage::Ordinary);
    }

    // A format that cannot store the type returns false.
    virtual bool setDataType(int type);
    int dataType() const { return m_dataType; }
    bool getInt16(std::int16_t& value) const { return get(Int16, &value, sizeof value); }
    bool setInt16(std::int16_t value) { return set(Int16, &value, sizeof value); }
    bool getInt32(std::int32_t& value) const { return get(Int32, &value, sizeof value); }
    bool setInt32(std::int32_t value) { return set(Int32, &value, sizeof value); }
    bool getFloat(float& value) const { return get(Float, &value, sizeof value); }
    bool setFloat(float value) { return set(Float, &value, sizeof value); }
    bool getDouble(double& value) const { return get(Double, &value, sizeof value); }
    bool setDouble(double value) { return set(Double, &value, sizeof value); }

private:
    bool get(int type, void* value, std::size_t bytes) const;
    bool set(int type, const void* value, std::size_t bytes);

    int m_dataType = Unset;
    unsigned char m_value[8] = {};
};

// With order 1 the frame's pixels carry blue in the first channel.
class FormatCodecChannelOrderProperty : public ClonedProperty<FormatCodecChannelOrderProperty> {
public:
    FormatCodecChannelOrderProperty(int first, int order)
        : ClonedProperty(PropertyId::ChannelOrder, PropertyValue::Structured), m_first(first),
          m_order(order) {}

    int first() const { return m_first; }
    int order() const { return m_order; }

private:
    int m_first, m_order;
};

} // namespace Pictor
