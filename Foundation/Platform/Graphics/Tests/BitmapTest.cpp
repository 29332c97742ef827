/*
 * Tests bitmaps from creation to deletion, their loading from resources, and the choice of an
 * encoding by file name. The resource table below supplies whole and cut-off bitmap files, and the
 * tests load them by number. Pixels are compared as words from the top row down, while the files
 * and the bitmaps made here store the bottom row first.
 */
#include "Platform/Graphics/CImage.h"
#include "Platform/Graphics/Tests/TestBitmaps.h"
#include "Platform/System/Resources.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>

namespace {

// A file of 5 x 3 pixels whose palette holds the blues 0 to 3.
template <class... Code> constexpr auto runLengthFile(BYTE bitCount, Code... codes) {
    // The two headers take 14 + 40 = 54 bytes and the four palette entries 16, so the codes start
    // at 70. The values are small enough for the low byte of each field; the other bytes stay 0.
    constexpr BYTE palette = 54, pixels = palette + 4 * 4;
    std::array<BYTE, pixels + sizeof...(codes)> file{'B', 'M'};
    file[10] = pixels;
    file[14] = sizeof(BITMAPINFOHEADER);
    file[18] = 5;
    file[22] = 3;
    file[28] = bitCount;
    file[30] = bitCount == 8 ? BI_RLE8 : BI_RLE4;
    file[46] = 4;
    // Entry n is the pixel word n, so the tests can compare pixels with indexes directly.
    for (BYTE blue = 0; blue < 4; ++blue) file[palette + 4 * blue] = blue;
    std::ranges::copy(std::array{BYTE(codes)...}, file.begin() + pixels);
    return file;
}

// Single pixels and a run beyond the edge, the row's end, a skip, one more run.
constexpr auto rle8File = runLengthFile(8, 0, 3, 1, 2, 3, 0, 9, 2, 0, 0, 0, 2, 1, 1, 2, 3, 0, 1);
// Here a byte holds two pixels: 0x12 0x30 are the single pixels 1, 2, 3 with half a byte unused,
// and the run of two from 0x31 alternates between 3 and 1. The 8-bit file needs a padding byte
// after its three single pixels.
constexpr auto rle4File = runLengthFile(4, 0, 3, 0x12, 0x30, 9, 0x22, 0, 0, 0, 2, 1, 1, 2, 0x31, 0, 1);

} // namespace

// Number 12 lacks the final code 0, 1 that ends the bitmap, and 13 stops after the second of its
// three single pixels.
extern "C" const Resource platformResources[] = {
    {RT_BITMAP, 1, checkerFile, sizeof checkerFile},
    {RT_BITMAP, 2, checkerFile, sizeof checkerFile - 1},
    {RT_BITMAP, 3, checkerFile, 20},
    {RT_BITMAP, 10, rle8File.data(), rle8File.size()},
    {RT_BITMAP, 11, rle4File.data(), rle4File.size()},
    {RT_BITMAP, 12, rle8File.data(), rle8File.size() - 2},
    {RT_BITMAP, 13, rle8File.data(), rle8File.size() - 14},
    {},
};

