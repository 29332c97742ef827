// The raster operations of a picture, and how they are drawn over each other.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace Pictor {

// Red, green and blue of 16 bits.
using PictColor = std::array<std::uint16_t, 3>;
inline constexpr PictColor pictBlack = {0, 0, 0};
inline constexpr PictColor pictWhite = {0xFFFF, 0xFFFF, 0xFFFF};

// Bottom and right lie outside.
struct PictRectangle {
    int width() const { return right - left; }
    int height() const { return bottom - top; }
    bool isEmpty() const { return width() < 1 || height() < 1; }
    std::uint64_t pixelCount() const {
        return isEmpty() ? 0 : std::uint64_t(width()) * std::uint64_t(height());
    }
    PictRectangle clippedTo(const PictRectangle& other) const;
    bool contains(const PictRectangle& other) const {
        return top <= other.top && left <= other.left && bottom >= other.bottom && right >= other.right;
    }

    int top = 0, left = 0, bottom = 0, right = 0;
};

enum class TransferMode : std::uint16_t {
    SrcCopy = 0,
    SrcOr = 1,
    SrcXor = 2,
    SrcBic = 3,
    NotSrcCopy = 4,
    NotSrcOr = 5,
    NotSrcXor = 6,
    NotSrcBic = 7,
    Blend = 32,
    AddPin = 33,
    AddOver = 34,
    SubPin = 35,
    Transparent = 36,
    AddMax = 37,
    SubOver = 38,
    AdMin = 39,
};

// The foreground is always black, the background white.
struct QuickDrawModeState {
    TransferMode mode = TransferMode::SrcCopy;
    PictColor operationColor = pictBlack; // the weight of Blend, the limit of AddPin and SubPin
};

// Returns what becomes of `destination` when `source` is drawn over it.
PictColor combineQuickDrawPixel(const QuickDrawModeState& state, const PictColor& source,
                                const PictColor& destination);

// One bitmap or pixel map, without its run lengths.
struct PictBlitRecord {
    bool isIndexed() const { return pixelSize <= 8; }
    // The pixels that fall into row `y` of the picture, from the left edge of `bounds` on; null for other
    // rows.
    const std::uint8_t* rowAt(int y) const;
    // Writes the indexes of that many pixels, as a byte each.
    void copyIndexes(const std::uint8_t* row, int column, int count, std::uint8_t* indexes) const;
    // Writes the colors of the pixels of `row` that show, those of `destination`. An index beyond the palette
    // is black.
    void copyColors(const std::uint8_t* row, PictColor* colors) const;
    // Draws the same pixels over `colors`, as the transfer mode says.
    void drawOver(const std::uint8_t* row, PictColor* colors) const;

    PictRectangle bounds;      // of `pixels`
    PictRectangle destination; // inside the picture's frame; all of its pixels have a source
    int sourceTop = 0;         // the row that is drawn at the top of `destination`; columns never move
    int pixelSize = 1;         // as stored
    int componentCount = 1;
    // Indexes of less than a byte stay packed, the first in the highest bits. 16 bits are 5-5-5, big-endian.
    // A row of 32 bits is a plane for each component.
    std::vector<std::uint8_t> pixels;
    std::size_t rowBytes = 0;
    std::vector<PictColor> palette;
    QuickDrawModeState state;
};

} // namespace Pictor
