/*
 * Holds one table that links a format to the way a header names it, by masks or by a FourCC, and
 * to the kind of pixels delivered. Reading goes from the header to a row through `describeFormat`;
 * writing goes from a format to a row through `factsOf`, and copies the naming part into the new
 * header. The masks of a row also drive the conversion to bytes, so a wrong one breaks both
 * recognition and colors.
 */
#include "Pictor/Codecs/Dds/DdsFormat.h"

#include <algorithm>

namespace Pictor::Dds {

namespace {

using enum Format;
using Masks = std::array<std::uint32_t, 4>;

// A row for a format named by bit count and masks. The alpha flag follows from the alpha mask, so
// the two cannot disagree in a written header.
constexpr FormatFacts masked(Format format, std::uint32_t bits, Masks masks, ModelKind kind = ModelKind::Rgb,
                             std::uint32_t flag = PixelFlag::Rgb) {
    const std::uint32_t alphaFlag = masks[3] ? std::uint32_t(PixelFlag::Alpha) : 0;
    return {format, kind, bits, {.flags = flag | alphaFlag, .bits = bits, .masks = masks}};
}

// A row for a format named by its FourCC alone; the bit count and masks of its header part stay 0.
constexpr FormatFacts coded(Format format, std::uint32_t bits, std::uint32_t code,
                            ModelKind kind = ModelKind::Rgb) {
    return {format, kind, bits, {.flags = PixelFlag::FourCC, .fourCC = code}};
}

// A format is written as its first row says.
constexpr FormatFacts formats[] = {
    masked(R3G3B2, 8, {0xE0, 0x1C, 0x03, 0}),
    masked(R5G6B5, 16, {0xF800, 0x7E0, 0x1F, 0}),
    masked(A1R5G5B5, 16, {0x7C00, 0x3E0, 0x1F, 0x8000}),
    masked(A4R4G4B4, 16, {0xF00, 0xF0, 0xF, 0xF000}),
    masked(A8R3G3B2, 16, {0xE0, 0x1C, 0x3, 0xFF00}),
    masked(X4R4G4B4, 16, {0xF00, 0xF0, 0xF, 0}),
    masked(R8G8B8, 24, {0xFF0000, 0xFF00, 0xFF, 0}),
    masked(R16F, 16, {0xFFFF, 0, 0, 0}, ModelKind::Gray16f),
    masked(X8R8G8B8, 32, {0xFF0000, 0xFF00, 0xFF, 0}),
    masked(X8B8G8R8, 32, {0xFF, 0xFF00, 0xFF0000, 0}),
    masked(A8R8G8B8, 32, {0xFF0000, 0xFF00, 0xFF, 0xFF000000}),
    masked(A8B8G8R8, 32, {0xFF, 0xFF00, 0xFF0000, 0xFF000000}),
    masked(A2R10G10B10, 32, {0x3FF00000, 0xFFC00, 0x3FF, 0xC0000000}, ModelKind::Rgb10),
    masked(A2B10G10R10, 32, {0x3FF, 0xFFC00, 0x3FF00000, 0xC0000000}, ModelKind::Rgb10),
    masked(A4L4, 8, {0xF, 0, 0, 0xF0}, ModelKind::Rgb, PixelFlag::Luminance),
    masked(A8L8, 16, {0xFF, 0, 0, 0xFF00}, ModelKind::Rgb, PixelFlag::Luminance),
    masked(L8, 8, {0xFF, 0, 0, 0}, ModelKind::Gray, PixelFlag::Luminance),
    masked(L16, 16, {0xFFFF, 0, 0, 0}, ModelKind::Gray16i, PixelFlag::Luminance),
    coded(Dxt1, 4, fourCC("DXT1")),
    coded(Dxt2, 8, fourCC("DXT2")),
    coded(Dxt3, 8, fourCC("DXT3")),
    coded(Dxt4, 8, fourCC("DXT4")),
    coded(Dxt5, 8, fourCC("DXT5")),
    coded(A16B16G16R16, 64, 36, ModelKind::Rgb16i),
    coded(R16F, 16, 111, ModelKind::Gray16f),
    coded(A16B16G16R16F, 64, 113, ModelKind::Rgb16f),
    coded(R32F, 32, 114, ModelKind::Gray32f),
    coded(G32R32F, 64, 115, ModelKind::Plain),
    coded(A32B32G32R32F, 128, 116, ModelKind::Rgb32f),
};

// Both ends of a range belong to it: 70, 71 and 72 all give DXT1. Codes outside the ranges are not
// supported.
constexpr struct {
    std::uint32_t first, last;
    Format format;
} dxgiFormats[] = {
    {1, 2, A32B32G32R32F}, {9, 10, A16B16G16R16F}, {11, 14, A16B16G16R16}, {27, 32, A8B8G8R8},
    {70, 72, Dxt1},        {73, 75, Dxt3},         {76, 78, Dxt5},
};

// Returns the first match, so the order of rows counts. R16F stands there twice: either naming is
// recognized, but `factsOf` gives the row with masks.
template <class Predicate> const FormatFacts* findFormat(Predicate matches) {
    const FormatFacts* const found = std::ranges::find_if(formats, matches);
    return found == std::end(formats) ? nullptr : found;
}

} // namespace

const FormatFacts* factsOf(Format format) {
    return findFormat([=](const FormatFacts& row) { return row.format == format; });
}

// Uses the DXGI code only with the FourCC "DX10". The result is then the ordinary row of that
// format, whose naming part has no trace of the extension.
const FormatFacts* describeFormat(const PixelFormat& stored, std::uint32_t dxgiCode) {
    if ((stored.flags & PixelFlag::FourCC) && stored.fourCC == fourCC("DX10")) {
        for (const auto& range : dxgiFormats)
            if (dxgiCode >= range.first && dxgiCode <= range.last) return factsOf(range.format);
        return nullptr;
    }
    // The first flag found decides, in this order, and a failed search does not go on to the next:
    // a header with both Rgb and FourCC set is looked up by its masks only.
    for (const std::uint32_t flag : {PixelFlag::Rgb, PixelFlag::Luminance, PixelFlag::FourCC}) {
        if (!(stored.flags & flag)) continue;
        return findFormat([&](const FormatFacts& row) {
            if (!(row.stored.flags & flag)) return false;
            if (flag == PixelFlag::FourCC) return row.stored.fourCC == stored.fourCC;
            // The alpha mask is compared too, as it is all that tells A4R4G4B4 from X4R4G4B4. The
            // alpha flag of the file is not.
            return row.stored.bits == stored.bits && row.stored.masks == stored.masks;
        });
    }
    return nullptr;
}

} // namespace Pictor::Dds
