// Pixels in memory in one of the formats of a bitmap, read and written as 32-bit words.
#pragma once

#include "Platform/Base/Types.h"

#include <span>

// 0x00BBGGRR.
using COLORREF = DWORD;
constexpr COLORREF RGB(BYTE red, BYTE green, BYTE blue) { return COLORREF(red | green << 8 | blue << 16); }

namespace platform {

// A pixel word is 0xAARRGGBB: blue, green, red and alpha in memory. This turns a COLORREF into one, and back.
constexpr std::uint32_t exchangeRedAndBlue(std::uint32_t color) {
    return (color & 0xFF00FF00) | (color >> 16 & 0xFF) | (color & 0xFF) << 16;
}

// The bytes of a row, padded to a multiple of 4.
constexpr std::int64_t bitmapStride(std::int64_t width, int bitCount) {
    return (width * bitCount + 31) / 32 * 4;
}

// Borrows the pixels and the palette. Rows are counted from the top of the picture.
struct Surface {
    std::byte* top = nullptr;
    std::ptrdiff_t pitch = 0; // from a row to the one below it; negative in a bottom-up bitmap
    int width = 0;
    int height = 0;
    int bitCount = 0;                       // 1, 4, 8, 16, 24 or 32
    std::span<const std::uint32_t> palette; // up to 8 bits; an index beyond it is black
    bool hasSixBitGreen = false;            // of 16 bits; otherwise each color has 5

    std::byte* row(int y) const { return top + y * pitch; }

    // The pixels must lie inside. Below 32 bits alpha reads as 0, and a color becomes the nearest one that
    // the format has.
    void read(int x, int y, std::span<std::uint32_t> pixels) const;
    void write(int x, int y, std::span<const std::uint32_t> pixels) const;
};

} // namespace platform
