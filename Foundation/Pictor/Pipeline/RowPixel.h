// Maps a row to another width by picking the nearest pixels: the horizontal half of `Scale`.
#pragma once

#include "Pictor/Pixels/DataModel.h"

#include <vector>

namespace Pictor {

class RowPixel {
public:
    virtual ~RowPixel() = default;

    // Builds the map. Both widths are at least 1.
    virtual void init(int sourceWidth, int outputWidth) = 0;
    // The rows are borrowed. A 1-bit output row is cleared.
    virtual void setRows(const std::byte* source, std::byte* output) = 0;
    // A 1-bit pixel is only ever set, never cleared.
    virtual void copyPixel(int sourceIndex, int outputIndex) = 0;
    // Fills the output row. In a 1-bit source row the bits behind the last pixel must be clear.
    virtual void mapRow() = 0;
};

// Pixels of one or more whole bytes.
template <std::size_t pixelBytes> class RowPixelOf final : public RowPixel {
public:
    void init(int sourceWidth, int outputWidth) override;
    void setRows(const std::byte* source, std::byte* output) override;
    void copyPixel(int sourceIndex, int outputIndex) override;
    void mapRow() override;

private:
    std::vector<int> m_map; // the source pixel of each output pixel
    const std::byte* m_source = nullptr;
    std::byte* m_output = nullptr;
};

using RowPixelEight = RowPixelOf<1>;
using RowPixelSixteen = RowPixelOf<2>;
using RowPixelThirtyTwo = RowPixelOf<4>;
using RowPixelSixtyFour = RowPixelOf<8>;
using RowPixelOneTwentyEight = RowPixelOf<16>;

// When it reduces, a set neighbor of the nearest pixel sets the output pixel too, so that thin lines survive.
class RowPixelOne final : public RowPixel {
public:
    void init(int sourceWidth, int outputWidth) override;
    void setRows(const std::byte* source, std::byte* output) override;
    void copyPixel(int sourceIndex, int outputIndex) override;
    void mapRow() override;

private:
    void gather();
    void stretchRuns();

    // Reducing: the source pixel of each output pixel. Else: where each source pixel begins, and the end.
    std::vector<int> m_map;
    const std::uint8_t* m_masks = nullptr; // when reducing: the neighbors of each bit of a byte
    int m_outputWidth = 0;
    const std::byte* m_source = nullptr;
    std::byte* m_output = nullptr;
};

// Returns null for an unknown size.
std::unique_ptr<RowPixel> createRowPixel(PixelSize pixelSize);

// The source index nearest to an output index; `ratio` is source length / output length.
int nearestSourceIndex(int outputIndex, double ratio, int sourceLength);

} // namespace Pictor
