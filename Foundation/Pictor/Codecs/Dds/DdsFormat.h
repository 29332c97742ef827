// A DirectDraw Surface file is little-endian.
//
//     offset size
//          0    4   "DDS "
//          4    4   124, the size of the header
//          8    4   HeaderFlag bits
//         12    4   height
//         16    4   width
//         20    4   bytes from one row to the next; of compressed data its size
//         24    4   depth of a volume
//         28    4   number of levels, each half the size of the one before
//         76    4   32, the size of the pixel format
//         80    4   PixelFlag bits
//         84    4   FourCC: four characters, or a number
//         88    4   bits a pixel
//         92   16   masks of red, green, blue and alpha
//        108    4   Caps bits
//        112    4   Caps2 bits
//        128   20   only with the FourCC "DX10": an extension that starts with a DXGI format code
//
// The pixels follow. A cube map stores face after face, each with all its levels; a volume level after level,
// each with all its slices.
#pragma once

#include "Pictor/Pixels/DataModel.h"

#include <array>
#include <cstdint>

namespace Pictor::Dds {

constexpr std::uint32_t fourCC(const char (&text)[5]) {
    return std::uint32_t(text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24);
}

namespace HeaderFlag {
enum : std::uint32_t {
    Required = 0x1007,
    Pitch = 0x8,
    MipCount = 0x20000,
    LinearSize = 0x80000,
    Depth = 0x800000
};
}
namespace PixelFlag {
enum : std::uint32_t { Alpha = 0x1, FourCC = 0x4, Rgb = 0x40, Luminance = 0x20000, Bump = 0xC0000 };
}
namespace Caps {
enum : std::uint32_t { Complex = 0x8, Texture = 0x1000 };
}
namespace Caps2 {
enum : std::uint32_t { CubeMap = 0x200, FirstFace = 0x400, AllFaces = 0xFC00, Volume = 0x200000 };
}

struct PixelFormat {
    std::uint32_t flags = 0;
    std::uint32_t fourCC = 0;
    std::uint32_t bits = 0;
    std::array<std::uint32_t, 4> masks = {};
};

// The first 128 bytes of a file, as they lie there. The defaults are what every file has.
struct Header {
    std::uint32_t magic = fourCC("DDS ");
    std::uint32_t size = 124;
    std::uint32_t flags = HeaderFlag::Required;
    std::uint32_t height = 0, width = 0;
    std::uint32_t pitchOrLinearSize = 0;
    std::uint32_t depth = 0;
    std::uint32_t mipCount = 0;
    std::uint32_t reserved[11] = {};
    std::uint32_t pixelFormatSize = 32;
    PixelFormat pixelFormat = {};
    std::uint32_t caps = Caps::Texture;
    std::uint32_t caps2 = 0;
    std::uint32_t unused[3] = {};
};
static_assert(sizeof(Header) == 128);

inline constexpr std::uint64_t extensionBytes = 20;
inline constexpr int cubeFaces = 6;

enum class ImageType : int { Texture, CubeMap, Volume };

// Channels are named from the highest bit down.
enum class Format : int {
    A1R5G5B5 = 0,
    A4L4 = 1,
    A4R4G4B4 = 2,
    A8L8 = 3,
    A8R3G3B2 = 5,
    A8R8G8B8 = 6,
    R3G3B2 = 7,
    R5G6B5 = 8,
    X4R4G4B4 = 9,
    R8G8B8 = 10,
    X8B8G8R8 = 11,
    X8R8G8B8 = 12,
    L8 = 13,
    L16 = 14,
    A8B8G8R8 = 15,
    A2R10G10B10 = 16,
    A2B10G10R10 = 17,
    R16F = 18,
    A16B16G16R16 = 20,
    A16B16G16R16F = 21,
    A32B32G32R32F = 22,
    G32R32F = 23,
    R32F = 24,
    Dxt1 = 71,
    Dxt2 = 74,
    Dxt4 = 77,
    Dxt3 = 100,
    Dxt5 = 101,
    Unsupported = 117, // also the block formats BC4 to BC7, and two channels of 16 bits
};

struct FormatFacts {
    // Compressed in blocks of 4 x 4 pixels.
    bool isCompressed() const { return format >= Format::Dxt1; }
    // Delivered as bytes R, G, B, A, and not as stored.
    bool isDecoded() const { return format <= Format::X8R8G8B8 || isCompressed(); }
    std::uint32_t blockBytes() const { return 2 * bits; }

    Format format;
    ModelKind kind;     // as delivered
    std::uint32_t bits; // of a stored pixel
    PixelFormat stored; // how a header names the format
};

// Both return null for a format that cannot be read.
const FormatFacts* factsOf(Format format);
const FormatFacts* describeFormat(const PixelFormat& stored, std::uint32_t dxgiCode);

} // namespace Pictor::Dds
