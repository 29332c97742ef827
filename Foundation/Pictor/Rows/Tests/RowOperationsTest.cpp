/*
 * Runs the objects from the factories on small buffers and compares the bytes they leave.
 * Splitting and stitching are checked as inverses for each pixel size and direction listed, while
 * mirroring, transparency, blending and shearing have results worked out by hand. Targets mostly
 * start with a filler value, which shows which pixels were left alone. The last test covers
 * requests that the factories turn down.
 */
#include "Pictor/Rows/RowOperations.h"

#include <gmock/gmock.h>
#include <random>

namespace Pictor {
namespace {

using testing::Each;
using testing::ElementsAre;
using Bytes = std::vector<std::uint8_t>;

constexpr PixelSize pixelSizes[] = {PixelSize::Bits1,  PixelSize::Bits8,  PixelSize::Bits16,
                                    PixelSize::Bits32, PixelSize::Bits64, PixelSize::Bits128};

// Copies the bytes out, so the buffer needs no alignment for Value.
template <class Value> Value get(const Bytes& bytes, int index) {
    Value value;
    std::memcpy(&value, bytes.data() + sizeof value * index, sizeof value);
    return value;
}

TEST(RowOperations, StitchWhatWasSplit) {
    constexpr int side = 64;
    constexpr int first = 5; // in the first tile
    constexpr int length = 80;
    constexpr std::uint8_t background = 0xFF;
    std::minstd_rand random(1);
    for (const PixelSize pixelSize : pixelSizes)
        for (int direction = 0; direction < 4; ++direction) {
            SCOPED_TRACE(testing::Message() << "size " << int(pixelSize) << " direction " << direction);
            const int lineBytes = static_cast<int>(alignedRowBytes(length, pixelSize));
            // Bytes in one tile line: 64 * 1 / 8 = 8 for one-bit pixels, 64 * 32 / 8 = 256 for 32
            // bits.
            const int stride = side * pixelSizeToBits(pixelSize) / 8;
            Bytes lines[3];
            for (Bytes& line : lines) {
                line.resize(lineBytes);
                const int pixelBits = length * pixelSizeToBits(pixelSize);
                // Fills only the bytes that hold pixels. Padding stays 0 in the lines as in the
                // results, so that whole vectors can be compared below.
                for (int i = 0; i < pixelBits / 8; ++i) line[i] = random() >> 8;
            }
            std::vector<Bytes> tiles(2, Bytes(static_cast<std::size_t>(stride) * side, background));

            // The three lines go to lines 9, 8 and 7 of the tiles, in two pieces each.
            const auto splitter = createRowSplitter(pixelSize, direction);
            // 80 pixels from position 5 on: 64 - 5 = 59 end the first tile and 80 - 59 = 21 begin
            // the second. `inTile` is an offset in bytes, 0 for columns, whose place is given by
            // `setLayout`.
            const auto split = [&](int inTile) {
                splitter->split(tiles[0].data() + inTile, first, 0, side - first);
                splitter->split(tiles[1].data() + inTile, 0, side - first, length - side + first);
            };
            const auto stitcher = createRowStitcher(pixelSize, direction);
            const auto stitch = [&] {
                stitcher->stitch(tiles[0].data(), first, side - first);
                stitcher->stitch(tiles[1].data(), 0, length - side + first);
            };
            std::vector<Bytes> results(4, Bytes(lineBytes));
            if (direction >= LineDirection::TopToBottom) {
                const void* sources[] = {lines[0].data(), lines[1].data(), lines[2].data()};
                // The splitter takes the stride in pixels, the stitcher below in bytes. With side
                // -1 the three sources go to columns 9, 8 and 7.
                splitter->setLayout(side, 9);
                dynamic_cast<ColumnSplitter&>(*splitter).setSources(sources, 3, -1, length);
                split(0);
                void* targets[] = {results[0].data(), results[1].data(), results[2].data(),
                                   results[3].data()};
                stitcher->setLayout(stride, 9);
                dynamic_cast<ColumnStitcher&>(*stitcher).setDestinations(targets, 4, -1, 0, length);
                stitch();
            } else {
                for (int i = 0; i < 3; ++i) {
                    splitter->setSource(lines[i].data(), length);
                    split((9 - i) * stride);
                }
                for (int i = 0; i < 4; ++i) {
                    stitcher->setLayout(stride, 9 - i);
                    stitcher->setDestination(results[i].data(), 0, length);
                    stitch();
                }
            }
            for (int i = 0; i < 3; ++i) EXPECT_EQ(results[i], lines[i]);
            // Line 6 is as before.
            results[3].resize(static_cast<std::size_t>(length) * pixelSizeToBits(pixelSize) / 8);
            // The padding had to be cut off first: it is 0 and would not match the background.
            EXPECT_THAT(results[3], Each(background));
        }
}

TEST(RowOperations, MirroredPiecesComeFromTheFarEnd) {
    const std::uint8_t line[] = {0, 1, 2, 3, 4, 5, 6, 7};
    const auto splitter = createRowSplitter(PixelSize::Bits8, LineDirection::RightToLeft);
    splitter->setSource(line, 8);
    Bytes target(6, 99);
    // The start counts along the mirrored line, so 0 stands for the source's last pixel, 7, and
    // start 4 goes on with 3. Writing from index 1 leaves a filler on either side to catch a pixel
    // too many.
    splitter->split(target.data(), 1, 0, 4);
    EXPECT_THAT(target, ElementsAre(99, 7, 6, 5, 4, 99));
    splitter->split(target.data(), 1, 4, 4);
    EXPECT_THAT(target, ElementsAre(99, 3, 2, 1, 0, 99));
}

TEST(RowOperations, TransparentPixelsLeaveTheTarget) {
    ImagePixel key(PixelType::Gray);
    key.value[0] = 3;
    Bytes target = {9, 9, 9};
    const std::uint8_t levels[] = {1, 3, 0};
    createPixelCopier(PixelSize::Bits8, true, key)->copy(target.data(), 0, levels, 0, 3);
    EXPECT_THAT(target, ElementsAre(1, 9, 0));
    // A key of another type is none.
    key.dataType = PixelType::Plain32;
    target = {9, 9, 9};
    createPixelCopier(PixelSize::Bits8, true, key)->copy(target.data(), 0, levels, 0, 3);
    // Without a usable key the level 3 is written, and 0 is now what counts as transparent, so the
    // last target pixel keeps its 9.
    EXPECT_THAT(target, ElementsAre(1, 3, 9));

    // RGBA pixels tell it by their alpha, others by the key.
    const std::uint32_t pixels[] = {0x00FFFFFF, 0x01000000, 0};
    // 0x00FFFFFF separates the two rules: as RGBA its alpha is 0 and the filler stays, as gray it
    // differs from the default key and is written. 0x01000000 is written and 0 is left out in both
    // cases.
    for (const bool isRgba : {true, false}) {
        Bytes row(12, 7);
        const auto splitter = createRowSplitter(
            PixelSize::Bits32, 0, true, ImagePixel(isRgba ? PixelType::RgbaSwapped : PixelType::Gray32i));
        splitter->setSource(pixels, 3);
        splitter->split(row.data(), 0, 0, 3);
        EXPECT_EQ(get<std::uint32_t>(row, 0), isRgba ? 0x07070707U : 0x00FFFFFFU);
        EXPECT_EQ(get<std::uint32_t>(row, 1), 0x01000000U);
        EXPECT_EQ(get<std::uint32_t>(row, 2), 0x07070707U);
    }

    Bytes bits = {0xF0};
    const std::uint8_t paint = 0x0F;
    createPixelCopier(PixelSize::Bits1, true)->copy(bits.data(), 0, &paint, 0, 8);
    // The zeros in the upper half of the paint leave the ones of the target, giving 0xF0 | 0x0F.
    EXPECT_EQ(bits[0], 0xFF);
}

TEST(RowOperations, BlendByOpacity) {
    const std::uint32_t source = 0x80FF6400; // opaque enough; 0, 100, 255
    const struct {
        int opacity;
        std::uint32_t result;
    } cases[] = {{-5, 0x11FFC80A}, {0, 0x11FFC80A}, {128, 0x11FF9504}, {255, 0x11FF6400}, {300, 0x11FF6400}};
    for (const auto& [opacity, result] : cases) {
        std::uint32_t target = 0x11FFC80A; // 10, 200, 255
        createRgbaBlender(opacity, false)->copy(&target, 0, &source, 0, 1);
        EXPECT_EQ(target, result) << opacity;
    }
    std::uint32_t target = 5;
    const std::uint32_t transparent = 0x00FFFFFF;
    createRgbaBlender(255, true)->copy(&target, 0, &transparent, 0, 1);
    EXPECT_EQ(target, 5U);
}

TEST(RowOperations, ShearMovesASharePerPixel) {
    // Two tables of 256 entries in a row, one for each column of the vertical shear, both moving a
    // quarter of a value.
    std::uint8_t quarter[512];
    for (int i = 0; i < 512; ++i) quarter[i] = i % 256 / 4;
    Bytes row = {100, 40, 200};
    const auto shearer = createRowShearer(PixelSize::Bits8, 3);
    // Source and target are the same row, so shearing in place is covered too. Each pixel gives up
    // a quarter and gets that of its right neighbour: 100 loses 25 and gains 10. The last one
    // gains nothing.
    shearer->shearRow(row.data(), row.data(), quarter);
    EXPECT_THAT(row, ElementsAre(100 - 25 + 10, 40 - 10 + 50, 200 - 50));

    const std::uint32_t pixels[] = {0x04081014, 0x40404040};
    // Both entries point to the same line; the indices send column 0 to the first and column 1 to
    // the second.
    const void* rows[] = {&pixels[0], &pixels[0]};
    const int indices[] = {0, 1};
    std::uint32_t line[2], carries[2] = {1, 0};
    createRowShearer(PixelSize::Bits32, 8)->shearColumns(line, rows, indices, quarter, carries);
    // The quarters are taken byte by byte: 04, 08, 10 and 14 give 01, 02, 04 and 05. Column 0 also
    // adds its incoming carry of 1, and then the carries are replaced by the shares just removed.
    EXPECT_THAT(line, ElementsAre(0x04081014 - 0x01020405 + 1, 0x30303030));
    EXPECT_THAT(carries, ElementsAre(0x01020405, 0x10101010));
}

TEST(RowOperations, UnknownSizesAndDirectionsGetNone) {
    // 6 is no pixel size and 4 lies one past BottomToTop, whereas 16 bits is a real size that the
    // shearer does not serve.
    EXPECT_FALSE(createPixelCopier(PixelSize(6)));
    EXPECT_FALSE(createRowSplitter(PixelSize(6), 0, true));
    EXPECT_FALSE(createRowStitcher(PixelSize::Bits8, 4));
    EXPECT_FALSE(createRowShearer(PixelSize::Bits16, 8));
}

} // namespace
} // namespace Pictor
