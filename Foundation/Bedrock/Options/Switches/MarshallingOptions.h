// How rarely used model data is held: compact, to be expanded on demand, or expanded at once. Users and tests
// choose by switches in the private section "Marshalling", which are read when the managers start.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Tasks/Parallel/TuningConfiguration.h"

class BroadcastManagerStateChange;

enum class MarshallingMode : std::int32_t { CompactCache, ExpandOnly, ExpandThenCompactCache };

class MarshallingOptions final : public TuningConfiguration {
public:
    MarshallingOptions() : TuningConfiguration(u"Marshalling") {}

    MarshallingMode hostDocElementsMode() const { return m_hostDocElementsMode; }
    MarshallingMode contentDocsMode() const { return m_contentDocsMode; }
    MarshallingMode contentDocElementsMode() const { return m_contentDocElementsMode; }
    bool shouldEngageCompactCaching() const { return m_engagesCompactCaching; }
    bool conserveSpace() const { return true; }
    bool alwaysExpandAll() const { return m_overallMask & ExpandAll; }
    // The bits of the switches that are set, or 0 when they contradict each other: 2 ExpandAll, 4
    // RecompressAllElements, 8 ExpandAllElements, 16 ExpandContentDocElements, 32 ExpandAllContentDocs.
    ULONG overallMask() const { return m_overallMask; }

    ResponseType onInitManagers() override;
    ResponseType onExitManagers() override { return 1; }

private:
    enum Bits : unsigned {
        ExpandAll = 2,
        RecompressAllElements = 4,
        ExpandAllElements = 8,
        ExpandContentDocElements = 16,
        ExpandAllContentDocs = 32,
    };
    void computeOverallMask();
    void computeModes();
    void doLogging() const;

    IniLong m_expandAll{u"ExpandAll", 0, iniparameters()};
    IniLong m_recompressAllElements{u"RecompressAllElements", 0, iniparameters()};
    IniLong m_expandAllElements{u"ExpandAllElements", 0, iniparameters()};
    IniLong m_expandContentDocElements{u"ExpandContentDocElements", 0, iniparameters()};
    IniLong m_expandAllContentDocs{u"ExpandAllContentDocs", 0, iniparameters()};

    MarshallingMode m_hostDocElementsMode{};
    MarshallingMode m_contentDocsMode{};
    MarshallingMode m_contentDocElementsMode{};
    bool m_engagesCompactCaching = true;
    unsigned m_overallMask = 0;
};

MarshallingOptions& marshallingOptions();

// Tells the options when the managers start and end.
class ReceiverForMarshalling : public Published<ReceiverForMarshalling, Manage> {
public:
    const char* getManagerName() const override { return "ReceiverForMarshalling"; }
    static void establishPrecursors();
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);
};
