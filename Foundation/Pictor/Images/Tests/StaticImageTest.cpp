#include "Pictor/Images/StaticImage.h"

#include "Pictor/Images/Image.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"
#include "Pictor/Session/Exceptions.h"

#include <gmock/gmock.h>

using namespace Pictor;
using testing::ElementsAre;
using testing::Pair;

namespace {

using StaticImages = SessionTest;

const DataModel bits(SampleFormat::Unsigned, PixelSize::Bits1, 1);
const DataModel bytes(SampleFormat::Unsigned, PixelSize::Bits8, 8);
const DataModel words(SampleFormat::Unsigned, PixelSize::Bits32, 32);

RowProviderPtr rowsOf(const DataModel& model, int width, Rows rows) {
    return std::make_unique<RowsInMemory>(model, width, std::move(rows));
}

struct Reports : ProgressCallbackInterface {
    explicit Reports(bool answer) : answer(answer) { PICTORSession::instance().setProgressCallback(this); }
    ~Reports() override { PICTORSession::instance().setProgressCallback(nullptr); }
    bool progress(int done, int total) override {
        calls.emplace_back(done, total);
        return answer;
    }
    const bool answer;
    std::vector<std::pair<int, int>> calls;
};

} // namespace

TEST_F(StaticImages, CheckTheirBuffer) {
    std::uint8_t buffer[400];
    const struct {
        void* buffer;
        std::int64_t size;
        int stride;
        Size2i image;
        std::optional<ConstructionFailure> code;
    } cases[] = {
        {buffer, 400, 40, {10, 10}, std::nullopt},
        {buffer, 400, 39, {10, 10}, ConstructionFailure::StrideTooSmall},
        {buffer, 399, 40, {10, 10}, ConstructionFailure::BufferTooSmall},
        {nullptr, 400, 40, {10, 10}, ConstructionFailure::NoPixels},
        {buffer, 400, 40, {0, 10}, ConstructionFailure::InvalidSize},
        {buffer, 0, 1 << 18, {1 << 16, 1 << 16}, ConstructionFailure::BufferTooSmall},
    };
    for (const auto& [data, size, stride, image, code] : cases)
        EXPECT_EQ(
            failureThrownBy<ImageConstructionException>([&] { Image(data, size, stride, image, words); }),
            code);
}

TEST_F(StaticImages, TakeNarrowRowsWithoutTouchingTheirNeighbours) {
    std::uint8_t pixels[] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
    StaticImage(pixels, 8, 8, {60, 1}, bits).paste(rowsOf(bits, 3, {{0x00}}), {0, 0}, false);
    EXPECT_THAT(pixels, ElementsAre(0x1F, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF));
}

TEST_F(StaticImages, DrawBottomUpInsideTheirBuffer) {
    // Four rows of 32 one-bit pixels, less than the rows of the provider take; guards before and after.
    std::uint8_t pixels[6][4] = {{7, 7, 7, 7}, {}, {}, {}, {}, {7, 7, 7, 7}};
    StaticImage image(pixels[1], 16, 4, {32, 4}, bits);
    image.pasteBottomUp(rowsOf(bits, 32, {{1, 1, 1, 1}, {2, 2, 2, 2}}), {0, 0}, false);
    image.pasteBottomUp(rowsOf(bits, 32, {{3, 3, 3, 3}, {4, 4, 4, 4}}), {0, 2}, false);
    for (int row = 0; row < 6; ++row)
        EXPECT_EQ(pixels[row][3], (std::array{7, 4, 3, 2, 1, 7}[std::size_t(row)]));
}

