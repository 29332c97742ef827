/*
 * Carries out GDI drawing on bitmaps in memory. A drawing call checks its arguments, maps logical
 * positions to pixels with the transforms of the contexts involved, describes the source and the
 * way pixels combine in a Transfer, and hands that to the target's virtual fill or draw. Those
 * write to the bitmap in the context's state, unless it is the shared stock bitmap that a new
 * context starts with. The bitmap, transform and stretch mode therefore have to be set before the
 * drawing that depends on them.
 */
#include "Platform/Graphics/DeviceContext.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Graphics/Transfer.h"

#include <algorithm>
#include <cmath>

namespace {

using namespace platform;

std::shared_ptr<Bitmap> onePixel(int bitCount) {
    // The handle ends with this scope, but the share that is returned keeps the bitmap alive. A
    // failed creation leaves a null handle, which the lookup below turns into an exception.
    const CBitmap handle(CreateBitmap(1, 1, 1, UINT(bitCount)));
    const auto bitmap = findBitmap(handle.m_hObject);
    if (!bitmap) throw std::bad_alloc();
    return bitmap;
}

// Contexts share this one bitmap, so fill and draw compare against it and skip it. It is
// registered again as a stock object, which lets SelectObject return it as a valid handle and
// DeleteObject leave it alone.
const std::shared_ptr<Bitmap>& stockBitmap() {
    struct Stock {
        Stock() { registerGdiObject(bitmap, GdiLifetime::Stock); }
        const std::shared_ptr<Bitmap> bitmap = onePixel(1);
    };
    static NeverDestroyed<Stock> s_stock;
    return s_stock->bitmap;
}

// The false also serves as the 0 of the callers that return an int, so they can fail in one
// statement.
bool refuse() {
    SetLastError(ERROR_INVALID_PARAMETER);
    return false;
}

// Far enough out, and the distance between two such positions still fits an int.
int toPixel(double logical, float scale, float shift) {
    constexpr double limit = (1 << 30) - 1;
    return int(std::clamp(std::floor(logical * scale + shift + 0.5), -limit, limit));
}

// Both edges are rounded and the length is their difference, so neighbours in logical units meet
// without a gap or an overlap. At a scale of 1.5, x = 1 with width 1 covers pixel 2 (length 1),
// and x = 2 with width 1 starts at 3 with length 2. A length may be 0 or negative. The parameters
// are doubles so that x + width cannot overflow an int.
Area areaOf(HDC dc, double x, double y, double width, double height) {
    const XFORM& map = dc->state.transform;
    const int left = toPixel(x, map.eM11, map.eDx);
    const int top = toPixel(y, map.eM22, map.eDy);
    return {{left, toPixel(x + width, map.eM11, map.eDx) - left},
            {top, toPixel(y + height, map.eM22, map.eDy) - top}};
}

// The source area goes through the source's own transform, not the target's. The surface borrows
// the bitmap's pixels, so the result must be used while that bitmap is still held.
Transfer transferFrom(HDC source, int x, int y, int width, int height) {
    return {.source = source->state.bitmap->surface(), .from = areaOf(source, x, y, width, height)};
}

// The results for the four combinations of a source and a target bit are repeated for a set brush bit.
unsigned resultsOf(DWORD operation) { return operation >> 16 & 15; }
// A brush has no influence if both halves of the table agree: 0xCC for SRCCOPY does, 0xF0 does
// not.
bool usesBrush(DWORD operation) { return (operation >> 20 & 15) != resultsOf(operation); }
// The upper two results are for a set source bit, the lower two for a clear one. DSTINVERT has
// 0101, so both pairs are 01 and the source does not matter; SRCCOPY has 1100 and needs it.
bool usesSource(DWORD operation) { return resultsOf(operation) >> 2 != (resultsOf(operation) & 3); }

bool drawWith(DWORD operation, HDC target, const Area& area, Transfer transfer) {
    if (usesBrush(operation)) return refuse();
    // This is why the parameter is a copy: the mode belongs to the target, and callers build the
    // transfer without it.
    transfer.averages = target->state.stretchMode == HALFTONE;
    if (operation != SRCCOPY)
        transfer.combine = [results = resultsOf(operation)](std::uint32_t from, std::uint32_t to) {
            // Each set result adds the bits where its combination occurs. SRCINVERT has 0110,
            // which leaves ~from & to and from & ~to: an exclusive or.
            return (results & 1 ? ~from & ~to : 0) | (results & 2 ? ~from & to : 0) |
                   (results & 4 ? from & ~to : 0) | (results & 8 ? from & to : 0);
        };
    target->draw(area, transfer);
    return true;
}

// Colors of a source with alpha are already multiplied by it, so they are scaled by the constant
// opacity alone, while the target is scaled by what the cover leaves. With opacity 255, a source
// byte of 128 under alpha 128 over 255 gives 128 + 127 = 255.
std::uint32_t blended(std::uint32_t from, std::uint32_t to, const BLENDFUNCTION& function) {
    const auto scaled = [](std::uint32_t value, std::uint32_t factor) {
        return (value * factor + 127) / 255;
    };
    const std::uint32_t opacity = function.SourceConstantAlpha;
    const std::uint32_t cover = function.AlphaFormat & AC_SRC_ALPHA ? scaled(from >> 24, opacity) : opacity;
    std::uint32_t result = 0;
    for (const int shift : {0, 8, 16, 24})
        result |=
            std::min(scaled(from >> shift & 255, opacity) + scaled(to >> shift & 255, 255 - cover), 255U)
            << shift;
    return result;
}

} // namespace

