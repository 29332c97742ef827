#include "Pictor/Images/TiledImage.h"

#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageContext.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"
#include "Pictor/Session/Exceptions.h"
#include "Testing/FullDisk.h"
#include "Testing/PeakMemory.h"

#include <atomic>
#include <gmock/gmock.h>
#include <thread>

using namespace Pictor;
using testing::Each;

namespace {

using Images = SessionTest;

const DataModel words(SampleFormat::Unsigned, PixelSize::Bits32, 32);

// Rows of plain 32-bit pixels: the value of each is told by a function of (x, y).
template <class Value> class WordRows : public RowProviderInterface {
public:
    WordRows(const Size2i& size, Value value) : m_size(size), m_value(value) {}
    void nextRow(DataBuffer& row) override {
        for (int x = 0; x < m_size.width; ++x) row.as<std::uint32_t>()[x] = std::uint32_t(m_value(x, m_done));
        ++m_done;
    }
    int rowsLeft() const override { return m_size.height - m_done; }
    Size2i size() const override { return m_size; }
    const DataModel* dataModel() const override { return &words; }

private:
    const Size2i m_size;
    const Value m_value;
    int m_done = 0;
};

template <class Value> RowProviderPtr wordRows(const Size2i& size, Value value) {
    return std::make_unique<WordRows<Value>>(size, value);
}
RowProviderPtr filled(const Size2i& size, std::uint32_t value) {
    return wordRows(size, [value](int, int) { return value; });
}
const auto position = [](int x, int y) { return y * 10000 + x; };

std::uint32_t pixelOf(const Image& image, int x, int y) {
    return image.createContext(ContextAccess::Read, {1, 1}, {x, y}, 1)->get32Bit(x, y);
}

std::vector<std::uint32_t> wordsOf(const Image& image) {
    std::vector<std::uint32_t> pixels;
    for (const Bytes& row : readRows(*image.rep()->read(image.rep()->size(), {0, 0}))) {
        const auto* first = reinterpret_cast<const std::uint32_t*>(row.data());
        pixels.insert(pixels.end(), first, first + row.size() / 4);
    }
    return pixels;
}

} // namespace

TEST_F(Images, ChooseTheirTilesBySize) {
    const struct {
        PixelSize pixelSize;
        Size2i size;
        TilingPolicy policy;
    } cases[] = {
        {PixelSize::Bits32, {3000, 2000}, TilingPolicy::Tiles256},
        {PixelSize::Bits32, {10000, 50}, TilingPolicy::Tiles64},
        {PixelSize::Bits32, {1000, 1}, TilingPolicy::Tiles64},
        {PixelSize::Bits8, {600, 400}, TilingPolicy::Tiles1024},
        {PixelSize::Bits8, {5000, 5000}, TilingPolicy::Tiles512},
        {PixelSize::Bits8, {2000, 100}, TilingPolicy::Tiles128},
        {PixelSize::Bits16, {4000, 3000}, TilingPolicy::Tiles256},
        {PixelSize::Bits1, {700, 700}, TilingPolicy::Tiles1024},
    };
    for (const auto& [pixelSize, size, policy] : cases)
        EXPECT_EQ(chooseTilingPolicy(size, DataModel(SampleFormat::Unknown, pixelSize, 1), false), policy)
            << size.width;
}

TEST_F(Images, RefuseWhatCannotBeTiled) {
    const ImagePixel zero(words.dataType());
    const auto codeFor = [&](const Size2i& size, const ImagePixel& color, TilingPolicy policy) {
        return failureThrownBy<ImageConstructionException>([&] { Image(size, words, color, policy); });
    };
    EXPECT_EQ(codeFor({5'000'000, 50}, zero, TilingPolicy::Tiles64), std::nullopt);
    EXPECT_EQ(codeFor({8'388'480, 8'388'480}, zero, TilingPolicy::Tiles64), ConstructionFailure::InvalidSize);
    EXPECT_EQ(codeFor({0, 5}, zero, TilingPolicy::Choose), ConstructionFailure::InvalidSize);
    EXPECT_EQ(codeFor({5, 5}, zero, TilingPolicy(7)), ConstructionFailure::TilingRefused);
    EXPECT_EQ(codeFor({5, 5}, ImagePixel(PixelType::Gray), TilingPolicy::Choose),
              ConstructionFailure::WrongPixelType);
}

