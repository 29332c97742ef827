/*
 * Finds the surface behind an image, guards access to it, and copies, hashes or converts its
 * pixels. The checks hand a surface through or replace it with null after a warning, so they can
 * be chained and the caller tests one pointer at the end.
 */
#include "Bedrock/Raster/BitmapAccess.h"

#include "Platform/Graphics/Transfer.h"

#include <array>
#include <bit>
#include <cstring>
#include <string_view>

namespace Raster {

bool refuse(const AString& warning, SourcePlace place) {
    dbgWarn(warning, DbgWarnSeverity::Warn, place);
    return false;
}

const Surface* surfaceOf(const ARasterImage* image) {
    if (!image || !image->getCBitmap()) return nullptr;
    const auto bitmap = platform::findBitmap(image->getCBitmap()->m_hObject);
    return bitmap ? &bitmap->surface() : nullptr;
}

const Surface* checkSourceBitmap(const ARasterImage* image, SourcePlace place) {
    const Surface* const surface = surfaceOf(image);
    if (surface && surface->bitCount == 32) return surface;
    refuse("Invalid bitmap to copy.", place);
    return nullptr;
}

const Surface* checkSourceArea(const Surface* surface, const CRect& area, SourcePlace place) {
    // Null passes without a second warning, because `checkSourceBitmap` has already reported it.
    if (!surface || isInside(area, *surface)) return surface;
    refuse("Invalid source rectangle to copy.", place);
    return nullptr;
}

bool isInside(const CRect& area, const Surface& surface) {
    // In a surface 10 wide, left 10 and right 10 pass as an empty area; left 5 and right 3 fail.
    return 0 <= area.left && area.left <= area.right && area.right <= surface.width && 0 <= area.top &&
           area.top <= area.bottom && area.bottom <= surface.height;
}

bool hasAlpha(const Surface& surface) {
    if (surface.bitCount != 32) return false;
    // Stops at the first row that has a pixel with alpha, even one of 0x01000000.
    for (int y = 0; y < surface.height; ++y)
        if (!std::ranges::all_of(wordsOf(surface, boundsOf(surface), y), isMarked)) return true;
    return false;
}

std::size_t fingerprintOf(const Surface& surface) {
    // With a negative pitch the last row has the lowest address. The hash covers whole pitches, so
    // padding bytes count too.
    const std::byte* bits = std::min(surface.row(0), surface.row(surface.height - 1));
    const std::byte* const end = bits + std::abs(surface.pitch) * surface.height;
    // Independent sums take a third of the time of one.
    std::array<std::uint64_t, 8> sums{}, words;
    // Takes 64 bytes a step: of 100 bytes, 64 go into the sums and 36 remain for the last hash.
    for (; end - bits >= std::ptrdiff_t(sizeof words); bits += sizeof words) {
        std::memcpy(words.data(), bits, sizeof words);
        for (std::size_t i = 0; i < sums.size(); ++i)
            sums[i] = std::rotl(sums[i] ^ words[i], 29) * 0x9E3779B97F4A7C15;
    }
    const auto hashOf = [](const void* bytes, std::size_t count) {
        return std::hash<std::string_view>()({static_cast<const char*>(bytes), count});
    };
    return hashOf(sums.data(), sizeof sums) ^ hashOf(bits, std::size_t(end - bits));
}

void readRedFirst(const Surface& surface, int y, std::uint32_t leastAlpha, std::span<std::uint32_t> row) {
    surface.read(0, y, row);
    for (std::uint32_t& pixel : row) pixel = platform::exchangeRedAndBlue(pixel) | leastAlpha;
}

void copyArea(const Surface& target, int x, int y, const Surface& source, const CRect& area) {
    platform::transferPixels(
        target, {{x, area.Width()}, {y, area.Height()}},
        {.source = source, .from = {{area.left, area.Width()}, {area.top, area.Height()}}});
}

} // namespace Raster
