/*
 * Moves pixels of 1 to 128 bits between rows and tiles, along a line or down a column, and also
 * shears lines and scans bit runs. A factory picks a kernel by pixel size and transparency and
 * builds an operation around it. The operation turns its layout and direction into two walks, and
 * the kernel follows them, applying its rule to each pixel. Splitters, stitchers and column
 * copiers hold state, so layout and source or destination must be set before pixels are moved.
 * Line pointers are kept without a copy of the pixels, so the lines must outlive the calls that
 * use them.
 */
#include "Pictor/Pixels/RowLoops.h"
#include "Pictor/Rows/BitRuns.h"
#include "Pictor/Rows/RowOperations.h"

#include <array>
#include <type_traits>
#include <vector>

namespace Pictor {

namespace {

// Every row operation moves pixels between two lines, with a step of its own in each: 1 along a row, -1 back,
// the length of a tile's line down a column. A kernel knows how to do that for one pixel size; the operations
// below know from where to where.
struct Walk {
    // Counted in pixels from the start of the line, not in bytes; for the bit kernel, in bits.
    std::ptrdiff_t index;
    std::ptrdiff_t step = 1;
};

// --- what a source pixel does to the target

struct Replace {
    template <class Pixel> Pixel operator()(Pixel, Pixel source) const { return source; }
};

template <class Pixel> struct SkipKey {
    Pixel key;
    // Compares the whole pixel, so a key differing in one bit, even of the alpha, does not match.
    Pixel operator()(Pixel target, Pixel source) const { return source == key ? target : source; }
};

struct SkipTransparent {
    std::uint32_t operator()(std::uint32_t target, std::uint32_t source) const {
        // The alpha is a yes or no here: 0 keeps the target, while 1 replaces it as fully as 255
        // does.
        return source >> 24 ? source : target;
    }
};

// The alpha of the target stays.
struct Blend {
    // Works out both products for each channel value, so that mixing needs two look-ups and a sum.
    // Fractions are cut off on each side: at opacity 128, a source and target of 200 give 100 and
    // 99, so the result is 199.
    Blend(int opacity, bool skipTransparent) : skip(skipTransparent) {
        const double share = std::clamp(opacity, 0, 255) / 255.0;
        const double rest = (255 - std::clamp(opacity, 0, 255)) / 255.0;
        for (int value = 0; value < 256; ++value) {
            sourceShare[value] = static_cast<int>(value / 255.0 * share * 255);
            targetShare[value] = static_cast<int>(value / 255.0 * rest * 255);
        }
    }
    std::uint32_t operator()(std::uint32_t target, std::uint32_t source) const {
        // The source alpha matters only for this test; it does not scale the share, which comes
        // from the opacity alone.
        if (skip && !(source >> 24)) return target;
        std::uint32_t result = target & 0xFF000000;
        // The sum is capped at 255 so that it cannot run over into the next channel.
        for (int shift = 0; shift < 24; shift += 8)
            result |= std::min(255, sourceShare[source >> shift & 255] + targetShare[target >> shift & 255])
                      << shift;
        return result;
    }

