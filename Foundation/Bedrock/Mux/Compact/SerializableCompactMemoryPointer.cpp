#include "Bedrock/Mux/Compact/SerializableCompactMemoryPointer.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

// Persists the two halves of a pointer and joins them again.
BEDROCK_DEFINE_PERSISTENT(SerializableCompactMemoryPointer, .schema = 1) {
    DD_ENTRY(m_pointerPart1);
    DD_ENTRY(m_pointerPart2);
}

CompactMemoryGenericPointer SerializableCompactMemoryPointer::toGenericPointer() const {
    CompactMemoryGenericPointer pointer;
    // Through UINT, since a negative low half would otherwise be sign-extended over the high one.
    pointer.m_value = UInt64(UINT(m_pointerPart2)) << 32 | UINT(m_pointerPart1);
    return pointer;
}
