#include "Bedrock/Archive/Values/LongPair.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

// The least significant half is stored first. Both are described as `long`, although the members
// are `DWORD`.
BEDROCK_DEFINE_PERSISTENT(LongPair, .schema = 1) {
    DD_ENTRY(m_leastSignificantBits).asLong();
    DD_ENTRY(m_mostSignificantBits).asLong();
}
