// Records that carry options into a journal, so that it is played with the values it was recorded with.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Journal/Records/JournalData.h"

class BroadcastDisciplineOptionChange;

// The list of default templates. The journal holds their paths with tokens; a template that is missing where
// the journal is played is left out.
class JournalDefaultTemplate final : public JournalData {
public:
    explicit JournalDefaultTemplate(const AString& templates = {}) : m_templates(templates) {}

    void serialize(JournalEntryWrapper& entry) override;
    void executeDirective() override;
    JournalDataClass& getJournalDataClass() const override { return s_class; }
    static JournalDataClass s_class;

private:
    AString m_templates;
};

class JournalDefaultViewDiscipline final : public JournalData {
public:
    explicit JournalDefaultViewDiscipline(const AString& name = {}) : m_name(name) {}

    void serialize(JournalEntryWrapper& entry) override;
    void executeDirective() override;
    JournalDataClass& getJournalDataClass() const override { return s_class; }
    static JournalDataClass s_class;

private:
    AString m_name;
};

// Records the default templates again whenever the user changes the disciplines.
class DumpDefaultTemplate : public Published<DumpDefaultTemplate, Manage> {
public:
    const char* getManagerName() const override { return "DumpDefaultTemplate"; }
    static void establishPrecursors();
    unsigned processBroadcastDisciplineOptionChange(BroadcastDisciplineOptionChange& broadcast);
};
