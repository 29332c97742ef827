/*
 * Treats a block as a matrix of bits, stored row by row, whose last rows hold a checksum of each
 * column. `encode` pads the data, notes the padding and fills those rows. `decode` runs the same
 * computation again, which leaves zeros there if the checksums match and a syndrome in each column
 * where they don't. ErrorLocator turns a syndrome into rows, and BitMatrix flips the bits there.
 * The length field must be written before the checksums are added and read after the correction.
 */
#include "Bedrock/Archive/Streams/CRCBlock.h"

#include "Bedrock/Archive/Streams/CRCParameters.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <cstring>
#include <vector>

namespace {

// Finds the fewest rows of a column whose errors together give a syndrome.
class ErrorLocator {
public:
    ErrorLocator(const CRCParameters& code, UINT rows) : m_syndromes(rows) {
        UINT syndrome = code.lastRowSyndrome();
        // An error one row further from the end passes through one more shift, so entry 0 belongs
        // to the last row and entry i to the row i above it.
        for (UINT& ofRow : m_syndromes) ofRow = std::exchange(syndrome, code.shift(syndrome));
    }

    // The result refers to a member that the next call overwrites. It is empty if no set matches,
    // and the first match if several sets of the smallest size do.
    const std::vector<UINT>& locate(UINT syndrome) {
        m_found.clear();
        m_matches = 0;
        for (UINT size = 1; size <= m_syndromes.size() && m_matches == 0; ++size)
            search(syndrome, size, UINT(m_syndromes.size()));
        if (m_matches == 0) dbgWarn("Impossible exhaustion of error checksums!");
        if (m_matches > 1 && !std::exchange(m_hasWarnedOfAmbiguity, true))
            dbgWarn(formatText("Ambiguous error correction, distance = %d", m_found.size()));
        return m_found;
    }

private:
    // Tries the sets of `size` rows among the last `limit` in colexicographic order, up to the second match.
    void search(UINT syndrome, UINT size, UINT limit) {
        // `fromEnd` is the farthest row of the set, and the recursion takes the others from the
        // rows nearer the end, so no set comes up twice. With size 3 it starts at 2, which leaves
        // distances 0 and 1 for the other two.
        for (UINT fromEnd = size - 1; fromEnd < limit && m_matches < 2; ++fromEnd) {
            const UINT rest = syndrome ^ m_syndromes[fromEnd];
            if (size == 1 && rest != 0) continue;
            m_candidate.push_back(UINT(m_syndromes.size()) - 1 - fromEnd);
            if (size > 1)
                search(rest, size - 1, fromEnd);
            else if (++m_matches == 1)
                m_found = m_candidate;
            m_candidate.pop_back();
        }
    }

    std::vector<UINT> m_syndromes; // of one error, by its distance from the last row
    std::vector<UINT> m_candidate;
    std::vector<UINT> m_found;
    int m_matches = 0;
    bool m_hasWarnedOfAmbiguity = false;
};

class BitMatrix {
public:
    BitMatrix(BYTE* bytes, const CRCParameters& code, CRCBlockShape shape)
        : m_bytes(bytes), m_code(code), m_shape(shape), m_dataBits(code.preChecksumBits(shape)) {}

    // Must hold before the length field is used: in a smaller block the unsigned
    // `lengthFieldStart` would wrap around.
    bool hasLengthField() const { return m_dataBits >= m_code.lengthFieldBits; }
    UINT capacity() const { return lengthFieldStart() / 8; }
    UINT paddingBytes() const { return UINT(wordAt(lengthFieldStart()) & lowBits(m_code.lengthFieldBits)); }
    void addPaddingBytes(UINT count) { flipBits(lengthFieldStart(), count); }

    // XORs the checksum of each column's data into its checksum rows. Returns whether those are all zero
    // then.
    bool addChecksums() {
        UInt64 remaining = 0;
        for (UINT column = 0; column < m_shape.columns; column += WordBits)
            remaining |= addChecksumsFrom(column);
        return remaining == 0;
    }

    // After `addChecksums` on a block that was read, these bits are the column's syndrome.
    UINT storedChecksum(UINT column) const {
        UINT checksum = 0;
        for (UINT bit = 0; bit < m_code.checksumSize; ++bit)
            checksum |= bitAt(dataRows() + bit, column) << bit;
        return checksum;
    }

    // Compares with the definition, bit by bit.
    bool areChecksumsRight() const {
        for (UINT column = 0; column < m_shape.columns; ++column) {
            UINT checksum = 0;
            for (UINT row = 0; row < dataRows(); ++row)
                checksum = m_code.shift(checksum ^ bitAt(row, column));
            if (checksum != storedChecksum(column)) return false;
        }
        return true;
    }

    void correctErrors() {
        ErrorLocator locator(m_code, m_shape.rows);
        for (UINT column = 0; column < m_shape.columns; ++column)
            if (const UINT syndrome = storedChecksum(column)) correctColumn(column, locator.locate(syndrome));
    }

private:
    // The bits that one unaligned load delivers from any bit position.
    static constexpr UINT WordBits = 56;
    static UInt64 lowBits(UINT count) { return (UInt64(1) << count) - 1; }

