// What must be known of a JPEG 2000 codestream (ISO/IEC 15444-1, annex A) before OpenJPEG sees it. That
// library takes memory for whatever a header claims, and it delivers a tile that is missing as a black one.
//
// Big-endian. A marker has 2 bytes; all but SOC, SOD, EOC and those from 0xFF30 to 0xFF3F are followed by a
// 2-byte length that counts itself.
//
//     SOC, SIZ, other markers; then for each tile-part: SOT, other markers, SOD, data; last EOC
//
// Behind the length:  offset size
//     SIZ                  2  4x4   right, bottom, left and top edge of the image on the reference grid
//                         18  4x4   width and height of a tile, left and top edge of the first one
//                         34    2   components; for each 3 bytes: sign bit and depth - 1, x step, y step
//     SOT                  0    2   tile, counted row by row
//                          2    4   bytes of the tile-part from its SOT on; 0: all up to EOC
//                          7    1   how many parts the tile has; 0: not said
//     COD                  0    1   bit 0: precinct sizes follow
//                          2    2   quality layers
//                          4    1   not 0: the first three components are transformed together
//                          5        coding style
//     COC                  0  1|2   component; then a byte as the first of COD, and a coding style
//     coding style         0    1   decomposition levels
//                          1  2x1   width and height of a code-block, as exponents - 2
//                          3    1   kinds of code-blocks; bit 6: high throughput (ISO/IEC 15444-15)
//                          5        for each resolution a byte: exponents of a precinct's height and width
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Pixels/Geometry.h"

#include <span>

namespace Pictor {

constexpr std::int64_t dividedUp(std::int64_t value, std::int64_t divisor) {
    return (value + divisor - 1) / divisor;
}

// A range of the reference grid; `end` lies outside.
struct GridRange {
    std::int64_t length() const { return end - begin; }

    std::int64_t begin = 0, end = 0;
};

// One direction of the reference grid.
struct GridAxis {
    std::int64_t tileAt(std::int64_t position) const { return (position - tileOrigin) / tileLength; }
    std::int64_t tileCount() const { return tileAt(image.end - 1) + 1; }
    // The most that a tile can cover of the image.
    std::int64_t usedTileLength() const { return std::min(tileLength, image.length()); }
    // The samples of a component that has one at each multiple of `step`; they count from the grid's start.
    GridRange samples(std::int64_t step) const {
        return {dividedUp(image.begin, step), dividedUp(image.end, step)};
    }
    // All that the tiles under a range cover of the image.
    GridRange tilesAround(const GridRange& range) const {
        return {std::max(image.begin, tileOrigin + tileAt(range.begin) * tileLength),
                std::min(image.end, tileOrigin + (tileAt(range.end - 1) + 1) * tileLength)};
    }

    GridRange image;
    std::int64_t tileOrigin = 0, tileLength = 0;
};

struct SampleDepth {
    // From the byte that SIZ and a palette have for it.
    static SampleDepth of(std::uint8_t code) { return {.bits = (code & 0x7F) + 1, .isSigned = code >= 0x80}; }

    // The lowest value becomes 0 and the highest 255.
    std::uint8_t toByte(std::int64_t sample) const {
        const std::int64_t highest = (std::int64_t(1) << bits) - 1;
        const std::int64_t value =
            std::clamp<std::int64_t>(isSigned ? sample + highest / 2 + 1 : sample, 0, highest);
        return std::uint8_t(bits >= 8 ? value >> (bits - 8) : (value * 255 + highest / 2) / highest);
    }

    int bits = 8;
    bool isSigned = false;
};

class Codestream {
public:
    struct Component {
        SampleDepth depth;
        int stepX, stepY; // it has a sample at each multiple of these on the grid
    };

    static bool startsAt(const BoundedReader& file);

    // Reads the main header. Returns false when it is damaged or claims too much.
    bool open(const BoundedReader& bytes);

    const BoundedReader& bytes() const { return m_bytes; }
    const GridAxis& columns() const { return m_columns; }
    const GridAxis& rows() const { return m_rows; }
    Size2i size() const { return {int(m_columns.image.length()), int(m_rows.image.length())}; }
    const std::vector<Component>& components() const { return m_components; }
    // Of the grid, between the samples of the finest component.
    Size2i commonStep() const;
    bool isTiled() const { return m_columns.tileCount() * m_rows.tileCount() > 1; }
    // The packet headers of all tiles stand in the main header, and OpenJPEG finds its place in them only if
    // it skips no tile.
    bool needsAllTiles() const { return m_hasPackedHeaders && isTiled(); }
    // OpenJPEG 2.5.0 decodes a part of a tile wrongly if its code-blocks are of the high-throughput kind.
    bool needsWholeTiles() const { return m_hasFastCodeBlocks; }
    // Whether a small window can be had without decoding far more than it shows.
    bool hasCheapWindows() const;

    // Reads the headers of all tile-parts, once. Returns false when one of them claims too much. What follows
    // needs it.
    bool findTiles();

    // How often the resolution can be halved in every tile and component.
    int levels() const { return m_levels; }
    bool mixesComponents() const { return m_mixesComponents; }
    // Where the data of the tiles that meet an area ends; nothing when some of it is missing.
    std::optional<std::uint64_t> endOfData(const GridRange& columns, const GridRange& rows) const;

private:
    struct Tile {
        std::uint64_t end = 0;
        int partsFound = 0;
        int partsPromised = 0;
    };

    // Reads markers from `offset` up to the SOT or SOD that ends a header, and leaves `offset` there.
    // Returns false when the header is damaged.
    bool readHeader(std::uint64_t& offset, std::uint64_t end);
    bool readImageSize(std::span<const std::uint8_t> fields);
    bool readCodingDefault(std::span<const std::uint8_t> fields);
    bool readComponentCoding(std::span<const std::uint8_t> fields);
    bool readCodingStyle(std::span<const std::uint8_t> style, bool hasPrecincts);
    bool isAffordable() const;

    BoundedReader m_bytes;
    GridAxis m_columns, m_rows;
    std::vector<Component> m_components;
    std::uint64_t m_firstTilePart = 0;
    bool m_hasPackedHeaders = false;
    bool m_hasFastCodeBlocks = false;

    // The extremes of all headers so far. Blocks and precincts are those of one component of one tile.
    int m_levels = 32;
    bool m_mixesComponents = false;
    double m_layers = 1, m_codeBlocks = 0, m_precincts = 0;

    std::vector<Tile> m_tiles;
    bool m_endsWithTilePart = false; // or with the end marker behind one
};

} // namespace Pictor
