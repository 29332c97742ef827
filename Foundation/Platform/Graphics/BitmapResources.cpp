// Bitmaps from the resources of a module. These do not need the imaging library, which starts later.
//
// A BMP file, little-endian.  offset size
//                                  0    2   "BM"
//                                 10    4   where the pixels begin
//                                 14   40   a BITMAPINFOHEADER, which later versions continue
//                                 54   12   with BI_BITFIELDS: the masks of red, green and blue
//                 14 + header's size        the palette, 4 bytes an entry
//
// With BI_RLE8 and BI_RLE4 the pixels are codes of two bytes, from the bottom row upwards. Skipped pixels are
// 0.
//     n > 0, value   n pixels of the value; at 4 bits, its halves in turn
//     0, 0           end of the row
//     0, 1           end of the picture
//     0, 2           two more bytes say how far to skip to the right and upwards
//     0, n > 2       n pixels follow, padded to an even number of bytes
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

enum Escape : BYTE { EndOfRow, EndOfPicture, Skip };

// Expands the codes into a zeroed surface; pixels beyond its edges are dropped. Returns false if they are cut
// off.
bool expandRuns(std::span<const BYTE> codes, const Surface& target) {
    const int perByte = 8 / target.bitCount;
    std::int64_t x = 0;
    int y = target.height - 1;
    const auto put = [&](BYTE source, int index) {
        const auto shiftOf = [&](std::int64_t pixel) { return perByte == 2 && pixel % 2 == 0 ? 4 : 0; };
        const int value = source >> shiftOf(index) & ((1 << target.bitCount) - 1);
        if (x < target.width) target.row(y)[x / perByte] |= std::byte(value << shiftOf(x));
        ++x;
    };
    while (y >= 0 && codes.size() >= 2) {
        const BYTE count = codes[0], value = codes[1];
        codes = codes.subspan(2);
        if (count > 0) {
            for (int i = 0; i < count; ++i) put(value, i);
        } else if (value == EndOfPicture) {
            return true;
        } else if (value == EndOfRow) {
            x = 0;
            --y;
        } else {
            const std::size_t operands = value == Skip ? 2 : (value * target.bitCount + 15) / 16 * 2;
            if (codes.size() < operands) return false;
            if (value == Skip) {
                x += codes[0];
                y -= codes[1];
            } else {
                for (int i = 0; i < value; ++i) put(codes[i / perByte], i);
            }
            codes = codes.subspan(operands);
        }
    }
    return y < 0 || (y == 0 && x >= target.width);
}

// Leaves `info` as that of the plain pixels, which `expanded` holds.
std::optional<Surface> expandedSurface(std::span<const BYTE> codes, BITMAPINFO& info,
                                       std::vector<std::byte>& expanded) {
    // A few codes can stand for a picture of any size, so the resource's size is no limit.
    constexpr std::int64_t mostBytes = 64 * 1024 * 1024;
    BITMAPINFOHEADER& header = info.bmiHeader;
    if (header.biBitCount != (header.biCompression == BI_RLE8 ? 8 : 4) || header.biWidth < 1 ||
        header.biHeight < 1)
        return std::nullopt;
    const std::int64_t bytes = bitmapStride(header.biWidth, header.biBitCount) * header.biHeight;
    if (bytes > mostBytes) return std::nullopt;
    expanded.resize(std::size_t(bytes));
    header.biCompression = BI_RGB;
    const std::optional<Surface> surface = surfaceOver(expanded.data(), info);
    return surface && expandRuns(codes, *surface) ? surface : std::nullopt;
}

std::optional<Surface> plainSurface(std::span<const BYTE> pixels, const BITMAPINFO& info) {
    const std::optional<Surface> surface = surfaceOver(pixels.data(), info);
    return surface && std::size_t(std::abs(surface->pitch) * surface->height) <= pixels.size() ? surface
                                                                                               : std::nullopt;
}

// The surface borrows its palette from `info`, and its pixels from the file or from `expanded`.
std::optional<Surface> parse(const Resource& file, BITMAPINFO& info, std::vector<std::byte>& expanded) {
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
    const std::span pixels(static_cast<const BYTE*>(file.data) + pixelOffset, file.size - pixelOffset);
    const bool hasRuns = header.biCompression == BI_RLE8 || header.biCompression == BI_RLE4;
    std::optional<Surface> surface =
        hasRuns ? expandedSurface(pixels, info, expanded) : plainSurface(pixels, info);
    if (!surface) return std::nullopt;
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
    std::vector<std::byte> expanded;
    const std::optional<Surface> source = parse(*file, stored, expanded);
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