namespace {

TEST(Bitmap, StoresRowsBottomUpAndPaddedInEveryDepth) {
    const struct {
        int bitCount;
        std::vector<BYTE> topRow;
    } cases[] = {{1, {0xA0}},
                 {4, {0xF0, 0xF0}},
                 {8, {255, 0, 255}},
                 {16, {0xFF, 0x7F, 0, 0, 0xFF, 0x7F}},
                 {24, {255, 255, 255, 0, 0, 0, 255, 255, 255}}};
    // White, black, white over a black row. At 1 bit the top row is 101 and five unused bits, or
    // 0xA0; at 16 bits white is 0x7FFF, low byte first.
    const Pixels pixels = {{0xFFFFFF, 0, 0xFFFFFF}, {0, 0, 0}};
    for (const auto& [bitCount, topRow] : cases) {
        const CBitmap bitmap(newBitmap(pixels, bitCount));
        BITMAP record;
        ASSERT_TRUE(bitmap.GetBitmap(&record));
        EXPECT_EQ(record.bmWidthBytes, (topRow.size() + 3) / 4 * 4);
        // There are two rows and the bottom one comes first, so the top row starts one stride in.
        const BYTE* const top = static_cast<BYTE*>(record.bmBits) + record.bmWidthBytes;
        EXPECT_EQ(std::vector(top, top + topRow.size()), topRow) << bitCount;
        EXPECT_EQ(pixelsOf(bitmap.GetSafeHandle()), pixels);
    }
}

TEST(Bitmap, RefusesWhatItCannotHold) {
    EXPECT_FALSE(CreateBitmap(0, 1, 1, 32));
    EXPECT_FALSE(CreateBitmap(1, 1, 1, 7));
    // Four bytes for each of 10^10 pixels. The error is checked right after this call, because
    // another refusal could replace it.
    EXPECT_FALSE(CreateBitmap(100000, 100000, 1, 32));
    EXPECT_EQ(GetLastError(), ERROR_NOT_ENOUGH_MEMORY);
}

TEST(Bitmap, ADeletedHandleFailsButItsContextKeepsThePixels) {
    // Counts are compared with this one, so objects that exist elsewhere do not matter. The stock
    // bitmap that the context starts with is not counted.
    const int before = platform::liveGdiObjectCount();
    const HBITMAP bitmap = newBitmap({{7}});
    const platform::BitmapDC dc(bitmap);
    EXPECT_EQ(platform::liveGdiObjectCount(), before + 1);
    EXPECT_TRUE(DeleteObject(bitmap));
    EXPECT_FALSE(DeleteObject(bitmap));
    EXPECT_FALSE(SelectObject(dc.m_hDC, bitmap));
    EXPECT_EQ(GetPixel(dc.m_hDC, 0, 0), RGB(0, 0, 7));
    EXPECT_EQ(platform::liveGdiObjectCount(), before);
}

TEST(Bitmap, LoadsFromResources) {
    BITMAP record;
    const CBitmap device(LoadBitmapW(nullptr, 1));
    EXPECT_EQ(pixelsOf(device.GetSafeHandle()), checkerPixels);
    device.GetBitmap(&record);
    EXPECT_TRUE(record.bmBitsPixel == 32 && !record.bmBits);

    // Twice the width of the picture, so each pixel of the top row appears twice.
    const CBitmap section(LoadImageW(nullptr, 1, IMAGE_BITMAP, 4, 0, LR_CREATEDIBSECTION));
    EXPECT_EQ(pixelsOf(section.GetSafeHandle())[0],
              (std::vector<std::uint32_t>{0xFF0000, 0xFF0000, 0x8080, 0x8080}));
    section.GetBitmap(&record);
    EXPECT_TRUE(record.bmBitsPixel == 4 && record.bmBits);
    // Numbers 2 and 3 are cut off, and 4 is not in the table.
    for (const UINT cutOffOrMissing : {2, 3, 4}) EXPECT_FALSE(LoadBitmapW(nullptr, cutOffOrMissing));
}

TEST(Bitmap, LoadsRunLengthEncodedResources) {
    const CBitmap rle8(LoadBitmapW(nullptr, 10));
    ASSERT_TRUE(rle8.GetSafeHandle());
    // The run of nine is cut at the right edge, after two pixels. The skip moves one right and one
    // up from the start of the middle row, and what it passes over reads as entry 0.
    EXPECT_EQ(pixelsOf(rle8.GetSafeHandle()), (Pixels{{0, 3, 3, 0, 0}, {0, 0, 0, 0, 0}, {1, 2, 3, 2, 2}}));
    const CBitmap rle4(LoadImageW(nullptr, 11, IMAGE_BITMAP, 0, 0, LR_CREATEDIBSECTION));
    ASSERT_TRUE(rle4.GetSafeHandle());
    EXPECT_EQ(pixelsOf(rle4.GetSafeHandle()), (Pixels{{0, 3, 1, 0, 0}, {0, 0, 0, 0, 0}, {1, 2, 3, 2, 2}}));
    for (const UINT cutOff : {12, 13}) EXPECT_FALSE(LoadBitmapW(nullptr, cutOff));
}

TEST(CImage, FindsTheEncodingOfAFileName) {
    EXPECT_EQ(platform::encodingOfFileName(u"C:\\a.png\\Photo.JPEG"), platform::ImageEncoding::Jpeg);
    // The dot belongs to a directory, so the name has no extension.
    EXPECT_EQ(platform::encodingOfFileName(u"C:\\a.png\\Photo"), std::nullopt);
}

} // namespace
