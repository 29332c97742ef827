/*
 * Draws a bitmap as horizontal runs of pixels, each one row high, and leaves out the marked pixels
 * between them. drawTransparent finds the runs and stretchedRun maps each to a cell of the
 * destination, which cellOf turns round for mirrored output. A cell is then filled by a stretched
 * piece of the bitmap or, for XPS, by a rectangle of one color. drawColors also serves callers
 * that need a single area without alpha.
 */
#include "Bedrock/Raster/PixelRuns.h"

#include "Bedrock/Storage/Resources/PreviewUtil.h"

#include <cmath>

namespace Raster {

namespace {

constexpr auto isVisible = [](std::uint32_t pixel) { return !isMarked(pixel); };

// Works for mirrored destinations, whose width or height is negative. stretchedRun gives distances
// from the corner, which are then counted backwards: with the left side at 100 and the right at
// 50, a cell from 10 to 20 lies from 90 to 80.
CRect cellOf(const CRect& run, const Surface& dib, const CRect& destination, int overlap = 0) {
    const CRect cell = stretchedRun(run, boundsOf(dib), destination, overlap);
    const int across = destination.Width() < 0 ? -1 : 1;
    const int down = destination.Height() < 0 ? -1 : 1;
    return {destination.left + across * cell.left, destination.top + down * cell.top,
            destination.left + across * cell.right, destination.top + down * cell.bottom};
}

// The cells overlap, so that no seams show between them.
void drawTransparentAsRects(const CDC& dc, const Surface& dib, CRect destination) {
    // A mirrored bitmap has the pixel at its position, a mirrored rectangle has not.
    const int right = destination.Width() < 0 ? 1 : 0;
    const int below = destination.Height() < 0 ? 1 : 0;
    destination = {destination.left + right, destination.top + below, destination.right + right,
                   destination.bottom + below};
    // Runs of equal words are needed here, because the first word gives the color of the whole
    // rectangle.
    forEachRun(dib, boundsOf(dib), RunKind::Equal, isVisible, [&](const CRect& run) {
        dc.FillSolidRect(cellOf(run, dib, destination, 1),
                         platform::exchangeRedAndBlue(wordsOf(dib, run, run.top)[0] & ~alphaMask));
    });
}

} // namespace

// Rounds the edges and not the widths, so neighboring runs share an edge without gap or overlap.
// Three pixels stretched to 100 have their edges at 0, 33, 67 and 100. The source must have a
// width and a height, as both are divisors.
CRect stretchedRun(const CRect& run, const CRect& source, const CRect& destination, int overlap) {
    const auto stretched = [](int offset, int from, int to) {
        return int(std::llround(offset * std::abs(double(to)) / std::abs(double(from))));
    };
    const auto x = [&](int at) { return stretched(at - source.left, source.Width(), destination.Width()); };
    const auto y = [&](int at) { return stretched(at - source.top, source.Height(), destination.Height()); };
    return {x(run.left), y(run.top), x(run.right) + overlap, y(run.bottom) + overlap};
}

// Goes through a 24-bit copy, which has no room for alpha. The copy holds just `area`, so the
// stretch starts at its corner 0, 0.
bool drawColors(const CDC& dc, const CRect& cell, const Surface& surface, const CRect& area) {
    const Owner<CBitmap> colors = PreviewUtil::createBitmap(area.Width(), area.Height(), 24);
    const HBITMAP bitmap = colors ? colors->GetSafeHandle() : nullptr;
    if (!bitmap) return false;
    copyArea(bitmap->surface(), 0, 0, surface, area);
    const BITMAPINFO info = platform::bitmapInfo(area.Width(), area.Height(), 24);
    return StretchDIBits(dc.m_hDC, cell.left, cell.top, cell.Width(), cell.Height(), 0, 0, area.Width(),
                         area.Height(), bitmap->describe().bmBits, &info, DIB_RGB_COLORS, SRCCOPY);
}

bool drawTransparent(const CDC& dc, HBITMAP bitmap, const CRect& destination, bool opaqueRuns) {
    const Surface& dib = bitmap->surface();
    // Such a bitmap is left undrawn, and that counts as success.
    if (!hasAlpha(dib)) return true;
    if (hasNoArea(destination)) return refuse("Invalid rectangle for the tile.");
    if (ARasterImage::bXPS) {
        drawTransparentAsRects(dc, dib, destination);
        return true;
    }

    const platform::BitmapDC source(bitmap);
    forEachRun(dib, boundsOf(dib), RunKind::Adjacent, isVisible, [&](const CRect& run) {
        const CRect cell = cellOf(run, dib, destination);
        // When the picture shrinks, many rows round to nothing. Four rows drawn on one have their
        // edges at 0, 0, 1, 1 and 1, so the second row alone leaves a mark.
        if (hasNoArea(cell)) return;
        if (opaqueRuns)
            drawColors(dc, cell, dib, run);
        else
            StretchBlt(dc.m_hDC, cell.left, cell.top, cell.Width(), cell.Height(), source.m_hDC, run.left,
                       run.top, run.Width(), 1, SRCCOPY);
    });
    return true;
}

} // namespace Raster
