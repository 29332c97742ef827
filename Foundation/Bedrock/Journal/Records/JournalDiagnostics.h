// Statements of a journal about warnings: DBG_WARN raises one while the journal is played, IgnoreWarning says
// that one is expected.
#pragma once

#include "Bedrock/Journal/Records/JournalDataKinds.h"

struct DbgWarnInfo;

namespace JournalDiagnostics {

class DBG_WARN_ final : public JournalDataAttribute3 {
public:
    void executeDirective() override;
    JournalDataClass& getJournalDataClass() const override { return s_class; }
    static JournalDataClass s_class;
};

class JournalDataIgWarn final : public JournalDataAttribute3 {
public:
    JournalDataIgWarn() = default;
    explicit JournalDataIgWarn(const DbgWarnInfo& warning);
    void executeDirective() override;
    JournalDataClass& getJournalDataClass() const override { return s_class; }
    static JournalDataClass s_class;
};

} // namespace JournalDiagnostics
