// A binary grid is a folder, the coverage, of files with fixed names. Numbers are big-endian; a word has two
// bytes.
//
//     hdr.adf       offset size
//                      0     8   "GRID1.2" and a NUL
//                     16     4   1: integer cells; otherwise floating-point cells
//                     20     4   1: the tiles are not compressed
//                    256    16   width and height of a cell, doubles
//                    288     4   tiles in a row of the index
//                    292     4   rows of the index
//                    296     4   width of a tile in cells
//                    304     4   height of a tile in cells
//     dblbnd.adf    four doubles: x and y of the outer lower-left corner, then of the upper-right one
//     sta.adf       four doubles: minimum, maximum, mean and standard deviation of the cells
//     w001001x.adf     0     6   00 00 27 0A FF FF
//                     24     4   length of this file in words
//                    100         for each tile, from the top row on: its offset and its size in words, 4 bytes each.
//                                A tile of size 0 has no data, nor have those behind the last entry.
//     w001001.adf   the same first bytes; at a tile's offset its size again, in 2 bytes, then its block (BaiGridTiles.h)
//
// Optional are prj.adf, a color file or Metadata.xml (BaiGridTexts.h), which may also lie in the parent
// folder, and vat.adf, which is listed but not read. A row of tiles takes at most 1 GiB.
#pragma once

#include "Pictor/Codecs/BaiGrid/BaiGridTexts.h"
#include "Pictor/Codecs/BaiGrid/BaiGridTiles.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"

#include <limits>

namespace Pictor {

// The type of a delivered cell. An integer grid gets the smallest that holds its range and a no-data value.
enum class BAIGridPixelKind { UInt8 = 1, Int16, Int32, Float };

struct BAIGridStatistics {
    double minimum = 0, maximum = 0, mean = 0, standardDeviation = 0;
};

// The path given to it is that of the folder, or any name in it that ends with ".adf".
class BAIGridDataset {
public:
    // The delivered values of cells without data.
    static constexpr std::uint8_t noDataUInt8 = 255;
    static constexpr std::int16_t noDataInt16 = -32768;
    static constexpr std::int32_t noDataInt32 = -2147483647;
    static constexpr float noDataFloat = std::numeric_limits<float>::lowest();

    // Whether the five required files are there and have their signatures or lengths. Does not throw.
    static bool isCoverage(const FileSpecifier& path);

    // Throws PICTORException* if a required file cannot be opened. After any other failure it is not valid.
    explicit BAIGridDataset(const FileSpecifier& path);

    // What follows has no meaning otherwise.
    bool isValid() const { return m_isValid; }

    // In the order in which they were opened.
    const std::vector<FileSpecifier>& files() const { return m_files; }
    BAIGridPixelKind pixelKind() const;
    int columnCount() const { return m_size.width; }
    int rowCount() const { return m_size.height; }
    int tileHeight() const { return m_tileSize.height; }
    Vector2d lowerLeft() const { return m_lowerLeft; }
    Vector2d cellSize() const { return m_cellSize; }
    const BAIGridStatistics& statistics() const { return m_statistics; }
    const std::optional<BAIGridProjection>& projection() const { return m_projection; }
    const BAIGridColors& colors() const { return m_colors; }

    // Decodes one of the grid's rows of tiles into rows of `columnCount` cells: the bits of 32-bit integers
    // or floats. Returns false if the files lack cells that they should have; these get the no-data value.
    bool loadTileRow(int tileRow, std::vector<std::uint32_t>& strip) const;

private:
    FileSpecifier pathOf(std::u16string_view name) const {
        return StringBuffer(m_folder + std::u16string(name));
    }
    BoundedReader openRequired(std::u16string_view name);
    BoundedReader openOptional(std::u16string_view name);
    bool readHeader(const BoundedReader& file);
    bool readBounds(const BoundedReader& file);
    bool readStatistics(const BoundedReader& file);
    bool hasUsableTiling() const;
    void findColorSources();
    bool decodeTile(const std::uint8_t* indexEntry, const BAIGridTileTarget& target) const;

    const std::u16string m_folder; // ends with a separator
    std::vector<FileSpecifier> m_files;
    BoundedReader m_tiles, m_index;
    bool m_isFloat = false;
    bool m_isCompressed = true;
    Size2i m_size, m_tileSize;
    Size2i m_indexSize; // in tiles
    Vector2d m_lowerLeft, m_cellSize;
    std::int64_t m_indexLength = 0; // bytes, as the index states it
    BAIGridStatistics m_statistics;
    std::optional<BAIGridProjection> m_projection;
    BAIGridColors m_colors;
    bool m_isValid = false;
};

} // namespace Pictor
