/*
 * Tests the decoding of single tiles from handwritten blocks. The helper fills the target with a
 * marker value first, so the comparison shows which cells were written as well as what they hold.
 * Small 2 x 2 tiles cover the block types and cut data, a larger tile the fax code.
 */
#include "Pictor/Codecs/BaiGrid/BaiGridTiles.h"

#include <gtest/gtest.h>

namespace Pictor {
namespace {

using Cells = std::vector<std::int32_t>;
// Must differ from every cell value that a case expects.
constexpr std::int32_t none = -99; // not written

// The buffer has room for the visible cells alone, and the pitch is the visible width, so a hidden
// cell that was written would show up as a wrong neighbor or land behind the end.
Cells decoded(const std::vector<std::uint8_t>& block, Size2i tileSize, Size2i visibleSize, bool isWhole) {
    std::vector<std::uint32_t> cells(std::size_t(visibleSize.width * visibleSize.height),
                                     std::uint32_t(none));
    EXPECT_EQ(decodeCodedTile(block, {tileSize, visibleSize, cells.data(), std::size_t(visibleSize.width)}),
              isWhole);
    return Cells(cells.begin(), cells.end());
}

TEST(BaiGridTiles, DecodesEachBlockTypeAndStopsAtTheEndOfItsData) {
    // The second byte of a block is the length of the minimum. In "bytes" that is 2, so 7F FF is
    // 32767 and the value 255 gives 33022. In "32 bits, cut" the minimum 1 plus 0xFFFFFFFF wraps
    // to 0, and the last byte is too little for a third value. In "runs of 32 bits" the second run
    // has length 0, so its value 9 9 9 9 must not appear.
    const struct {
        const char* name;
        std::vector<std::uint8_t> block;
        Cells cells;
        bool isWhole = true;
    } cases[] = {
        {"constant", {0x00, 3, 0xFF, 0xFF, 0xFE}, {-2, -2, -2, -2}},
        {"bits", {0x01, 1, 0x80, 0x90}, {-127, -128, -128, -127}},
        {"nibbles", {0x04, 1, 100, 0x12, 0x34}, {101, 102, 103, 104}},
        {"bytes", {0x08, 2, 0x7F, 0xFF, 0, 1, 2, 255}, {32767, 32768, 32769, 33022}},
        {"words", {0x10, 0, 0, 1, 1, 0, 255, 255, 0, 0}, {1, 256, 65535, 0}},
        {"32 bits, cut", {0x20, 1, 1, 255, 255, 255, 255, 0, 1, 0, 0, 0}, {0, 65537, none, none}, false},
        {"runs of 32 bits", {0xE0, 1, 5, 3, 0, 0, 1, 0, 0, 9, 9, 9, 9, 1, 0, 0, 0, 0}, {261, 261, 261, 5}},
        {"runs of words", {0xF0, 0, 4, 1, 2}, {258, 258, 258, 258}},
        {"runs of bytes, too long", {0xFC, 0, 1, 7, 4, 8}, {7, none, none, none}, false},
        {"minimum runs", {0xDF, 1, 6, 1, 0xFE, 1}, {6, none, none, 6}},
        {"end marker", {0xDF, 1, 6, 1, 0x80, 3}, {6, none, none, none}, false},
        {"literal bytes", {0xD7, 0, 0xFF, 3, 1, 2, 3}, {none, 1, 2, 3}},
        {"literal words, cut in a value", {0xCF, 0, 4, 1, 0, 2}, {256, none, none, none}, false},
        {"unknown type", {0x42, 0, 0xFF, 3}, {none, none, none, none}, false},
        {"minimum too long", {0x00, 5, 0, 0, 0, 0, 0}, {none, none, none, none}, false},
        {"minimum cut", {0x00, 4}, {none, none, none, none}, false},
        {"bad fax code", {0xFF, 0, 0x00, 0x80}, {none, none, none, none}, false},
    };
    for (const auto& [name, block, cells, isWhole] : cases) {
        SCOPED_TRACE(name);
        EXPECT_EQ(decoded(block, {2, 2}, {2, 2}, isWhole), cells);
    }
}

TEST(BaiGridTiles, DropsTheCellsOutsideTheGrid) {
    // Positions 0, 1, 3 and 4 are visible. The 3 at position 2 is dropped, and five of the nine
    // values are enough for the tile to be whole.
    EXPECT_EQ(decoded({0x08, 0, 1, 2, 3, 4, 5}, {3, 3}, {2, 2}, /*isWhole=*/true), (Cells{1, 2, 4, 5}));
}

TEST(BaiGridTiles, FaxCodeHasALineARowOrOneForTheTile) {
    Cells expected(1024, 10);
    // Set bits give 1 plus the minimum 10. In rows of 256 these are columns 3 to 8 of row 0, 0 to
    // 4 of row 1, 100 to 255 of row 2 and column 7 of row 3.
    for (const auto& [first, count] : {std::pair(3, 6), {256, 5}, {612, 156}, {775, 1}})
        std::fill_n(expected.begin() + first, count, 11);
    // Both as libtiff writes them with compression 2.
    EXPECT_EQ(decoded({0xFF, 1, 10, 0x82, 0x5D, 0x60, 0x35, 0x35, 0xD2, 0x80, 0xD8, 0xA8, 0x64, 0x06, 0x60,
                       0xF4, 0xBA, 0xC8},
                      {256, 4}, {256, 4}, /*isWhole=*/true),
              expected);
    // The same picture as one line of 1024 cells, where a run may go on from one row into the
    // next.
    EXPECT_EQ(decoded({0xFF, 1, 10, 0x82, 0x5D, 0x60, 0xCD, 0x86, 0x83, 0x20, 0x33, 0x3D, 0x2E, 0xB2},
                      {256, 4}, {256, 4}, /*isWhole=*/true),
              expected);
}

} // namespace
} // namespace Pictor
