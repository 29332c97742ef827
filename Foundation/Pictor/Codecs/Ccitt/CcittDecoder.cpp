/*
 * Decodes CCITT fax data row by row into packed bits. Input is pulled through a buffer from
 * memory, a stream or a reader; lookup tables turn the next bits into code words, and these build
 * a list of color changes. The list is painted into the caller's row and then serves as the row
 * above for the next one, so rows must be decoded in order. Call initialize first, then a begin,
 * then decodeRows as often as needed; decodeBlock joins the last two. Damage ends a row early or
 * throws.
 */
#include "Pictor/Codecs/Ccitt/CcittDecoder.h"

#include "Pictor/Codecs/Ccitt/CcittCodes.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Rows/BitRuns.h"
#include "Pictor/Session/Exceptions.h"

#include <functional>
#include <string>

namespace Pictor {

using namespace Ccitt;

namespace {

enum class Meaning : std::uint8_t {
    Invalid,
    Terminating,
    MakeUp,
    Eol,
    Pass,
    Horizontal,
    Vertical,
    Extension
};

struct Word {
    // The default marks the table entries that no code word covers.
    Meaning meaning = Meaning::Invalid;
    std::uint8_t length = 0;
    std::int16_t value = 0; // pixels of a run, or a vertical offset
};

// Finds a code word by the next `IndexBits` bits of the input.
template <int IndexBits> struct WordTable {
    static constexpr int indexBits = IndexBits;

    // Stores the word at each index that begins with the code, so one lookup finds it whatever
    // bits follow. In the 7-bit table, "0001" leaves three bits free and fills the indexes 8 to
    // 15.
    constexpr void add(Code code, Meaning meaning, int value = 0) {
        const int freeBits = indexBits - code.length;
        std::fill_n(&words[std::size_t(code.bits) << freeBits], 1 << freeBits,
                    Word{meaning, std::uint8_t(code.length), std::int16_t(value)});
    }

    const char* name;
    std::array<Word, 1 << indexBits> words = {};
};

template <int IndexBits> constexpr WordTable<IndexBits> runTable(const char* name, Color color) {
    WordTable<IndexBits> table{name};
    for (const RunCode& run : runCodes)
        table.add(run.code[color], run.pixels < makeUpStep ? Meaning::Terminating : Meaning::MakeUp,
                  run.pixels);
    table.add("00000000000", Meaning::Eol); // fill bits may come before its last bit
    return table;
}

constexpr auto whiteTable = runTable<12>("WhiteTable", White);
constexpr auto blackTable = runTable<13>("BlackTable", Black);
constexpr auto stepTable = [] {
    WordTable<7> table{"MainTable"};
    table.add(passCode, Meaning::Pass);
    table.add(horizontalCode, Meaning::Horizontal);
    table.add(extensionCode, Meaning::Extension);
    table.add("0000000", Meaning::Eol);
    // Offset -3 stands at index 0. With these codes all 128 entries are taken, so no step is
    // Invalid and the last branch of decodeSteps can only mean zeros.
    for (int offset = -mostVerticalOffset; offset <= mostVerticalOffset; ++offset)
        table.add(verticalCodes[offset + mostVerticalOffset], Meaning::Vertical, offset);
    return table;
}();

[[noreturn]] void throwBadCode(const char* table, int x) {
    const std::string text =
        std::string("Bad code word in ") + table + " at scanline (x " + std::to_string(std::max(x, 0)) + ")";
    throw new PICTORException(AsciiStringBuffer(text.c_str()));
}

// The coded bits, the first one highest. Behind the end of the data they read as zeros.
class BitInput {
public:
    // Fills the buffer as far as it can and returns the count; 0 at the end of the data.
    using Source = std::function<std::size_t(std::uint8_t* buffer, std::size_t capacity)>;

    void open(Source source, CcittBitOrder order) {
        m_source = std::move(source);
        m_order = order;
        m_next = m_end = m_buffer;
        m_bytesRead = m_bits = 0;
        m_held = 0;
    }