namespace platform {

// From here on the bitmap is never null, because SelectObject replaces it only with one that it
// found; the drawing code relies on that.
DeviceContext::DeviceContext() { state.bitmap = stockBitmap(); }

int DeviceContext::save() {
    m_saved.push_back(state);
    return int(m_saved.size());
}

bool DeviceContext::restore(int number) {
    // With three saved states, 2 and -2 both mean index 1. A 0 becomes -1 and is refused below,
    // like a negative number that counts back too far.
    const std::ptrdiff_t index = number < 0 ? std::ssize(m_saved) + number : number - 1;
    if (index < 0 || index >= std::ssize(m_saved)) return false;
    state = m_saved[std::size_t(index)];
    // The restored state goes too, after it was copied, so the next save returns the same number
    // again.
    m_saved.resize(std::size_t(index));
    return true;
}

void DeviceContext::fill(const CRect& area, std::uint32_t pixel) {
    const Surface& surface = state.bitmap->surface();
    // Surface::write does not check its position, so the area has to be clipped first. The width
    // is also positive only after the test for an empty rectangle, before it becomes the size of
    // the vector.
    const CRect inside(std::max(area.left, 0), std::max(area.top, 0), std::min(area.right, surface.width),
                       std::min(area.bottom, surface.height));
    if (inside.IsRectEmpty() || state.bitmap == stockBitmap()) return;
    const std::vector<std::uint32_t> pixels(std::size_t(inside.Width()), pixel);
    for (int y = inside.top; y < inside.bottom; ++y) surface.write(inside.left, y, pixels);
}

void DeviceContext::draw(const Area& area, const Transfer& transfer) {
    if (state.bitmap != stockBitmap()) transferPixels(state.bitmap->surface(), area, transfer);
}

} // namespace platform

HDC CreateCompatibleDC(HDC) { return new DeviceContext; }

HDC GetDC(HWND) {
    // Held by a unique_ptr until the end, because onePixel may throw.
    auto screen = std::make_unique<DeviceContext>();
    screen->state.bitmap = onePixel(32);
    return screen.release();
}

BOOL DeleteDC(HDC dc) {
    if (!dc) return refuse();
    delete dc;
    return true;
}

int ReleaseDC(HWND, HDC dc) { return DeleteDC(dc); }

int SaveDC(HDC dc) { return dc ? dc->save() : 0; }

