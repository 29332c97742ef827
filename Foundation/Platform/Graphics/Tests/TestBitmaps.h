// Bitmaps of known pixels, and the pixels of a bitmap: pixel words, row by row from the top.
#pragma once

#include "Platform/Graphics/DeviceContext.h"

using Pixels = std::vector<std::vector<std::uint32_t>>;

inline void setPixels(HBITMAP bitmap, const Pixels& pixels) {
    for (std::size_t y = 0; y < pixels.size(); ++y) bitmap->surface().write(0, int(y), pixels[y]);
}

inline HBITMAP newBitmap(const Pixels& pixels, int bitCount = 32) {
    const BITMAPINFO info = platform::bitmapInfo(int(pixels[0].size()), int(pixels.size()), bitCount);
    const HBITMAP bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, nullptr);
    setPixels(bitmap, pixels);
    return bitmap;
}

inline Pixels filled(int width, int height, std::uint32_t pixel) {
    return Pixels(std::size_t(height), std::vector<std::uint32_t>(std::size_t(width), pixel));
}

inline Pixels pixelsOf(HBITMAP bitmap) {
    if (!bitmap) return {};
    const platform::Surface& surface = bitmap->surface();
    Pixels pixels = filled(surface.width, surface.height, 0);
    for (std::size_t y = 0; y < pixels.size(); ++y) surface.read(0, int(y), pixels[y]);
    return pixels;
}

// A bitmap with a context to draw on it.
struct Canvas {
    explicit Canvas(const Pixels& pixels, int bitCount = 32) : bitmap(newBitmap(pixels, bitCount)) {}
    Pixels pixels() const { return pixelsOf(bitmap.GetSafeHandle()); }

    CBitmap bitmap;
    platform::BitmapDC dc{bitmap.GetSafeHandle()};
};

// A BMP file of 2 x 2 pixels with 4 bits: red and teal above teal and red.
inline constexpr unsigned char checkerFile[] = {
    'B',  'M', 70,  0, 0,    0,   0, 0, 0, 0, 62, 0, 0, 0,                               // file header
    40,   0,   0,   0, 2,    0,   0, 0, 2, 0, 0,  0, 1, 0, 4, 0, 0, 0, 0, 0, 0, 0, 0, 0, // info header
    0,    0,   0,   0, 0,    0,   0, 0, 2, 0, 0,  0, 0, 0, 0, 0, // two colors are used
    0,    0,   255, 0, 128,  128, 0, 0,                          // palette
    0x10, 0,   0,   0, 0x01, 0,   0, 0};                         // rows, from the bottom
inline const Pixels checkerPixels = {{0xFF0000, 0x008080}, {0x008080, 0xFF0000}};
