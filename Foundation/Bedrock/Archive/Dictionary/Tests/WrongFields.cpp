// Must not compile: a field of any of these types would lose data without a word.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Core/Values/ElementId.h"

using TooWide = Arr<Int64>;

struct Sliced : ElementId {
    int more;
};

struct Unrecorded : AObject {};
using SlicedTarget = Owner<Unrecorded>;

struct Wrong {
    BEDROCK_PERSISTENT_VALUE(Wrong)
    FIELD_TYPE m_field;
};

BEDROCK_DEFINE_PERSISTENT(Wrong) { DD_ENTRY(m_field); }
