#include "Pictor/Images/ImageContext.h"

#include "Pictor/Images/Image.h"
#include "Pictor/Pipeline/ImageViewTransform.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <thread>

using namespace Pictor;
using testing::ElementsAre;

namespace {

using Contexts = SessionTest;

const DataModel bytes(SampleFormat::Unsigned, PixelSize::Bits8, 8);

Image blank(const Size2i& size, std::uint8_t value = 0) {
    ImagePixel color(bytes.dataType());
    color.value[0] = value;
    return Image(size, bytes, color, TilingPolicy::Tiles128);
}

} // namespace

TEST_F(Contexts, ReadAnyWidth) {
    std::uint8_t pixels[2][10] = {{0x11, 0x42, 0x33, 0x44, 5, 6, 7, 8, 9, 10},
                                  {1, 2, 3, 4, 5, 6, 7, 8, 0x99, 0xAA}};
    const Image image(pixels, sizeof pixels, 10, {10, 2}, bytes);
    const auto context = image.createContext(ContextAccess::Read, {10, 2}, {0, 0}, 1);
    EXPECT_EQ(context->get32Bit(0, 0), 0x44334211u);
    EXPECT_TRUE(context->get1Bit(9, 0));
    EXPECT_EQ(context->get16Bit(1, 0), 0x4433);
    EXPECT_EQ(context->get32Bit(2, 1), 0xAA99u); // reaches past the buffer
    context->put16Bit(4, 1, 0x1234);
    context->put1Bit(7, 0, false);
    EXPECT_EQ(pixels[1][9], 0x12);
    EXPECT_EQ(pixels[0][0], 0x10);
}

TEST_F(Contexts, KeepWhatWasWrittenWhenTilesAreEvicted) {
    const Image image = blank({128 * 5, 128});
    const auto writer = image.createContext(ContextAccess::Write, {128 * 5, 128}, {0, 0}, 3);
    const auto reader = image.createContext(ContextAccess::Read, {128 * 5, 128}, {0, 0}, 5);
    for (int tile = 0; tile < 5; ++tile) EXPECT_EQ(reader->get8Bit(tile * 128, 7), 0);
    writer->put8Bit(0, 7, 1);
    writer->put8Bit(128, 7, 2);
    writer->releaseCells();
    for (int round = 0; round < 2; ++round)
        for (int tile = 0; tile < 5; ++tile)
            writer->put8Bit(tile * 128, 7, std::uint8_t(writer->get8Bit(tile * 128, 7) + 10));
    writer->releaseCells();
    for (int tile = 0; tile < 5; ++tile)
        EXPECT_EQ(reader->get8Bit(tile * 128, 7), 20 + (tile < 2 ? tile + 1 : 0)) << tile;
}

TEST_F(Contexts, GuardTheirRegion) {
    const Image image = blank({200, 200}, 9);
    const auto context = image.createContext(ContextAccess::Read, {50, 50}, {100, 100}, 1);
    EXPECT_EQ(failureThrownBy<ImageContextException>([&] { context->get8Bit(99, 100); }),
              ContextFailure::OutOfBounds);
    EXPECT_EQ(failureThrownBy<ImageContextException>([&] { context->put8Bit(99, 100, 1); }),
              ContextFailure::OutOfBounds);
    EXPECT_EQ(failureThrownBy<ImageContextException>([&] { context->put8Bit(100, 100, 1); }),
              ContextFailure::ReadOnly);
    EXPECT_EQ(failureThrownBy<ImageContextException>([&] { context->put32Bit(25, 100, 1); }),
              ContextFailure::ReadOnly);
    ImagePixel outside(bytes.dataType());
    outside.value[0] = 77;
    context->setOutOfBoundsPolicy(false);
    context->setOutsidePixel(outside);
    EXPECT_EQ(context->get8Bit(99, 100), 77);
    EXPECT_EQ(context->get8Bit(100, 100), 9);
    EXPECT_EQ(failureThrownBy<ImageContextException>([&] { context->put8Bit(99, 100, 1); }),
              ContextFailure::OutOfBounds);
}

TEST_F(Contexts, WriteWhileOthersReadTheImage) {
    const Image image = blank({300, 300});
    const auto context = image.createContext(ContextAccess::Write, {300, 300}, {0, 0}, 2);
    std::thread writer([&] {
        for (int i = 0; i < 3000; ++i) context->put8Bit(i * 7 % 300, i / 10, 1);
    });
    for (int i = 0; i < 50; ++i) readRows(*image.rep()->read({10, 10}, {i, i}));
    writer.join();
    int written = 0;
    for (const Bytes& row : readRows(*image.rep()->read({300, 300}, {0, 0})))
        written += int(std::count(row.begin(), row.end(), 1));
    EXPECT_EQ(written, 3000);
}