    // Returns whether that many bits, at most 32, are left. Call it before `peek`.
    bool has(int count) {
        // A refill brings the count to at least 56 unless the data ends, which covers the 32
        // allowed here.
        if (m_held < count) refill();
        return m_held >= count;
    }
    // The count must be at least 1, because shifting by 64 is undefined.
    unsigned peek(int count) const { return unsigned(m_bits >> (64 - count)); }
    void drop(int count) {
        m_bits <<= count;
        // Dropping more than is left is allowed at the end of the data: the count stops at 0 and
        // zeros have moved in.
        m_held = std::max<std::int64_t>(m_held - count, 0);
    }
    // Counted from the start of the data.
    void alignTo(unsigned bits) {
        // Bytes taken from the buffer, as bits, less those still held. At position 13 with 8 bits,
        // -13 % 8 is 3, which leads to 16.
        const std::uint64_t position =
            8 * (m_bytesRead - std::uint64_t(m_end - m_next)) - std::uint64_t(m_held);
        // Loads the bits to be skipped. Otherwise the drop would stop at a count of 0 and leave
        // the rest of them in the input.
        has(int(bits));
        drop(int(-position % bits));
    }

private:
    void refill() {
        if (m_end - m_next < 8) return refillByBytes();
        // With 13 bits held, 51 more fit, but only six whole bytes are counted: 13 + 48 = 61,
        // which is also 13 | 56. The three surplus bits are the ones the next refill puts in the
        // same place, so the OR does no damage.
        m_bits |= bigEndian<std::uint64_t>(m_next) >> m_held; // a part of a byte comes again next time
        m_next += (63 - m_held) / 8;
        m_held |= 56;
    }
    void refillByBytes();

    std::uint64_t m_bits = 0;
    std::int64_t m_held = 0;
    const std::uint8_t* m_next = nullptr;
    const std::uint8_t* m_end = nullptr;
    std::uint64_t m_bytesRead = 0;
    Source m_source;
    CcittBitOrder m_order = CcittBitOrder::HighBitFirst;
    std::uint8_t m_buffer[4096];
};

void BitInput::refillByBytes() {
    for (; m_held < 56; m_held += 8) {
        if (m_next == m_end) {
            const std::size_t count = m_source ? m_source(m_buffer, sizeof m_buffer) : 0;
            if (count == 0) {
                // Once the source has reported the end, it is not asked again.
                m_source = nullptr;
                return;
            }
            // Reversed on arrival, so that the rest of the decoder knows one bit order only.
            if (m_order == CcittBitOrder::LowBitFirst)
                for (std::size_t i = 0; i < count; ++i) m_buffer[i] = reversedBytes[m_buffer[i]];
            m_next = m_buffer;
            m_end = m_buffer + count;
            m_bytesRead += count;
        }
        m_bits |= std::uint64_t(*m_next++) << (56 - m_held);
    }
}

// How a run or a row has ended.
enum class Ending { Complete, Eol, Premature };

class Decoder final : public CCITTDecoder {
public:
    void initialize(CcittMode mode, CcittBitOrder bitOrder, std::uint32_t options,
                    std::uint32_t width) override;
    bool decodeBlock(const void* data, std::size_t size, void* rows, std::size_t byteCount) override;
    void begin(DataStreamInterface* stream) override;
    void begin(const void* data, std::size_t size) override;
    void begin(const BoundedReader& data) override;
    bool decodeRows(void* rows, std::size_t byteCount) override;
    bool hasRepairedRows() const override { return m_hasRepairedRows; }
    bool hasEnded() const override { return m_hasEnded; }

private:
    void start(BitInput::Source source);
    bool decodeRow();
    bool passEol();
    Ending decodeRuns();
    Ending decodeSteps();
    Ending decodeRunPair(int& a0);
    Ending finishEolStep(int a0);
    template <class Table> Ending decodeRun(const Table& table, int& position);
    void paintRow(std::uint8_t* row) const;

