// The formats and modes of `ARasterImage`.
#pragma once

#include <cstdint>

enum class ImageFileFormat : std::int32_t {
    None, // by the file's name: JPEG, GIF and TIFF by their extensions, PNG for any other
    Bmp,
    Jpeg,
    Png,
    Gif, // only read
    Tiff,
    Targa,
};

enum class ImageBitsPerPixel : std::int32_t { Bits1, Bits8, Bits16, Bits24, Bits32 };

// For JPEG the qualities 40, 75 and 100. A TIFF file is compressed unless the quality is High.
enum class ImageFileQuality : std::int32_t { Default = 10, Low, Medium, High };

// How `combine` takes a source pixel. A pixel whose alpha is 0 is called marked.
enum class GRasterOperation : std::int32_t {
    CopyMarked = 0,
    Xor = 2,
    Blend = 4, // by 255 - alpha; a pixel that is changed becomes marked
    CopyUnmarked = 8,
};

// What `compare` leaves in each byte of its own bitmap.
enum class ImageCompareMode : std::int32_t {
    KeepBitmap = 0,
    XorDifference = 301,
    MaskDifference = 302, // 255 where the bytes differ, else 0
};

enum class ImageRotationOrientation : std::int32_t { None, CounterClockwise, Clockwise };

enum class VectorizationType : std::int32_t {
    WholeBitmap = 0,
    BitmapStrips = 401,    // a bitmap for each run of marked pixels
    SolidRectangles = 402, // a fill for each run of equal marked pixels
    Polygons = 403,        // not supported
};
