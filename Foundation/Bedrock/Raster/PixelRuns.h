// Draws a bitmap run by run, for pictures with holes and for devices that take no bitmaps.
#pragma once

#include "Bedrock/Raster/BitmapAccess.h"

namespace Raster {

enum class RunKind {
    Adjacent, // all wanted pixels next to each other
    Equal,    // only as long as the pixel word stays the same
};

// Calls `visit(const CRect& run)` for each run of pixels of a 32-bit surface that `isWanted`, from the top.
template <class IsWanted, class Visit>
void forEachRun(const Surface& surface, const CRect& area, RunKind kind, IsWanted isWanted, Visit visit) {
    for (int y = area.top; y < area.bottom; ++y) {
        const std::span<const std::uint32_t> row = wordsOf(surface, area, y);
        for (auto start = std::ranges::find_if(row, isWanted); start != row.end();) {
            const auto end = std::find_if(start, row.end(), [&](std::uint32_t pixel) {
                return kind == RunKind::Equal ? pixel != *start : !isWanted(pixel);
            });
            visit(CRect(area.left + int(start - row.begin()), y, area.left + int(end - row.begin()), y + 1));
            start = std::find_if(end, row.end(), isWanted);
        }
    }
}

// Returns where a run of `source` lies when that is stretched to the size of `destination`, from the corner
// of that. The right and bottom sides are moved outwards by `overlap`.
CRect stretchedRun(const CRect& run, const CRect& source, const CRect& destination, int overlap = 0);

// Stretches an area of a surface onto a cell of the device, without its alpha.
bool drawColors(const CDC& dc, const CRect& cell, const Surface& surface, const CRect& area);

// Draws the pixels of a 32-bit DIB section whose alpha is not 0. See ARasterImage::draw and bXPS.
bool drawTransparent(const CDC& dc, HBITMAP bitmap, const CRect& destination, bool opaqueRuns);

} // namespace Raster
