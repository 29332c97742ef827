// A module with a persistent class that the test program does not know.
#include "Bedrock/Archive/Analysis/DD.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

class Truss : public AObject {
public:
    BEDROCK_PERSISTENT(Truss, AObject)
    void stretch() { m_span *= 2; }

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

static const DDInit trussUpgrades([](DD& dd) {
    dd.addUpgrade<Truss>("5d0f3f0e-86c5-4f0c-9a53-0c9f6d1f7a42",
                         [](Truss& truss, const ClassUpgradeContext&) { truss.stretch(); });
});
