// The boxes around a JPEG 2000 codestream (ISO/IEC 15444-1, annex I), read and written.
//
// Big-endian. A box is its length (4 bytes; 0: up to the end; 1: 8 bytes of length follow the type), its type
// (4 letters) and its content.
//
//     "jP  "   the signature, first in the file
//     "ftyp"   brand, version, compatible brands
//     "jp2h"   boxes that describe the image:
//       "ihdr"   height (4), width (4), components (2), depth, compression, two flags
//       "colr"   method, precedence, approximation; then for method 1 a color space (4), for 2 and 3 an ICC profile
//       "pclr"   entries (2), columns (1), the depth of each column, the entries in whole bytes
//       "cmap"   for each channel: component (2), whether it goes through the palette (1), column (1)
//       "cdef"   count (2); for each: channel (2), type (2; 0: color), which color (2; from 1)
//     "uuid"   16 bytes that name the kind of content; one kind is a GeoTIFF with the placement
//     "asoc"   "lbl " with the text "gml.data"; more boxes "asoc", one of them with
//       "lbl "   the text "gml.root-instance"
//       "xml "   the placement as GML
//     "jp2c"   the codestream
#pragma once

#include "Pictor/Codecs/Wavelet/Codestream.h"
#include "Pictor/Codecs/Wavelet/ColorProfile.h"

namespace Pictor {

enum class Jp2ColorSpace : std::uint32_t { Unknown = 0, Srgb = 16, Gray = 17, Sycc = 18 };

// What the bands and the pixels of an image are. The defaults are those for a picture of its own.
struct Jp2Content {
    // False for the components as they are stored, whatever the boxes say of palette, order and color space.
    bool hasColors = true;
    // Whether the size is that of the finest component. Otherwise it is that of the reference grid, where
    // each sample of a reduced image covers several pixels.
    bool countsSamples = false;
};

struct Jp2File {
    struct Band {
        std::size_t component;
        std::vector<std::uint8_t> palette = {}; // if the component holds indexes
    };

    // Also takes a bare codestream. Returns false for damage, and for colors that are neither gray, RGB nor
    // sYCC.
    bool read(const BoundedReader& file, const Jp2Content& content = {});

    Size2i size() const {
        return {int(codestream.columns().samples(pixelStep.width).length()),
                int(codestream.rows().samples(pixelStep.height).length())};
    }

    Codestream codestream;
    std::vector<Band> bands;   // colors first, in their order
    Size2i pixelStep = {1, 1}; // of the reference grid
    Jp2ColorSpace colorSpace = Jp2ColorSpace::Unknown;
    std::unique_ptr<const ColorProfile> profile; // of the first bands; null when they need no conversion
    BoundedReader geoTiff, gml;                  // not open without one

private:
    bool readColorSpace(std::span<const std::uint8_t> box);
};

// All that stands before the codestream in a file of unsigned 8-bit bands. `geoTiff` may be empty.
std::vector<std::uint8_t> makeJp2Header(const Size2i& size, int bandCount, Jp2ColorSpace colorSpace,
                                        std::span<const std::uint8_t> geoTiff);

} // namespace Pictor
