// The loaders of ResourceSelector for bitmaps.
#include "Bedrock/Options/Switches/ManageDPISettings.h"
#include "Bedrock/Storage/Resources/PreviewUtil.h"
#include "Bedrock/Storage/Resources/ResourceSelector.h"
#include "Platform/Graphics/DeviceContext.h"

namespace {

// Loads bitmap resources, scaled for the display or just to report their size and depth.
// ResourceSelector turns the id into a module and a number for LoadImageW. The two public loaders
// share loadScaled() and differ in the stretch function they pass: one averages colors, the other
// keeps the key color exact.
HBITMAP loadUnscaled(const ResourceId& id, UINT flags = 0) {
    const ResourceSelector selector(id);
    // Sizes of 0 without LR_DEFAULTSIZE keep the size of the resource.
    return LoadImageW(selector.findResource(RT_BITMAP), WORD(selector.getRawId()), IMAGE_BITMAP, 0, 0, flags);
}

// `stretch` returns a new bitmap of that size, or null; the unscaled one is then better than none.
bool loadScaled(const ResourceId& id, CBitmap* target, HBITMAP (*stretch)(HBITMAP source, const SIZE& size)) {
    CBitmap bitmap(loadUnscaled(id));
    BITMAP record;
    // GetBitmap() also fails when nothing was loaded, so the target is left alone in that case.
    if (!target || !bitmap.GetBitmap(&record)) return false;
    // Fractions are dropped: at 150 percent a 33x17 bitmap becomes 49x25.
    const Int64 percent = manageDPISettings().getScaleFactor();
    if (percent != 100)
        bitmap.Attach(stretch(bitmap.GetSafeHandle(),
                              {LONG(record.bmWidth * percent / 100), LONG(record.bmHeight * percent / 100)}));
    return target->Attach(bitmap.Detach());
}

// Averaging needs colors that a palette may lack, hence 24 bits for any source. Sides rounded by
// loadScaled() stay within the tolerance of fitInto(), so no border appears: for 33x17 to 49x25
// the difference is 49*17 - 25*33 = 8, below 33.
HBITMAP stretchSmoothly(HBITMAP source, const SIZE& size) {
    return PreviewUtil::resizeBitmap(source, size.cx, size.cy, 24, /*keepAspect=*/true);
}

// No pixel gets a color between the key and its neighbors.
HBITMAP stretchAroundKey(HBITMAP source, const SIZE& size) {
    const BITMAP record = source->describe();
    const HBITMAP target = CreateBitmap(size.cx, size.cy, record.bmPlanes, record.bmBitsPixel);
    if (!target) return nullptr;
    const platform::BitmapDC from(source), to(target);
    // The top left pixel defines the transparent color.
    const COLORREF key = GetPixel(from.m_hDC, 0, 0);
    // TransparentBlt skips pixels of the key color, so the target must hold that color beforehand.
    to.FillSolidRect({0, 0, size.cx, size.cy}, key);
    TransparentBlt(to.m_hDC, 0, 0, size.cx, size.cy, from.m_hDC, 0, 0, record.bmWidth, record.bmHeight, key);
    return target;
}

void report(const CBitmap& bitmap, LONG* width, LONG* height, int* bitsPerPixel) {
    // Zeroed, so that a bitmap that could not be loaded is reported as 0 by 0 with 0 bits.
    BITMAP record{};
    bitmap.GetBitmap(&record);
    if (width) *width = record.bmWidth;
    if (height) *height = record.bmHeight;
    if (bitsPerPixel) *bitsPerPixel = record.bmBitsPixel;
}

} // namespace

bool ResourceSelector::loadBitmap(const ResourceId& id, CBitmap* bitmap) {
    return loadScaled(id, bitmap, stretchSmoothly);
}

bool ResourceSelector::loadTransparentBitmap(const ResourceId& id, CBitmap* bitmap) {
    return loadScaled(id, bitmap, stretchAroundKey);
}

void ResourceSelector::getOriginalBitmapInfo(const ResourceId& id, LONG* width, LONG* height,
                                             int* bitsPerPixel) {
    report(CBitmap(loadUnscaled(id)), width, height, bitsPerPixel);
}

// As a DIB section the bitmap keeps the depth of the resource; without the flag LoadImageW makes
// one that is compatible with the display.
void ResourceSelector::getOriginalImageInfo(const ResourceId& id, LONG* width, LONG* height,
                                            int* bitsPerPixel) {
    report(CBitmap(loadUnscaled(id, LR_CREATEDIBSECTION)), width, height, bitsPerPixel);
}
