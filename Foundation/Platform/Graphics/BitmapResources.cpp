// Bitmaps from the resources of a module. These do not need the imaging library, which starts later.
//
// A BMP file, little-endian.  offset size
//                                  0    2   "BM"
//                                 10    4   where the pixels begin
//                                 14   40   a BITMAPINFOHEADER, which later versions continue
//                                 54   12   with BI_BITFIELDS: the masks of red, green and blue
//                 14 + header's size        the palette, 4 bytes an entry
#include "Platform/Graphics/Bitmap.h"
#include "Platform/Graphics/Transfer.h"
#include "Platform/System/Resources.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

namespace {

using namespace platform;

constexpr std::size_t pixelOffsetField = 10;
constexpr std::size_t headerField = 14;
constexpr std::size_t masksField = 54;

using Masks = std::array<std::uint32_t, 3>;
constexpr Masks masks565 = {0xF800, 0x07E0, 0x001F};
constexpr Masks masks555 = {0x7C00, 0x03E0, 0x001F};
constexpr Masks masks888 = {0xFF0000, 0x00FF00, 0x0000FF};

bool readAt(const Resource& file, std::size_t offset, void* target, std::size_t bytes) {
    if (offset > file.size || bytes > file.size - offset) return false;
    std::memcpy(target, static_cast<const std::byte*>(file.data) + offset, bytes);
    return true;
}

// The surface borrows its palette from `info`.
std::optional<Surface> parse(const Resource& file, BITMAPINFO& info) {
    BITMAPINFOHEADER& header = info.bmiHeader;
    std::uint32_t pixelOffset = 0;
    if (!readAt(file, headerField, &header, sizeof header) || std::memcmp(file.data, "BM", 2) != 0)
        return std::nullopt;
    readAt(file, pixelOffsetField, &pixelOffset, sizeof pixelOffset);
    if (header.biSize < sizeof header || pixelOffset > file.size) return std::nullopt;

    Masks masks{};
    if (header.biCompression == BI_BITFIELDS && readAt(file, masksField, &masks, sizeof masks)) {
        const bool isUsual =
            header.biBitCount == 16 ? masks == masks555 || masks == masks565 : masks == masks888;
        if (isUsual) header.biCompression = BI_RGB;
    }
    std::optional<Surface> surface =
        surfaceOver(static_cast<const std::byte*>(file.data) + pixelOffset, info);
    if (!surface || std::size_t(std::abs(surface->pitch) * surface->height) > file.size - pixelOffset)
        return std::nullopt;
    if (!readAt(file, headerField + header.biSize, info.bmiColors, surface->palette.size_bytes()))
        return std::nullopt;
    surface->hasSixBitGreen = masks == masks565;
    return surface;
}

} // namespace

HBITMAP LoadBitmapW(HINSTANCE module, UINT id) { return LoadImageW(module, id, IMAGE_BITMAP, 0, 0, 0); }

HBITMAP LoadImageW(HINSTANCE module, UINT id, UINT type, int width, int height, UINT flags) {
    const Resource* const file = FindResourceW(module, id, RT_BITMAP);
    if (!file) return nullptr;
    BITMAPINFO stored{};
    const std::optional<Surface> source = parse(*file, stored);
    if (!source || type != IMAGE_BITMAP || height < 0) {
        SetLastError(ERROR_INVALID_DATA);
        return nullptr;
    }

    const bool isSection = flags & LR_CREATEDIBSECTION;
    BITMAPINFO info = isSection ? stored : bitmapInfo(0, 0, 32);
    info.bmiHeader.biWidth = width ? width : source->width;
    info.bmiHeader.biHeight = height ? height : source->height;
    const HBITMAP bitmap = Bitmap::create(info, isSection ? BitmapKind::DibSection : BitmapKind::Device);
    if (!bitmap) return nullptr;
    const Surface& target = bitmap->surface();
    transferPixels(target, {{0, target.width}, {0, target.height}},
                   {.source = *source, .from = {{0, source->width}, {0, source->height}}});
    return bitmap;
}
