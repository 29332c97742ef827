/*
 * Creates DIB sections and stretches bitmaps into them. resizeBitmap() reads the source's size and
 * depth, has createBitmap() make the target, lets fitInto() choose the area to fill, and copies
 * through two device contexts. Handles stay with an owner until the finished bitmap is detached
 * for the caller.
 */
#include "Bedrock/Storage/Resources/PreviewUtil.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Graphics/DeviceContext.h"

#include <algorithm>

Owner<CBitmap> PreviewUtil::createBitmap(int width, int height, int bitsPerPixel) {
    if (width < 1 || height < 1) {
        dbgWarn("Invalid size of bitmap.");
        return nullptr;
    }
    BITMAPINFO info = platform::bitmapInfo(width, height, bitsPerPixel);
    // The new bits are 0 and so select entry 0 of the color table.
    if (bitsPerPixel == 1) info.bmiColors[0] = 0xFFFFFF;
    auto bitmap = makeOwner<CBitmap>(CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, nullptr));
    if (!bitmap->m_hObject)
        dbgWarn(AString().format(u"Could not create a %dx%dx%d bitmap. Probably memory is low.", width,
                                 height, bitsPerPixel));
    return bitmap;
}

HBITMAP PreviewUtil::resizeBitmap(HBITMAP source, int width, int height, int bitsPerPixel, bool keepAspect) {
    if (width < 1 || height < 1) {
        dbgWarn("Invalid Arguments");
        return nullptr;
    }
    BITMAP record;
    if (!GetObjectW(source, sizeof record, &record)) {
        dbgWarn("Invalid bitmap to copy.");
        return nullptr;
    }
    // Both sides are at least 1 here, so the owner is not null; a failed creation shows as a null
    // handle.
    const Owner<CBitmap> target =
        createBitmap(width, height, bitsPerPixel ? bitsPerPixel : record.bmBitsPixel);
    const HBITMAP handle = target->GetSafeHandle();
    if (!handle) {
        dbgWarn("Couldn't create resulting image");
        return nullptr;
    }
    // Palette indexes keep their meaning only at the same depth.
    if (handle->surface().bitCount == record.bmBitsPixel) handle->setPalette(source->surface().palette);

    const platform::BitmapDC from(source), to(handle);
    const CRect area =
        keepAspect ? fitInto({record.bmWidth, record.bmHeight}, {width, height}) : CRect(0, 0, width, height);
    if (keepAspect) SetStretchBltMode(to.m_hDC, HALFTONE);
    StretchBlt(to.m_hDC, area.left, area.top, area.Width(), area.Height(), from.m_hDC, 0, 0, record.bmWidth,
               record.bmHeight, SRCCOPY);
    // Without Detach() the owner would delete the bitmap on return.
    return target->Detach();
}

CRect PreviewUtil::fitInto(const SIZE& picture, const SIZE& frame) {
    // Both sides of a frame that was scaled from the picture have been rounded.
    const Int64 difference = Int64(frame.cx) * picture.cy - Int64(frame.cy) * picture.cx;
    // A 100x50 picture scaled to a third gives a 33x17 frame: 33*50 - 17*100 is -50, which is
    // below 100, so the frame is filled. The division below would give a height of 16 and leave a
    // row empty.
    if (std::abs(difference) < std::max(picture.cx, picture.cy)) return {0, 0, frame.cx, frame.cy};
    // Each side is computed from the other side of the frame and cut to fit. A 200x100 picture in
    // a 50x50 frame gets width 100, cut to 50, and height 25, with top at 12. The picture's sides
    // are divisors and must not be 0, and the frame's must be at least 1 for clamp.
    const auto width = int(std::clamp<Int64>(Int64(frame.cy) * picture.cx / picture.cy, 1, frame.cx));
    const auto height = int(std::clamp<Int64>(Int64(frame.cx) * picture.cy / picture.cx, 1, frame.cy));
    const int left = (frame.cx - width) / 2;
    const int top = (frame.cy - height) / 2;
    return {left, top, left + width, top + height};
}
