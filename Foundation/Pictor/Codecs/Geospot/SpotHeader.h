// A band-interleaved raster is a file of raw little-endian samples, and text files of the same name:
//
//     .hdr          keywords (SpotKeywords.h), at most 20,480 bytes; required
//     .pal, .clr    lines of index, red, green, blue; "!" begins a comment. For 8-bit samples only
//     .blW, .wld    a world file, for a header without a placement; the letters are the layout's first and last
//     .rep          keywords PIXEL_ROTATION_SIN or PIXEL_ROTATION_COS
//     .prj          keywords Projection, Datum, Zone and Units, for what the header leaves unset
//
// The header's keywords, with their defaults:
//
//     NCOLS, NROWS              required
//     NBANDS            1       or 3
//     NBITS             8       or 16 or 32
//     PIXELTYPE                 of 16 and 32 bits: S... signed; of 32 bits: F... float; else unsigned
//     BYTEORDER                 big-endian files are refused
//     LAYOUT            bil     bil: a row of each band in turn; bip: pixel by pixel; bsq: band after band
//     SKIPBYTES         0       before the first row
//     RECORDSKIPBYTES   0       before the samples of a band row in bil
//     BANDROWBYTES              a row of one band; by default its samples and RECORDSKIPBYTES
//     TOTALROWBYTES             a row of all bands
//     BANDGAPBYTES      0       after each band in bsq
//     BAND_RGB          1       1 or 123: the first band is red; 3 or 321: it is blue
//     ULXMAP, ULYMAP            the centre of the upper-left pixel
//     XDIM, YDIM        1       the size of a pixel
//     MAPUNITS                  inches, feet, meters or dd
//     Projection, Datum, Zone   for the name of the coordinate system
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Georeference/GeoReferenceNaming.h"
#include "Pictor/Codecs/Streams/ReadSource.h"
#include "Pictor/Session/FileTest.h"

#include <array>

namespace Pictor {

class SpotKeywords;

enum class SpotLayout { ByLine, ByPixel, Sequential };
enum class SpotProjection { None, Geographic, Utm, StatePlane, Albers, ObliqueMercator, LambertAzimuthal };

// What the palette file has proved to be.
enum class SpotColors {
    None,
    Palette, // one band, with colors
    Tables,  // a map of values for each band
};

using SpotTable = std::array<std::uint8_t, 256>;

// Where the samples of one band lie in the data file. All in bytes.
struct SpotBand {
    std::uint64_t offsetOf(int row, int column) const {
        return start + std::uint64_t(row) * rowStep + std::uint64_t(column) * sampleStep;
    }

    std::uint64_t start = 0, rowStep = 0, sampleStep = 0;
};

class SpotHeader {
public:
    // Finds the data file and the header of the source, and reads the header. The members mean something only
    // after FileReadable; every sample then lies inside the data file.
    FileTest read(const ReadSource& source);
    // Reads the other files. One that is missing or makes no sense changes nothing.
    void readSideFiles(const ReadSource& source);

    int bytesPerSample() const { return bitsPerSample / 8; }
    SpotBand band(int index) const;
    // The samples of a picture of one band, which lie as in bil whatever the layout.
    SpotBand onlyBand() const;
    // The band of a color channel, and the channel of a band.
    int mirrored(int index) const { return isBlueFirst ? 2 - index : index; }

    FileSpecifier dataFile;
    int columns = 0, rows = 0;
    int bitsPerSample = 8;
    int bandCount = 1;
    SampleFormat sampleFormat = SampleFormat::Unsigned;
    SpotLayout layout = SpotLayout::ByLine;
    bool isBlueFirst = false;

    SpotColors colors = SpotColors::None;
    std::array<SpotTable, 3> channels = {}; // the red, green and blue of each palette entry

    Point3d origin; // the outer lower-left corner
    Vector2d pixelSize = {1, 1};
    double rotation = 0; // radians
    GroundUnits mapUnits = GroundUnits::Unknown;
    SpotProjection projection = SpotProjection::None;
    GeoDatum datum = GeoDatum::None;
    std::optional<std::uint32_t> zone;
    FileSpecifier sideFile; // where the placement came from: the header or the world file

private:
    FileTest readSamples(const SpotKeywords& keywords);
    bool readGeometry(const SpotKeywords& keywords, std::uint64_t dataBytes);
    void readPlacement(const SpotKeywords& keywords);
    void readCoordinateSystem(const SpotKeywords& keywords, std::string_view unitsKeyword);
    void readPalette(std::string_view text);
    void readWorldFile(const FileSpecifier& file);
    void readRotation(const SpotKeywords& keywords);

    std::uint64_t m_skipBytes = 0, m_recordSkipBytes = 0, m_bandGapBytes = 0;
    std::uint64_t m_bandRowBytes = 0, m_totalRowBytes = 0;
    std::u16string m_worldExtension;
    bool m_isPlaced = false;
};

} // namespace Pictor
