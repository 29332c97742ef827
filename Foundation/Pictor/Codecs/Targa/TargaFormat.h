// The layout of a Targa file, which is little-endian: header, image id, color map, rows without padding and,
// from version 2 on, an extension area and a footer.
//
// Colors, in pixels and in the map, are blue, green, red and perhaps alpha, or a number of 16 bits with 5 for
// each, blue lowest. Run-length data are packets that may go on in the next row: a byte whose low 7 bits are
// the number of pixels less one, then one pixel to repeat if its high bit is set, else all the pixels.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace Pictor::Targa {

namespace HeaderField {
enum : std::size_t {
    IdLength = 0,     // 1 byte
    HasColorMap = 1,  // 1
    ImageType = 2,    // 1; a PixelKind, plus `runLengthType`
    MapLength = 5,    // 2; entries. The number of the first one, before it, is not read
    MapEntryBits = 7, // 1
    Width = 12,       // 2
    Height = 14,      // 2
    PixelBits = 16,   // 1
    Descriptor = 17,  // 1; bits of Descriptor
};
}
inline constexpr std::size_t headerBytes = 18;

enum class PixelKind : std::uint8_t { ColorMapped = 1, TrueColor = 2, Gray = 3 };
inline constexpr int runLengthType = 8;

namespace Descriptor {
enum : std::uint8_t { EightAlphaBits = 8, RightToLeft = 0x10, TopToBottom = 0x20, Interleaving = 0xC0 };
}

inline constexpr int runPacket = 0x80;
inline constexpr int longestPacket = 128; // pixels
inline constexpr int mostMapEntries = 256;
inline constexpr int longestWrittenSide = 65534;

namespace ExtensionField {
enum : std::size_t {
    Size = 0,            // 2 bytes
    VersionLetter = 469, // 1
    AlphaType = 494,     // 1
};
}
inline constexpr std::size_t extensionBytes = 495;
inline constexpr std::uint8_t multipliedAlphaType = 4;

namespace FooterField {
enum : std::size_t {
    ExtensionOffset = 0, // 4 bytes; 0 for none
    Signature = 8,       // 16, then '.' and a NUL
};
}
inline constexpr std::string_view signature = "TRUEVISION-XFILE";
inline constexpr std::size_t footerBytes = 26;
// This library writes zeros after the footer, and follows the extension offset only in such a file.
inline constexpr std::size_t paddedFooterBytes = 74;

} // namespace Pictor::Targa
