// The error-correcting codes of checksummed blocks, and the shapes of the blocks that they give. A block is a
// matrix of bits in which every column is one codeword: see Archive/FORMAT.md.
#pragma once

#include "Platform/Base/Types.h"

#include <algorithm>
#include <bit>

struct CRCBlockShape {
    UINT rows;
    UINT columns;

    constexpr UINT bytes() const { return (rows * columns + 7) / 8; }
};

class CRCParameters {
public:
    // More than 64, so that damage to eight bytes in a row touches no column twice.
    static constexpr UINT MinimumColumns = 65;
    // Sizes given to this class stay within it.
    static constexpr UINT MaximumBlockBytes = 65536;

    // For a block that is written, and for one that is read. The two agree on every block.
    static const CRCParameters& forDataBytes(UINT dataBytes);
    static const CRCParameters& forBlockBytes(UINT blockBytes);

    // Codes are constants: one that is not valid does not compile.
    consteval CRCParameters(UINT checksumBits, UINT reflectedPolynomial, UINT longestCodeword,
                            UINT columnStep)
        : checksumSize(checksumBits), polynomial(reflectedPolynomial), codewordLength(longestCodeword),
          columnMultiple(columnStep),
          lengthFieldBits(
              std::bit_width((std::max(codewordLength * columnMultiple, MinimumColumns) + 7) / 8 - 1)) {
        if (checksumSize < 2 || checksumSize > 32 || UInt64(polynomial) >> checksumSize != 0 ||
            codewordLength * columnMultiple < 9 || columnMultiple % 2 != 0 || !tellsAllRowsApart())
            throw "not a usable code";
    }

    // One step of a column's checksum register, after the next bit was XORed into it.
    constexpr UINT shift(UINT reg) const { return reg >> 1 ^ (reg & 1 ? polynomial : 0); }
    // The syndrome of an error in the last row; each `shift` gives that of the row above.
    constexpr UINT lastRowSyndrome() const { return UINT(1) << (checksumSize - 1); }

    constexpr CRCBlockShape shapeForData(UINT dataBytes) const {
        const UINT bits = lengthFieldBits + 8 * dataBytes;
        const UINT dataRows = codewordLength - checksumSize;
        if (bits <= dataRows * MinimumColumns)
            return {(bits + MinimumColumns - 1) / MinimumColumns + checksumSize, MinimumColumns};
        const UINT extra = (bits + dataRows - 1) / dataRows - MinimumColumns;
        return {codewordLength,
                MinimumColumns + (extra + columnMultiple - 1) / columnMultiple * columnMultiple};
    }

    constexpr CRCBlockShape shapeOfBlock(UINT blockBytes) const {
        const UINT columns = 8 * blockBytes / codewordLength;
        if (columns < MinimumColumns) return {8 * blockBytes / MinimumColumns, MinimumColumns};
        return {codewordLength, columns - (columns - MinimumColumns) % columnMultiple};
    }

    // The bits above the checksum rows; 0, with a warning, for a block too short to hold those.
    constexpr UINT preChecksumBits(CRCBlockShape shape) const {
        if (shape.rows >= checksumSize) return (shape.rows - checksumSize) * shape.columns;
        warnOfTooFewRows(shape.rows);
        return 0;
    }

    // The most data bytes that a block of this size holds.
    constexpr UINT capacity(UINT blockBytes) const {
        return (std::max(preChecksumBits(shapeOfBlock(blockBytes)), lengthFieldBits) - lengthFieldBits) / 8;
    }

    const UINT checksumSize;    // bits of a column's checksum
    const UINT polynomial;      // reflected
    const UINT codewordLength;  // the most rows of a block
    const UINT columnMultiple;  // columns are added in steps of this many
    const UINT lengthFieldBits; // width of the field that counts the padding bytes

private:
    // The register runs in a cycle, so the syndromes differ as long as the first does not come again.
    constexpr bool tellsAllRowsApart() const {
        UINT syndrome = lastRowSyndrome();
        for (UINT row = 1; row < codewordLength; ++row) {
            syndrome = shift(syndrome);
            if (syndrome == lastRowSyndrome()) return false;
        }
        return (polynomial & lastRowSyndrome()) != 0;
    }
    void warnOfTooFewRows(UINT rows) const;
};
