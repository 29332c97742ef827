/*
 * Reads small in-memory images through the filters that prepare rows for display and compares the
 * resulting bytes. One filter replaces transparency by a key colour, the other cuts an image to
 * bounds and reports the visible part through the region passed to it. Both take ownership of
 * their input.
 */
#include "Pictor/Pixels/DisplayFilters.h"

#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"

namespace Pictor {
namespace {

using testing::ElementsAre;
using DisplayFiltersTest = SessionTest;

TEST_F(DisplayFiltersTest, KeyStandsForAllTransparentPixels) {
    KeyColorMapper rgb(
        std::make_unique<RowsInMemory>(RgbModel(), 3, Rows{{10, 20, 30, 0, 0, 1, 0, 7, 5, 5, 5, 128}}));
    // The transparent pixel becomes the key 0, 1, 0. The second pixel has that very colour but is
    // visible, so it moves to 0, 0, 0; visible pixels end with alpha 255.
    EXPECT_THAT(readRows(rgb), ElementsAre(Bytes{0, 1, 0, 0, 0, 0, 0, 255, 5, 5, 5, 255}));
    EXPECT_EQ(rgb.keyColor().get<std::uint32_t>(), 0x00000100U);

    RgbGrayModel gray;
    EXPECT_FALSE(needsKeyColorMapping(gray));
    gray.setTableEntry(3, 0);
    gray.setTableEntry(9, 0);
    EXPECT_TRUE(needsKeyColorMapping(gray));
    KeyColorMapper levels(std::make_unique<RowsInMemory>(gray, 4, Rows{{3, 9, 10, 0}}));
    // Levels 3 and 9 are both transparent, so both become the first of them, 3.
    EXPECT_THAT(readRows(levels), ElementsAre(Bytes{3, 3, 10, 0}));
    EXPECT_EQ(levels.keyColor().value[0], 3);
}

TEST_F(DisplayFiltersTest, ClipDeliversWhatLiesInsideOfTheBounds) {
    Rows rows;
    for (int y = 0; y < 50; ++y) {
        rows.emplace_back(100);
        for (int x = 0; x < 100; ++x) rows[y][x] = x + y;
    }
    // The image covers columns -10 to 89 and rows -5 to 44. Clipping therefore skips 10 columns
    // and 5 rows, and output row 44 is input row 49.
    Rectangle2i region(Size2i{-10, -5}, Size2i{100, 50});
    InputClipFilter clip({0, 0, 63, 63}, std::make_unique<RowsInMemory>(RgbGrayModel(), 100, rows), region);
    EXPECT_EQ(region, Rectangle2i(0, 0, 63, 44));
    ASSERT_TRUE(clip.isValid());
    const Rows clipped = readRows(clip);
    ASSERT_EQ(clipped.size(), 45U);
    EXPECT_EQ(clipped[44], Bytes(rows[49].begin() + 10, rows[49].begin() + 74));

    Rectangle2i outside(Size2i{0, -50}, Size2i{100, 50});
    EXPECT_FALSE(
        InputClipFilter({0, 0, 63, 63}, std::make_unique<RowsInMemory>(RgbGrayModel(), 100, rows), outside)
            .isValid());
    EXPECT_EQ(outside, Rectangle2i(0, -50, 99, -1));
}

TEST_F(DisplayFiltersTest, ClippedBitsAreFollowedByZeros) {
    Rectangle2i region(Size2i{-3, 0}, Size2i{16, 1});
    InputClipFilter clip({0, 0, 9, 9}, std::make_unique<RowsInMemory>(BitonalModel(), 16, Rows{{0x1F, 0xFF}}),
                         region);
    // Ten bits are taken from bit 3 on. The source has three more ones behind them, which must be
    // masked out: 0xC0, not 0xF8.
    EXPECT_THAT(readRows(clip), ElementsAre(Bytes{0xFF, 0xC0}));
}

TEST(RegionInsideImage, CountsTheLastPixel) {
    EXPECT_TRUE(regionInsideImage({10, 10}, {10, 10}, {0, 0}));
    EXPECT_FALSE(regionInsideImage({10, 10}, {10, 10}, {1, 0}));
    EXPECT_FALSE(regionInsideImage({10, 10}, {0x7FFFFFFF, 1}, {2, 0}));
}

} // namespace
} // namespace Pictor
