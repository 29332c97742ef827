/*
 * Draws small pictures onto a canvas whose pixels can be read back and compares them one by one,
 * or lets a Plotter record the rectangles that would be filled. Canvases often start out as paper,
 * so a pixel that drawing left alone can be told from one drawn in black or white. The tests cover
 * parts and mirrored targets, transparency, levels of detail, lending the bitmap to a device
 * context, and vectorizing.
 */
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Raster/Tests/RasterTest.h"
#include "Pictor/Images/Image.h"

namespace {

using RasterDrawing = RasterTest;
// Its alpha and its color differ from those of the pictures, so a stray write to a single byte of
// an untouched pixel shows up as well.
constexpr std::uint32_t paper = 0x11223344;

Pixels drawn(ARasterImage& image, int width, int height, const CRect& source, bool opaqueRuns = false) {
    Canvas canvas(filled(width, height, paper));
    EXPECT_TRUE(image.draw(&canvas.dc, {0, 0, width, height}, source, opaqueRuns));
    return canvas.pixels();
}

// Takes down what it is asked to draw.
struct Plotter : platform::DeviceContext {
    void fill(const CRect& area, std::uint32_t pixel) override { fills.emplace_back(area, pixel); }
    std::vector<std::pair<CRect, std::uint32_t>> fills;
};

TEST_F(RasterDrawing, DrawsWholePartAndUpsideDown) {
    Pixels pixels = filled(7, 9, 0);
    // Gives the 63 pixels different colors, so a shifted or swapped row or column is noticed. For
    // i = 10, row 1 and column 3 get red 10 and blue 245, which is 0xFF0A00F5.
    for (unsigned i = 0; i < 63; ++i) pixels[i / 7][i % 7] = black | i << 16 | (255 - i);
    ARasterImage image(newBitmap(pixels));
    EXPECT_EQ(drawn(image, 7, 9, wholeOf(image)), pixels);
    EXPECT_EQ(rendered(image), pixels);

    Pixels part;
    // Right and bottom are exclusive: the source {2, 4, 6, 8} means columns 2 to 5 of rows 4 to 7.
    for (int y = 4; y < 8; ++y) part.emplace_back(pixels[y].begin() + 2, pixels[y].begin() + 6);
    EXPECT_EQ(drawn(image, 4, 4, {2, 4, 6, 8}), part);
    std::ranges::reverse(part);
    // A source with top and bottom exchanged is the same part, drawn upside down.
    EXPECT_EQ(drawn(image, 4, 4, {2, 8, 6, 4}), part);
    // An empty source counts as success and draws nothing.
    EXPECT_EQ(drawn(image, 1, 1, {2, 2, 2, 2}), filled(1, 1, paper));
}

TEST_F(RasterDrawing, EveryModelOfAFileShowsItsColors) {
    using namespace Pictor;
    // Returns the first pixel of the first row and the last pixel of the last, which catches
    // errors in stride and row order. Alpha is forced to opaque, so the colors alone are compared.
    const auto shown = [](const DataModel& model, const Bytes& row) {
        ARasterImage image(pngOf(model, 32, Rows(5, row)), ImageFileFormat::None);
        const Pixels pixels = drawn(image, 32, 5, wholeOf(image));
        return std::pair(pixels[0][0] | black, pixels[4][31] | black);
    };
    const auto endingIn = [](Bytes row, const Bytes& last) {
        std::ranges::copy(last, row.end() - std::ssize(last));
        return row;
    };
    const std::uint32_t entries[] = {0xFF0000FF, 0xFF0080FF};
    // One bit per pixel: 0x80 sets the leftmost of 32 pixels, and the rest stay black.
    EXPECT_EQ(shown(BitonalModel(), {0x80, 0, 0, 0}), std::pair(white, black));
    // Palette entries have red in the lowest byte, while the pixels compared here have blue there:
    // 0xFF0080FF is red 255, green 128, blue 0, the orange of the tests.
    EXPECT_EQ(shown(RgbPaletteModel(2, entries), endingIn(Bytes(32), {1})), std::pair(red, orange));
    EXPECT_EQ(shown(RgbGrayModel(), endingIn(Bytes(32), {0x40})), std::pair(black, 0xFF404040));
    EXPECT_EQ(shown(RgbModel(0, ChannelOrder::BlueFirst), endingIn(Bytes(128, 255), {255, 0, 0, 255})),
              std::pair(white, blue));
}

TEST_F(RasterDrawing, TheUnusedFourthSampleOfAModelWithoutAlphaIsNoHole) {
    // One pixel of four 16-bit samples, all zero, of which the model declares 48 bits as used.
    // Were the fourth read as alpha, the black pixel would vanish.
    Pictor::Image halves(
        std::make_unique<Pictor::RowsInMemory>(Pictor::RgbModel16f(48), 1, Pictor::Rows{Pictor::Bytes(8)}));
    const auto image = bitmapImage({{black}});
    HBITMAP handle = nullptr;
    Owner<Pictor::Image> dib;
    Owner<BITMAPINFO> info;
    int stride = 0;
    void* bits = nullptr;
    // Has to come first: it supplies the handle, the stride and the bits that updateDib then
    // writes to.
    image->setupDib(nullptr, {0, 0, 1, 1}, handle, dib, stride, &bits, info);
    const CBitmap bitmap(handle);
    image->updateDib(&halves, {0, 0, 1, 1}, {0, 0, 1, 1}, /*transparency=*/true, dib.get(), stride, bits);
    EXPECT_EQ(pixelsOf(handle), (Pixels{{black}}));
    EXPECT_FALSE(image->getTransparent());
}

TEST_F(RasterDrawing, ABitmapOfAnySizeIsFilledToItsLastRowAndColumn) {
    for (const int side : {1, 49, 50}) {
        ARasterImage image(newBitmap(filled(side, side, white)));
        for (const int target : {1, 3, 7, 32, 49, 75}) {
            const CBitmap bitmap(image.getHBITMAP({0, 0, target, target}, /*transparency=*/true));
            const Pixels pixels = pixelsOf(bitmap.GetSafeHandle());
            ASSERT_EQ(pixels.back().size(), target);
            // Accepts slight losses from resampling but demands full alpha and a red of at least
            // 0xF0. A corner that was not written would not pass.
            EXPECT_GE(pixels.back().back(), 0xFFF00000) << side << " into " << target;
        }
    }
    expectRefusal(ARasterImage(newBitmap(sixColors)).getHBITMAP(CRect(), /*transparency=*/true),
                  "Cannot create DIB to draw / print.");
}

TEST_F(RasterDrawing, TransparentPixelsLeaveTheDeviceAlone) {
    // Opaque red, hidden white and half-transparent blue. The blue is drawn at full strength,
    // because a pixel with some alpha counts as opaque here.
    ARasterImage image(newBitmap({{red, 0x00FFFFFF, 0x800000FF}}));
    EXPECT_EQ(drawn(image, 6, 1, wholeOf(image)), (Pixels{{red, red, paper, paper, blue, blue}}));
    EXPECT_TRUE(image.getTransparent());
    // Runs are painted as plain fills, which leave the alpha byte zero, hence 0xFF0000 rather than
    // red.
    EXPECT_EQ(drawn(image, 3, 1, wholeOf(image), /*opaqueRuns=*/true), (Pixels{{0xFF0000, paper, 0x0000FF}}));

    // bXPS is shared by all images, so it has to be put back when the test ends.
    const TemporaryValueSetter<bool> asRectangles(ARasterImage::bXPS, true);
    Plotter plotter;
    CDC dc(&plotter);
    image.draw(&dc, {10, 10, 16, 12}, wholeOf(image), /*opaqueRuns=*/false);
    // Three pixels across 6 units get 2 units each, and a fill reaches one unit further right and
    // down: the first covers 10 to 12 and is filled to 13, the third 14 to 16 and is filled to 17.
    // The hidden middle pixel yields no rectangle.
    EXPECT_EQ(plotter.fills,
              (decltype(plotter.fills){{{10, 10, 13, 13}, 0xFF0000}, {{14, 10, 17, 13}, 0x0000FF}}));
}

TEST_F(RasterDrawing, WhatWasPaintedIn32BitsIsVisible) {
    Canvas canvas(filled(3, 2, 0));
    // A GDI fill leaves alpha at zero, so by alpha alone the whole picture would count as hidden.
    canvas.dc.FillSolidRect({0, 0, 3, 2}, RGB(0, 0, 255));
    ARasterImage image(canvas.bitmap.Detach()), logo(newBitmap({{red, 0}}));
    EXPECT_EQ(rendered(image), filled(3, 2, blue));
    EXPECT_TRUE(logo.rotate90(nullptr, ImageRotationOrientation::Clockwise));
    // This image does have real transparency, and the paint, again without alpha, must show over
    // its hidden pixel too.
    platform::BitmapDC(logo.getCBitmap()->GetSafeHandle()).FillSolidRect({0, 0, 1, 2}, RGB(0, 0, 255));
    EXPECT_EQ(rendered(logo), filled(1, 2, blue));
}

TEST_F(RasterDrawing, ATransparentPictureIsMirroredWithItsTarget) {
    ARasterImage image(newBitmap({{red, green}, {blue, 0}}));
    Canvas canvas(filled(2, 2, paper));
    // Right and bottom lie before left and top, so both axes are mirrored: the red corner lands at
    // the bottom right, and the hidden pixel falls on the top left, which stays paper.
    EXPECT_TRUE(image.draw(&canvas.dc, {1, 1, -1, -1}, wholeOf(image), /*opaqueRuns=*/false));
    EXPECT_EQ(canvas.pixels(), (Pixels{{paper, blue}, {green, red}}));
}

TEST_F(RasterDrawing, ATransparentLogoHasNoBoxUntilItIsPainted) {
    const auto logo = [] { return bitmapImage({{red, 0x008080, 0x008080}}); };
    const AString path = pathOf(u"logo.png");
    ASSERT_TRUE(ARasterImage(newBitmap({{red, 0, 0}})).save(path, ImageFileFormat::Png, {}));
    auto opened = makeOwner<ARasterImage>(), inverted = bitmapImage({{0xFF0000, black, black}});
    opened->openBitmap(path);
    // Starts with a hidden red and two opaque blacks; inverting shows the red and hides the
    // blacks, which gives the same logo as the other three ways.
    EXPECT_TRUE(inverted->invertTransparency(wholeOf(*inverted)));
    const Owner<ARasterImage> logos[] = {
        logo()->createTransparentImage(0, black),
        logo()->createTransparentImage2(/*invert=*/false, /*clearTransparent=*/true, 0), std::move(opened),
        std::move(inverted)};
    for (const Owner<ARasterImage>& image : logos) {
        EXPECT_EQ(drawn(*image, 3, 1, wholeOf(*image)), (Pixels{{red, paper, paper}}));
        // The cut covers the two hidden pixels, and they must come out as zero, without a leftover
        // color.
        EXPECT_EQ(rendered(*image->crop({1, 0, 3, 1})), filled(2, 1, 0));
        EXPECT_TRUE(image->convertToGrayScale());
        // Red weighs 0.299 in the gray value: 0.299 * 255 is about 76, or 0x4C. The hidden pixels
        // must stay hidden through the conversion.
        EXPECT_EQ(drawn(*image, 3, 1, wholeOf(*image)), (Pixels{{0xFF4C4C4C, paper, paper}}));
        // The fill writes no alpha, yet the painted pixel has to become visible.
        platform::BitmapDC(image->getCBitmap()->GetSafeHandle()).FillSolidRect({1, 0, 2, 1}, RGB(0, 0, 255));
        EXPECT_EQ(drawn(*image, 3, 1, wholeOf(*image))[0][1], blue);
    }
}

TEST_F(RasterDrawing, ATransparentPaletteEntryShowsItsColorAsItDoesOnceStored) {
    constexpr char gif[] = "GIF89a\1\0\1\0\x80\0\0\xFF\x80\0\0\0\0" // the palette: orange, black
                           "\x21\xF9\4\1\0\0\0\0"                   // orange is transparent
                           "\x2C\0\0\0\0\1\0\1\0\0\2\2\x44\1\0\x3B";
    // The size leaves out the zero that ends the string literal; the zeros inside it belong to the
    // picture.
    ARasterImage image(reinterpret_cast<const BYTE*>(gif), sizeof gif - 1, ImageFileFormat::Gif);
    // The second turn repeats the checks after internalOpen, so the color must be the same before
    // and after opening again.
    for (int turn = 0; turn < 2; ++turn) {
        EXPECT_EQ(drawn(image, 1, 1, wholeOf(image)), filled(1, 1, orange));
        EXPECT_EQ(rendered(image), filled(1, 1, orange));
        image.internalOpen();
    }
}

// A pixel with any alpha is shown as opaque, so a reduced line needs some of the hidden color around it.
TEST_F(RasterDrawing, AThinLineOfATransparentPictureStaysThinWhenItIsReduced) {
    Pixels lines = filled(128, 128, 0x00FFFFFF);
    for (auto& row : lines)
        for (std::size_t x = 8; x < 128; x += 16) row[x] = black;
    ARasterImage image(newBitmap(lines));
    image.initLODLoader(nullptr, /*parallel=*/false);
    Canvas sheet(filled(64, 64, white));
    EXPECT_TRUE(image.draw(&sheet.dc, {0, 0, 64, 64}, wholeOf(image), /*opaqueRuns=*/false));
    double ink = 0;
    const Pixels drawnLines = sheet.pixels();
    for (const std::uint32_t pixel : drawnLines[32]) ink += 1 - (pixel & 255) / 255.0;
    // At half size, a line one pixel wide should cover half a pixel, so 8 lines add up to 4 pixels
    // of ink. Drawn as solid black pixels they would add up to 8.
    EXPECT_NEAR(ink, 8 / 2.0, 0.4);
}

TEST_F(RasterDrawing, APartOfALevelOfDetailIsFilledToItsLastColumn) {
    ARasterImage image(newBitmap(filled(301, 301, white), 24));
    image.initLODLoader(nullptr, /*parallel=*/false);
    // Halving the odd side of 301 puts the source columns 101 and 301 at 50.5 and 150.5, between
    // pixels of the level. Rounding there must not leave a column of paper at the edge.
    EXPECT_THAT(drawn(image, 100, 150, {101, 0, 301, 301}), testing::Each(testing::Each(white)));
}

TEST_F(RasterDrawing, ALevelOfDetailIsChosenForThePixelsOfTheDevice) {
    Pixels stripes = filled(256, 256, white);
    for (std::size_t y = 0; y < 256; y += 2) stripes[y].assign(256, black);
    ARasterImage image(newBitmap(stripes, 24));
    image.initLODLoader(nullptr, /*parallel=*/false);
    Canvas canvas(filled(256, 256, paper));
    // The 64 logical units become 256 device pixels, the full size of the picture. A level chosen
    // for 64 would blend the black and white rows into gray.
    const XFORM zoom{4, 0, 0, 4, 0, 0};
    SetWorldTransform(canvas.dc.m_hDC, &zoom);
    EXPECT_TRUE(image.draw(&canvas.dc, {0, 0, 64, 64}, wholeOf(image), /*opaqueRuns=*/false));
    EXPECT_EQ(canvas.pixels(), stripes);
}

TEST_F(RasterDrawing, TheImageOutlivesTheBitmapThatItWasMadeOver) {
    ARasterImage image(newBitmap(sixColors));
    using enum ImageRotationOrientation;
    // The two turns cancel each other, so the picture must look as it did at first.
    for (const auto direction : {Clockwise, CounterClockwise})
        EXPECT_TRUE(image.rotate90(nullptr, direction));
    // The bitmap is taken from the image and deleted; what is drawn next has to come from what the
    // image itself keeps.
    DeleteObject(image.detachHBITMAP());
    EXPECT_EQ(rendered(image), sixColors);
}

TEST_F(RasterDrawing, TheBitmapIsLentToAContext) {
    const auto image = bitmapImage(filled(2, 1, 0x80000080));
    CDC memory;
    memory.CreateCompatibleDC(nullptr);
    // The image's bitmap is now the target of memory, and previous holds the one it replaced until
    // restoreBitmapInDC puts that back.
    const Owner<ARasterImage> previous(image->selectToDC(&memory));
    memory.FillSolidRect({0, 0, 1, 1}, RGB(1, 2, 3));
    EXPECT_TRUE(previous->restoreBitmapInDC(&memory));
    // Painted after the bitmap was given back, so this color must not appear in the image.
    memory.FillSolidRect({0, 0, 2, 1}, RGB(9, 9, 9));

    Canvas canvas(filled(2, 2, 0x00FE0000));
    EXPECT_TRUE(image->bitBlit(&canvas.dc, 0, 0, 2, 1, &memory, 0, 0, SRCCOPY));
    EXPECT_TRUE(image->alphaBlend(&canvas.dc, 1, 1, 1, 1, &memory, 1, 0));
    // The blend keeps 127/255 of the red below: 254 * 127 / 255 is about 127, or 0x7F. The
    // source's blue and alpha of 0x80 are added as they are, since its color is already multiplied
    // by alpha.
    EXPECT_EQ(canvas.pixels(), (Pixels{{0x010203, 0x80000080}, {0x00FE0000, 0x807F0080}}));
    expectRefusal(ARasterImage().selectToDC(&memory), "Invalid inputs for selectToDC.");
}

TEST_F(RasterDrawing, VectorizingDrawsEachMarkedPixelOnce) {
    const Pixels marked = {{0x0000FF, 0x0000FF, 0x00FF00, white}, {white, 0x123456, 0x654321, white}};
    // vectorize negates y, as the fills recorded further down show; this transform turns the
    // result back onto the canvas.
    const XFORM yUp{1, 0, 0, -1, 0, 0};
    const auto vectorized = [&](const Owner<ARasterImage>& image, VectorizationType type) {
        Canvas canvas(filled(4, 2, paper));
        SetWorldTransform(canvas.dc.m_hDC, &yUp);
        EXPECT_TRUE(image->vectorize(&canvas.dc, wholeOf(*image), wholeOf(*image), type));
        return canvas.pixels();
    };
    const auto image = bitmapImage(marked);
    // The whole bitmap is copied with its white pixels, whereas the strips below leave paper
    // there.
    EXPECT_EQ(vectorized(image, VectorizationType::WholeBitmap)[1],
              (std::vector<std::uint32_t>{0xFFFFFF, 0x123456, 0x654321, 0xFFFFFF}));
    EXPECT_EQ(vectorized(image, VectorizationType::BitmapStrips),
              (Pixels{{0xFF, 0xFF, 0xFF00, paper}, {paper, 0x123456, 0x654321, paper}}));
    // Strips use up the pixels they draw, so a second pass over the same image finds nothing. The
    // copy of the whole bitmap before them used up none.
    EXPECT_EQ(vectorized(image, VectorizationType::BitmapStrips), filled(4, 2, paper));

    Plotter plotter;
    CDC dc(&plotter);
    EXPECT_TRUE(bitmapImage(marked)->vectorize(&dc, {0, 0, 4, 1}, {10, 5, 18, 8},
                                               VectorizationType::SolidRectangles));
    // Four pixels across 8 units are 2 units wide each. The two equal neighbors merge into one
    // rectangle from 10 to 14, the third pixel takes 14 to 16, and white gets none; heights 5 to 8
    // become -8 to -5.
    EXPECT_EQ(plotter.fills,
              (decltype(plotter.fills){{{10, -8, 14, -5}, 0xFF0000}, {{14, -8, 16, -5}, 0x00FF00}}));
    // The picture is 4 pixels wide, so a tile that reaches to 5 is refused.
    expectRefusal(image->vectorize(&dc, {0, 0, 5, 1}, {}, VectorizationType::BitmapStrips),
                  "Invalid rectangle for the tile.");
}

} // namespace