    // A row starts white and each change flips the color, so an even count means white.
    Color color() const { return Color(m_changes.size() % 2); }
    // A run of no pixels leaves no trace, so a row never has more changes than pixels.
    void changeAt(int position) {
        if (!m_changes.empty() && m_changes.back() == position)
            m_changes.pop_back();
        else
            m_changes.push_back(position);
    }
    int cutAtWidth(int position) {
        if (position <= m_width) return position;
        m_hasRepairedRows = true;
        return m_width;
    }
    // Ends an open black run at the position reached, so that the rest of a broken row is white.
    Ending completeWithWhite(int position, Ending ending) {
        if (color() == Black) changeAt(position);
        return ending;
    }

    CcittMode m_mode = CcittMode::ModifiedHuffman;
    CcittBitOrder m_bitOrder = CcittBitOrder::HighBitFirst;
    std::uint32_t m_options = CcittOption::None;
    int m_width = 0;
    Changes m_changes, m_changesAbove;
    bool m_isInEol = false; // its zeros have been read
    bool m_hasRepairedRows = false;
    bool m_hasEnded = false;
    BitInput m_input;
};

void Decoder::initialize(CcittMode mode, CcittBitOrder bitOrder, std::uint32_t options, std::uint32_t width) {
    m_mode = mode;
    m_bitOrder = bitOrder;
    m_options = options;
    // A width beyond the limit becomes 0, and decodeRows refuses that.
    m_width = width <= mostPixelsInRow ? int(width) : 0;
    start(nullptr);
}

void Decoder::start(BitInput::Source source) {
    m_input.open(std::move(source), m_bitOrder);
    m_isInEol = m_hasRepairedRows = m_hasEnded = false;
    // Above the first row lies an imaginary white one, which has only the closing changes.
    m_changesAbove.clear();
    closeChanges(m_changesAbove, m_width);
}

void Decoder::begin(DataStreamInterface* stream) {
    start([stream](std::uint8_t* buffer, std::size_t capacity) {
        int delivered = 0;
        if (stream) stream->read(int(capacity), buffer, delivered);
        // A negative count is taken as the end of the data.
        return std::size_t(std::max(delivered, 0));
    });
}

void Decoder::begin(const void* data, std::size_t size) {
    // Only the pointer is kept, so the caller's memory must stay valid while rows are being
    // decoded.
    start([next = static_cast<const std::uint8_t*>(data), size](std::uint8_t* buffer,
                                                                std::size_t capacity) mutable {
        const std::size_t count = std::min(size, capacity);
        std::copy_n(next, count, buffer);
        next += count;
        size -= count;
        return count;
    });
}

void Decoder::begin(const BoundedReader& data) {
    start([data, offset = std::uint64_t(0)](std::uint8_t* buffer, std::size_t capacity) mutable {
        const std::size_t count = data.readSome(offset, capacity, buffer);
        offset += count;
        return count;
    });
}

bool Decoder::decodeBlock(const void* data, std::size_t size, void* rows, std::size_t byteCount) {
    // Rows that decoding does not reach are thus white.
    std::fill_n(static_cast<std::uint8_t*>(rows), byteCount, 0);
    begin(data, size);
    return decodeRows(rows, byteCount);
}

bool Decoder::decodeRows(void* rows, std::size_t byteCount) {
    if (m_width == 0) return false;
    const std::size_t rowBytes = (std::size_t(m_width) + 7) / 8;
    auto* row = static_cast<std::uint8_t*>(rows);
    for (; byteCount >= rowBytes; byteCount -= rowBytes, row += rowBytes) {
        m_changes.clear();
        const bool isDecoded = decodeRow();
        // Painting and the next row's search for b1 both stop at the closing changes, so they must
        // be added before either. A row that failed is painted as well, as far as it came; the
        // rows after it are left untouched.
        closeChanges(m_changes, m_width);
        paintRow(row);
        m_changes.swap(m_changesAbove);
        if (!isDecoded) return false;
    }
    return true;
}

bool Decoder::decodeRow() {
    if (m_mode == CcittMode::Group4) {
        constexpr unsigned bothEols = eolCode.bits << eolCode.length | eolCode.bits;
        // Looks ahead without consuming, and again for every row. Only two whole EOLs count as the
        // end, so code that is cut off does not set this.
        m_hasEnded = m_input.has(2 * eolCode.length) && m_input.peek(2 * eolCode.length) == bothEols;
        const Ending ending = decodeSteps();
        if (ending == Ending::Eol) {
            // decodeSteps has taken the eleven zeros of the first EOL. Its final 1 and the second
            // EOL, 13 bits, remain.
            constexpr int restOfBothEols = 1 + eolCode.length;
            m_input.has(restOfBothEols);
            m_input.drop(restOfBothEols);
        }
        return ending == Ending::Complete;
    }
    const bool hasEols = m_mode == CcittMode::Group3 || m_mode == CcittMode::Group3TwoDimensional;
    if (hasEols && !passEol()) return false;
    bool isRuns = true;
    if (m_mode == CcittMode::Group3TwoDimensional) {
        if (!m_input.has(1)) return false;
        // A 1 announces a row of run lengths, a 0 one coded against the row above.
        isRuns = m_input.peek(1);
        m_input.drop(1);
    }
    const Ending ending = isRuns ? decodeRuns() : decodeSteps();
    // The zeros of an EOL that came too early are already consumed. The flag tells passEol not to
    // search for them again but to go on to the 1.
    m_isInEol = ending == Ending::Eol;
    m_hasRepairedRows |= m_isInEol;
    if (!hasEols && m_options & (CcittOption::AlignToByte | CcittOption::AlignToWord))
        m_input.alignTo(m_options & CcittOption::AlignToByte ? 8 : 16);
    // Unlike in Group 4, a row cut short by an EOL counts as decoded, since the next row can start
    // from that EOL.
    return ending != Ending::Premature;
}

// Skips whatever stands before the next EOL, and the EOL. Returns false at the end of the data.
bool Decoder::passEol() {
    while (!m_isInEol) {
        if (!m_input.has(eolZeros)) return false;
        m_isInEol = m_input.peek(eolZeros) == 0;
        // Moves on by a single bit, since an EOL may begin at any bit position.
        m_input.drop(m_isInEol ? eolZeros : 1);
    }
    // Further zeros are fill; the first 1 completes the EOL.
    while (m_isInEol) {
        if (!m_input.has(1)) return false;
        m_isInEol = m_input.peek(1) == 0;
        m_input.drop(1);
    }
    return true;
}

// Moves `position` to the end of the run, or as far as its codes reach.
template <class Table> Ending Decoder::decodeRun(const Table& table, int& position) {
    for (;;) {
        // Near the end the index is padded with zeros. A run code found that way is still
        // accepted, and only a failed lookup is put down to missing data.
        const bool isIndexWhole = m_input.has(table.indexBits);
        const Word word = table.words[m_input.peek(table.indexBits)];
        if (word.meaning != Meaning::Terminating && word.meaning != Meaning::MakeUp) {
            if (!isIndexWhole) return Ending::Premature;
            if (word.meaning == Meaning::Invalid) throwBadCode(table.name, position);
            m_input.drop(word.length);
            return Ending::Eol;
        }
        m_input.drop(word.length);
        // Make-up codes add up until a terminating one comes: 200 pixels are 192 + 8.
        position = cutAtWidth(position + word.value);
        if (word.meaning == Meaning::Terminating) return Ending::Complete;
    }
}

Ending Decoder::decodeRuns() {
    // The change is entered after each run, which switches the color for the next. A row that
    // begins black starts with a white run of 0 and so gets a change at 0.
    for (int position = 0; position < m_width; changeAt(position)) {
        const Ending ending =
            color() == White ? decodeRun(whiteTable, position) : decodeRun(blackTable, position);
        if (ending != Ending::Complete) return completeWithWhite(position, ending);
    }
    return Ending::Complete;
}

Ending Decoder::decodeSteps() {
    ReferenceCursor above(m_changesAbove);
    const int width = m_width;
    // Starting at -1 lets a change at pixel 0 lie right of a0. After each step b1 is moved past
    // a0, which is below the width there because the loop has returned otherwise.
    for (int a0 = -1;; above.movePast(a0)) { // starts before the first pixel
        m_input.has(stepTable.indexBits);
        const Word word = stepTable.words[m_input.peek(stepTable.indexBits)];
        m_input.drop(word.length);
        if (word.meaning == Meaning::Vertical) {
            const int a1 = above.b1() + word.value;
            // Changes must rise strictly. With b1 at 8 and an offset of -2, a1 is 6, which is
            // refused if a0 is already 6.
            if (a1 <= a0) return completeWithWhite(std::max(a0, 0), Ending::Premature);
            a0 = cutAtWidth(a1);
            m_changes.push_back(a0);
            // The next b1 must lead to the opposite color; a pass or a pair of runs leaves the
            // color as it was.
            above.switchColor();
        } else if (word.meaning == Meaning::Horizontal) {
            if (const Ending ending = decodeRunPair(a0); ending != Ending::Complete) return ending;
        } else if (word.meaning == Meaning::Pass) {
            // No change is recorded, so the current run simply continues below b2.
            a0 = above.b2();
        } else if (word.meaning == Meaning::Extension) {
            m_hasRepairedRows = true;
            return Ending::Complete;
        } else {
            return finishEolStep(std::max(a0, 0));
        }
        if (a0 >= width) return Ending::Complete;
    }
}

Ending Decoder::decodeRunPair(int& a0) {
    // Runs are counted from pixel 0, not from the -1 before the row.
    const int start = std::max(a0, 0);
    a0 = start;
    for (int run = 0; run < 2; ++run) {
        const bool isWhite = color() == White;
        const Ending ending = isWhite ? decodeRun(whiteTable, a0) : decodeRun(blackTable, a0);
        // A pair must be complete, so an EOL inside it is an error and not an early end of the
        // row.
        if (ending == Ending::Eol) throwBadCode(isWhite ? whiteTable.name : blackTable.name, a0);
        if (ending == Ending::Premature) return completeWithWhite(a0, ending);
        changeAt(a0);
    }
    // Two empty runs are refused, so every step that continues the row moves a0 to the right.
    return a0 > start ? Ending::Complete : completeWithWhite(a0, Ending::Premature);
}

// The zeros that the step table has found must go on.
Ending Decoder::finishEolStep(int a0) {
    // The step table has matched 7 of the 11 zeros, so 4 are still to be checked.
    constexpr int furtherZeros = eolZeros - stepTable.indexBits;
    if (!m_input.has(furtherZeros)) return completeWithWhite(a0, Ending::Premature);
    if (m_input.peek(furtherZeros) != 0) throwBadCode("EOL", a0);
    m_input.drop(furtherZeros);
    return Ending::Eol;
}

void Decoder::paintRow(std::uint8_t* row) const {
    const int width = m_width;
    setBitRun(row, 0, 0, width);
    // Pairs of changes bound the black runs. If the last run is open, the first closing change
    // ends it: {0} at width 12 becomes {0, 12, 12, 12} and paints 12 pixels.
    for (const int* change = m_changes.data(); change[0] < width; change += 2)
        setBitRun(row, 1, change[0], change[1] - change[0]);
}

} // namespace

std::unique_ptr<CCITTDecoder> createCCITTDecoder() { return std::make_unique<Decoder>(); }

} // namespace Pictor
