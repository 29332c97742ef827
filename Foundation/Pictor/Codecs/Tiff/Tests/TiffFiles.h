// TIFF files of known samples, written by libtiff itself.
#pragma once

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Codecs/Tiff/TiffHandle.h"

namespace Pictor {

inline constexpr const char* bandList = "{\n  bandList = \n  [ 1; ]\n}";

// Differs from pixel to pixel and from sample to sample.
inline std::uint32_t scrambled(int x, int y, int sample) {
    return (x * 73856093u ^ y * 19349663u ^ (sample + 1) * 83492791u) * 2654435761u;
}

struct TiffPage {
    int width = 37;
    int height = 35;
    int bits = 8;
    int samples = 1;
    std::vector<std::uint16_t> extra = {};
    int photometric = PHOTOMETRIC_MINISBLACK;
    int format = SAMPLEFORMAT_UINT;
    int compression = COMPRESSION_NONE;
    bool hasPlanes = false;
    int tile = 0; // 0: strips
    int rowsPerStrip = 8;
    std::function<std::uint32_t(int x, int y, int sample)> value = {}; // else scrambled
    std::function<void(TIFF*)> moreTags = {};

    std::uint32_t at(int x, int y, int sample) const {
        return value ? value(x, y, sample) : scrambled(x, y, sample) >> (32 - bits);
    }

    // The stored bytes of a part of a row.
    Bytes row(int y, int left, int columns, int plane) const {
        Bytes bytes;
        int freeBits = 0; // in the last byte
        for (int x = left; x < left + columns; ++x)
            for (int sample = plane; sample < (hasPlanes ? plane + 1 : samples); ++sample) {
                const std::uint32_t value = at(x, y, sample);
                for (int shift = 0; bits % 8 == 0 && shift < bits; shift += 8)
                    bytes.push_back(value >> shift);
                for (int bit = bits; bits % 8 != 0 && bit-- > 0;) {
                    if (freeBits == 0) bytes.push_back(0);
                    freeBits = (freeBits + 7) % 8;
                    bytes.back() |= (value >> bit & 1) << freeBits;
                }
            }
        return bytes;
    }

    void write(TIFF* tiff) const {
        for (const auto& [tag, number] :
             {std::pair(TIFFTAG_IMAGEWIDTH, width),
              {TIFFTAG_IMAGELENGTH, height},
              {TIFFTAG_BITSPERSAMPLE, bits},
              {TIFFTAG_SAMPLESPERPIXEL, samples},
              {TIFFTAG_PHOTOMETRIC, photometric},
              {TIFFTAG_SAMPLEFORMAT, format},
              {TIFFTAG_PLANARCONFIG, hasPlanes ? 2 : 1},
              {TIFFTAG_COMPRESSION, compression},
              {tile ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, tile ? tile : rowsPerStrip}})
            TIFFSetField(tiff, tag, number);
        if (tile) TIFFSetField(tiff, TIFFTAG_TILEWIDTH, tile);
        if (!extra.empty()) TIFFSetField(tiff, TIFFTAG_EXTRASAMPLES, int(extra.size()), extra.data());
        if (photometric == PHOTOMETRIC_YCBCR && compression == COMPRESSION_JPEG)
            TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        if (moreTags) moreTags(tiff);
        const int columns = tile ? tile : width, rows = tile ? tile : rowsPerStrip;
        std::uint32_t index = 0;
        for (int plane = 0; plane < (hasPlanes ? samples : 1); ++plane)
            for (int top = 0; top < height; top += rows)
                for (int left = 0; left < width; left += columns) {
                    Bytes block;
                    for (int y = top; y < top + rows && (tile || y < height); ++y)
                        std::ranges::copy(row(y, left, columns, plane), std::back_inserter(block));
                    const auto writeBlock = tile ? TIFFWriteEncodedTile : TIFFWriteEncodedStrip;
                    writeBlock(tiff, index++, block.data(), tmsize_t(block.size()));
                }
        TIFFWriteDirectory(tiff);
    }
};

// Mode "wb" makes it big-endian.
inline FileSpecifier tiffFileOfPages(const std::vector<TiffPage>& pages, const char* mode = "w") {
    initializeLibtiff();
    TIFF* const tiff = TIFFOpen(testPath("a.tif").c_str(), mode);
    for (const TiffPage& page : pages) page.write(tiff);
    TIFFClose(tiff);
    return specifierOf(testPath("a.tif"));
}

inline FileSpecifier tiffFile(const TiffPage& page, const char* mode = "w") {
    return tiffFileOfPages({page}, mode);
}

inline Rows bandOf(TiffPage page, int band) {
    page.hasPlanes = true;
    Rows rows;
    for (int y = 0; y < page.height; ++y) rows.push_back(page.row(y, 0, page.width, band));
    return rows;
}

inline void setDoubles(TIFF* tiff, std::uint32_t tag, const std::vector<double>& values) {
    TIFFSetField(tiff, tag, int(values.size()), values.data());
}

// Pairs of a key and its value, in the order of the keys.
inline void setGeoKeys(TIFF* tiff, const std::vector<std::pair<int, int>>& keys) {
    std::vector<std::uint16_t> directory = {1, 1, 0, std::uint16_t(keys.size())};
    for (const auto& [key, value] : keys)
        directory.insert(directory.end(), {std::uint16_t(key), 0, 1, std::uint16_t(value)});
    TIFFSetField(tiff, GeoTiffTag::KeyDirectory, int(directory.size()), directory.data());
}

// A copy of the first property of that class.
template <class Property, class File> std::optional<Property> listed(const File& file) {
    for (const auto list = file.properties(); !list->isDone(); list->next())
        if (const auto* const property = dynamic_cast<const Property*>(list->current())) return *property;
    return {};
}

} // namespace Pictor
