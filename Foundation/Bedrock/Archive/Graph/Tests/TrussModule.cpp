// A module with a persistent class that the test program does not know.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

class Truss : public AObject {
public:
    BEDROCK_PERSISTENT(Truss, AObject)

private:
    AString m_name = "Howe";
    Truss* m_mirror = this;
    double m_span = 12;
};

BEDROCK_DEFINE_PERSISTENT(Truss) {
    DD_ENTRY(m_name);
    DD_ENTRY(m_mirror);
    DD_ENTRY(m_span);
}
