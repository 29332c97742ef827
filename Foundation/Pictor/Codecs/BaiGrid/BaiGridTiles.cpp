/*
 * Decodes one tile into the caller's cells. The two entry points build a CellWriter with the
 * tile's minimum, and decodeValues picks the decoder for the block type. The decoders take values
 * off the front of the block and pass them to the writer, which adds the minimum, drops the cells
 * outside the visible part and remembers the position. Decoders don't report errors upward: they
 * stop, and the writer's position then tells whether the last visible cell was passed.
 */
#include "Pictor/Codecs/BaiGrid/BaiGridTiles.h"

#include "Pictor/Codecs/Ccitt/CcittDecoder.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <vector>

namespace Pictor {

namespace {

using Block = std::span<const std::uint8_t>;

// Takes the cells of a tile in their stored order. Sums wrap around at 32 bits.
class CellWriter {
public:
    // m_end is the position just behind the last visible cell, counted in the whole tile. For a 3
    // x 3 tile with 2 x 2 visible cells it is (2 - 1) * 3 + 2 = 5. A visible height of 0 would
    // make the subtraction wrap around.
    CellWriter(const BAIGridTileTarget& target, std::uint32_t minimum)
        : m_target(target), m_width(std::size_t(target.tileSize.width)),
          m_visibleWidth(std::size_t(target.visibleSize.width)),
          m_end((std::size_t(target.visibleSize.height) - 1) * m_width + m_visibleWidth), m_minimum(minimum) {
    }

    const BAIGridTileTarget& target() const { return m_target; }
    // Whether the last visible cell has been passed.
    bool isComplete() const { return m_next >= m_end; }
    // Counts the hidden cells too, since the block stores them as well. The position must not pass
    // the end of the tile, or this difference wraps around; decoders therefore compare a run with
    // it before they write.
    std::size_t cellsLeft() const { return m_width * std::size_t(m_target.tileSize.height) - m_next; }

