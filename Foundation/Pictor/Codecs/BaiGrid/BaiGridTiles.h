// The cells of one tile of a binary grid, stored row by row. Numbers are big-endian.
//
// A tile of a floating-point or uncompressed grid is 4 bytes a cell. Any other tile is coded:
//
//     offset size
//        0     1   the block type, a BAIGridBlockType
//        1     1   n, 0 to 4
//        2     n   the minimum, signed; it is added to every value that follows
//      2+n         the values
#pragma once

#include "Pictor/Pixels/Geometry.h"

#include <cstdint>
#include <span>

namespace Pictor {

enum class BAIGridBlockType : std::uint8_t {
    // One value a cell, of this many bits.
    Constant = 0x00,
    Bits1 = 0x01,
    Bits4 = 0x04,
    Bits8 = 0x08,
    Bits16 = 0x10,
    Bits32 = 0x20,
    // A marker m below 128 stands for m cells, one above 128 for 256 - m cells without data. Unknown types
    // have
    // only the latter.
    Literals16 = 0xCF,  // their values follow
    Literals8 = 0xD7,   // likewise
    MinimumRuns = 0xDF, // they are the minimum
    // A count of one byte, then the value of that many cells.
    Runs32 = 0xE0,
    Runs16 = 0xF0,
    Runs8 = 0xF8,
    OtherRuns8 = 0xFC,
    // One bit a cell in one-dimensional CCITT code.
    Fax = 0xFF,
};

// Where a tile is decoded to. Its cells beyond the right and the bottom edge of the grid are dropped.
struct BAIGridTileTarget {
    Size2i tileSize;
    Size2i visibleSize;   // at least 1 x 1, at most the tile's size
    std::uint32_t* cells; // the upper-left one
    std::size_t pitch;    // cells from one row to the next
};

// Both take the bytes behind the tile's size word. They do not write the cells without data, nor those that
// the block lacks, and return false if it lacks a visible one.
bool decodePlainTile(std::span<const std::uint8_t> block, const BAIGridTileTarget& target);
bool decodeCodedTile(std::span<const std::uint8_t> block, const BAIGridTileTarget& target);

} // namespace Pictor
