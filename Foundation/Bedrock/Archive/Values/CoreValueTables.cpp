// The dictionary tables of the value types that lie below the archive.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Values/LongPair.h"
#include "Bedrock/Core/Text/Username.h"
#include "Bedrock/Core/Values/ATime.h"
#include "Bedrock/Core/Values/ElementIdPlus.h"
#include "Bedrock/Core/Values/HostOrLinkElementId.h"
#include "Bedrock/Options/Settings/OptionsBundle.h"

// No schema is given here, and the table then has schema number 0, which ValueTablesTest expects.
BEDROCK_DEFINE_PERSISTENT(AString, .persistentName = "AStringWrapper") {
    dd.add(makeFieldEntry<AString>("m_str", 0)); // the string is its own only field
}

BEDROCK_DEFINE_PERSISTENT(Username, .schema = 1) { DD_ENTRY(m_name); }

BEDROCK_DEFINE_PERSISTENT(OptionsBundleType, .schema = 1) { DD_ENTRY(m_value); }

BEDROCK_DEFINE_PERSISTENT(GUIDvalue, .schema = 2) {
    DD_ENTRY(m_guid);
    // This field has no member behind it: the text arrives in a separate `AString`, and the
    // handler parses it into the guid.
    dd.detached<AString>("m_string", [](GUIDvalue& guid, AString& text, const ClassUpgradeContext&) {
        guid = GUIDvalue(text);
    });
}

BEDROCK_DEFINE_PERSISTENT(ATime, .schema = 3) {
    DD_ENTRY(m_msb).asLong();
    DD_ENTRY(m_lsb).asLong();
    // Takes the old form with both halves in one embedded `LongPair`, and hands it to the member
    // function, which sets the two fields above.
    dd.detached<LongPair>("bits", [](ATime& time, LongPair& bits, const ClassUpgradeContext& context) {
        time.upgrade_bits(bits, context);
    });
}

// Copies each half unchanged, so the halves 1 and 2 give 1 * 2^32 + 2 = 4294967298.
void ATime::upgrade_bits(const LongPair& bits, const ClassUpgradeContext&) {
    m_msb = bits.getMostSignificantBits();
    m_lsb = bits.getLeastSignificantBits();
}

// Renumbering changes every embedded `Identifier`, and leaves the plain integers alone.
BEDROCK_DEFINE_PERSISTENT(Identifier, .schema = 1) { DD_ENTRY(m_id); }
// This `m_id` is itself an `Identifier`, so renumbering reaches an element id, and through it the
// pairs and sets below.
BEDROCK_DEFINE_PERSISTENT(ElementId, .schema = 1) { DD_ENTRY(m_id); }
BEDROCK_DEFINE_PERSISTENT(IdentifierSource, .schema = 1) { DD_ENTRY(m_last); }
// Here `m_id` is a plain int, as in `ForeignElemRef`, so renumbering passes it by.
BEDROCK_DEFINE_PERSISTENT(OriginalElementId, .schema = 1) { DD_ENTRY(m_id); }
BEDROCK_DEFINE_PERSISTENT(ForeignElemRef, .schema = 5) { DD_ENTRY(m_id); }

// The name in files is `RoomBoundingItem`, not the class name, and a lookup by persistent name has
// to use it.
BEDROCK_DEFINE_PERSISTENT(
    HostOrLinkElementId, .schema = 1,
    .persistentName = HostOrLinkElementId::hasPersistentName(static_cast<int*>(nullptr))) {
    DD_ENTRY(m_linkInstOrHostId);
    DD_ENTRY(m_linkRef);
}

BEDROCK_DEFINE_PERSISTENT(ElementIdPlusIndex, .schema = 1) {
    DD_ENTRY(m_elementId);
    DD_ENTRY(m_index);
}

// The fields are those of `ElementIdPlusIndex` in reverse. Their order belongs to the stored form,
// so one table cannot stand in for the other.
BEDROCK_DEFINE_PERSISTENT(IndexPlusElementId, .schema = 1) {
    DD_ENTRY(m_index);
    DD_ENTRY(m_elementId);
}

BEDROCK_DEFINE_PERSISTENT(ElementIdIntPair, .schema = 1) {
    DD_ENTRY(m_elementId);
    DD_ENTRY(m_int);
}

BEDROCK_DEFINE_PERSISTENT(ElementIdIndexPairSet, .schema = 1) { DD_ENTRY(m_data); }
BEDROCK_DEFINE_PERSISTENT(IndexElementIdPairSet, .schema = 1) { DD_ENTRY(m_data); }