TEST_F(Contexts, LetReactorsReadWhatTheyHaveWritten) {
    struct Reader : ImageReactorInterface {
        explicit Reader(ImageRep& image) : m_image(image) {}
        void tileModified(int row, int column) override {
            sum += readRows(*m_image.read({1, 1}, {column * 128, row * 128}))[0][0];
        }
        ImageRep& m_image;
        int sum = 0;
    };
    const Image image = blank({128 * 5, 128});
    Reader reader(*image.rep());
    image.rep()->addReactor(&reader);
    {
        const auto writer = image.createContext(ContextAccess::Write, {128 * 5, 128}, {0, 0}, 2);
        for (int tile = 0; tile < 5; ++tile) writer->put8Bit(tile * 128, 0, 1);
    }
    image.rep()->removeReactor(&reader);
    EXPECT_EQ(reader.sum, 5);
}

TEST_F(Contexts, ShowWhatTheyHavePaintedInCopiesAndViews) {
    const Image image = blank({300, 300});
    const auto writer = image.createContext(ContextAccess::Write, {300, 300}, {0, 0}, 2);
    writer->put8Bit(0, 0, 1);
    EXPECT_EQ(readRows(*Image(image).rep()->read({1, 1}, {0, 0}))[0][0], 1);
    writer->put8Bit(0, 0, 2);
    ImageViewTransform skewed(image, {300, 300});
    skewed.setView({0, 0}, {300, 0}, {300, 300});
    EXPECT_EQ(readRows(*skewed.createRowProvider(ResampleKernel::Nearest))[0][0], 2);
}

TEST_F(Contexts, MoveRowsAcrossTiles) {
    const Image image = blank({300, 10});
    const auto context = image.createContext(ContextAccess::Write, {300, 10}, {0, 0}, 2);
    ImagePixel five(bytes.dataType());
    five.value[0] = 5;
    context->fillRow(3, 126, 4, five);
    const std::uint8_t row[] = {1, 2, 3, 4};
    context->setOutOfBoundsPolicy(false);
    context->putRow(3, -2, 4, row);
    std::uint8_t pixels[6];
    context->getRow(3, 125, 6, pixels);
    EXPECT_THAT(pixels, ElementsAre(0, 5, 5, 5, 5, 0));
    context->getRow(3, 0, 6, pixels);
    EXPECT_THAT(pixels, ElementsAre(3, 4, 0, 0, 0, 0));
}

TEST_F(Contexts, LendWholeTiles) {
    const Image image = blank({300, 300}, 9);
    const auto context = image.createContext(ContextAccess::Write, {300, 300}, {0, 0}, 2);
    void* data = nullptr;
    EXPECT_TRUE(context->commitCell());
    context->acquireCell(1, 1, data);
    EXPECT_EQ(failureThrownBy<ImageContextException>([&] { context->acquireCell(0, 0, data); }),
              ContextFailure::TileAlreadyHeld);
    EXPECT_EQ(*static_cast<std::uint8_t*>(data), 9);
    *static_cast<std::uint8_t*>(data) = 1;
    EXPECT_FALSE(context->isCellAllocated(1, 1));
    EXPECT_TRUE(context->commitCell());
    EXPECT_TRUE(context->isCellAllocated(1, 1));
    EXPECT_FALSE(context->isCellAllocated(1, 3));
    EXPECT_EQ(context->get8Bit(128, 128), 1);
}

TEST_F(Contexts, WriteIntoTheTileThatTheyLend) {
    const Image image = blank({100, 100}, 9);
    const auto context = image.createContext(ContextAccess::Write, {100, 100}, {0, 0}, 1);
    const auto pixel = [&] { return readRows(*image.rep()->read({1, 1}, {0, 0}))[0][0]; };
    void* data = nullptr;
    context->acquireCell(0, 0, data);
    context->put8Bit(0, 0, 1);
    EXPECT_EQ(pixel(), 1);
    context->put8Bit(0, 0, 2);
    context->commitCell();
    EXPECT_EQ(pixel(), 9);
}

TEST_F(Contexts, ReadNeighbourhoods) {
    const Image image = blank({10, 10});
    const auto context = image.createContext(ContextAccess::Write, {10, 10}, {0, 0}, 1);
    for (int i = 0; i < 100; ++i) context->put8Bit(i % 10, i / 10, std::uint8_t(i));
    EXPECT_FALSE(context->createCellRequestor(1));
    EXPECT_FALSE(context->createCellRequestor(11));
    std::uint8_t three[9], four[16];
    context->createCellRequestor(3)->requestCells({5, 5}, three);
    EXPECT_THAT(three, ElementsAre(44, 45, 46, 54, 55, 56, 64, 65, 66));
    context->createCellRequestor(4)->requestCells({5, 5}, four);
    EXPECT_EQ(four[0], 44);
    EXPECT_EQ(four[15], 77);
}
