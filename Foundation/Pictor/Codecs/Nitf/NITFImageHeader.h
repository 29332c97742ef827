// The subheader of an image segment. Its first 333 bytes name the image and its security (the `metadata`);
// the other fields follow in the order of the members below, whose comments give their names and widths.
#pragma once

#include "Pictor/Codecs/Nitf/NITFBlockTable.h"
#include "Pictor/Codecs/Nitf/NITFFileHeader.h"

#include <array>

namespace Pictor {

enum class NITFValueType { Unsigned, Bit, Signed, Real, Complex };
enum class NITFRepresentation { Mono, Rgb, Palette, Multi, NoDisplay, Vector, Polar, PhaseHistory, YCbCr };
// S: all blocks of one band, then those of the next. Otherwise a block holds all bands: B one after the
// other, P pixel by pixel, R row by row.
enum class NITFInterleave { Sequential, Block, Pixel, Row };
enum class NITFCoordinateKind { None, Mgrs, Geographic, Geocentric, UtmNorth, UtmSouth, DecimalDegrees };
enum class NITFCoding { Unsupported, Uncompressed, Jpeg, VectorQuantized, Jpeg2000 };

inline constexpr std::string_view nitfCategories[] = {
    "VIS", "SL",  "TI",    "FL",   "RD",   "EO",   "OP",   "HR",      "HS",    "CP",
    "BP",  "SAR", "SARIQ", "IR",   "MAP",  "MS",   "FP",   "MRI",     "XRAY",  "CAT",
    "VD",  "PAT", "LEG",   "DTEM", "MATR", "LOCG", "BARO", "CURRENT", "DEPTH", "WIND"};

struct NITFBandInfo {
    std::string representation; // IREPBAND 2
    std::string subcategory;    // ISUBCAT 6; then IFC and IMFLT 4
    // NLUTS 1, NELUT 5, then the tables. Red, green and blue of at most 256 entries; one or two tables give
    // the grays of the first, more than three give nothing.
    std::vector<std::uint8_t> palette;
};

struct NITFImageHeader {
    static constexpr int vqBlockSide = 256;

    // Returns nothing when the segment is no image, a field is missing or unknown, or the blocks do not cover
    // the image.
    static std::optional<NITFImageHeader> read(const NITFFileHeader& fileHeader, const BoundedReader& file,
                                               int segmentIndex);

    int bandCount() const { return int(bands.size()); }
    // Whether a mask table stands before the pixels.
    bool isMasked() const { return compression.starts_with('M') || compression.ends_with('M'); }
    // Unsupported also for a known coding with sizes that it cannot have.
    NITFCoding coding() const;
    bool isSupported(const NITFFileHeader& fileHeader) const;
    // Whether the bands make one color frame. They count as red, green and blue in their order, whatever
    // their own representations say; Y, Cb and Cr too.
    bool isThreeBandColor() const;
    bool isJpeg2000Readable() const { return compression == "C8" && bitsPerSample == 8; }
    // The bits of the pad value as a frame delivers them; 0 without one.
    std::uint64_t padSample() const;

    int segmentIndex = 0;
    std::uint64_t dataOffset = 0, dataLength = 0;
    NITFMetadata metadata;

    int rows = 0, columns = 0;              // NROWS 8, NCOLS 8
    NITFValueType valueType = {};           // PVTYPE 3
    NITFRepresentation representation = {}; // IREP 8
    std::string representationText;
    int category = 0;                       // ICAT 8; an index of nitfCategories
    int actualBits = 0;                     // ABPP 2; then PJUST 1
    NITFCoordinateKind coordinateKind = {}; // ICORDS 1
    std::string corners;                    // IGEOLO 60, unless there are no coordinates
    int commentCount = 0;                   // NICOM 1
    std::string comments;                   // 80 each
    std::string compression;                // IC 2
    std::string compressionRate;            // COMRAT 4, unless IC begins with N
    std::vector<NITFBandInfo> bands;        // NBANDS 1; if that is 0, XBANDS 5; behind the bands ISYNC 1
    NITFInterleave interleave = {};         // IMODE 1
    char interleaveLetter = 'B';
    int blocksPerRow = 0, blocksPerColumn = 0; // NBPR 4, NBPC 4
    int blockWidth = 0, blockHeight = 0;       // NPPBH 4, NPPBV 4
    int bitsPerSample = 0;                     // NBPP 2
    int displayLevel = 1, attachmentLevel = 0; // IDLVL 3, IALVL 3
    int locationRow = 0, locationColumn = 0;   // ILOC 5 + 5
    double magnification = 1;                  // IMAG 4; "/2" is a half
    std::array<std::string, 2> extensionAreas; // UDID, IXSHD

    NITFBlockTable blocks;

private:
    void readMetadata(NITFVersion version, std::string_view subheader, std::size_t shift);
    bool readKind(NITFVersion version, NITFFieldReader& fields);
    void readBands(NITFFieldReader& fields);
    bool readLayout(NITFFieldReader& fields);
    bool hasValidSizes() const;
};

} // namespace Pictor
