/*
 * Turns each bitmap row into a list of the positions where its color changes, then writes fax code
 * words for that list. Code words go through `putBits` into a 64-bit accumulator, from which whole
 * bytes move to the caller's buffer. Two-dimensional rows are coded against the change list of the
 * row above, so rows must come in order after `begin`. `finish` has to come last, because up to 7
 * bits may still wait in the accumulator. An overflow is remembered until the next `begin`.
 */
#include "Pictor/Codecs/Ccitt/CcittEncoder.h"

#include "Pictor/Codecs/Ccitt/CcittCodes.h"
#include "Pictor/Codecs/Streams/ByteOrder.h"

#include <cstdlib>

namespace Pictor {

using namespace Ccitt;

namespace {

// Looks at 64 pixels at a time.
void findChanges(const std::uint8_t* row, int width, Changes& changes) {
    constexpr std::uint64_t highestBit = 1ULL << 63;
    changes.clear();
    std::uint64_t pixelBefore = 0;
    for (int x = 0; x < width; x += 64, row += 8) {
        std::uint64_t pixels;
        std::uint64_t inside = ~0ULL;
        if (const int left = width - x; left >= 64) {
            pixels = bigEndian<std::uint64_t>(row);
        } else {
            // Copies only the bytes that belong to the row, since reading a full word here could
            // run past the end of the caller's memory.
            std::uint8_t last[8] = {};
            std::copy_n(row, (left + 7) / 8, last);
            pixels = bigEndian<std::uint64_t>(last);
            inside <<= 64 - left;
        }
        // A bit is set where a pixel differs from its left neighbour, with white ahead of the
        // first pixel. For the 8-pixel row 0x0F this gives the change 4; the one at 8 is padding
        // and is masked out by `inside`.
        for (std::uint64_t edges = (pixels ^ (pixels >> 1 | pixelBefore << 63)) & inside; edges != 0;) {
            const int offset = std::countl_zero(edges);
            changes.push_back(x + offset);
            edges ^= highestBit >> offset;
        }
        pixelBefore = pixels & 1;
    }
    closeChanges(changes, width);
}

class Encoder final : public CCITTEncoder {
public:
    void initialize(CcittMode mode, CcittBitOrder bitOrder, std::uint32_t options,
                    std::uint32_t width) override;
    bool encodeBlock(const void* rows, std::size_t byteCount, void* buffer, std::size_t capacity,
                     std::size_t& count) override;
    void begin(void* buffer, std::size_t capacity) override;
    void* resetOutput() override;
    bool encodeRows(const void* rows, std::size_t byteCount, std::size_t& produced) override;
    std::size_t finish(std::size_t& produced) override;

private:
    void encodeRow();
    void encodeRuns();
    void encodeSteps();
    void putRun(Color color, int pixels);
    void put(Code code) { putBits(code.bits, code.length); }
    void putBits(unsigned bits, int length);
    void storeWholeBytes();
    void padByte() { putBits(0, -m_held & 7); }
    std::size_t handOver(std::size_t start);

    CcittMode m_mode = CcittMode::ModifiedHuffman;
    CcittBitOrder m_bitOrder = CcittBitOrder::HighBitFirst;
    std::uint32_t m_options = CcittOption::None;
    int m_width = 0;
    Changes m_changes, m_changesAbove;
    bool m_isRunsNext = true; // in Group3TwoDimensional every second row is