BOOL RestoreDC(HDC dc, int state) { return dc && dc->restore(state); }

HGDIOBJ SelectObject(HDC dc, HGDIOBJ handle) {
    const std::shared_ptr<GdiObject> object = findGdiObject(handle);
    if (!dc || !object) {
        SetLastError(ERROR_INVALID_HANDLE);
        return nullptr;
    }
    // The type of the object decides which slot it goes to; whatever is not a bitmap replaces the
    // font.
    const auto bitmap = std::dynamic_pointer_cast<Bitmap>(object);
    const std::shared_ptr<GdiObject> previous =
        bitmap ? std::exchange(dc->state.bitmap, bitmap) : std::exchange(dc->state.font, object);
    // The old object may have outlived its handle inside the context. Looking it up again returns
    // null then, instead of an address that dies with `previous`.
    return findGdiObject(previous.get()).get();
}

int SetStretchBltMode(HDC dc, int mode) {
    // Valid modes start at 1, so the 0 of a refusal cannot be taken for a previous mode.
    if (!dc || mode < BLACKONWHITE || mode > HALFTONE) return refuse();
    return std::exchange(dc->state.stretchMode, mode);
}

BOOL SetWorldTransform(HDC dc, const XFORM* transform) {
    if (!dc || !transform || transform->eM12 != 0 || transform->eM21 != 0) return refuse();
    // Refuses a scale of 0, a subnormal one, infinity and NaN. Negative scales pass, and mirror.
    if (!std::isnormal(transform->eM11) || !std::isnormal(transform->eM22)) return refuse();
    if (!std::isfinite(transform->eDx) || !std::isfinite(transform->eDy)) return refuse();
    dc->state.transform = *transform;
    return true;
}

BOOL GetWorldTransform(HDC dc, XFORM* transform) {
    if (!dc || !transform) return refuse();
    *transform = dc->state.transform;
    return true;
}

BOOL LPtoDP(HDC dc, POINT* points, int count) {
    if (!dc || !points) return refuse();
    // A negative count is treated as 0, since it would become a huge size.
    for (POINT& point : std::span(points, std::size_t(std::max(count, 0)))) {
        const auto [x, y] = areaOf(dc, point.x, point.y, 0, 0);
        point = {x.start, y.start};
    }
    return true;
}

COLORREF GetPixel(HDC dc, int x, int y) {
    if (!dc) return CLR_INVALID;
    const Surface& surface = dc->state.bitmap->surface();
    const auto [column, row] = areaOf(dc, x, y, 0, 0);
    if (column.start < 0 || column.start >= surface.width || row.start < 0 || row.start >= surface.height)
        return CLR_INVALID;
    std::uint32_t pixel = 0;
    surface.read(column.start, row.start, {&pixel, 1});
    // Without the alpha byte, no pixel can be mistaken for CLR_INVALID, not even white.
    return exchangeRedAndBlue(pixel & 0xFFFFFF);
}

COLORREF SetPixel(HDC dc, int x, int y, COLORREF color) {
    if (!dc) return CLR_INVALID;
    const auto [column, row] = areaOf(dc, x, y, 0, 0);
    dc->fill({column.start, row.start, column.start + 1, row.start + 1},
             exchangeRedAndBlue(color & 0xFFFFFF));
    // Reading back reports the color that the bitmap's format could store, and CLR_INVALID for a
    // position that fill clipped away.
    return GetPixel(dc, x, y);
}

BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD operation) {
    return StretchBlt(target, x, y, width, height, source, sourceX, sourceY, width, height, operation);
}

BOOL StretchBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                int sourceWidth, int sourceHeight, DWORD operation) {
    // BLACKNESS, DSTINVERT and WHITENESS work without a source context. The stock pixel then
    // stands in as the source, and its value has no effect on the result.
    if (!target || (!source && usesSource(operation))) return refuse();
    const Transfer transfer = usesSource(operation)
                                  ? transferFrom(source, sourceX, sourceY, sourceWidth, sourceHeight)
                                  : Transfer{.source = stockBitmap()->surface(), .from = {{0, 1}, {0, 1}}};
    return drawWith(operation, target, areaOf(target, x, y, width, height), transfer);
}

