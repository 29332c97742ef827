/*
 * Registers the class reference as a persistent value with one stored field, the class pointer.
 */
#include "Bedrock/Archive/Values/ClassDefinitionRef.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(ClassDefinitionRef, .schema = 2) { DD_ENTRY(m_ref); }