TEST_F(Images, CopiesShareTilesUntilOneIsWritten) {
    for (const bool deletesCopyFirst : {false, true}) {
        auto image = std::make_unique<Image>(filled({300, 300}, 1), TilingPolicy::Tiles64);
        auto copy = std::make_unique<Image>(*image);
        copy->paste(filled({300, 100}, 2), {0, 0}, false);
        auto second = std::make_unique<Image>(*copy);
        image->paste(filled({100, 300}, 3), {0, 0}, false);
        copy->paste(filled({300, 300}, 4), {0, 0}, false);
        second->paste(filled({10, 10}, 5), {290, 290}, false);
        (deletesCopyFirst ? copy : image).reset();
        Image(filled({300, 300}, 6), TilingPolicy::Tiles64); // takes what was freed
        if (image) {
            EXPECT_EQ(pixelOf(*image, 0, 0), 3u);
            EXPECT_EQ(pixelOf(*image, 200, 0), 1u);
        }
        if (copy) {
            EXPECT_THAT(wordsOf(*copy), Each(4u));
        }
        EXPECT_EQ(pixelOf(*second, 0, 0), 2u);
        EXPECT_EQ(pixelOf(*second, 0, 200), 1u);
        EXPECT_EQ(pixelOf(*second, 299, 299), 5u);
    }
}

TEST_F(Images, ClearedTilesOfACopyKeepTheirOwnPages) {
    Image image(filled({64, 64}, 1), TilingPolicy::Tiles64);
    Image copy(image);
    image.rep()->clear();
    image.paste(filled({64, 64}, 2), {0, 0}, false);
    copy.paste(filled({64, 64}, 3), {0, 0}, false);
    EXPECT_THAT(wordsOf(image), Each(2u));
    EXPECT_THAT(wordsOf(copy), Each(3u));
}

TEST_F(Images, ReadersNeverSeeHalfATile) {
    constexpr int side = 256;
    Image image(filled({side, side}, 0), TilingPolicy::Tiles64);
    std::atomic<bool> isDone = false;
    std::vector<std::thread> threads;
    for (int reader = 0; reader < 3; ++reader)
        threads.emplace_back([&, reader] {
            while (!isDone) {
                const auto rows = readRows(*image.rep()->read({64, 64}, {64 * reader, 64}));
                for (const Bytes& row : rows) ASSERT_EQ(row, rows[0]);
                ASSERT_EQ(std::memcmp(&rows[0][0], &rows[0][4], 63 * 4), 0);
            }
        });
    threads.emplace_back([&] {
        while (!isDone) Image(image).paste(filled({side, side}, 7), {0, 0}, false);
    });
    for (std::uint32_t value = 1; value < 60; ++value)
        image.paste(filled({side, side}, value), {0, 0}, false);
    isDone = true;
    for (std::thread& thread : threads) thread.join();
}

TEST_F(Images, ComeBackFromEveryOrientation) {
    // Rows against columns, from either end.
    for (const Orientation orientation : allOrientations) {
        const Size2i size{150, 70};
        Image image(wordRows(size, position), TilingPolicy::Tiles64);
        Image other(size, words, ImagePixel(words.dataType()), TilingPolicy::Tiles64);
        static_cast<TiledImage*>(other.rep())
            ->pasteRegion(image.rep()->read(size, {0, 0}, orientation), {0, 0}, orientation);
        EXPECT_EQ(wordsOf(other), wordsOf(image)) << int(orientation);
    }
}

TEST_F(Images, DropWhatLiesOutsideOfThem) {
    // What a larger image shows in the place of the small one.
    constexpr int margin = 100;
    const Size2i size{90, 70}, largeSize{size.width + 2 * margin, size.height + 2 * margin};
    for (const Size2i& corner : {Size2i{-20, -10}, Size2i{60, 50}, Size2i{-5, 65}, Size2i{90, 0}})
        for (const Orientation orientation : allOrientations) {
            Image image(size, words, ImagePixel(words.dataType()), TilingPolicy::Tiles64);
            Image large(largeSize, words, ImagePixel(words.dataType()), TilingPolicy::Tiles64);
            static_cast<TiledImage*>(image.rep())
                ->pasteRegion(wordRows({60, 40}, position), corner, orientation);
            static_cast<TiledImage*>(large.rep())
                ->pasteRegion(wordRows({60, 40}, position), {corner.width + margin, corner.height + margin},
                              orientation);
            EXPECT_EQ(readRows(*image.rep()->read(size, {0, 0})),
                      readRows(*large.rep()->read(size, {margin, margin})))
                << int(orientation) << " at " << corner.width;
        }
    Image image(size, words, ImagePixel(words.dataType()), TilingPolicy::Tiles64);
    EXPECT_EQ(failureThrownBy<ImageException>([&] { image.rep()->read(size, {0, 1}); }),
              ImageFailure::RegionOutside);
    EXPECT_EQ(
        failureThrownBy<ImageException>([&] { image.createContext(ContextAccess::Read, size, {-1, 0}, 1); }),
        ImageFailure::RegionOutside);
}