    std::array<std::uint8_t, 256> sourceShare;
    std::array<std::uint8_t, 256> targetShare;
    bool skip;
};

// Carries 16 bytes without reading them as numbers. Equality is that of the bits, so a float key
// of 0.0 does not match -0.0.
struct Pixel128 {
    std::uint64_t low, high;
    bool operator==(const Pixel128&) const = default;
};

// --- the kernels

template <class Pixel, class Rule>
PICTOR_VECTORISED void mixRow(std::byte* target, const std::byte* source, int count, const Rule& rule) {
    for (int i = 0; i < count; ++i)
        storePixel(target, i, rule(loadPixel<Pixel>(target, i), loadPixel<Pixel>(source, i)));
}

// Kernel for pixels of whole bytes. The rule decides what a source pixel does to the target; the
// kernel holds it by value, along with any key or blend tables.
template <class Pixel, class Rule = Replace> struct PixelKernel {
    // The distance of two lines in pixels, of their bytes or of their width.
    static int fromBytes(int stride) { return stride / static_cast<int>(sizeof(Pixel)); }
    // Lines given by their width have no padding between them, unlike those given in bytes.
    static int fromWidth(int stride) { return stride; }

    void copy(void* targetLine, Walk to, const void* sourceLine, Walk from, int count) const {
        if (count < 1) return;
        auto* target = static_cast<std::byte*>(targetLine) + to.index * std::ptrdiff_t(sizeof(Pixel));
        const auto* source =
            static_cast<const std::byte*>(sourceLine) + from.index * std::ptrdiff_t(sizeof(Pixel));
        // Two forward rows are the common case without gaps. Plain replacement becomes one
        // memmove, which also allows overlapping lines; the other rules need the target pixel and
        // go through mixRow.
        if (to.step == 1 && from.step == 1) {
            if constexpr (std::is_same_v<Rule, Replace>)
                std::memmove(target, source, sizeof(Pixel) * static_cast<std::size_t>(count));
            else
                mixRow<Pixel>(target, source, count, rule);
            return;
        }
        // Handles columns and mirrored rows. A step of -1 starts at the highest index and walks
        // down, so the caller must pass the index of the first pixel visited, not the lowest.
        for (int i = 0; i < count; ++i) {
            storePixel(target, 0, rule(loadPixel<Pixel>(target, 0), loadPixel<Pixel>(source, 0)));
            target += to.step * std::ptrdiff_t(sizeof(Pixel));
            source += from.step * std::ptrdiff_t(sizeof(Pixel));
        }
    }

    void fill(void* targetLine, int index, const void* pixel, int count) const {
        auto* target = static_cast<std::byte*>(targetLine) + index * std::ptrdiff_t(sizeof(Pixel));
        const auto value = loadPixel<Pixel>(static_cast<const std::byte*>(pixel), 0);
        // Only Blend looks at the target here. With the key rules the pixel is written as it is,
        // so filling with the key itself does set pixels.
        for (int i = 0; i < count; ++i) {
            if constexpr (std::is_same_v<Rule, Blend>)
                storePixel(target, i, rule(loadPixel<Pixel>(target, i), value));
            else
                storePixel(target, i, value);
        }
    }

    // A rule without data, such as Replace, need not take room of its own in the kernel.
    [[no_unique_address]] Rule rule = {};
};

// Counterpart of PixelKernel for bits, with indices and strides in bits. With OnlySetBits, zeros
// in the source leave the target alone when copying.
template <bool OnlySetBits> struct BitKernel {
    static int fromBytes(int stride) { return 8 * stride; }
    // A tile line starts on a byte boundary: a width of 13 gives a stride of 16.
    static int fromWidth(int stride) { return (stride + 7) / 8 * 8; }

    void copy(void* targetLine, Walk to, const void* sourceLine, Walk from, int count) const {
        if (count < 1) return;
        // The product is 1 if both walks go the same way and -1 if they go opposite ways, so one
        // flag covers the four combinations. The span functions want the lowest position: a walk
        // from 9 down over 4 bits covers 6 to 9 and starts at 6.
        if (to.step * from.step == 1 || to.step * from.step == -1) {
            const bool reversed = to.step != from.step;
            const std::ptrdiff_t target = to.step == 1 ? to.index : to.index - count + 1;
            const std::ptrdiff_t source = from.step == 1 ? from.index : from.index - count + 1;
            if (OnlySetBits)
                paintOneBitRuns(sourceLine, source, targetLine, target, count, reversed);
            else
                copyBits(targetLine, target, sourceLine, source, count, reversed);
            return;
        }
        auto* target = static_cast<std::uint8_t*>(targetLine);
        const auto* source = static_cast<const std::uint8_t*>(sourceLine);
        // Down a column neighbouring bits lie in different bytes, so they are moved one at a time.
        // Without OnlySetBits a zero has to be cleared explicitly, as the target bit may be set.
        for (; count > 0; --count, to.index += to.step, from.index += from.step) {
            const std::uint8_t mask = 0x80 >> (to.index & 7);
            if (source[from.index >> 3] & 0x80 >> (from.index & 7))
                target[to.index >> 3] |= mask;
            else if (!OnlySetBits)
                target[to.index >> 3] &= ~mask;
        }
    }

    void fill(void* target, int index, const void* pixel, int count) const {
        // Any non-zero byte stands for a set bit. A zero clears the span even with OnlySetBits,
        // which affects copying alone.
        setBitRun(target, *static_cast<const std::uint8_t*>(pixel), index, count);
    }
};

// --- the operations

template <class Kernel> class Copier final : public PixelCopier {
public:
    // The kernel is copied in, so its key or blend tables live as long as the copier.
    explicit Copier(const Kernel& kernel) : m_kernel(kernel) {}
    void copy(void* target, int targetIndex, const void* source, int sourceIndex, int count) const override {
        m_kernel.copy(target, {targetIndex}, source, {sourceIndex}, count);
    }
    void fill(void* target, int targetIndex, const void* pixel, int count) const override {
        m_kernel.fill(target, targetIndex, pixel, count);
    }

private:
    Kernel m_kernel;
};

template <class Kernel> class ColumnCopier final : public PixelColumnCopier {
public:
    explicit ColumnCopier(bool upwards) : m_upwards(upwards) {}
    void setLayout(int stride, int column) override {
        // The stride comes as a width in pixels. Until this is called it is 0, and a copy would
        // put its pixels on top of one another.
        m_stride = Kernel::fromWidth(stride);
        m_column = column;
    }
    void copy(void* target, int line, const void* source, int sourceIndex, int count) const override {
        // Upwards, the last source pixel goes to the first line: start 10 and count 4 read 13, 12,
        // 11, 10.
        const Walk from = m_upwards ? Walk{sourceIndex + count - 1, -1} : Walk{sourceIndex};
        // A kernel is made on the spot, which works because this class is used with kernels that
        // carry no key or table.
        Kernel().copy(target, {line * m_stride + m_column, m_stride}, source, from, count);
    }

private:
    bool m_upwards;
    std::ptrdiff_t m_stride = 0;
    int m_column = 0;
};

template <class Kernel> class LineSplitter final : public RowSplitter {
public:
    LineSplitter(const Kernel& kernel, bool mirrored) : m_kernel(kernel), m_mirrored(mirrored) {}
    void setSource(const void* line, int width) override {
        m_line = line;
        m_width = width;
    }
    // A row in a tile is given by the target line and index alone, so there is no layout to keep.
    void setLayout(int, int) override {}
    void split(void* target, int targetIndex, int sourceStart, int count) const override {
        // Mirrored, source positions count from the right end: in a line of 100 pixels start 0
        // reads pixel 99, then 98 and so on.
        const Walk from = m_mirrored ? Walk{m_width - sourceStart - 1, -1} : Walk{sourceStart};
        m_kernel.copy(target, {targetIndex}, m_line, from, count);
    }

private:
    Kernel m_kernel;
    bool m_mirrored;
    const void* m_line = nullptr;
    int m_width = 0;
};

template <class Kernel> class LineStitcher final : public RowStitcher {
public:
    LineStitcher(const Kernel& kernel, bool mirrored) : m_kernel(kernel), m_step(mirrored ? -1 : 1) {}
    void setLayout(int strideBytes, int row) override {
        // The stride is in bytes here and is turned into pixels, so m_offset is the index of the
        // row's first pixel in the tile.
        m_offset = static_cast<std::ptrdiff_t>(row) * Kernel::fromBytes(strideBytes);
    }
    void setDestination(void* line, int start, int count) override {
        m_line = line;
        // Mirrored, filling begins at the last pixel of the span.
        m_position = m_step > 0 ? start : start + count - 1;
    }
    void stitch(const void* tile, int start, int count) override {
        m_kernel.copy(m_line, {m_position, m_step}, tile, {m_offset + start}, count);
        // The position carries over to the next call, so tiles must come in the order of the walk.
        // Mirrored over 10 pixels from 0, pieces of 4 and 6 fill 9 to 6 and then 5 to 0. A
        // negative count does not move it.
        m_position += m_step * std::max(count, 0);
    }

private:
    Kernel m_kernel;
    int m_step;
    std::ptrdiff_t m_offset = 0;
    void* m_line = nullptr;
    int m_position = 0;
};

// Neighbouring columns share the cache lines of a tile. They are moved together, so few tile lines at a time
// that these stay in the cache from one column to the next.
constexpr int linesInCache = 16;
template <class Move> void moveColumns(int lines, int columns, const Move& move) {
    // With 40 lines the pieces are 16, 16 and 8, and every column of a piece is moved before the
    // next piece starts.
    for (int start = 0; start < lines; start += linesInCache)
        for (int column = 0; column < columns; ++column)
            move(column, start, std::min(linesInCache, lines - start));
}

// Writes one or more source lines as columns of a tile. Line n goes to column m_column + n *
// m_side, so a negative side places the lines from right to left.
template <class Kernel> class TileColumnSplitter final : public ColumnSplitter {
public:
    TileColumnSplitter(const Kernel& kernel, bool mirrored) : m_kernel(kernel), m_mirrored(mirrored) {}
    void setSource(const void* line, int width) override { setSources(&line, 1, 1, width); }
    void setSources(const void* const* lines, int count, int side, int width) override {
        // Copies the list of pointers, so the caller's array may go away, but not the lines it
        // points to.
        m_lines.assign(lines, lines + count);
        m_side = side;
        m_width = width;
    }
    void setLayout(int stride, int column) override {
        m_stride = Kernel::fromWidth(stride);
        m_column = column;
    }
    void split(void* target, int targetIndex, int sourceStart, int count) const override {
        moveColumns(count, static_cast<int>(m_lines.size()), [=, this](int column, int start, int length) {
            // The offset within the piece moves both walks alike, so cutting a column into pieces
            // gives the same pixels as one long copy.
            const int first = sourceStart + start;
            const Walk from = m_mirrored ? Walk{m_width - first - 1, -1} : Walk{first};
            const Walk to{(targetIndex + start) * m_stride + m_column + column * m_side, m_stride};
            m_kernel.copy(target, to, m_lines[column], from, length);
        });
    }

private:
    Kernel m_kernel;
    bool m_mirrored;
    std::vector<const void*> m_lines;
    int m_side = 1;
    int m_width = 0;
    std::ptrdiff_t m_stride = 0;
    int m_column = 0;
};

// Reverse of the splitter: reads columns of a tile into one or more lines, with columns and side
// counted in the same way.
template <class Kernel> class TileColumnStitcher final : public ColumnStitcher {
public:
    TileColumnStitcher(const Kernel& kernel, bool mirrored) : m_kernel(kernel), m_step(mirrored ? -1 : 1) {}
    void setLayout(int strideBytes, int column) override {
        // Takes bytes, where the splitter takes a width in pixels; the two must not be mixed up.
        m_stride = Kernel::fromBytes(strideBytes);
        m_column = column;
    }
    void setDestination(void* line, int start, int count) override {
        setDestinations(&line, 1, 1, start, count);
    }
    void setDestinations(void* const* lines, int lineCount, int side, int start, int count) override {
        m_lines.assign(lines, lines + lineCount);
        m_side = side;
        // One position serves all destination lines, which are filled in step.
        m_position = m_step > 0 ? start : start + count - 1;
    }
    void stitch(const void* tile, int start, int count) override {
        moveColumns(count, static_cast<int>(m_lines.size()), [=, this](int column, int done, int length) {
            const Walk from{(start + done) * m_stride + m_column + column * m_side, m_stride};
            // The position stays fixed during the call and `done` is added to it, since each piece
            // visits several lines. Mirrored from 99, the second piece starts at 99 - 16 = 83.
            m_kernel.copy(m_lines[column], {m_position + m_step * done, m_step}, tile, from, length);
        });
        // Moves on only after all columns are done; moving it inside the loop would shift the
        // later lines.
        m_position += m_step * std::max(count, 0);
    }

private:
    Kernel m_kernel;
    int m_step;
    std::vector<void*> m_lines;
    int m_side = 1;
    int m_position = 0;
    std::ptrdiff_t m_stride = 0;
    int m_column = 0;
};

// --- shears

template <class Pixel> class Shearer final : public RowShearer {
public:
    explicit Shearer(int lineBytes) : m_width(lineBytes / static_cast<int>(sizeof(Pixel))) {}

    // From the last pixel on, so that a line can be sheared in place.
    void shearRow(void* targetLine, const void* sourceLine, const std::uint8_t* table) const override {
        auto* target = static_cast<std::byte*>(targetLine);
        const auto* source = static_cast<const std::byte*>(sourceLine);
        // The last pixel receives nothing from outside, and the share left over after pixel 0 is
        // dropped.
        Pixel carry = 0;
        for (int i = m_width - 1; i >= 0; --i)
            storePixel(target, i, shear(loadPixel<Pixel>(source, i), table, carry));
    }

    void shearColumns(void* targetLine, const void* const* rows, const int* rowIndices,
                      const std::uint8_t* tables, void* carryLine) const override {
        auto* target = static_cast<std::byte*>(targetLine);
        auto* carries = static_cast<std::byte*>(carryLine);
        // Each column may take its pixel from another row and has a table of 256 bytes of its own.
        // The shares wait in carryLine for the next call, so one carry line must be kept through a
        // run of lines and set before the first; zeros add nothing.
        for (int column = 0; column < m_width; ++column) {
            const auto* source = static_cast<const std::byte*>(rows[rowIndices[column]]);
            auto carry = loadPixel<Pixel>(carries, column);
            storePixel(target, column,
                       shear(loadPixel<Pixel>(source, column), tables + 256LL * column, carry));
            storePixel(carries, column, carry);
        }
    }

private:
    // Splits each channel by the table: the share moves on to the next pixel, the rest stays and
    // takes the share of the pixel before. With 200, a table value of 50 and a carry of 30 the
    // result is 180, and 50 is carried on.
    static Pixel shear(Pixel pixel, const std::uint8_t* table, Pixel& carry) {
        Pixel share = 0;
        for (unsigned shift = 0; shift < 8 * sizeof(Pixel); shift += 8)
            share |= static_cast<Pixel>(table[pixel >> shift & 255]) << shift;
        // The whole pixel is subtracted and added at once. Channels stay apart only if no table
        // value exceeds its index and no rest plus carry exceeds 255.
        const Pixel result = pixel - share + carry;
        carry = share;
        return result;
    }

    int m_width;
};

// Answers queries about runs from left to right in one row and keeps just the current run, from
// m_start up to m_end.
class OneBitScanner final : public BitonalScanner {
public:
    explicit OneBitScanner(int width) : m_width(width) {}
    void setRow(const void* line) override {
        // Starts again at bit 0. A new row, or a step back before the current run, needs this
        // call.
        m_cursor = {line};
        m_start = m_end = 0;
    }
    int runAt(int x, int& value) override {
        // At or behind the end the result is zero or negative, and `value` is left as it was.
        if (x >= m_width) return m_width - x;
        // Skips runs that end at or before x. As x lies inside the width, at least one bit remains
        // to be scanned, so the loop moves on each time; the limit keeps padding bits out of the
        // last run.
        while (m_end <= x) {
            m_start = m_end;
            m_end += scanBitRun(m_cursor, m_value, m_width - m_end);
        }
        // The run is already passed, and the cursor cannot go back.
        if (x < m_start) return 0;
        value = m_value;
        // Counts from x, not from the start of the run: with runs of 5 and 7 bits, x = 7 gives 12
        // - 7 = 5.
        return m_end - x;
    }

private:
    int m_width;
    BitCursor m_cursor{nullptr};
    int m_start = 0;
    int m_end = 0;
    int m_value = 0;
};

// --- the factories

// Calls `make` with the kernel for a pixel size; null for an unknown one.
template <class Make>
auto withKernel(PixelSize pixelSize, const Make& make) -> decltype(make(BitKernel<false>())) {
    // The kernels are different types, so `make` is a generic lambda. It has to name its return
    // type, as all the branches must agree on one.
    switch (pixelSize) {
    case PixelSize::Bits1:
        return make(BitKernel<false>());
    case PixelSize::Bits8:
        return make(PixelKernel<std::uint8_t>());
    case PixelSize::Bits16:
        return make(PixelKernel<std::uint16_t>());
    case PixelSize::Bits32:
        return make(PixelKernel<std::uint32_t>());
    case PixelSize::Bits64:
        return make(PixelKernel<std::uint64_t>());
    case PixelSize::Bits128:
        return make(PixelKernel<Pixel128>());
    default:
        return nullptr;
    }
}

template <class Pixel> PixelKernel<Pixel, SkipKey<Pixel>> keyed(const ImagePixel& key) {
    return {{key.get<Pixel>()}};
}

// The same with a kernel that leaves transparent pixels out. RGBA pixels are so by their alpha, others by the
// key.
template <class Make>
auto withKernel(PixelSize pixelSize, bool transparent, const ImagePixel& key, const Make& make)
    -> decltype(make(BitKernel<false>())) {
    if (!transparent) return withKernel(pixelSize, make);
    switch (pixelSize) {
    // For bits the key is ignored: set bits are painted and clear ones count as transparent.
    case PixelSize::Bits1:
        return make(BitKernel<true>());
    // A key that is not one byte long is replaced by a default ImagePixel.
    case PixelSize::Bits8:
        return make(keyed<std::uint8_t>(key.bytes() == 1 ? key : ImagePixel()));
    case PixelSize::Bits16:
        return make(keyed<std::uint16_t>(key));
    case PixelSize::Bits32:
        // Here too the key's value is ignored; its data type alone selects the test of the alpha.
        if (key.dataType == PixelType::Rgba || key.dataType == PixelType::RgbaSwapped)
            return make(PixelKernel<std::uint32_t, SkipTransparent>());
        return make(keyed<std::uint32_t>(key));
    case PixelSize::Bits64:
        return make(keyed<std::uint64_t>(key));
    case PixelSize::Bits128:
        return make(keyed<Pixel128>(key));
    default:
        return nullptr;
    }
}

} // namespace

// Null for an unknown pixel size, as with the other factories that go through withKernel.
std::unique_ptr<PixelCopier> createPixelCopier(PixelSize pixelSize, bool transparent, const ImagePixel& key) {
    return withKernel(pixelSize, transparent, key, [](const auto& kernel) -> std::unique_ptr<PixelCopier> {
        return std::make_unique<Copier<std::decay_t<decltype(kernel)>>>(kernel);
    });
}

std::unique_ptr<PixelColumnCopier> createColumnPixelCopier(PixelSize pixelSize, int direction) {
    return withKernel(pixelSize, [=](const auto& kernel) -> std::unique_ptr<PixelColumnCopier> {
        // Every direction other than TopToBottom counts as upwards.
        return std::make_unique<ColumnCopier<std::decay_t<decltype(kernel)>>>(direction !=
                                                                              LineDirection::TopToBottom);
    });
}

std::unique_ptr<RowSplitter> createRowSplitter(PixelSize pixelSize, int direction, bool transparent,
                                               const ImagePixel& key) {
    return withKernel(pixelSize, transparent, key, [=](const auto& kernel) -> std::unique_ptr<RowSplitter> {
        using Kernel = std::decay_t<decltype(kernel)>;
        // Vertical directions turn the source row into tile columns. Of the rest, everything but
        // LeftToRight is mirrored, including values outside the named ones.
        if (direction == LineDirection::TopToBottom || direction == LineDirection::BottomToTop)
            return std::make_unique<TileColumnSplitter<Kernel>>(kernel,
                                                                direction == LineDirection::BottomToTop);
        return std::make_unique<LineSplitter<Kernel>>(kernel, direction != LineDirection::LeftToRight);
    });
}

std::unique_ptr<RowStitcher> createRowStitcher(PixelSize pixelSize, int direction, bool transparent,
                                               const ImagePixel& key) {
    // Unlike the splitter, this refuses unknown directions. Both this test and the one for columns
    // rely on the numeric order of the constants, with the vertical ones last.
    if (direction < LineDirection::LeftToRight || direction > LineDirection::BottomToTop) return nullptr;
    return withKernel(pixelSize, transparent, key, [=](const auto& kernel) -> std::unique_ptr<RowStitcher> {
        using Kernel = std::decay_t<decltype(kernel)>;
        if (direction >= LineDirection::TopToBottom)
            return std::make_unique<TileColumnStitcher<Kernel>>(kernel,
                                                                direction == LineDirection::BottomToTop);
        return std::make_unique<LineStitcher<Kernel>>(kernel, direction == LineDirection::RightToLeft);
    });
}

std::unique_ptr<RowShearer> createRowShearer(PixelSize pixelSize, int lineBytes) {
    // Shearing works on channels of one byte, so other pixel sizes give null and the caller has to
    // check.
    if (pixelSize == PixelSize::Bits8) return std::make_unique<Shearer<std::uint8_t>>(lineBytes);
    if (pixelSize == PixelSize::Bits32) return std::make_unique<Shearer<std::uint32_t>>(lineBytes);
    return nullptr;
}

std::unique_ptr<BitonalScanner> createBitonalScanner(int width) {
    return std::make_unique<OneBitScanner>(width);
}

std::unique_ptr<PixelCopier> createRgbaBlender(int opacity, bool transparent) {
    using Kernel = PixelKernel<std::uint32_t, Blend>;
    // The kernel is built with its tables filled, since Blend has no default constructor. Both
    // copy and fill of this copier mix with the target.
    return std::make_unique<Copier<Kernel>>(Kernel{Blend(opacity, transparent)});
}

std::unique_ptr<RowSplitter> createRgbaBlendRowSplitter(bool mirrored, int opacity, bool transparent) {
    using Kernel = PixelKernel<std::uint32_t, Blend>;
    // Blending is offered along rows only; mirroring affects the reading side, and the target is
    // written forwards.
    return std::make_unique<LineSplitter<Kernel>>(Kernel{Blend(opacity, transparent)}, mirrored);
}

} // namespace Pictor
