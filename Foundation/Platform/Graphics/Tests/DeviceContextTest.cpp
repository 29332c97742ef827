#include "Platform/Graphics/Tests/TestBitmaps.h"

#include <gtest/gtest.h>

namespace {

TEST(DeviceContext, StretchesMirrorsAndClips) {
    const struct {
        const char* name;
        CRect target; // position and size
        CRect source;
        Pixels expected;
    } cases[] = {
        {"enlarged", {0, 0, 4, 2}, {0, 0, 2, 1}, {{1, 1, 2, 2}, {1, 1, 2, 2}}},
        {"upside down", {0, 0, 2, 2}, {0, 1, 2, -2}, {{3, 4, 9, 9}, {1, 2, 9, 9}}},
        {"mirrored", {3, 0, -2, 2}, {0, 0, 2, 2}, {{9, 9, 2, 1}, {9, 9, 4, 3}}},
        {"beyond the target", {-1, 1, 2, 2}, {0, 0, 2, 2}, {{9, 9, 9, 9}, {2, 9, 9, 9}}},
        {"beyond the source", {0, 0, 4, 2}, {-1, 1, 4, 2}, {{9, 3, 4, 9}, {9, 9, 9, 9}}},
        {"huge", {-1000000000, 0, 2000000000, 1}, {0, 0, 2, 1}, {{2, 2, 2, 2}, {9, 9, 9, 9}}},
    };
    const Canvas source({{1, 2}, {3, 4}});
    for (const auto& [name, to, from, expected] : cases) {
        const Canvas target(filled(4, 2, 9));
        StretchBlt(target.dc.m_hDC, to.left, to.top, to.right, to.bottom, source.dc.m_hDC, from.left,
                   from.top, from.right, from.bottom, SRCCOPY);
        EXPECT_EQ(target.pixels(), expected) << name;
    }
}

TEST(DeviceContext, ScrollsWithinOneBitmap) {
    const Canvas canvas({{1}, {2}, {3}});
    BitBlt(canvas.dc.m_hDC, 0, 1, 1, 2, canvas.dc.m_hDC, 0, 0, SRCCOPY);
    EXPECT_EQ(canvas.pixels(), (Pixels{{1}, {1}, {2}}));
}

TEST(DeviceContext, HalftoneAveragesAndTheStateComesBack) {
    const Canvas source({{0x10000000, 0x30000002}, {0x10000004, 0x30000006}});
    const Canvas target(filled(1, 1, 0));
    const HDC dc = target.dc.m_hDC;
    const int state = SaveDC(dc);
    SetStretchBltMode(dc, HALFTONE);
    StretchBlt(dc, 0, 0, 1, 1, source.dc.m_hDC, 0, 0, 2, 2, SRCCOPY);
    EXPECT_EQ(target.pixels()[0][0], 0x20000003);
    EXPECT_TRUE(RestoreDC(dc, state));
    EXPECT_FALSE(RestoreDC(dc, state));
    EXPECT_EQ(SetStretchBltMode(dc, HALFTONE), BLACKONWHITE);
}

TEST(DeviceContext, CombinesPixels) {
    const Canvas source(filled(1, 1, 0x8000400C));
    const auto after = [](auto draw) {
        const Canvas target(filled(1, 1, 0xFFC8000A));
        draw(target.dc.m_hDC);
        return target.pixels()[0][0];
    };
    const std::pair<DWORD, std::uint32_t> operations[] = {
        {SRCAND, 0x80000008}, {SRCPAINT, 0xFFC8400E}, {SRCINVERT, 0x7FC84006}, {DSTINVERT, 0x0037FFF5}};
    for (const auto& entry : operations)
        EXPECT_EQ(after([&](HDC dc) { BitBlt(dc, 0, 0, 1, 1, source.dc.m_hDC, 0, 0, entry.first); }),
                  entry.second);
    EXPECT_EQ(after([&](HDC dc) {
                  AlphaBlend(dc, 0, 0, 1, 1, source.dc.m_hDC, 0, 0, 1, 1,
                             {AC_SRC_OVER, 0, 255, AC_SRC_ALPHA});
              }),
              0xFF644011);
    EXPECT_EQ(after([&](HDC dc) {
                  TransparentBlt(dc, 0, 0, 1, 1, source.dc.m_hDC, 0, 0, 1, 1, RGB(0, 0x40, 0x0C));
              }),
              0xFFC8000A);
}

TEST(DeviceContext, DrawsInLogicalUnitsWhoseYAxisPointsUp) {
    const Canvas canvas(filled(4, 2, 9));
    const XFORM yUp{2, 0, 0, -1, 0, 0};
    ASSERT_TRUE(SetWorldTransform(canvas.dc.m_hDC, &yUp));
    canvas.dc.FillSolidRect({1, -1, 2, -2}, RGB(1, 2, 3));
    const std::uint32_t bottomUp[] = {7, 6, 5};
    const BITMAPINFO info = platform::bitmapInfo(1, 3, 32);
    EXPECT_EQ(
        StretchDIBits(canvas.dc.m_hDC, 0, 0, 1, -2, 0, 1, 1, 2, bottomUp, &info, DIB_RGB_COLORS, SRCCOPY), 2);
    EXPECT_EQ(canvas.pixels(), (Pixels{{5, 5, 9, 9}, {6, 6, 0x010203, 0x010203}}));
    const XFORM turned{0, 1, -1, 0, 0, 0};
    EXPECT_FALSE(SetWorldTransform(canvas.dc.m_hDC, &turned));
}

} // namespace
