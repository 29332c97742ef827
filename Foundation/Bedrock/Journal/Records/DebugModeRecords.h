// Debug modes and the journal: a statement "DebugMode" switches one while a journal is played, and the
// summaries of a journal list those that are on.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Journal/Records/JournalData.h"

class BroadcastJournalStatus;

class JournalDataDebugMode final : public JournalData {
public:
    void serialize(JournalEntryWrapper& entry) override;
    void executeDirective() override;
    JournalDataClass& getJournalDataClass() const override { return s_class; }
    static JournalDataClass s_class;

private:
    AString m_modeName;
    bool m_on = false;
};

class ReceiverForDebugModeManager : public Published<ReceiverForDebugModeManager, Manage> {
public:
    const char* getManagerName() const override { return "ReceiverForDebugModeManager"; }
    static void establishPrecursors();
    unsigned processBroadcastJournalStatus(BroadcastJournalStatus& notice);
};
