#include "Bedrock/Properties/Assets/APropertyInt64.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(Int64Wrapper) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyLonglong) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(UInt64Wrapper) { DD_ENTRY(m_value); }
BEDROCK_DEFINE_PERSISTENT(APropertyULonglong) { DD_ENTRY(m_value); }
