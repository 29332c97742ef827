/*
 * Creates and describes bitmaps, and lays a Surface over pixels in memory. Both create() and
 * surfaceOver() accept a header through isSupported(), so the later size and row arithmetic relies
 * on its limits. create() allocates the pixels, takes the geometry from surfaceOver(), replaces
 * the borrowed palette with its own and registers the object under its address, which is the
 * handle. The GDI-style functions at the end turn their arguments into these calls.
 */
#include "Platform/Graphics/Bitmap.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

namespace platform {

namespace {

// INT_MIN is refused because its absolute value does not fit an int. The width is tested before
// the stride is computed from it, and the stride must fit the LONG in BITMAP.
bool isSupported(const BITMAPINFOHEADER& header) {
    constexpr int depths[] = {1, 4, 8, 16, 24, 32};
    return header.biCompression == BI_RGB && std::ranges::count(depths, header.biBitCount) &&
           header.biWidth > 0 && header.biHeight != 0 && header.biHeight != INT_MIN &&
           bitmapStride(header.biWidth, header.biBitCount) <= INT_MAX;
}

} // namespace

BITMAPINFO bitmapInfo(int width, int height, int bitCount) {
    BITMAPINFO info{};
    info.bmiHeader.biSize = sizeof info.bmiHeader;
    info.bmiHeader.biWidth = width;
    info.bmiHeader.biHeight = height;
    info.bmiHeader.biPlanes = 1;
    // Clamped because a plain conversion to WORD would turn 65537 into 1, a valid depth; 65535 is
    // refused later.
    info.bmiHeader.biBitCount = WORD(std::clamp(bitCount, 0, 0xFFFF));
    return info;
}

std::optional<Surface> surfaceOver(const void* bits, const BITMAPINFO& info) {
    const BITMAPINFOHEADER& header = info.bmiHeader;
    if (!bits || !isSupported(header)) return std::nullopt;
    // 8 bits can name 256 colors, 1 bit 2; deeper pixels hold their color and have no palette.
    const std::size_t indices = header.biBitCount <= 8 ? 1U << header.biBitCount : 0;
    Surface surface{.top = static_cast<std::byte*>(const_cast<void*>(bits)),
                    .pitch = bitmapStride(header.biWidth, header.biBitCount),
                    .width = header.biWidth,
                    .height = std::abs(header.biHeight),
                    .bitCount = header.biBitCount,
                    .palette = {info.bmiColors, header.biClrUsed
                                                    ? std::min<std::size_t>(header.biClrUsed, indices)
                                                    : indices}};
    // The last row in memory is the top one here. With 3 rows of 8 bytes, top moves to offset 16
    // and the pitch becomes -8. The row is looked up while the pitch is still positive.
    if (header.biHeight > 0) {
        surface.top = surface.row(surface.height - 1);
        surface.pitch = -surface.pitch;
    }
    return surface;
}

Bitmap* Bitmap::create(const BITMAPINFO& info, BitmapKind kind) {
    const BITMAPINFOHEADER& header = info.bmiHeader;
    if (!isSupported(header)) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    // The header counts the bytes of a bitmap in 32 bits.
    const std::int64_t bytes = bitmapStride(header.biWidth, header.biBitCount) * std::abs(header.biHeight);
    const auto bitmap = std::make_shared<Bitmap>();
    // A size beyond the limit leaves the pointer null and fails below like a refused allocation.
    if (bytes <= UINT32_MAX) bitmap->m_bits.reset(std::calloc(std::size_t(bytes), 1));
    if (!bitmap->m_bits) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    bitmap->m_kind = kind;
    // The optional has a value here, since the format was tested and the bits are not null.
    Surface& surface = bitmap->m_surface = *surfaceOver(bitmap->m_bits.get(), info);
    std::vector<std::uint32_t>& palette = bitmap->m_palette;
    palette.assign(surface.palette.begin(), surface.palette.end());
    // Spreads the grays evenly: with 16 entries, entry 1 is 255 / 15 = 17, or 0x111111, and the
    // last is 0xFFFFFF. An empty palette passes the test but skips the loop.
    if (std::ranges::count(palette, 0U) == std::ssize(palette))
        for (std::size_t i = 1; i < palette.size(); ++i)
            palette[i] = std::uint32_t(i * 255 / (palette.size() - 1)) * 0x010101;
    // Until here the surface refers to the caller's `info`, which the bitmap may outlive.
    surface.palette = palette;
    surface.hasSixBitGreen = kind == BitmapKind::Device;
    // The local share ends on return, so the handle depends on the share passed here.
    registerGdiObject(bitmap);
    return bitmap.get();
}

BITMAP Bitmap::describe() const {
    return {.bmType = 0,
            .bmWidth = m_surface.width,
            .bmHeight = m_surface.height,
            .bmWidthBytes = LONG(std::abs(m_surface.pitch)),
            .bmPlanes = 1,
            .bmBitsPixel = WORD(m_surface.bitCount),
            .bmBits = m_kind == BitmapKind::DibSection ? m_bits.get() : nullptr};
}

// Overwrites the entries in place. The surface refers to this vector, so it sees the new colors,
// and a resize could leave it dangling.
void Bitmap::setPalette(std::span<const std::uint32_t> palette) {
    std::copy_n(palette.begin(), std::min(palette.size(), m_palette.size()), m_palette.begin());
}

std::shared_ptr<Bitmap> findBitmap(const GdiObject* handle) {
    // The cast gives null for a handle of another kind of object.
    return std::dynamic_pointer_cast<Bitmap>(findGdiObject(handle));
}

} // namespace platform

using platform::Bitmap;
using platform::BitmapKind;

HBITMAP CreateDIBSection(platform::DeviceContext*, const BITMAPINFO* info, UINT, void** bits, HANDLE, DWORD) {
    const HBITMAP bitmap = info ? Bitmap::create(*info, BitmapKind::DibSection) : nullptr;
    // The output is set on failure too, to null.
    if (bits) *bits = bitmap ? bitmap->describe().bmBits : nullptr;
    return bitmap;
}

HBITMAP CreateBitmap(int width, int height, UINT planes, UINT bitCount) {
    // A negative height would mean a top-down bitmap; as 0 it is refused by create().
    return Bitmap::create(platform::bitmapInfo(width, std::max(height, 0), int(planes * bitCount)),
                          BitmapKind::Device);
}

int GetObjectW(HGDIOBJ handle, int size, BITMAP* record) {
    const auto bitmap = platform::findBitmap(handle);
    if (!bitmap || !record || size < int(sizeof *record)) return 0;
    *record = bitmap->describe();
    return sizeof *record;
}
