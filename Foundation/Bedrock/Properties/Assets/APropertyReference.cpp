/*
 * Lists the owned property as the only archive entry defined here.
 */
#include "Bedrock/Properties/Assets/APropertyReference.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(APropertyReference) { DD_ENTRY(m_value); }