    void skip(std::size_t count) { m_next += count; }
    void fill(std::size_t count, std::uint32_t value) {
        write(count, [value](std::size_t) { return value; });
    }
    // Writes valueAt(0) to valueAt(count - 1).
    void write(std::size_t count, auto valueAt) {
        // Goes row by row over the visible part of the range. With 3 x 3 cells, 2 x 2 visible,
        // five values from position 0 fill positions 0 and 1, then 3 and 4; valueAt(2) is not
        // asked for. A range that starts behind m_end writes nothing but still moves the position.
        const std::size_t first = m_next;
        const std::size_t end = std::min(first + count, m_end);
        for (std::size_t row = first / m_width; row * m_width < end; ++row) {
            const std::size_t rowStart = row * m_width;
            const std::size_t rowEnd = std::min(end, rowStart + m_visibleWidth);
            std::uint32_t* const cells = m_target.cells + row * m_target.pitch;
            for (std::size_t i = std::max(first, rowStart); i < rowEnd; ++i)
                cells[i - rowStart] = m_minimum + valueAt(i - first);
        }
        skip(count);
    }

private:
    // A reference, so the target must outlive the writer.
    const BAIGridTileTarget& m_target;
    const std::size_t m_width, m_visibleWidth, m_end;
    const std::uint32_t m_minimum;
    std::size_t m_next = 0;
};

template <std::size_t Bits> std::uint32_t packedValue(const std::uint8_t* bytes, std::size_t index) {
    // Values below 8 bits start at the high end of a byte. In 0x12 with 4 bits, index 0 is shifted
    // by 4 and gives 1, index 1 is shifted by 0 and gives 2.
    if constexpr (Bits < 8) {
        return std::uint32_t(bytes[index * Bits / 8] >> (8 - Bits - index * Bits % 8)) & ((1u << Bits) - 1);
    } else {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < Bits / 8; ++i) value = value << 8 | bytes[index * (Bits / 8) + i];
        return value;
    }
}

// Writes `count` values, or as many as there are, and removes their bytes from the block. Returns whether all
// were there.
template <std::size_t Bits> bool takeValues(Block& block, std::size_t count, CellWriter& cells) {
    // A value that is cut off isn't counted: three bytes hold one value of 16 bits.
    const std::size_t available = std::min(count, block.size() * 8 / Bits);
    cells.write(available, [bytes = block.data()](std::size_t i) { return packedValue<Bits>(bytes, i); });
    // Rounds up to whole bytes, so what follows starts at a byte boundary. decodeFaxLines needs
    // this to step over the padding at the end of a line.
    block = block.subspan((available * Bits + 7) / 8);
    return available == count;
}

template <std::size_t Bits> void decodeValueRuns(Block block, CellWriter& cells) {
    constexpr std::size_t runBytes = 1 + Bits / 8;
    // A run that is longer than the rest of the tile ends the decoding and is not written in part.
    // A run of length 0 writes nothing, but its value is still passed over.
    for (; block.size() >= runBytes && block[0] <= cells.cellsLeft(); block = block.subspan(runBytes))
        cells.fill(block[0], packedValue<Bits>(&block[1], 0));
}

// Returns false where the tile ends early.
bool takeMarkedRun(BAIGridBlockType type, Block& block, CellWriter& cells) {
    // The block must not be empty. With marker 0xFE the count is 256 - 254 = 2 cells to skip.
    constexpr std::size_t endMarker = 128;
    const std::size_t marker = block[0];
    const std::size_t count = marker > endMarker ? 256 - marker : marker;
    block = block.subspan(1);
    if (marker == endMarker || count > cells.cellsLeft()) return false;
    if (marker > endMarker) {
        cells.skip(count);
        return true;
    }
    if (type == BAIGridBlockType::Literals8) return takeValues<8>(block, count, cells);
    if (type == BAIGridBlockType::Literals16) return takeValues<16>(block, count, cells);
    // Unknown types end here at their first marker below 128, since the meaning of what follows it
    // is not known.
    if (type != BAIGridBlockType::MinimumRuns) return false;
    cells.fill(count, 0);
    return true;
}

// Writes nothing unless the block holds these lines without a fault.
bool decodeFaxLines(Block block, std::size_t lineLength, std::size_t lineCount, CellWriter& cells) {
    // An end-of-line code starts with eleven zeros, which no run does.
    const bool hasEols = block.size() >= 2 && block[0] == 0 && block[1] >> 5 == 0;
    const std::unique_ptr<CCITTDecoder> decoder = createCCITTDecoder();
    decoder->initialize(hasEols ? CcittMode::Group3 : CcittMode::ModifiedHuffman, CcittBitOrder::HighBitFirst,
                        CcittOption::AlignToByte, std::uint32_t(lineLength));
    const std::size_t lineBytes = (lineLength + 7) / 8;
    // The lines are decoded into a buffer of their own, so that a fault found late leaves the
    // writer where it was and decodeFaxBlock can try again from the first cell.
    std::vector<std::uint8_t> bits(lineBytes * lineCount);
    try {
        if (!decoder->decodeBlock(block.data(), block.size(), bits.data(), bits.size())) return false;
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        return false;
    }
    if (decoder->hasRepairedRows()) return false;
    for (Block lines = bits; !lines.empty();) takeValues<1>(lines, lineLength, cells);
    return true;
}

// Each row of the tile is a line that starts with a byte; or the whole tile is one line.
void decodeFaxBlock(Block block, CellWriter& cells) {
    const BAIGridTileTarget& target = cells.target();
    // Asks for the visible rows alone, so missing hidden rows are no fault. If this fails, nothing
    // has been written, and cellsLeft() is still the size of the whole tile, such as 1024 for 256
    // x 4.
    if (!decodeFaxLines(block, std::size_t(target.tileSize.width), std::size_t(target.visibleSize.height),
                        cells))
        decodeFaxLines(block, cells.cellsLeft(), 1, cells);
}

void decodeValues(BAIGridBlockType type, Block block, CellWriter& cells) {
    using enum BAIGridBlockType;
    const std::size_t total = cells.cellsLeft();
    switch (type) {
    case Constant:
        // The values are all 0, so each visible cell gets the minimum; the rest of the block is
        // not read.
        cells.fill(total, 0);
        break;
    case Bits1:
        takeValues<1>(block, total, cells);
        break;
    case Bits4:
        takeValues<4>(block, total, cells);
        break;
    case Bits8:
        takeValues<8>(block, total, cells);
        break;
    case Bits16:
        takeValues<16>(block, total, cells);
        break;
    case Bits32:
        takeValues<32>(block, total, cells);
        break;
    case Runs32:
        decodeValueRuns<32>(block, cells);
        break;
    case Runs16:
        decodeValueRuns<16>(block, cells);
        break;
    case Runs8:
    case OtherRuns8:
        decodeValueRuns<8>(block, cells);
        break;
    case Fax:
        decodeFaxBlock(block, cells);
        break;
    default:
        // Stops once the last visible cell is passed, so a block that is cut in its hidden cells
        // still counts as whole.
        while (!block.empty() && !cells.isComplete())
            if (!takeMarkedRun(type, block, cells)) break;
    }
}

std::uint32_t signExtended(Block bytes) {
    // A set sign bit starts the value with all ones, and those not shifted out extend the sign: FF
    // FF FE gives 0xFFFFFFFE, which is -2. No bytes give 0.
    std::uint32_t value = !bytes.empty() && bytes[0] >= 0x80 ? ~0u : 0;
    for (const std::uint8_t byte : bytes) value = value << 8 | byte;
    return value;
}

} // namespace

bool decodePlainTile(Block block, const BAIGridTileTarget& target) {
    CellWriter cells(target, /*minimum=*/0);
    // With a minimum of 0 the 32 bits arrive unchanged, so floating-point cells pass through as
    // their bit patterns.
    decodeValues(BAIGridBlockType::Bits32, block, cells);
    return cells.isComplete();
}

bool decodeCodedTile(Block block, const BAIGridTileTarget& target) {
    // The sizes are checked before the bytes are used: two bytes for type and length, then the
    // length itself. More than 4 bytes would not fit the 32-bit minimum.
    if (block.size() < 2) return false;
    const std::size_t minimumBytes = block[1];
    if (minimumBytes > 4 || block.size() < 2 + minimumBytes) return false;
    CellWriter cells(target, signExtended(block.subspan(2, minimumBytes)));
    // Any byte can be cast, as the enum has a fixed underlying type; values without a name reach
    // the default case of decodeValues.
    decodeValues(BAIGridBlockType(block[0]), block.subspan(2 + minimumBytes), cells);
    return cells.isComplete();
}

} // namespace Pictor
