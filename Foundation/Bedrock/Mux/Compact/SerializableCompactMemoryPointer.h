// The form in which a persistent object stores a pointer into the compact store. It is a plain value: copies
// name the same block, and none releases it.
#pragma once

#include "Bedrock/Core/Classes/Persistent.h"
#include "Bedrock/Mux/Compact/CompactMemoryGenericPointer.h"

class SerializableCompactMemoryPointer {
public:
    BEDROCK_PERSISTENT_VALUE(SerializableCompactMemoryPointer)

    SerializableCompactMemoryPointer() = default;
    explicit SerializableCompactMemoryPointer(const CompactMemoryGenericPointer& pointer)
        : m_pointerPart1(int(pointer.m_value)), m_pointerPart2(int(pointer.m_value >> 32)) {}

    // A value that was loaded may be anything; CompactMemoryLocator::getBlock checks it.
    CompactMemoryGenericPointer toGenericPointer() const;

private:
    int m_pointerPart1 = 0; // the low half
    int m_pointerPart2 = 0;
};
