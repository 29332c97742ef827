/*
 * Registers both wrappers, each with its container as the one stored field.
 */
#include "Bedrock/Archive/Values/Wrappers.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(ArrOfElementId, .schema = 1) { DD_ENTRY(m_arr); }
BEDROCK_DEFINE_PERSISTENT(AStringSetWrapper, .schema = 1) { DD_ENTRY(m_set); }
