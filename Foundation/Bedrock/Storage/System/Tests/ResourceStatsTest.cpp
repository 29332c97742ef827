/*
 * Creates two bitmaps and one window and checks both ways of reporting them. The exact numbers
 * hold only while the process has no other such objects.
 */
#include "Bedrock/Storage/System/ResourceStats.h"

#include "Platform/Graphics/Bitmap.h"
#include "Platform/Threads/Messages.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"

TEST(ResourceStats, CountGraphicsObjectsAndWindows) {
    const CBitmap first(CreateBitmap(1, 1, 1, 32)), second(CreateBitmap(1, 1, 1, 32));
    platform::createWindow([](HWND, UINT, WPARAM, LPARAM) { return LRESULT(0); });
    const CommentRecorder journal;
    EXPECT_EQ(SysUtil::fyiGUIResourceStats(), Err::Success);
    // 10,000 - 2 leaves 9998 available.
    EXPECT_EQ(journal.comments,
              std::vector<AString>{u"GUI Resource Usage GDI: Avail 9998, Used 2, User: Used 1"});
    double gdi = 0;
    EXPECT_EQ(SysUtil::getGDIAndUserObjectUsagesOverCapacity(&gdi, nullptr), Err::Success);
    // 2 / 10,000; the null output is skipped.
    EXPECT_DOUBLE_EQ(gdi, 0.0002);
}
