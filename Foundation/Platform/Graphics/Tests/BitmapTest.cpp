#include "Platform/Graphics/CImage.h"
#include "Platform/Graphics/Tests/TestBitmaps.h"
#include "Platform/System/Resources.h"

#include <gtest/gtest.h>

extern "C" const Resource platformResources[] = {
    {RT_BITMAP, 1, checkerFile, sizeof checkerFile},
    {RT_BITMAP, 2, checkerFile, sizeof checkerFile - 1},
    {RT_BITMAP, 3, checkerFile, 20},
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
    const Pixels pixels = {{0xFFFFFF, 0, 0xFFFFFF}, {0, 0, 0}};
    for (const auto& [bitCount, topRow] : cases) {
        const CBitmap bitmap(newBitmap(pixels, bitCount));
        BITMAP record;
        ASSERT_TRUE(bitmap.GetBitmap(&record));
        EXPECT_EQ(record.bmWidthBytes, (topRow.size() + 3) / 4 * 4);
        const BYTE* const top = static_cast<BYTE*>(record.bmBits) + record.bmWidthBytes;
        EXPECT_EQ(std::vector(top, top + topRow.size()), topRow) << bitCount;
        EXPECT_EQ(pixelsOf(bitmap.GetSafeHandle()), pixels);
    }
}

TEST(Bitmap, RefusesWhatItCannotHold) {
    EXPECT_FALSE(CreateBitmap(0, 1, 1, 32));
    EXPECT_FALSE(CreateBitmap(1, 1, 1, 7));
    EXPECT_FALSE(CreateBitmap(100000, 100000, 1, 32));
    EXPECT_EQ(GetLastError(), ERROR_NOT_ENOUGH_MEMORY);
}

TEST(Bitmap, ADeletedHandleFailsButItsContextKeepsThePixels) {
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

    const CBitmap section(LoadImageW(nullptr, 1, IMAGE_BITMAP, 4, 0, LR_CREATEDIBSECTION));
    EXPECT_EQ(pixelsOf(section.GetSafeHandle())[0],
              (std::vector<std::uint32_t>{0xFF0000, 0xFF0000, 0x8080, 0x8080}));
    section.GetBitmap(&record);
    EXPECT_TRUE(record.bmBitsPixel == 4 && record.bmBits);
    for (const UINT cutOffOrMissing : {2, 3, 4}) EXPECT_FALSE(LoadBitmapW(nullptr, cutOffOrMissing));
}

TEST(CImage, FindsTheEncodingOfAFileName) {
    EXPECT_EQ(platform::encodingOfFileName(u"C:\\a.png\\Photo.JPEG"), platform::ImageEncoding::Jpeg);
    EXPECT_EQ(platform::encodingOfFileName(u"C:\\a.png\\Photo"), std::nullopt);
}

} // namespace
