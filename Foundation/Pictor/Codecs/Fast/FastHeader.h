// The header file of a FAST-L7A scene: text of at most 5000 bytes. Without its carriage returns it consists
// of three records of 1536 characters: administrative, radiometric and geometric. Each keyword and value has
// a fixed position in its record, which the `parse` functions list. Keywords match in any letter case.
//
// Each `parse` returns false for a record that is not of this format; the fields are undefined then.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Pictor {

inline constexpr std::size_t fastRecordLength = 1536;
inline constexpr std::size_t maxFastHeaderLength = 5000;

enum class FastProductType : int { MapOriented, OrbitOriented, UserOriented, TrueNorthOriented };
enum class FastProductSize : int { FullScene, Subscene, Multiscene };
enum class FastProcessing : int { Systematic, Precision, Terrain };
enum class FastResampling : int {
    NearestNeighbor,
    CubicConvolution,
    Mtf,
    Bilinear,
    KaiserDamped,
    Sinc16,
    Sinc8,
    Dw
};
// The position of the projection's name in the format's list; only some have a name here.
enum class FastProjection : int { StatePlane = 23, Utm = 26, Unknown = 30 };

// The characters that name a band: L and H are the thermal band with low and high gain.
inline constexpr std::string_view fastBandCharacters = "123457LH8";

struct FASTBandFile {
    char band;
    std::string name; // as the header gives it: untrusted
};

struct AdmHeader {
    bool parse(std::string_view record);

    std::string requestId, firstLocation, lastLocation;
    std::string acquisitionDate; // YYYYMMDD
    double lookAngle = 0;
    FastProductType productType = {};
    FastProductSize productSize = {};
    FastProcessing processing = {};
    FastResampling resampling = {};
    std::int32_t pixelsPerLine = 0;
    std::int32_t linesPerBand = 0; // in the band files of this volume
    std::int32_t imageLines = 0;
    std::int32_t recordSize = 0;
    double pixelSize = 0;            // metres
    std::vector<FASTBandFile> bands; // one to nine
};

struct RadioHeader {
    struct Calibration {
        double bias = 0, gain = 0;
    };

    bool parse(std::string_view record);

    std::array<Calibration, 8> calibrations; // in the order of the bands; a ninth band has none
};

struct GeoHeader {
    struct Point {
        double longitude = 0, latitude = 0; // degrees
        double easting = 0, northing = 0;
    };
    using Parameters = std::array<std::string, 15>;

    bool parse(std::string_view record);

    FastProjection projection = FastProjection::Unknown;
    std::string ellipsoid, datum;
    Parameters parameters;
    std::int32_t zone = 0;
    Point upperLeft, upperRight, lowerRight, lowerLeft, center;
    std::int32_t centerPixel = 0, centerLine = 0, offset = 0;
    double orientationAngle = 0, sunElevationAngle = 0, sunAzimuthAngle = 0;
};

} // namespace Pictor