    UINT dataRows() const { return m_shape.rows - m_code.checksumSize; }
    UINT lengthFieldStart() const { return m_dataBits - m_code.lengthFieldBits; }
    UINT bitAt(UINT row, UINT column) const { return wordAt(row * m_shape.columns + column) & 1; }

    // Loads 8 bytes from the one that holds `bit`. The shift drops up to 7 bits, so at least 57
    // remain. Near the end of a block the load reaches past it.
    UInt64 wordAt(UINT bit) const {
        UInt64 word;
        std::memcpy(&word, m_bytes + bit / 8, sizeof word);
        return word >> bit % 8;
    }

    void flipBits(UINT firstBit, UInt64 bits) {
        // Rounding down to a whole byte makes `wordAt` shift nothing, so the full word can be
        // written back. Bit 19 is bit 3 of the word at byte 2.
        const UInt64 word = wordAt(firstBit / 8 * 8) ^ bits << firstBit % 8;
        std::memcpy(m_bytes + firstBit / 8, &word, sizeof word);
    }

    // Runs the registers of 56 neighbouring columns at once: word `row + t` of the ring holds bit t of them
    // all, so that a shift moves nothing. Returns the bits that are set in their checksum rows afterwards.
    UInt64 addChecksumsFrom(UINT firstColumn) {
        constexpr UINT RingSize = 32;
        UInt64 ring[RingSize] = {};
        const UINT rows = dataRows();
        const UINT columns = m_shape.columns;
        const UINT polynomial = m_code.polynomial;
        for (UINT row = 0; row < rows; ++row) {
            // Bit 0 of the registers leaves the ring here, is combined with the data and is fed
            // back at the set bits of the polynomial. The emptied word serves as bit 31 for the
            // next row. In row 0 a tap at bit 3 goes to word 4, which is bit 3 for row 1.
            const UInt64 feedback =
                std::exchange(ring[row % RingSize], 0) ^ wordAt(row * columns + firstColumn);
            for (UINT taps = polynomial; taps != 0; taps &= taps - 1)
                ring[(row + 1 + std::countr_zero(taps)) % RingSize] ^= feedback;
        }

        // Higher bits belong to other columns or to the next row. XOR carries nothing between
        // bits, so they did not disturb the ring, but they must not be written.
        const UInt64 mask = lowBits(std::min(WordBits, columns - firstColumn));
        UInt64 remaining = 0;
        for (UINT row = rows; row < m_shape.rows; ++row) {
            flipBits(row * columns + firstColumn, ring[row % RingSize] & mask);
            remaining |= wordAt(row * columns + firstColumn) & mask;
        }
        return remaining;
    }

    void correctColumn(UINT column, const std::vector<UINT>& wrongRows) {
        int rescued = 0;
        for (const UINT row : wrongRows) {
            // A wrong checksum bit is left alone, because nothing reads the checksums after this.
            if (row >= dataRows()) continue;
            flipBits(row * m_shape.columns + column, 1);
            ++rescued;
        }
        // In this test mode the writer damages one bit per column, which is not to be reported as
        // a rescue.
        const int injected = DebugModes::TestCRCFile.isSet() ? 1 : 0;
        if (rescued > injected)
            dbgWarn(formatText("Error-correcting codes rescued %d bit(s)!", rescued - injected));
        else if (!injected && !wrongRows.empty())
            dbgWarn("Error-correcting codes detect bad bits, but only in a checksum.");
    }

    BYTE* const m_bytes;
    const CRCParameters& m_code;
    const CRCBlockShape m_shape;
    const UINT m_dataBits;
};

} // namespace

UINT CRCBlock::encode(BYTE* buffer, UINT dataBytes) {
    const CRCParameters& code = CRCParameters::forDataBytes(dataBytes);
    const CRCBlockShape shape = code.shapeForData(dataBytes);
    // Padding count and checksums are XORed into this area, so they come out right only if it
    // starts as zeros.
    std::fill(buffer + dataBytes, buffer + shape.bytes(), 0);
    BitMatrix matrix(buffer, code, shape);
    matrix.addPaddingBytes(matrix.capacity() - dataBytes);
    matrix.addChecksums();
    if (DebugModes::TestCRCFile.isSet() && !matrix.areChecksumsRight()) dbgAssertionFailed();
    return shape.bytes();
}

std::optional<UINT> CRCBlock::decode(BYTE* buffer, UINT blockBytes) {
    const CRCParameters& code = CRCParameters::forBlockBytes(blockBytes);
    BitMatrix matrix(buffer, code, code.shapeOfBlock(blockBytes));
    if (!matrix.hasLengthField()) return std::nullopt;
    if (!matrix.addChecksums()) matrix.correctErrors();
    // A larger count would make the unsigned subtraction below wrap around.
    if (matrix.paddingBytes() > matrix.capacity()) return std::nullopt;
    return matrix.capacity() - matrix.paddingBytes();
}
