/*
 * Turns the stored rows of a raster into colors and mixes them with what is already drawn. rowAt
 * finds the source row for a row of the picture, copyColors expands its visible part to 16-bit
 * channels, and drawOver combines these with the colors below. visitCombiner holds the arithmetic
 * of the transfer modes for both drawOver and combineQuickDrawPixel, so single pixels and whole
 * rows follow the same rules.
 */
#include "Pictor/Codecs/Pict/PictDrawing.h"

#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Streams/ByteOrder.h"

namespace Pictor {

namespace {

// Calls `visit` with the function that makes a new color of a source and its destination.
template <class Visit> void visitCombiner(const QuickDrawModeState& state, Visit visit) {
    // Works channel by channel in signed 64 bits, so that sums and differences do not overflow
    // before they are pinned. The cast then keeps the low 16 bits: 0xE000 + 0x2000 becomes 0.
    const auto each = [&](auto combine) {
        visit([combine, operation = state.operationColor](const PictColor& source,
                                                          const PictColor& destination) {
            PictColor result;
            for (std::size_t i = 0; i < result.size(); ++i)
                result[i] = std::uint16_t(combine(std::int64_t(source[i]), std::int64_t(destination[i]),
                                                  std::int64_t(operation[i])));
            return result;
        });
    };
    // A source pixel equal to the key draws a fixed color; any other leaves the destination alone.
    const auto where = [&](const PictColor& key, const PictColor& drawn) {
        visit([key, drawn](const PictColor& source, const PictColor& destination) {
            return source == key ? drawn : destination;
        });
    };
    // The mode is decided here once per call, and the visitor runs its loop with the chosen
    // function, so a row does not branch on the mode for each pixel.
    switch (state.mode) {
    case TransferMode::SrcCopy:
        return visit([](const PictColor& source, const PictColor&) { return source; });
    case TransferMode::SrcOr:
        return where(pictBlack, pictBlack);
    case TransferMode::SrcXor:
        // White leaves the destination as it is and black inverts it. The high bits that ~s sets
        // are lost in the cast: 0xE000 with 0x2000 gives 0x3FFF.
        return each([](auto s, auto d, auto) { return d ^ ~s; });
    case TransferMode::SrcBic:
        return where(pictBlack, pictWhite);
    case TransferMode::NotSrcCopy:
        return visit([](const PictColor& source, const PictColor& destination) {
            return source == pictWhite ? pictBlack : source == pictBlack ? pictWhite : destination;
        });
    case TransferMode::NotSrcOr:
        return where(pictWhite, pictBlack);
    case TransferMode::NotSrcXor:
        return each([](auto s, auto d, auto) { return d ^ s; });
    case TransferMode::NotSrcBic:
        return where(pictWhite, pictWhite);
    case TransferMode::Blend:
        // With a weight of 0x8000, 0xE000 below and 0x2000 above give 0x7000 + 0x1000 = 0x8000.
        // Both shares are rounded down.
        return each(
            [](auto s, auto d, auto weight) { return d * (65536 - weight) / 65536 + s * weight / 65536; });
    case TransferMode::AddPin:
        return each([](auto s, auto d, auto limit) { return std::min(s + d, limit); });
    case TransferMode::AddOver:
        return each([](auto s, auto d, auto) { return s + d; });
    case TransferMode::SubPin:
        // The difference may be negative here: 0x1000 - 0x3000 lies below a limit of 0x8000, so
        // the limit results.
        return each([](auto s, auto d, auto limit) { return std::max(d - s, limit); });
    case TransferMode::Transparent:
        return visit([](const PictColor& source, const PictColor& destination) {
            return source == pictWhite ? destination : source;
        });
    case TransferMode::AddMax:
        return each([](auto s, auto d, auto) { return std::max(s, d); });
    case TransferMode::SubOver:
        return each([](auto s, auto d, auto) { return d - s; });
    case TransferMode::AdMin:
        return each([](auto s, auto d, auto) { return std::min(s, d); });
    }
    // Modes without a name in the enumeration end here, as the file can hold any number: black
    // stays black, other colors turn white.
    visit([](const PictColor& source, const PictColor&) {
        return source == pictBlack ? pictBlack : pictWhite;
    });
}

} // namespace

// Rectangles that do not meet give one with a negative width or height, which isEmpty reports.
PictRectangle PictRectangle::clippedTo(const PictRectangle& other) const {
    return {std::max(top, other.top), std::max(left, other.left), std::min(bottom, other.bottom),
            std::min(right, other.right)};
}

PictColor combineQuickDrawPixel(const QuickDrawModeState& state, const PictColor& source,
                                const PictColor& destination) {
    PictColor result;
    visitCombiner(state, [&](auto combine) { result = combine(source, destination); });
    return result;
}

const std::uint8_t* PictBlitRecord::rowAt(int y) const {
    if (y < destination.top || y >= destination.bottom || destination.isEmpty()) return nullptr;
    // With sourceTop 3 and both tops 0, row 2 of the picture is row 5 of the pixels. The test
    // above also protects the subtraction from going negative.
    return &pixels[std::size_t(sourceTop - bounds.top + y - destination.top) * rowBytes];
}

void PictBlitRecord::copyIndexes(const std::uint8_t* row, int column, int count,
                                 std::uint8_t* indexes) const {
    // The column is one of the picture, and since columns never move it holds for source and
    // destination alike.
    const auto first = std::size_t(column - bounds.left);
    if (pixelSize < 8)
        unpackSamples(row, pixelSize, first, std::size_t(count), indexes);
    else
        std::copy_n(row + first, count, indexes);
}

void PictBlitRecord::copyColors(const std::uint8_t* row, PictColor* colors) const {
    const auto count = std::size_t(destination.width());
    const auto first = std::size_t(destination.left - bounds.left);
    if (isIndexed()) {
        // With 256 entries each possible byte is a valid index, so the loop needs no check against
        // the palette size.
        std::array<PictColor, 256> table = {}; // black
        std::ranges::copy(palette, table.begin());
        std::vector<std::uint8_t> indexes(count);
        copyIndexes(row, destination.left, int(count), indexes.data());
        for (const std::uint8_t index : indexes) *colors++ = table[index];
        return;
    }
    if (pixelSize == 16) {
        for (std::size_t x = first; x < first + count; ++x) {
            const auto pixel = bigEndian<std::uint16_t>(row + 2 * x);
            // Five bits move to the top of 16, so 31 becomes 0xF800, which is 248 once cut to 8
            // bits.
            const auto field = [pixel](int shift) { return std::uint16_t((pixel >> shift & 31) << 11); };
            *colors++ = {field(10), field(5), field(0)};
        }
        return;
    }
    // Planes are as wide as the bounds, not as the part that shows. With three components red
    // starts at 0, with four one plane later.
    const auto planeBytes = std::size_t(bounds.width());
    const std::uint8_t* const red = row + std::size_t(componentCount - 3) * planeBytes; // alpha comes first
    const auto wide = [](std::uint8_t channel) { return std::uint16_t(channel << 8); };
    for (const std::uint8_t* pixel = red + first; pixel != red + first + count; ++pixel)
        *colors++ = {wide(pixel[0]), wide(pixel[planeBytes]), wide(pixel[2 * planeBytes])};
}

void PictBlitRecord::drawOver(const std::uint8_t* row, PictColor* colors) const {
    // A copy needs nothing from below, so it is written straight into the row without a second
    // buffer.
    if (state.mode == TransferMode::SrcCopy) return copyColors(row, colors);
    std::vector<PictColor> sources(std::size_t(destination.width()));
    copyColors(row, sources.data());
    visitCombiner(state, [&](auto combine) {
        for (std::size_t i = 0; i < sources.size(); ++i) colors[i] = combine(sources[i], colors[i]);
    });
}

} // namespace Pictor