TEST_F(StaticImages, DropWhatLiesOutside) {
    std::uint8_t pixels[4][4] = {};
    StaticImage image(pixels, 16, 4, {4, 4}, bytes);
    image.paste(rowsOf(bytes, 5, Rows(5, {1, 2, 3, 4, 5})), {-2, -2}, false);
    EXPECT_THAT(pixels[2], ElementsAre(3, 4, 5, 0));
    EXPECT_THAT(pixels[3], ElementsAre(0, 0, 0, 0));
    int deleted = 0;
    auto outside = std::make_unique<RowsInMemory>(bytes, 1, Rows{{9}});
    outside->deleted = &deleted;
    image.paste(std::move(outside), {4, 0}, false);
    EXPECT_EQ(deleted, 1);
}

TEST_F(StaticImages, LeavePixelsUnderTransparentOnes) {
    std::uint32_t pixels[] = {1, 2};
    const RgbModel rgba(true, ChannelOrder::RedFirst);
    StaticImage(pixels, 8, 8, {2, 1}, rgba)
        .paste(rowsOf(rgba, 2, {bytesOf({0x00FFFFFFu, 0xFF000007u})}), {0, 0}, true);
    EXPECT_THAT(pixels, ElementsAre(1u, 0xFF000007u));
}

TEST_F(StaticImages, TurnRowsIntoColumns) {
    std::uint8_t pixels[3][3] = {};
    StaticImage image(pixels, 9, 3, {3, 3}, bytes);
    image.pasteOriented(rowsOf(bytes, 2, {{1, 2}, {3, 4}}), {1, 0});
    image.pasteOriented(rowsOf(bytes, 2, {{5, 6}, {7, 8}}), {-1, 2});
    EXPECT_THAT(pixels[0], ElementsAre(0, 2, 4));
    EXPECT_THAT(pixels[1], ElementsAre(0, 1, 3));
    EXPECT_THAT(pixels[2], ElementsAre(8, 0, 0));
}

TEST_F(StaticImages, ReportProgressAndStopWhenAsked) {
    std::uint8_t pixels[250] = {};
    StaticImage image(pixels, 250, 1, {1, 250}, bytes);
    const auto ones = [] { return rowsOf(bytes, 1, Rows(250, {1})); };
    {
        const Reports reports(true);
        image.paste(ones(), {0, 0}, false);
        EXPECT_EQ(reports.calls.size(), 84u);
        EXPECT_THAT(reports.calls[1], Pair(5, 250));
        EXPECT_THAT(reports.calls.back(), Pair(250, 250));
    }
    const struct {
        void (StaticImage::*paste)(RowProviderPtr, const Size2i&, bool);
        int pasted;
    } cases[] = {{&StaticImage::paste, 3}, {&StaticImage::pasteBottomUp, 2}};
    for (const auto& [paste, pasted] : cases) {
        std::fill(std::begin(pixels), std::end(pixels), 0);
        const Reports reports(false);
        (image.*paste)(ones(), {0, 0}, false);
        EXPECT_THAT(reports.calls, ElementsAre(Pair(2, 250)));
        EXPECT_EQ(std::count(std::begin(pixels), std::end(pixels), 1), pasted);
    }
}

TEST_F(StaticImages, AreCopiedIntoTiles) {
    std::uint8_t pixels[] = {1, 2, 3, 4};
    const Image image(pixels, 4, 2, {2, 2}, bytes);
    const int count = PICTORSession::instance().imageCount();
    {
        const Image copy(image);
        EXPECT_EQ(PICTORSession::instance().imageCount(), count + 1);
        pixels[0] = 9;
        EXPECT_THAT(readRows(*copy.rep()->read({2, 2}, {0, 0})), ElementsAre(Bytes{1, 2}, Bytes{3, 4}));
    }
    EXPECT_EQ(PICTORSession::instance().imageCount(), count);
}

TEST_F(StaticImages, NothingIsPastedIntoNoImage) {
    Image none;
    RowProviderPtr rows = rowsOf(bytes, 1, {{1}});
    EXPECT_EQ(failureThrownBy<ImageException>([&] { none.paste(std::move(rows), {0, 0}, false); }),
              ImageFailure::NotConstructed);
    EXPECT_TRUE(rows);
    EXPECT_FALSE(Image(none).rep()->isConstructed());
}