BOOL AlphaBlend(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                int sourceWidth, int sourceHeight, BLENDFUNCTION function) {
    if (!target || !source || std::min({width, height, sourceWidth, sourceHeight}) < 0) return refuse();
    Transfer transfer = transferFrom(source, sourceX, sourceY, sourceWidth, sourceHeight);
    // Below 32 bits alpha reads as 0, so the target would keep its full weight and the source
    // would be added on top.
    if (function.AlphaFormat & AC_SRC_ALPHA && transfer.source.bitCount != 32) return refuse();
    transfer.combine = [function](std::uint32_t from, std::uint32_t to) {
        return blended(from, to, function);
    };
    target->draw(areaOf(target, x, y, width, height), transfer);
    return true;
}

BOOL TransparentBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
                    int sourceWidth, int sourceHeight, COLORREF transparent) {
    if (!target || !source || std::min({width, height, sourceWidth, sourceHeight}) < 0) return refuse();
    Transfer transfer = transferFrom(source, sourceX, sourceY, sourceWidth, sourceHeight);
    transfer.combine = [key = exchangeRedAndBlue(transparent)](std::uint32_t from, std::uint32_t to) {
        // The mask leaves alpha out of the comparison, so a pixel of the key color is skipped
        // whatever its fourth byte holds.
        return (from ^ key) & 0xFFFFFF ? from : to;
    };
    target->draw(areaOf(target, x, y, width, height), transfer);
    return true;
}

int StretchDIBits(HDC target, int x, int y, int width, int height, int sourceX, int sourceY, int sourceWidth,
                  int sourceHeight, const void* bits, const BITMAPINFO* info, UINT, DWORD operation) {
    const std::optional<Surface> source = info ? surfaceOver(bits, *info) : std::nullopt;
    if (!target || !source) return refuse();
    const bool isBottomUp = source->pitch < 0;
    const int lastBefore = sourceHeight < 0 ? 1 : 0; // a backward extent includes the row at its position
    // A Surface counts rows from the top, but memory starts at the bottom here. Of 10 rows,
    // sourceY 2 and height 3 mean picture rows 5 to 7, so top is 10 - 2 - 3 = 5. With height -3
    // the memory rows are 2, 1, 0, and top is 10 - 2 + 3 - 2 = 9, running back to 7.
    const auto top =
        isBottomUp ? int(std::int64_t(source->height) - sourceY - sourceHeight - 2 * lastBefore) : sourceY;
    const Transfer transfer{.source = *source, .from = {{sourceX, sourceWidth}, {top, sourceHeight}}};
    return drawWith(operation, target, areaOf(target, x, y, width, height), transfer) ? sourceHeight : 0;
}

BOOL CDC::CreateCompatibleDC(const CDC*) {
    // A context that this object made earlier is destroyed here, along with its state; a borrowed
    // one is merely forgotten.
    m_owned = std::make_unique<DeviceContext>();
    m_hDC = m_owned.get();
    return true;
}

void CDC::FillSolidRect(const CRect& rectangle, COLORREF color) const {
    if (!m_hDC) return;
    const auto [x, y] = areaOf(m_hDC, rectangle.left, rectangle.top, double(rectangle.right) - rectangle.left,
                               double(rectangle.bottom) - rectangle.top);
    // fill needs ordered sides, but a mirrored rectangle or a negative scale gives negative
    // lengths. Left 20 and right 10 give start 20 and length -10, which fills columns 10 to 19.
    const CRect area(x.start + std::min(x.length, 0), y.start + std::min(y.length, 0),
                     x.start + std::max(x.length, 0), y.start + std::max(y.length, 0));
    m_hDC->fill(area, exchangeRedAndBlue(color & 0xFFFFFF));
}
