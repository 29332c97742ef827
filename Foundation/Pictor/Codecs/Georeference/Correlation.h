// The placement of an image on the ground, as a property: where its lower-left corner lies, how large a pixel
// is, how far the image is turned, and in which coordinate system. These classes only hold the values.
#pragma once

#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Pixels/Geometry.h"

namespace Pictor {

struct Point3d {
    double x = 0, y = 0, z = 0;
};

// Codes that a file brings and that are not listed here are kept as they come.
enum class GroundUnits : std::uint32_t {
    Unknown = 0,
    Centimetre = 3,
    Metre = 4,
    Inch = 6,
    Foot = 7,
    UsSurveyFoot = 8,
    Radian = 23,
    ArcSecond = 24,
    Degree = 25,
};

class FormatCodecCorrelation : public ClonedProperty<FormatCodecCorrelation> {
public:
    // Valid: pixels of size 1, at the origin.
    FormatCodecCorrelation();

    // The outer corner of the lower-left pixel of the upright image.
    void origin(Point3d& origin) const { origin = m_origin; }
    virtual void setOrigin(const Point3d& origin) { m_origin = origin; }
    // The scale factor of each axis.
    void firstVector(Vector2d& vector) const { vector = m_firstVector; }
    virtual void setFirstVector(const Vector2d& vector) { m_firstVector = vector; }
    // Radians, counter-clockwise from the ground's x axis to the bottom edge of the image.
    void rotation(double& rotation) const { rotation = m_rotation; }
    virtual void setRotation(double rotation) { m_rotation = rotation; }
    // The size of a pixel before the scale factor.
    void secondVector(Vector2d& vector) const { vector = m_secondVector; }
    virtual void setSecondVector(const Vector2d& vector) { m_secondVector = vector; }
    void units(GroundUnits& units) const { units = m_units; }
    virtual void setUnits(GroundUnits units) { m_units = units; }

    // The name for people; empty without one.
    virtual bool hasCoordinateSystemName() const { return m_hasName; }
    virtual void coordinateSystemName(StringBuffer& name) const { name = m_name; }
    // From now on the correlation has a name, even if it is empty.
    void setCoordinateSystemName(const StringBuffer& name);

    // Whether it holds a placement.
    virtual bool isValid() const { return m_isValid; }

    // The ground size of a pixel: the product of both vectors.
    Vector2d pixelSize() const {
        return {m_firstVector.x * m_secondVector.x, m_firstVector.y * m_secondVector.y};
    }
    // Takes origin, vectors, rotation and units, through the setters.
    void copyPlacement(const FormatCodecCorrelation& other);
    // For formats that know no other angles: turns arc-seconds and radians into degrees. Other units stay.
    void convertAnglesToDegrees();
    // For a reader, when it has set all values: the placement is valid if they are finite and a pixel has a
    // size.
    void validate() { m_isValid = isPlausible(); }

protected:
    // Whether the numbers are finite and a pixel has a size. A reader asks before it sets the valid flag.
    bool isPlausible() const;

    Point3d m_origin;
    Vector2d m_firstVector = {1, 1};
    double m_rotation = 0;
    Vector2d m_secondVector = {1, 1};
    GroundUnits m_units = GroundUnits::Unknown;
    bool m_isValid = true;

private:
    StringBuffer m_name = AsciiStringBuffer();
    bool m_hasName = false;
};

enum class RasterType : std::uint32_t { PixelIsArea = 1, PixelIsPoint = 2 };

// A placement with geodetic codes: EPSG codes where the source has them, 0 for none.
class FormatCodecGeoCorrelation : public ClonedProperty<FormatCodecGeoCorrelation, FormatCodecCorrelation> {
public:
    void rasterType(RasterType& type) const { type = m_rasterType; }
    void setRasterType(RasterType type) { m_rasterType = type; }

    bool hasCoordinateSystemCode() const { return m_coordinateSystemCode != 0; }
    void coordinateSystemCode(std::uint32_t& code) const { code = m_coordinateSystemCode; }
    void setCoordinateSystemCode(std::uint32_t code) { m_coordinateSystemCode = code; }

    bool hasVerticalSystemCode() const { return m_verticalSystemCode != 0; }
    void verticalSystemCode(std::uint32_t& code) const { code = m_verticalSystemCode; }
    void setVerticalSystemCode(std::uint32_t code) { m_verticalSystemCode = code; }

    // Of the image that the placement was read for.
    void imageSize(Size2i& size) const { size = m_imageSize; }
    void setImageSize(const Size2i& size) { m_imageSize = size; }

    bool hasVerticalUnits() const { return m_verticalUnits != GroundUnits::Unknown; }
    void verticalUnits(GroundUnits& units) const { units = m_verticalUnits; }
    void setVerticalUnits(GroundUnits units) { m_verticalUnits = units; }

    // The scale of heights; 1 until it is set.
    bool hasScaleValue() const { return m_hasScaleValue; }
    void scaleValue(double& value) const { value = m_scaleValue; }
    void setScaleValue(double value);

    // Free text from the file, such as a GeoTIFF citation. It is not the `coordinateSystemName`.
    bool hasCoordinateSystemText() const { return m_text.byteLength() != 0; }
    void coordinateSystemText(StringBuffer& text) const { text = m_text; }
    void setCoordinateSystemText(const StringBuffer& text) { m_text = text; }

private:
    RasterType m_rasterType = RasterType::PixelIsArea;
    std::uint32_t m_coordinateSystemCode = 0;
    std::uint32_t m_verticalSystemCode = 0;
    Size2i m_imageSize;
    GroundUnits m_verticalUnits = GroundUnits::Unknown;
    double m_scaleValue = 1;
    StringBuffer m_text;
    bool m_hasScaleValue = false;
};

// Several placements of one image, in different coordinate systems for example.
class FormatCodecCorrelationSet
    : public ClonedProperty<FormatCodecCorrelationSet, FormatCodecInclusivePropertySetInterface> {
public:
    FormatCodecCorrelationSet();
    // Null outside the set, and for a member that is no correlation.
    FormatCodecCorrelation* correlation(int index) const;
};

// The property as a correlation, if it is one and holds a placement; else null.
const FormatCodecCorrelation* validCorrelation(const FormatCodecPropertyInterface* property);

} // namespace Pictor
