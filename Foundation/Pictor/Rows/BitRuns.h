// Spans of one-bit pixels. Bit positions count from the most significant bit of the first byte. No byte is
// touched that holds none of the bits asked for.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Pictor {

struct BitCursor {
    const void* line;
    std::ptrdiff_t position = 0;
};

// The number of equal bits from the cursor on, at most `maximum`; the cursor moves behind them.
int scanBitRun(BitCursor& cursor, int& value, int maximum);

void setBitRun(void* target, int value, std::ptrdiff_t position, int count);

// Clears the bits behind the last pixel of a line, up to the end of its byte.
inline void clearTrailingBits(void* line, std::size_t width) {
    setBitRun(line, 0, std::ptrdiff_t(width), int(-width % 8));
}

// `reversed` takes the last bit first.
void copyBits(void* target, std::ptrdiff_t targetPosition, const void* source, std::ptrdiff_t sourcePosition,
              int count, bool reversed = false);
inline void copyLeadingBits(void* target, const void* source, int count) {
    copyBits(target, 0, source, 0, count);
}

// Only set bits are written.
void paintOneBitRuns(const void* source, std::ptrdiff_t sourcePosition, void* target,
                     std::ptrdiff_t targetPosition, int count, bool reversed = false);

} // namespace Pictor
