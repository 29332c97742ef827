// Names one block of the compact store in 64 bits: its file offset times 8, plus the accumulator index of its
// model. It moves like an owner, so that a block has one pointer, but destroying it releases nothing: that is
// CompactMemoryLocator::freeBlock. Overwriting a pointer that is not null is a fatal diagnostic.
#pragma once

#include "Platform/Base/Types.h"

#include <utility>

class CompactMemoryBlock;
class CompactMemoryLocator;

namespace CompactMemory {
constexpr int AccumulatorCount = 8; // models of one data space
}

class CompactMemoryGenericPointer {
public:
    CompactMemoryGenericPointer() = default;
    CompactMemoryGenericPointer(CompactMemoryGenericPointer&& other) noexcept
        : m_value(std::exchange(other.m_value, 0)) {}
    CompactMemoryGenericPointer& operator=(CompactMemoryGenericPointer&& other);

    // Makes a second pointer to the same block; give it up with `detachFromReusable`.
    void assignGenericFromReusable(const CompactMemoryGenericPointer& other);
    void detachFromReusable() { m_value = 0; }
    // The offset must be a multiple of 4.
    void setCompactAddress(BYTE accumulatorIndex, UInt64 fileOffset);

    bool isNull() const { return m_value == 0; }
    BYTE accumulatorIndex() const { return BYTE(m_value % CompactMemory::AccumulatorCount); }
    UInt64 getFileOffset() const { return m_value / CompactMemory::AccumulatorCount; }

    // Both read the block with CompactMemoryLocator::getBlock. The usage leaves out the padding.
    CompactMemoryBlock getCompactMemoryBlock(CompactMemoryLocator& locator) const;
    UINT tempFilespaceUsage(CompactMemoryLocator& locator) const;

private:
    friend class SerializableCompactMemoryPointer;

    UInt64 m_value = 0;
};