TEST_F(Images, MoveAPartWithinThemselves) {
    const Size2i size{200, 220};
    std::vector<std::uint32_t> pixels(200 * 220);
    for (const Size2i& from : {Size2i{0, 0}, Size2i{0, 70}, Size2i{10, 0}})
        for (const Size2i& to : {Size2i{0, 0}, Size2i{0, 10}, Size2i{0, 70}, Size2i{10, 0}}) {
            const Size2i part{190, 150};
            const Image original(wordRows(size, position));
            Image tiled(original.rep()->read(size, {0, 0}), TilingPolicy::Tiles64);
            Image bitmap(pixels.data(), 200 * 220 * 4, 200 * 4, size, words);
            Image expected(original);
            expected.paste(original.rep()->read(part, from), to, false);
            bitmap.paste(original.rep()->read(size, {0, 0}), {0, 0}, false);
            for (Image* const image : {&tiled, &bitmap}) {
                image->paste(image->rep()->read(part, from), to, false);
                EXPECT_EQ(wordsOf(*image), wordsOf(expected)) << from.height << " to " << to.height;
            }
        }
}

TEST_F(Images, TellReactorsWhichTilesWereWritten) {
    Image image(filled({300, 300}, 1), TilingPolicy::Tiles64);
    TileModifiedReactor reactor(*image.rep());
    { const TileModifiedReactor gone(*image.rep()); }
    image.paste(filled({1, 1}, 2), {200, 150}, false);
    for (int row = 0; row < 5; ++row)
        for (int column = 0; column < 5; ++column)
            EXPECT_EQ(reactor.isModified(row, column), row == 2 && column == 3);
    image.rep()->clear();
    EXPECT_TRUE(reactor.isModified(4, 4));
}

TEST_F(Images, AreNotMadeOfRowsWhoseReadingWasCancelled) {
    struct StopOnce : ProgressCallbackInterface {
        bool progress(int, int) override { return ++reports != 20; }
        int reports = 0;
    } stop;
    PICTORSession::instance().setProgressCallback(&stop);
    EXPECT_EQ(failureThrownBy<ImageConstructionException>(
                  [] { Image(filled({300, 300}, 1), TilingPolicy::Tiles64); }),
              ConstructionFailure::Cancelled);
    PICTORSession::instance().setProgressCallback(nullptr);
}

TEST_F(Images, TakePixelsWithoutOpacityAsOpaque) {
    Image image({1, 1}, RgbModel(), ImagePixel(PixelType::Rgba));
    image.paste(std::make_unique<RowsInMemory>(RgbModel(24), 1, Rows{{1, 2, 3, 0}}), {0, 0}, false);
    EXPECT_THAT(wordsOf(image), Each(0xFF030201));
}

TEST_F(Images, LiveOnWithoutTheirSession) {
    auto image = std::make_unique<Image>(filled({300, 300}, 1), TilingPolicy::Tiles64);
    const auto context = image->createContext(ContextAccess::Write, {10, 10}, {0, 0}, 1);
    auto destroyedFirst = image->createContext(ContextAccess::Write, {10, 10}, {0, 0}, 1);
    context->put32Bit(0, 0, 5);
    destroySession();
    destroyedFirst.reset();
    EXPECT_EQ(failureThrownBy<ImageContextException>([&] { context->get32Bit(0, 0); }),
              ContextFailure::OutOfBounds);
    SetUpTestSuite();
    const Image later(filled({300, 300}, 2), TilingPolicy::Tiles64);
    EXPECT_FALSE(image->rep()->isConstructed());
    EXPECT_EQ(failureThrownBy<ImageException>([&] { image->rep()->read({300, 300}, {0, 0}); }),
              ImageFailure::RegionOutside);
    image.reset();
    EXPECT_EQ(PICTORSession::instance().imageCount(), 1);
    EXPECT_THAT(wordsOf(later), Each(2u));
}

TEST_F(Images, AFullDiskIsAnError) {
    const Size2i size{64, 64};
    Image image(wordRows(size, position), TilingPolicy::Tiles64);
    const Image copy(image);
    const std::vector<std::uint32_t> before = wordsOf(image);
    const FullDisk disk(64 * 64 * 4);
    EXPECT_EQ(failureThrownBy<SystemException>(
                  [&] { image.paste(wordRows(size, [](int x, int) { return x; }), {0, 0}, false); }),
              SystemFailure::PagingTransferFailed);
    EXPECT_EQ(wordsOf(image), before);
    EXPECT_EQ(wordsOf(copy), before);

    image.paste(filled(size, 2), {0, 0}, false); // one color needs no room
    EXPECT_THAT(wordsOf(image), Each(2u));
    EXPECT_EQ(wordsOf(copy), before);
}

TEST_F(Images, StayWithinTheirMemory) {
    // 64 MB of pixels with 8 MB of tile memory.
    const Size2i size{4000, 4000};
    PICTORSession::instance().setTileMemory(8 * 1024);
    const auto before = peakMemoryKB();
    const Image image(wordRows(size, position));
    const Image turned(image.rep()->read(size, {0, 0}, Orientation::BottomRight));
    EXPECT_EQ(pixelOf(turned, 0, 0), std::uint32_t(position(3999, 3999)));
    EXPECT_EQ(pixelOf(turned, 3000, 1000), std::uint32_t(position(999, 2999)));
    EXPECT_LT(peakMemoryKB() - before, 24 * 1024);
}
