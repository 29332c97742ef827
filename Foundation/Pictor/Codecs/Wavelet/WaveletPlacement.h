// Where the wavelet kit says an image lies on the ground. The defaults mean that it lies nowhere.
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"

#include <string>

namespace Pictor {

enum class CellSizeUnits : std::uint32_t { Unknown, Metres, Degrees, Feet, UsSurveyFeet };

GroundUnits groundUnitsOf(CellSizeUnits units);
CellSizeUnits cellSizeUnitsOf(GroundUnits units);

struct WaveletPlacement {
    // The text of a datum or projection that the file does not name.
    static constexpr const char* raw = "RAW";

    bool hasDatum() const;
    bool hasProjection() const;
    bool isGeoreferenced() const;

    // Both convert origin, pixel size and rotation, for an image of that many rows. A correlation has its
    // origin in the lower-left corner.
    void copyGeometryTo(FormatCodecCorrelation& correlation, int height) const;
    void copyGeometryFrom(const FormatCodecCorrelation& correlation, int height);

    CellSizeUnits units = CellSizeUnits::Metres;
    Vector2d cellIncrement = {1, 1}; // the sign of y does not count: rows always run down
    Point2d origin = {0, 0};         // the outer corner of the upper-left pixel
    double rotation = 0;             // radians, counter-clockwise
    // "WGS84" with "GEODETIC" or "NUTM33" where the system has such names, else "EPSG:25832" in both. Empty
    // when the decoder gives no text.
    std::string datum = raw;
    std::string projection = raw;
    std::uint32_t epsgCode = 0; // of the coordinate system; 0 for none
};

} // namespace Pictor
