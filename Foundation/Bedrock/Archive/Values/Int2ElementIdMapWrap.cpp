/*
 * Registers the map wrapper with its map as the one field, and supplies the class that describes a
 * key and its element id.
 */
#include "Bedrock/Archive/Values/Int2ElementIdMapWrap.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(Int2ElementIdMapWrap, .schema = 1) { DD_ENTRY(m_map); }

const ARuntimeClass* PairSerialization::getIntElementIdPairClass() { return getPairClass<int, ElementId>(); }
