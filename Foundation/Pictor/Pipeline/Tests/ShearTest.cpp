/*
 * Checks the X and Y shears, the rotation made of them and the box filter by reading whole outputs
 * as rows of bytes. Small cases are compared with rows worked out by hand. Larger ones compare two
 * routes to the same result: skipping against dropping rows, the tiled shear against the scrolling
 * one, a rotation by zero against a plain conversion. Sources come from the helpers in TestRows.h,
 * whose noise repeats from call to call, so that two separately built chains start from equal
 * pixels.
 */
#include "Pictor/Pipeline/AlignToBox.h"
#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/Rotate.h"
#include "Pictor/Pipeline/Tests/TestRows.h"
#include "Pictor/Pipeline/TiledYShear.h"
#include "Pictor/Pipeline/YShear.h"

namespace Pictor {
namespace {

using ShearTest = SessionTest;

// Builds the filter over `rows`, with the other arguments following the source as in the filters'
// constructors, and drains it.
template <class Filter, class... Arguments>
Rows filtered(RowProviderPtr rows, const Arguments&... arguments) {
    Filter filter(std::move(rows), arguments...);
    return readRows(filter);
}

TEST_F(ShearTest, RowsMoveByTheirRoundedShift) {
    // Three rows sheared by 0.5 need floor(2 * 0.5 + 0.5) = 1 extra column. The middle row's shift
    // of 0.5 rounds up to 1.
    const Rows rows(3, Bytes{100, 200});
    EXPECT_EQ(filtered<GrayXShearRounded>(grays(rows), 0.5, grayLevel(9)),
              (Rows{{100, 200, 9}, {9, 100, 200}, {9, 100, 200}}));
    EXPECT_EQ(filtered<GrayXShearRounded>(grays(rows), -0.5, grayLevel(9)),
              (Rows{{9, 100, 200}, {9, 100, 200}, {100, 200, 9}}));
    // The middle row lands at column 1, half a pixel too far, so each pixel gives half to its left
    // neighbor: 100 - 50 + 100 = 150. The last takes from the background: 200 - 100 + 4 = 104.
    EXPECT_EQ(filtered<GrayXShearInterpolated>(grays(rows), 0.5, grayLevel(9))[1], (Bytes{9, 150, 104}));
    // A shift of 0.4 rounds down to 0, and 8-bit rows are then copied unblended.
    EXPECT_EQ(filtered<GrayXShearInterpolated>(grays(rows), 0.4, grayLevel(9))[1], (Bytes{100, 200, 9}));
}

TEST_F(ShearTest, WideSamplesBlendWithoutWrappingOrTouchingTheBackground) {
    // Shears two equal rows and returns the second, the one with a fractional shift, against a
    // background of zeros.
    const auto secondRow = [](const DataModel& model, const Bytes& row, double shear) {
        return readRows(
            *createShearFilter(providerOf(model, {row, row}), shear, ImagePixel(model.dataType())))[1];
    };
    using Words = std::uint16_t;
    const RgbGrayModel16i gray(SampleFormat::Unsigned16, 16);
    // The shift of 0.25 rounds down to 0, so the fraction is -0.25. The first sample becomes 65535
    // + 16383 and saturates at 65535; the second becomes 1 - 16383 and saturates at 0. The last
    // equals the background and stays.
    EXPECT_EQ(secondRow(gray, bytesOf<Words>({65535, 1, 65535, 0}), 0.25),
              bytesOf<Words>({65535, 0, 65535, 0}));
    // 30000 - 15000 + 20000 = 35000. The 40000 gets nothing from the background sample after it
    // and keeps 20000.
    EXPECT_EQ(secondRow(gray, bytesOf<Words>({30000, 40000, 0}), 0.5), bytesOf<Words>({0, 35000, 20000, 0}));
    // The 0 in the middle is a background sample: it takes nothing from the 8 to its right, which
    // still gives half of itself away.
    EXPECT_EQ(secondRow(RgbGrayModel32f(), bytesOf<float>({1, 3, 0, 8}), 0.5),
              bytesOf<float>({0, 2, 1.5, 0, 4}));
    // Color channels blend separately, alpha included, and a channel equal to the background's is
    // not exempt: the first 0 becomes 0 - 0 + 50.
    EXPECT_EQ(secondRow(RgbModel16i(), bytesOf<Words>({0, 10, 20, 30, 100, 10, 0, 30}), 0.5),
              bytesOf<Words>({0, 0, 0, 0, 50, 10, 10, 30, 50, 5, 0, 15}));
    // The words are half floats: 1 and 3 blend to 2 and 1.5, as in the float case above.
    EXPECT_EQ(secondRow(RgbGrayModel16f(), bytesOf<Words>({0x3C00, 0x4200}), 0.5),
              bytesOf<Words>({0, 0x4000, 0x3E00}));
}

TEST_F(ShearTest, RefusesAWrongBackgroundAndAHugeOutput) {
    // A 16-bit plain pixel is no background for gray or RGBA rows, even with a shear of 0 that
    // leaves nothing to fill.
    const ImagePixel wrong(PixelType::Plain16);
    EXPECT_EQ(failureThrownBy<ImageFilterException>([&] { GrayXShearRounded(grays({{1}}), 0, wrong); }),
              FilterFailure::WrongModel);
    EXPECT_EQ(failureThrownBy<ImageFilterException>([&] { RgbYShearRounded(grays({{1}}), 0, wrong); }),
              FilterFailure::WrongModel);
    try {
        // Two rows at this factor would need about 1e10 extra columns, more than an int holds. The
        // constructor itself has to throw, before a row is read.
        GrayXShearRounded(grays({{1}, {1}}), 1e10, grayLevel(0));
        ADD_FAILURE();
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
    }
}

TEST_F(ShearTest, ColumnsMoveAndBlendWithThePixelAbove) {
    const Rows row = {{100, 120, 140}};
    // A positive factor moves columns up as x grows: column 0 lands in the bottom row and column 2
    // in the top one. The negative factor mirrors this.
    EXPECT_EQ(filtered<GrayYShearRounded>(grays(row), 1.0, grayLevel(9)),
              (Rows{{9, 9, 140}, {9, 120, 9}, {100, 9, 9}}));
    EXPECT_EQ(filtered<GrayYShearRounded>(grays(row), -1.0, grayLevel(9)),
              (Rows{{100, 9, 9}, {9, 120, 9}, {9, 9, 140}}));
    // Column 1 is shifted by half a pixel and spreads over both rows, each time with half of the
    // background: 60 + 10 = 70. The outer columns have whole shifts and stay sharp.
    EXPECT_EQ(filtered<GrayYShearInterpolated>(grays(row), 0.5, grayLevel(20)),
              (Rows{{20, 70, 140}, {100, 70, 20}}));

    // Two pixels of alpha 200. In the top row the second one is half covered, so its color drops
    // from 40 to 20 either way. With `keepAlpha` the alpha is halved too, to 100; without it the
    // alpha remains 200.
    const Rows opaque = {{0, 0, 0, 200, 40, 0, 0, 200}};
    const ImagePixel clear(PixelType::Rgba);
    EXPECT_EQ(
        filtered<RgbYShearInterpolated>(providerOf(RgbModel(), opaque), 0.5, clear, /*keepAlpha=*/true)[0],
        (Bytes{0, 0, 0, 0, 20, 0, 0, 100}));
    EXPECT_EQ(
        filtered<RgbYShearInterpolated>(providerOf(RgbModel(), opaque), 0.5, clear, /*keepAlpha=*/false)[0],
        (Bytes{0, 0, 0, 0, 20, 0, 0, 200}));
}

TEST_F(ShearTest, SkippingRowsEqualsDroppingThem) {
    // Each call makes a fresh filter over the same noise, because reading uses a filter up.
    const auto shear = [] {
        return RgbYShearInterpolated(noisyRows(RgbModel(), {9, 6}), 0.37, ImagePixel(PixelType::Rgba));
    };
    auto whole = shear();
    Rows expected = readRows(whole);
    expected.erase(expected.begin(), expected.begin() + 4);
    auto skipped = shear();
    // An interpolated row draws on more than one input row, so skipping has to leave the filter as
    // if the four rows had been read.
    skipped.skipRows(4);
    EXPECT_EQ(readRows(skipped), expected);
}

TEST_F(ShearTest, TheTiledShearEqualsTheScrollingOneWithAnyTileMemory) {
    const auto source = [] { return noisyRows(RgbModel(), {301, 290}); };
    const ImagePixel clear(PixelType::Rgba);
    // The output has 290 + 300 = 590 rows of 301 four-byte pixels, about 694 KB: far below the
    // first limit and far above the second.
    for (const int kilobytes : {65536, 64})
        for (const double shear : {1.0, -1.0}) {
            PICTORSession::instance().setTileMemory(kilobytes);
            // The two classes count the factor in opposite senses, hence `-shear`. Comparing
            // inside EXPECT_TRUE keeps a mismatch from printing both images.
            EXPECT_TRUE(filtered<TiledYShear>(source(), shear, clear) ==
                        filtered<RgbYShearRounded>(source(), -shear, clear));
        }
    // Three set bits in one row go down a diagonal, one bit per row. The width of 3 must be given,
    // since one byte would otherwise count as 8 pixels.
    EXPECT_EQ(
        filtered<TiledYShear>(providerOf(blackOnWhite(), {{0xE0}}, 3), 1.0, ImagePixel(PixelType::Bitonal)),
        (Rows{{0x80}, {0x40}, {0x20}}));
}

TEST_F(ShearTest, ARotationByZeroChangesNothing) {
    for (const auto& model : everyModel()) {
        if (!canShear(*model)) continue;
        // A rotation may change the data model, so the expected rows are converted to the model
        // that the rotation reports before the bytes are compared.
        Rotate rotation(noisyRows(*model, {11, 7}), 0, ImagePixel(model->dataType()));
        RowProviderPtr expected = noisyRows(*model, {11, 7});
        insertConversion(expected, *rotation.dataModel());
        EXPECT_EQ(readRows(rotation), readRows(*expected)) << describe(*model);
    }
}

// A filter of an application, which changes the background like any other pixel.
struct Negative final : ImageFilter {
    // The input has to be connected first, as `init` takes the size from it.
    explicit Negative(RowProviderPtr rows) {
        connectInput(std::move(rows));
        init(input().size());
    }
    // Inverts the row in place, one byte per pixel, so it suits 8-bit models only.
    void nextRow(DataBuffer& row) override {
        input().nextRow(row);
        for (std::byte& level : std::span(row.data(), std::size_t(size().width))) level = ~level;
    }
    int rowsLeft() const override { return input().rowsLeft(); }
    // Has to match what `nextRow` does to a pixel, so that a background given in terms of the
    // source ends up as it would in the rows.
    void convertPixel(ImagePixel& pixel) const override { pixel.value[0] = ~pixel.value[0]; }
};

TEST_F(ShearTest, ARotationBehindAnyFilterHasOneBackground) {
    const RgbGrayModel gray;
    const DataModel plain(SampleFormat::Unsigned, PixelSize::Bits8, 8); // its shear is the tiled one
    for (const DataModel* model : std::initializer_list<const DataModel*>{&gray, &plain}) {
        ImagePixel background(model->dataType());
        background.value[0] = 9;
        // The source is all 0, which `Negative` turns into 255, and the background 9 becomes 246.
        // Rounded shears mix no pixels, so no third value may appear; a background inverted twice
        // would show up as 9 again.
        Rotate rotation(std::make_unique<Negative>(providerOf(*model, Rows(20, Bytes(30)))), 0.4, background,
                        /*rounded=*/true);
        EXPECT_EQ(rotation.background().value[0], 246);
        EXPECT_THAT(readRows(rotation), testing::Each(testing::Each(testing::AnyOf(246, 255))));
    }
}

TEST_F(ShearTest, MapPointFindsAPixelAfterEitherVerticalShear) {
    const RgbGrayModel gray;
    const DataModel plain(SampleFormat::Unsigned, PixelSize::Bits8, 8);
    // One bright pixel on black. Rounded shears move it whole, so the value 255 can be searched
    // for in the output.
    Rows dot(40, Bytes(60));
    dot[9][50] = 255;
    for (const DataModel* model : std::initializer_list<const DataModel*>{&gray, &plain})
        for (const double angle : {0.1, -0.4, 0.78}) {
            Rotate rotation(providerOf(*model, dot), angle, ImagePixel(model->dataType()), /*rounded=*/true);
            Size2i point{50, 9};
            rotation.mapPoint(point);
            const Rows rows = readRows(rotation);
            const auto row = std::ranges::find_if(
                rows, [](const Bytes& levels) { return std::ranges::count(levels, 255); });
            // Must stop the test here: the lines below dereference `row`.
            ASSERT_NE(row, rows.end());
            EXPECT_NEAR(row - rows.begin(), point.height, 1);
            EXPECT_NEAR(std::ranges::find(*row, 255) - row->begin(), point.width, 2); // two shears round
        }
    Coord2d corner(2, 1);
    Rotate::mapCorner({10, 5}, 0.5, corner);
    EXPECT_EQ(corner, Coord2d(2.0, 2.5));
}

TEST_F(ShearTest, ABoxCropsItsInputAndFillsTheRest) {
    const auto boxed = [](const Size2i& origin) {
        return filtered<AlignToBox>(grays({{1, 2}, {3, 4}}), origin, Size2i{3, 2}, grayLevel(9));
    };
    // The origin is the box's corner in input coordinates. With (-2, -1), output pixel (2, 1)
    // shows input pixel (0, 0), and the rest lies outside.
    EXPECT_EQ(boxed({-2, -1}), (Rows{{9, 9, 9}, {9, 9, 1}}));
    EXPECT_EQ(boxed({1, 1}), (Rows{{4, 9, 9}, {9, 9, 9}}));
    // Boxes that miss the input to the left, to the right and below. The last origin would
    // overflow an int if the box's size were added to its row.
    for (const Size2i outside : {Size2i{-5, 0}, {2, 0}, {0, 7}, {INT_MIN, INT_MAX}})
        EXPECT_EQ(boxed(outside), Rows(2, Bytes(3, 9)));
    // The RGBA background makes the output RGBA: gray 7 becomes an opaque pixel, and the filler is
    // transparent.
    EXPECT_EQ(filtered<AlignToBox>(grays({{7}}), Size2i{0, 0}, Size2i{2, 1}, ImagePixel(PixelType::Rgba)),
              (Rows{{7, 7, 7, 255, 0, 0, 0, 0}}));
}

} // namespace
} // namespace Pictor
