/*
 * Checks the operations that work directly on the pixels of an image: combining, copying,
 * cropping, clearing, comparing, turning and deriving new images. Tests build tiny bitmaps from
 * literal values and compare whole rows, so a shifted, mirrored or miscalculated pixel shows up.
 * Many calls change the image in place, and their order within a test therefore decides the
 * expected values. The top byte of a pixel acts as transparency in several of them, with 0xFF
 * meaning that the pixel shows nothing.
 */
#include "Bedrock/Raster/Tests/RasterTest.h"
#include "Pictor/Images/Image.h"
#include "Testing/CommentRecorder.h"

namespace {

using enum ImageBitsPerPixel;
using RasterPixels = RasterTest;

// Six different values, so that a pixel in the wrong place is noticed. Their top byte is 0.
const Pixels numbers = {{1, 2, 3}, {4, 5, 6}};

TEST_F(RasterPixels, CombinesByOperation) {
    // The source pixels have the top bytes 0, 0x80 and 0xFF, over a white target. CopyMarked takes
    // the pixel with 0 and CopyUnmarked the other two. Blend takes the first whole, mixes black
    // with white to 0x80 for the second, and keeps the target for the third. The value 1 changes
    // nothing, though combine still succeeds.
    const std::pair<GRasterOperation, Pixels> cases[] = {
        {GRasterOperation::CopyMarked, {{0x00000001, white, white}}},
        {GRasterOperation::CopyUnmarked, {{white, 0x80000000, black}}},
        {GRasterOperation::Xor, {{0xFFFFFFFE, 0x7FFFFFFF, 0x00FFFFFF}}},
        {GRasterOperation::Blend, {{0x00000001, 0x00808080, white}}},
        {GRasterOperation(1), {{white, white, white}}},
    };
    const auto source = bitmapImage({{0x00000001, 0x80000000, black}});
    for (const auto& [operation, expected] : cases) {
        // combine writes into the target, so each case needs a new one.
        const auto target = bitmapImage(filled(3, 1, white));
        EXPECT_TRUE(target->combine(source.get(), wholeOf(*target), operation));
        EXPECT_EQ(pixelsOf(target), expected) << int(operation);
    }
}

TEST_F(RasterPixels, RectanglesCountFromTheTopAndRawDataFromTheBottom) {
    const auto image = bitmapImage(numbers);
    unsigned words[4];
    EXPECT_TRUE(image->copyToRawData({1, 0, 3, 2}, words, GRasterOperation::Xor));
    // The lower row comes first: 5 and 6, then 2 and 3. Xor flips the top byte from 0 to 0xFF and
    // does not read the uninitialised array.
    EXPECT_THAT(words, testing::ElementsAre(black | 5, black | 6, black | 2, black | 3));
    // Fills one column from the first two words, again from the bottom: 5 goes to the lower row
    // and 6 to the upper one.
    EXPECT_TRUE(image->copyFromRawData({0, 0, 1, 2}, words));
    EXPECT_TRUE(image->clean({2, 0, 3, 1}, /*setAlpha=*/true, RGB(255, 128, 0)));
    EXPECT_TRUE(image->invertTransparency({0, 1, 2, 2}));
    // invertTransparency swapped the top bytes of the first two pixels in the lower row, so 5 lost
    // its 0xFF and its neighbour gained one.
    EXPECT_EQ(pixelsOf(image), (Pixels{{black | 6, 2, orange}, {5, black | 5, 6}}));
    EXPECT_TRUE(image->isEmpty({2, 0, 3, 1}));
    // The pixel 2 has a top byte of 0, which is enough to make the rectangle not empty.
    EXPECT_FALSE(image->isEmpty({1, 0, 3, 1}));
    // The mask 0xFF leaves the lowest byte, in which both pixels are 5 despite their different top
    // bytes.
    EXPECT_TRUE(image->isOneColor({0, 1, 2, 2}, 0xFF, 5));
    EXPECT_EQ(ARasterImage::getBitmapPixel(static_cast<unsigned*>(image->getBitmapBuffer()), 3, 2, 2, 0),
              orange);
}

TEST_F(RasterPixels, CopiesAndCrops) {
    const auto source = bitmapImage(numbers);
    EXPECT_EQ(pixelsOf(source->crop({1, 1, 3, 2})), (Pixels{{5, 6}}));
    const auto colors = bitmapImage(filled(2, 1, 0), Bits24);
    EXPECT_TRUE(colors->copy32To24(source.get(), {1, 0, 3, 1}));
    EXPECT_EQ(pixelsOf(colors), (Pixels{{2, 3}}));
    // The destination comes first and overlaps the source by one column. Copying naively from left
    // to right would read pixels already overwritten and give 1, 1, 1 in the upper row.
    EXPECT_TRUE(source->copy(source.get(), {1, 0, 3, 2}, {0, 0, 2, 2}));
    EXPECT_EQ(pixelsOf(source), (Pixels{{1, 1, 2}, {4, 4, 5}}));
}

TEST_F(RasterPixels, APastedBitmapIsEditedLikeAnyOther) {
    ARasterImage pasted(newBitmap(sixColors));
    EXPECT_EQ(pasted.getBitsPerPixel(), Bits32);
    EXPECT_EQ(pixelsOf(pasted.getCBitmap()->GetSafeHandle()), sixColors);
    EXPECT_EQ(rendered(*pasted.crop({0, 0, 3, 1})), (Pixels{sixColors[0]}));
}

TEST_F(RasterPixels, TheImageOfAPastedBitmapFollowsIt) {
    ARasterImage pasted(newBitmap(sixColors));
    EXPECT_TRUE(pasted.clean({0, 0, 1, 1}, /*setAlpha=*/true, RGB(255, 128, 0)));
    // Cropped after the edit, so both the picture and its part must show the new colour in their
    // decoded image, not just in the bitmap.
    const Owner<ARasterImage> part = pasted.crop({0, 0, 1, 1});
    for (const ARasterImage* image : {&pasted, part.get()}) {
        ASSERT_TRUE(image->getImage());
        EXPECT_EQ(readRows(*image->getImage()->rep()->read({1, 1}, {0, 0})),
                  (Pictor::Rows{{255, 128, 0, 255}}));
    }
}

TEST_F(RasterPixels, RefusesWhatDoesNotFit) {
    const auto image = bitmapImage(numbers);
    const auto colors = bitmapImage(numbers, Bits24);
    expectRefusal(colors->copy(image.get(), {0, 0, 1, 1}, {0, 0, 1, 1}), "Invalid bitmap to copy.");
    // The rectangle is 2 x 2 while the target is 3 x 2; the sizes have to agree.
    expectRefusal(colors->copy32To24(image.get(), {1, 0, 3, 2}), "Invalid bitmap to copy.");
    expectRefusal(image->copy(image.get(), {0, 0, 1, 1}, {0, 0, 1, 2}),
                  "Source and Destination Rectangle sizes have to be equal to copy.");
    expectRefusal(image->copy(image.get(), {3, 0, 4, 1}, {0, 0, 1, 1}),
                  "Invalid destination rectangle to copy.");
    expectRefusal(image->clean({2, 0, 1, 1}, /*setAlpha=*/false, 0), "Invalid source rectangle to copy.");
    expectRefusal(colors->invertTransparency({}), "Invalid bitmap to copy.");
    expectRefusal(image->combine(nullptr, {}, GRasterOperation::Xor), "Invalid bitmap to combine.");
    expectRefusal(image->compare(colors.get(), ImageCompareMode::KeepBitmap, 0),
                  "Invalid bitmap to compare.");
    expectRefusal(ARasterImage().convertToGrayScale(), "Bitmap is NULL");
    // The constructor gives the warning, and the resulting height of 0 counts as false.
    expectRefusal(ARasterImage(0, 10, Bits32, /*compress=*/false).getHeight(), "Invalid size of bitmap.");
    // None of the refused calls may have changed a pixel.
    EXPECT_EQ(pixelsOf(image), numbers);
}

TEST_F(RasterPixels, ComparesWithinATolerance) {
    const auto image = bitmapImage({{0x000A0A0F}});
    const auto other = bitmapImage({{0x000A0C0A}});
    CommentRecorder journal;
    // Red is equal, green differs by 2 and blue by 5. A tolerance of 5 still accepts this, and 3
    // does not. MaskDifference has to come second, because it overwrites the pixels of the image.
    EXPECT_TRUE(image->compare(other.get(), ImageCompareMode::KeepBitmap, 5));
    EXPECT_FALSE(image->compare(other.get(), ImageCompareMode::MaskDifference, 3));
    EXPECT_THAT(journal.comments,
                testing::ElementsAre(AString(
                    "Image Comparison Tolerance: Max Difference in the Channels for this Row is: 5")));
    EXPECT_EQ(pixelsOf(image), (Pixels{{0x0000FFFF}}));
}

TEST_F(RasterPixels, TurnsByQuartersInAnyDepth) {
    for (const ImageBitsPerPixel bits : {Bits24, Bits32}) {
        const auto image = bitmapImage(numbers, bits);
        EXPECT_TRUE(image->rotate90(nullptr, ImageRotationOrientation::CounterClockwise));
        // The last column becomes the first row. Bitmap rows are padded to four bytes, so at 24
        // bits a row shrinks from 12 bytes to 8 and the turn must work with both lengths.
        EXPECT_EQ(pixelsOf(image), (Pixels{{3, 6}, {2, 5}, {1, 4}}));
        EXPECT_EQ(wholeOf(*image), CRect(0, 0, 2, 3));
        EXPECT_TRUE(image->rotate90(nullptr, ImageRotationOrientation::Clockwise));
        EXPECT_EQ(pixelsOf(image), numbers);
        EXPECT_EQ(image->getBitsPerPixel(), bits);
    }
}

TEST_F(RasterPixels, MakesNewImages) {
    const auto image = bitmapImage({{0x008080, 0x40000010}, {0x008080, 0x40000030}});
    // Keeping the proportions leaves one pixel in the middle, the average of all four: alpha 0x80
    // / 4 = 0x20, green 0x100 / 4 = 0x40, blue 0x140 / 4 = 0x50. The sides are filled with 0.
    EXPECT_EQ(pixelsOf(image->resize(3, 1, /*keepAspect=*/true)), (Pixels{{0, 0x20004050, 0}}));
    // The colour 0x008080 marks transparent pixels: it turns white in the mask and is replaced by
    // the given colour in the next call.
    EXPECT_EQ(pixelsOf(image->createMaskImage())[0], (std::vector{white, 0U}));
    EXPECT_EQ(pixelsOf(image->createTransparentImage(RGB(1, 2, 3), black))[0],
              (std::vector{0x010203U, 0xFF000010U}));
    // Subtracting 0x10 from the alpha 0x40 gives 0x30, inverted 0xCF. Below, 0x40 less 0x50 stops
    // at 0 instead of wrapping round.
    EXPECT_EQ(pixelsOf(image->createTransparentImage2(/*invert=*/true, /*clearTransparent=*/true, 0x10))[0],
              (std::vector{0U, 0xCF000010U}));
    EXPECT_EQ(pixelsOf(image->createTransparentImage2(/*invert=*/false, /*clearTransparent=*/false, 0x50))[0],
              (std::vector{0x008080U, 0x10U}));
    EXPECT_TRUE(image->convertToGrayScale());
    // 0.587 and 0.114 of 128 add up to 89.7, cut to 0x59. Alpha stays, and the conversion comes
    // last because it changes the image itself.
    EXPECT_EQ(pixelsOf(image)[0], (std::vector{0x595959U, 0x40010101U}));
}

} // namespace
