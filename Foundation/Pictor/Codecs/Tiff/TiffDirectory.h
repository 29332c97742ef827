// What one image directory of a TIFF file says about its pixels.
//
// A file is a chain of directories. A directory's pixels lie in blocks that are compressed one by one: strips
// of whole rows, or tiles. The samples of a pixel lie together, or each in a plane with blocks of its own.
// Extra samples, such as alpha, follow those of the color. Nothing here has been checked for sense.
#pragma once

#include "Pictor/Codecs/Tiff/TiffHandle.h"

namespace Pictor {

struct TiffDirectory {
    // Reads the handle's current directory.
    explicit TiffDirectory(TIFF* tiff);

    bool isTiled() const { return tileWidth > 0; }
    bool isGray() const { return photometric <= PHOTOMETRIC_MINISBLACK; }
    // libtiff counts all samples beyond those of the photometric interpretation as extra ones.
    int colorSamples() const { return samples - int(extraSamples.size()); }
    // Without the extra samples; of gray images those of one band.
    int pixelBits() const { return isGray() ? bits : bits * colorSamples(); }
    int planes() const { return hasSeparatePlanes ? samples : 1; }
    // The samples that a pixel has in one plane.
    int planeSamples() const { return hasSeparatePlanes ? 1 : samples; }
    std::uint32_t blockWidth() const { return isTiled() ? tileWidth : width; }
    std::uint32_t blockHeight() const { return isTiled() ? tileHeight : std::min(rowsPerStrip, height); }
    // Of one row of a block in one plane.
    std::uint64_t blockRowBytes() const {
        return (std::uint64_t(blockWidth()) * planeSamples() * bits + 7) / 8;
    }

    std::uint64_t offset; // in the file
    std::uint32_t width, height;
    std::uint32_t tileWidth = 0, tileHeight = 0;
    std::uint32_t rowsPerStrip;
    bool hasRowsPerStrip;
    std::uint16_t bits; // of a sample
    std::uint16_t samples;
    std::vector<std::uint16_t> extraSamples; // the EXTRASAMPLE_ type of each
    std::uint16_t photometric;
    std::uint16_t sampleFormat; // "void" counts as unsigned
    std::uint16_t compression;
    // Of gray in 32-bit integers that states how many bits it uses, as our writer does; else 0.
    std::uint32_t gray32Bits = 0;
    bool hasSeparatePlanes;
    bool isReduced;   // a smaller copy of another image
    bool hasBandList; // the image description is that of a QB TIFF
    // Red, green and blue of each entry, in 8 bits. Empty unless it is a palette image of up to 8 bits.
    std::vector<std::uint8_t> palette;
};

} // namespace Pictor