    std::uint8_t* m_buffer = nullptr;
    std::size_t m_capacity = 0;
    std::size_t m_count = 0;
    std::uint64_t m_bits = 0; // its lowest `m_held` bits are not stored yet
    int m_held = 0;
    bool m_hasOverflowed = false;
};

void Encoder::initialize(CcittMode mode, CcittBitOrder bitOrder, std::uint32_t options, std::uint32_t width) {
    m_mode = mode;
    m_bitOrder = bitOrder;
    m_options = options;
    // Too large a width becomes 0, which `encodeRows` refuses. `begin` has to follow, because it
    // closes the list above with this width.
    m_width = width <= mostPixelsInRow ? int(width) : 0;
    begin(nullptr, 0);
}

void Encoder::begin(void* buffer, std::size_t capacity) {
    m_buffer = static_cast<std::uint8_t*>(buffer);
    m_capacity = capacity;
    m_count = 0;
    m_held = 0;
    m_hasOverflowed = false;
    m_isRunsNext = true;
    // The row above the first one counts as all white, so its list has no change ahead of the
    // width.
    m_changesAbove.clear();
    closeChanges(m_changesAbove, m_width);
}

void* Encoder::resetOutput() {
    // The held bits and the reference row are kept, so the image goes on in the middle of a byte
    // if need be.
    m_count = 0;
    return m_buffer;
}

bool Encoder::encodeBlock(const void* rows, std::size_t byteCount, void* buffer, std::size_t capacity,
                          std::size_t& count) {
    begin(buffer, capacity);
    const bool areRowsEncoded = encodeRows(rows, byteCount, count);
    if (areRowsEncoded) finish(count);
    // `finish` has set only its own share, so the total replaces it.
    count = m_count;
    return areRowsEncoded && !m_hasOverflowed;
}

bool Encoder::encodeRows(const void* rows, std::size_t byteCount, std::size_t& produced) {
    produced = 0;
    if (m_width == 0) return false;
    const std::size_t start = m_count;
    const std::size_t rowBytes = (std::size_t(m_width) + 7) / 8;
    const auto* row = static_cast<const std::uint8_t*>(rows);
    for (; byteCount >= rowBytes && !m_hasOverflowed; byteCount -= rowBytes, row += rowBytes) {
        findChanges(row, m_width, m_changes);
        encodeRow();
        // This row becomes the reference of the next one, and the older list's memory is used
        // again.
        m_changes.swap(m_changesAbove);
    }
    produced = handOver(start);
    return !m_hasOverflowed;
}

std::size_t Encoder::finish(std::size_t& produced) {
    const std::size_t start = m_count;
    // At most 7 bits are held here. With two EOLs of 12 bits that makes 31, which padding rounds
    // up to 4 bytes.
    if (m_mode == CcittMode::Group4) {
        put(eolCode);
        put(eolCode);
    }
    padByte();
    return produced = handOver(start);
}

// Makes the bytes from `start` on ready for the caller, and returns their count.
std::size_t Encoder::handOver(std::size_t start) {
    // Bytes ahead of `start` have been handed over already; reversing them again would undo their
    // bit order.
    storeWholeBytes();
    if (m_bitOrder != CcittBitOrder::HighBitFirst)
        for (std::size_t i = start; i < m_count; ++i) m_buffer[i] = reversedBytes[m_buffer[i]];
    return m_count - start;
}

void Encoder::encodeRow() {
    if (m_mode == CcittMode::Group4) return encodeSteps();
    const bool alternates = m_mode == CcittMode::Group3TwoDimensional;
    if (!(m_options & CcittOption::NoEol)) {
        // Zeros are put in so that the EOL ends on a byte boundary: with 3 bits held, 3 + 12 needs
        // 1 more to reach 16.
        if (m_options & CcittOption::FillBeforeEol) putBits(0, -(m_held + eolCode.length) & 7);
        put(eolCode);
        // The tag bit behind the EOL is 1 when the row is coded as runs and 0 when it refers to
        // the row above.
        if (alternates) putBits(m_isRunsNext, 1);
    }
    if (m_isRunsNext)
        encodeRuns();
    else
        encodeSteps();
    if (alternates) m_isRunsNext = !m_isRunsNext;
}

void Encoder::encodeRuns() {
    int position = 0;
    // Runs alternate from white, so a row that begins black gets a white run of 0 first. Changes
    // at 4 and 8 give white 4, black 4.
    for (std::size_t i = 0; position < m_width; ++i) {
        putRun(Color(i % 2), m_changes[i] - position);
        position = m_changes[i];
    }
    if (!(m_options & (CcittOption::AlignToByte | CcittOption::AlignToWord))) return;
    padByte();
    // `m_count` knows only stored bytes, so the padded byte must be stored before the count is
    // tested for being odd.
    storeWholeBytes();
    if (m_options & CcittOption::AlignToWord && m_count % 2) putBits(0, 8);
}

// Codes 0x0F under a white row of 8 pixels thus: a1 is 4 and b1 is 8, too far apart for a vertical
// code, so a horizontal code with white 4 and black 4 ends the row. The same row once more needs
// just two vertical codes of offset 0, at 4 and at 8.
void Encoder::encodeSteps() {
    ReferenceCursor above(m_changesAbove);
    const int* const changes = m_changes.data();
    const int width = m_width;
    std::size_t next = 0; // the index of a1, which also tells the color at a0
    for (int a0 = 0;; above.movePast(a0)) {
        const int a1 = changes[next];
        if (above.b2() < a1) {
            put(passCode);
            a0 = above.b2();
        } else if (const int offset = a1 - above.b1(); std::abs(offset) <= mostVerticalOffset) {
            put(verticalCodes[offset + mostVerticalOffset]);
            a0 = a1;
            ++next;
            above.switchColor();
        } else {
            // When a1 is already the width, this reads the entry behind it, so a closed list needs
            // more than one closing entry.
            const int a2 = changes[next + 1];
            put(horizontalCode);
            putRun(Color(next % 2), a1 - a0);
            putRun(Color(1 - next % 2), a2 - a1);
            a0 = a2;
            next += 2;
        }
        if (a0 >= width) return;
    }
}

// A run of 2700 pixels takes the make-up codes for 2560 and 128, then the code for 12. The last
// code is written even for 0 pixels, because it is what ends a run.
void Encoder::putRun(Color color, int pixels) {
    while (pixels >= makeUpStep) {
        const int steps = std::min(pixels, longestMakeUp) / makeUpStep;
        put(runCodes[makeUpStep - 1 + steps].code[color]);
        pixels -= steps * makeUpStep;
    }
    put(runCodes[pixels].code[color]);
}

void Encoder::putBits(unsigned bits, int length) {
    // At most 47 bits are held on entry, so up to 17 more fit without pushing out any that are not
    // stored.
    m_bits = m_bits << length | bits;
    m_held += length;
    if (m_held >= 48) storeWholeBytes();
}

void Encoder::storeWholeBytes() {
    const std::size_t wanted = std::size_t(m_held / 8);
    const std::size_t count = std::min(wanted, m_capacity - m_count);
    m_hasOverflowed |= count < wanted;
    std::uint8_t* const bytes = m_buffer + m_count;
    // With 21 bits held, the lowest 5 are shifted away and stay for later, and the 2 bytes above
    // them are stored, highest first. Bytes that do not fit are dropped.
    const std::uint64_t bits = m_bits >> m_held % 8;
    for (std::size_t i = 0; i < count; ++i) bytes[i] = std::uint8_t(bits >> 8 * (wanted - 1 - i));
    m_count += count;
    m_held %= 8;
}

} // namespace

std::unique_ptr<CCITTEncoder> createCCITTEncoder() { return std::make_unique<Encoder>(); }

} // namespace Pictor
