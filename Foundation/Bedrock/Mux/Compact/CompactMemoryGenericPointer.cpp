/*
 * Packs a model index and a file offset into one number and guards its ownership: a move empties
 * the source, and a pointer in use is not overwritten. Reading the block is left to the locator.
 */
#include "Bedrock/Mux/Compact/CompactMemoryGenericPointer.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Mux/Compact/CompactBlockLayout.h"
#include "Bedrock/Mux/Compact/CompactMemoryLocator.h"

CompactMemoryGenericPointer& CompactMemoryGenericPointer::operator=(CompactMemoryGenericPointer&& other) {
    if (this == &other) return *this;
    if (isNull())
        m_value = std::exchange(other.m_value, 0);
    else
        dbgAssertionFailed();
    return *this;
}

void CompactMemoryGenericPointer::assignGenericFromReusable(const CompactMemoryGenericPointer& other) {
    if (this != &other && !isNull()) return dbgAssertionFailed();
    m_value = other.m_value;
}

void CompactMemoryGenericPointer::setCompactAddress(BYTE accumulatorIndex, UInt64 fileOffset) {
    using CompactMemory::AccumulatorCount;
    // The upper limit keeps the multiplication from overflowing. Offset 4 in model 3 becomes 35,
    // from which 35 % 8 gives back 3 and 35 / 8 gives 4.
    if (fileOffset % CompactBlockLayout::Alignment != 0 || fileOffset > ~0ull / AccumulatorCount ||
        accumulatorIndex >= AccumulatorCount)
        return dbgAssertionFailed();
    m_value = fileOffset * AccumulatorCount + accumulatorIndex;
}

CompactMemoryBlock CompactMemoryGenericPointer::getCompactMemoryBlock(CompactMemoryLocator& locator) const {
    return locator.getBlock(*this);
}

UINT CompactMemoryGenericPointer::tempFilespaceUsage(CompactMemoryLocator& locator) const {
    // A payload of 10 bytes uses 4 + 4 + 10 = 18.
    return UINT(CompactBlockLayout{locator.getBlock(*this).size()}.length());
}
