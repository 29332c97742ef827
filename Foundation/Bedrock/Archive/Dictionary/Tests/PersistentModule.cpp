// A module that brings a persistent class along.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

class Rafter : public AObject {
public:
    BEDROCK_PERSISTENT(Rafter, AObject)

private:
    Arr<Owner<Rafter>> m_braces;
    double m_ends[2] = {};
};

BEDROCK_DEFINE_PERSISTENT(Rafter, .persistentName = "OldRafter") {
    DD_ENTRY(m_braces);
    DD_ENTRY(m_ends);
}

// Taking the address is enough to instantiate `getPairClass` for `int` and `Rafter` here; nothing
// in this module calls it.
const ARuntimeClass* (*g_makePairClass)() = PairSerialization::getPairClass<int, Rafter>;
