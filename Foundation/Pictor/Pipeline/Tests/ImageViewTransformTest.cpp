#include "Pictor/Pipeline/ImageViewTransform.h"

#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pipeline/AffineView.h"
#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/Orient.h"
#include "Pictor/Pipeline/Rounding.h"
#include "Pictor/Pipeline/Tests/TestRows.h"
#include "Pictor/Pixels/ConversionFilter.h"

#include <cmath>

namespace Pictor {
namespace {

using enum ResampleKernel;
using ViewTest = SessionTest;
using View = Matrix3x3::Frame;

Rows drawn(const Image& image, const Size2i& target, const View& frame, ResampleKernel kernel = Mitchell) {
    ImageViewTransform view(image, target);
    view.setView(frame.origin, frame.xAxis, frame.yAxis);
    const RowProviderPtr rows = view.createRowProvider(kernel);
    if (!rows) return {};
    EXPECT_EQ(rows->size(), target);
    return readRows(*rows);
}

// The view that fills the target in an orientation.
View filling(const Size2i& target, Orientation orientation) {
    const double w = target.width, h = target.height;
    const View views[] = {{{0, 0}, {w, 0}, {0, h}},    {{w, 0.0}, {-w, 0}, {0, h}},
                          {{0.0, h}, {w, 0}, {0, -h}}, {{w, h}, {-w, 0}, {0, -h}},
                          {{0, 0}, {0, h}, {w, 0}},    {{0.0, h}, {0, -h}, {w, 0}},
                          {{w, 0.0}, {0, h}, {-w, 0}}, {{w, h}, {0, -h}, {-w, 0}}};
    return views[int(orientation)];
}

// An image of that size, enlarged and turned about the center of the target.
View centered(const Size2i& size, const Size2i& target, double zoom, double angle) {
    Vector2d xAxis(size.width * zoom, 0), yAxis(0, size.height * zoom);
    xAxis.rotate(angle);
    yAxis.rotate(angle);
    return {Point2d(target.width / 2.0, target.height / 2.0) + (xAxis + yAxis) * -0.5, xAxis, yAxis};
}

TEST_F(ViewTest, AReducedViewScalesThePixelsThatTheTargetReaches) {
    const Image image(noisyRows(RgbModel(), {100, 80}));
    EXPECT_EQ(drawn(image, {50, 40}, filling({50, 40}, Orientation::TopLeft)),
              readRows(*createScaleFilter(image.rep()->read({99, 79}, {0, 0}), {50, 40}, Mitchell)));
}

TEST_F(ViewTest, RoundingErrorsDoNotBlurAViewAtTheImagesOwnSize) {
    const Image image(noisyRows(RgbModel(), {700, 70}));
    EXPECT_EQ(drawn(image, {597, 70}, {{-50.0, 0.0}, {700.00000001, 0}, {0, 70.000000001}}),
              readRows(*image.rep()->read({597, 70}, {50, 0})));
}

TEST_F(ViewTest, AllOrientationsAreExactWhetherStreamedOrSampled) {
    for (const Size2i size : {Size2i{4, 5}, {3, 2}, {600, 70}})
        for (int code = 0; code < 8; ++code) {
            const auto orientation = Orientation(code);
            const Image image(noisyRows(RgbGrayModel(), size));
            const Rows expected = readRows(*image.rep()->read(size, {0, 0}, orientation));
            const Size2i target = orientedSize(size, orientation);
            EXPECT_EQ(drawn(image, target, filling(target, orientation)), expected) << code;

            auto oriented = std::make_unique<Orient>(noisyRows(RgbGrayModel(), size), orientation);
            ReorientFilter restored(std::move(oriented), orientation);
            EXPECT_EQ(readRows(restored), noise(RgbGrayModel(), size)) << code;
        }
}

// Red and green of the image are its coordinates, so each target pixel tells where it was taken from.
TEST_F(ViewTest, TurnedViewsLandWhereTheirAxesSay) {
    const Size2i size{240, 200}, target{90, 70};
    Rows coordinates(size.height);
    for (int y = 0; y < size.height; ++y)
        for (int x = 0; x < size.width; ++x)
            coordinates[y].insert(coordinates[y].end(), {std::uint8_t(x), std::uint8_t(y), 0, 255});
    const Image image(providerOf(RgbModel(), coordinates));
    for (const double zoom : {0.3, 0.5, 1.0, 2.5})
        for (double angle = 0; angle < 6.3; angle += 0.37) {
            const View view = centered(size, target, zoom, angle);
            const Matrix3x3 toImage = Matrix3x3::fromFrames(view, {{0, 0}, {240, 0}, {0, 200}});
            const Rows rows = drawn(image, target, view);
            const double margin = 3 / zoom + 3;
            for (int y = 3; y < target.height - 3; ++y)
                for (int x = 3; x < target.width - 3; ++x) {
                    Point2d expected(x, y);
                    expected.transform(toImage);
                    const double depth =
                        std::min({expected.x, expected.y, size.width - expected.x, size.height - expected.y});
                    const std::uint8_t* const pixel = &rows[y][4 * x];
                    if (depth < -margin) {
                        ASSERT_EQ(pixel[3], 0) << zoom << " " << angle;
                    }
                    if (depth > margin) {
                        ASSERT_LT(expected.distance({pixel[0], pixel[1]}), margin) << zoom << " " << angle;
                    }
                }
        }
}

TEST_F(ViewTest, EveryModelIsDrawnAtAnyAngle) {
    for (const auto& model : everyModel()) {
        const Image image(noisyRows(*model, {50, 41}));
        for (const double angle : {0.0, 0.3, 1.5707963267948966, 1.9})
            for (const double zoom : {0.4, 1.0, 3.0, 500.0})
                EXPECT_EQ(drawn(image, {33, 30}, centered({50, 41}, {33, 30}, zoom, angle)).size(), 30)
                    << describe(*model);
    }
}

TEST_F(ViewTest, AWhiteSheetHasNoSeamAndNoDarkBorder) {
    const Image sheet(providerOf(blackOnWhite(), Rows(80, Bytes(10))));
    for (const double angle : {0.0, 0.5, 2.0, 3.141592653589793})
        EXPECT_THAT(drawn(sheet, {60, 60}, centered({80, 80}, {60, 60}, 0.25, angle)),
                    testing::Each(testing::Each(testing::Ge(254))))
            << angle;
}

TEST_F(ViewTest, AnEnlargedPixelEndsAtItsEdges) {
    const Image dot(grays({{200}}));
    EXPECT_EQ(drawn(dot, {32, 32}, filling({32, 32}, Orientation::TopLeft)), Rows(32, Bytes(32, 200)));
    EXPECT_EQ(drawn(dot, {8, 1}, {{3, 0}, {4, 0}, {0, 4}}), (Rows{{0, 0, 0, 200, 200, 200, 200, 0}}));

    const Image plain(grays(Rows(10, Bytes(10, 200))));
    EXPECT_EQ(drawn(plain, {20, 20}, {{-5000, -5000}, {9000, 0}, {0, 9000}}), Rows(20, Bytes(20, 200)));
    EXPECT_EQ(drawn(plain, {20, 20}, {{-8950, -8950}, {9000, 0}, {0, 9000}}), Rows(20, Bytes(20, 200)));
    for (const double side : {10.0, 9000.0}) {
        Rows corner(20, Bytes(20));
        corner[18][18] = corner[18][19] = corner[19][18] = corner[19][19] = 200;
        EXPECT_EQ(drawn(plain, {20, 20}, {{18, 18}, {side, 0}, {0, side}}), corner);
    }
}

TEST_F(ViewTest, EveryTargetPixelOnTheImageShowsIt) {
    constexpr int side = 20;
    const Image plain(grays(Rows(100, Bytes(100, 200))));
    for (const double extent : {12.5, 30.0, 50.0, 55.0, 75.0, 100.0, 163.0})
        for (const double corner : {-31.5, -13.3, -6.0, -0.6, -0.4, 0.0, 7.5}) {
            const Rows rows =
                drawn(plain, {side, side}, {{corner, corner}, {extent, 0}, {0, extent}}, Nearest);
            const int first = std::max(int(std::ceil(corner)), 0);
            const int end = std::min(int(std::floor(corner + extent)), side);
            for (int at = first; at < end; ++at)
                EXPECT_EQ(rows[first][at] + rows[at][end - 1], 400) << extent << " " << corner << " " << at;
        }
}

// All bytes are 100.
Rows plainRows(const DataModel& model, const Size2i& size) {
    return Rows(size.height, Bytes(size.width * model.bitsPerPixel() / 8, 100));
}

TEST_F(ViewTest, ATurnedViewInsideTheImageHasNoBackground) {
    const Size2i target{40, 30};
    const RgbGrayModel gray;
    const RgbModel16i wideColor;
    const DataModel numbers(SampleFormat::Signed, PixelSize::Bits32, 32);
    for (const DataModel* const model :
         std::initializer_list<const DataModel*>{&gray, &wideColor, &numbers}) {
        const Rows filled = plainRows(*model, target);
        const Image plain(providerOf(*model, plainRows(*model, {100, 100})));
        for (const double zoom : {0.6, 1.0, 2.3})
            for (double angle = 0.004; angle < 6.3; angle += 0.19)
                EXPECT_EQ(drawn(plain, target, centered({100, 100}, target, zoom, angle), Nearest), filled)
                    << describe(*model) << " " << zoom << " " << angle;
    }
}

TEST_F(ViewTest, ATurnedViewDrawnInTilesHasNoSeams) {
    constexpr int side = 40, all = 6 * side;
    constexpr double edge = 4; // of the image, where it fades into the background
    const RgbGrayModel gray;
    const DataModel numbers(SampleFormat::Signed, PixelSize::Bits32, 32);
    for (const DataModel* const model : std::initializer_list<const DataModel*>{&gray, &numbers}) {
        const Image plain(providerOf(*model, plainRows(*model, {100, 100})));
        const int pixelBytes = model->bitsPerPixel() / 8;
        for (const double zoom : {0.6, 1.0, 2.3})
            for (double angle = 0.004; angle < 6.3; angle += 0.37) {
                const View whole = centered({100, 100}, {all, all}, zoom, angle);
                const double extent = 100 * zoom;
                const Matrix3x3 toImage = Matrix3x3::fromFrames(whole, {{0, 0}, {extent, 0}, {0, extent}});
                for (int tile = 0; tile < 36; ++tile) {
                    const int left = tile % 6 * side, top = tile / 6 * side;
                    View part = whole;
                    part.origin = Point2d(whole.origin.x - left, whole.origin.y - top);
                    const Rows rows = drawn(plain, {side, side}, part, Nearest);
                    for (int at = 0; at < side * side; ++at) {
                        Point2d place(left + at % side, top + at / side);
                        place.transform(toImage);
                        if (std::min({place.x, place.y, extent - place.x, extent - place.y}) < edge) continue;
                        const int highestByte = (at % side + 1) * pixelBytes - 1;
                        ASSERT_EQ(rows[at / side][highestByte], 100)
                            << describe(*model) << " " << zoom << " " << angle << " " << tile;
                    }
                }
            }
    }
}

TEST_F(ViewTest, NothingIsBuiltForAViewThatShowsNothing) {
    const Image image(noisyRows(RgbGrayModel(), {10, 10}));
    const View views[] = {{{100, 0}, {10, 0}, {0, 10}},
                          {{0, 0}, {0, 0}, {0, 10}},
                          {{0, 0}, {10, 5}, {20, 10}},
                          {{0, 0}, {NAN, 0}, {0, 10}},
                          {{0, 0}, {1e11, 0}, {0, 10}}};
    for (const View& view : views) EXPECT_EQ(drawn(image, {20, 20}, view), Rows());
    EXPECT_EQ(drawn(Image(), {20, 20}, filling({20, 20}, Orientation::TopLeft)), Rows());
}

TEST_F(ViewTest, SkewedAxesAreSampled) {
    const Image image(grays(Rows(4, Bytes{1, 2, 3, 4})));
    EXPECT_EQ(drawn(image, {6, 3}, {{0, 0}, {4, 0}, {4, 4}}),
              (Rows{{1, 2, 3, 4, 0, 0}, {0, 1, 2, 3, 4, 0}, {0, 0, 1, 2, 3, 4}}));
}

TEST_F(ViewTest, SampledPixelsAreDisplayedLikeStreamedOnes) {
    const Size2i size{3, 3};
    const auto displayed = [](RowProviderPtr rows) {
        return readRows(*withModel(std::move(rows), RgbModel()));
    };
    for (const auto& model : everyModel()) {
        if (!isHighDynamicRange(model->kind())) continue;
        const Image image(noisyRows(*model, size));
        EXPECT_EQ(displayed(ImageViewTransform(image, size).createRowProvider(Mitchell)),
                  displayed(image.rep()->read(size, {0, 0})))
            << describe(*model);
    }
}

TEST_F(ViewTest, OnlyARotationThatIsSmallAlongTheWholeStripIsDropped) {
    const Image image(noisyRows(RgbGrayModel(), {300, 300}));
    const auto isDropped = [&](const Size2i& target, double angle) {
        View turned{{0, 0}, {300, 0}, {0, 300}};
        const Rows straight = drawn(image, target, turned);
        turned.xAxis.rotate(angle);
        turned.yAxis.rotate(angle);
        return drawn(image, target, turned) == straight;
    };
    EXPECT_TRUE(isDropped({200, 10}, 0.003));
    EXPECT_FALSE(isDropped({200, 10}, -0.003));
    EXPECT_FALSE(isDropped({10, 200}, 0.3));
}

TEST_F(ViewTest, AStripBeginsWhereASquareWindowDoes) {
    Rows rowNumbers;
    for (int y = 0; y < 200; ++y) rowNumbers.push_back(Bytes(2000, std::uint8_t(y)));
    const Image image(grays(rowNumbers));
    View turned{{-1900, -50}, {2000, 0}, {0, 200}};
    turned.xAxis.rotate(0.003);
    turned.yAxis.rotate(0.003);
    EXPECT_NEAR(drawn(image, {90, 5}, turned)[2][2], drawn(image, {90, 90}, turned)[2][2], 1);
}

TEST_F(ViewTest, AChainOwnsTheImageItRenderedAndDrawsBottomUp) {
    const Image image(grays({{1, 2}, {3, 4}}));
    Bytes bitmap(16);
    Image target(bitmap.data(), 16, 8, {2, 2}, RgbGrayModel());
    const int images = PICTORSession::instance().imageCount();
    RowProviderPtr rows = ImageViewTransform(image, {2, 2}).createRowProvider(Mitchell);
    EXPECT_EQ(PICTORSession::instance().imageCount(), images + 1);
    target.drawFrom(std::move(rows), {0, 0}, /*transparent=*/false);
    EXPECT_EQ(PICTORSession::instance().imageCount(), images);
    EXPECT_THAT((Bytes{bitmap[0], bitmap[1], bitmap[8], bitmap[9]}), testing::ElementsAre(3, 4, 1, 2));
}

TEST(AffineView, UnpackersPutRedFirst) {
    using enum ChannelOrder;
    EXPECT_EQ(unpackRgb16(0x801F, PackedLayout::Rgb555, RedFirst), 0xFF0000FF);
    EXPECT_EQ(unpackRgb16(0x07FF, PackedLayout::Rgb565, BlueFirst), 0xFFFFFF00);
    EXPECT_EQ(unpackRgb10(0x400003FF, RedFirst), 0x550000FF);
    EXPECT_EQ(unpackRgb16i({65535, 32768, 0, 65535}, BlueFirst), 0xFFFF7F00);
    EXPECT_EQ(unpackRgbHalf({0x3C00, 0x3800, 0, 0x3C00}, RedFirst), 0xFF007FFF);
    EXPECT_EQ(unpackRgbFloat({1, NAN, 0, 1}, RedFirst), 0xFF0000FF);
    EXPECT_EQ(unpackRgbFloat({1.01F, -0.01F, INFINITY, 1}, RedFirst), 0xFFFF00FF);
}

TEST(Rounding, Saturates) {
    EXPECT_EQ(ceilToInt(NAN), INT_MIN);
    EXPECT_EQ(ceilToInt(3e9), INT_MAX);
    EXPECT_EQ(roundToInt(2.5), 3);
    EXPECT_EQ(roundToInt(-2.5), -2);
}

} // namespace
} // namespace Pictor
