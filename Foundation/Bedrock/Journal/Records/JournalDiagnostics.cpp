#include "Bedrock/Journal/Records/JournalDiagnostics.h"

#include "Bedrock/Diagnostics/Reports/ManageDiagnostics.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"

using namespace JournalDiagnostics;

JournalDataClass DBG_WARN_::s_class(newJournalData<DBG_WARN_>, "DBG_WARN", "2.107", true, true, true);
JournalDataClass JournalDataIgWarn::s_class(newJournalData<JournalDataIgWarn>, "IgnoreWarning", "1.171", true,
                                            true, true);

void DBG_WARN_::executeDirective() {
    dbgWarn(247, "Managers\\JournalDiagnostics", u"Triggered from running journal: " + m_text1, m_text2,
            m_text3, DbgWarnSeverity::Warn, *getDbgWarnDontSuppress(), -1, false, "");
}

JournalDataIgWarn::JournalDataIgWarn(const DbgWarnInfo& warning) {
    m_text1 = warning.message;
    m_text2 = warning.owner;
    m_text3 = warning.date;
}

void JournalDataIgWarn::executeDirective() {
    ManageDiagnostics::singleton().expectDbgWarn(
        DbgWarnInfo(DbgWarnSeverity::Info, m_text1, m_text2, m_text3));
}
