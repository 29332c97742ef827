#include "Bedrock/Raster/BitmapAccess.h"

#include "Platform/Graphics/Transfer.h"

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
    if (!surface || isInside(area, *surface)) return surface;
    refuse("Invalid source rectangle to copy.", place);
    return nullptr;
}

bool isInside(const CRect& area, const Surface& surface) {
    return 0 <= area.left && area.left <= area.right && area.right <= surface.width && 0 <= area.top &&
           area.top <= area.bottom && area.bottom <= surface.height;
}

bool hasAlpha(const Surface& surface) {
    if (surface.bitCount != 32) return false;
    for (int y = 0; y < surface.height; ++y)
        if (!std::ranges::all_of(wordsOf(surface, boundsOf(surface), y), isMarked)) return true;
    return false;
}

void copyArea(const Surface& target, int x, int y, const Surface& source, const CRect& area) {
    platform::transferPixels(
        target, {{x, area.Width()}, {y, area.Height()}},
        {.source = source, .from = {{area.left, area.Width()}, {area.top, area.Height()}}});
}

} // namespace Raster
