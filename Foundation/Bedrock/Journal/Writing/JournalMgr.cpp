#include "Bedrock/Journal/Writing/JournalMgr.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/ManageDiagnostics.h"
#include "Bedrock/Journal/Usage/ZQHEntryWrapperInterface.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Faults/Faults.h"
#include "Platform/Files/CFile.h"

#include <atomic>

namespace {
constinit std::atomic<JournalMgrBase*> g_current = nullptr;
}

JournalMgrBase* getJournalMgr() {
    if (JournalMgrBase* const current = g_current) return current;
    static NeverDestroyed<JournalMgrDummy> standIn; // makes itself current, and stays below all others
    return &*standIn;
}

JournalMgrBase::JournalMgrBase() : m_previous(g_current.exchange(this)) {}

JournalMgrBase::~JournalMgrBase() {
    JournalMgrBase* const former = m_previous;
    if (g_current == this) g_current = former;
    for (JournalMgrBase* newer = g_current; newer; newer = newer->m_previous)
        if (newer->m_previous == this) newer->m_previous = former;
}

bool JournalMgrBase::lookAhead(JournalData*, bool, bool, bool) { return false; }
bool JournalMgrBase::peekAhead(const AString&, bool) { return false; }

AString JournalMgrBase::composeErrorMessage(const JournalError& error) { return error.composeErrorMessage(); }

void JournalMgrBase::onJournalError(const JournalError&) {
    if (dbgAssent()) DebugBreak();
}

Owner<ZQHEntryWrapperInterface> JournalMgrBase::createZQHEntryWrapperInterface(JournalCommentOutput) {
    return {};
}
Owner<ZQHEntryWrapperInterface> JournalMgrBase::createZQHEntryWrapperInterface(bool) { return {}; }

void JournalMgrBase::reportSessionDiagnostics(int* firstErrorLine) {
    ManageDiagnostics::singleton().reportSessionDiagnostics(firstErrorLine);
}

JournalMgrBase::Mute::Mute(int amount) : m_amount(amount) { getJournalMgr()->m_muteCount += amount; }
JournalMgrBase::Mute::~Mute() { getJournalMgr()->m_muteCount -= m_amount; }

bool JournalMgrBase::isJournalFile(const AString& path) {
    const int ending = path.reverseFind(u'.');
    if (ending <= 0 || path.mid(ending).compareNoCase(u".txt") != 0) return false;
    CFile file;
    CFileException problem;
    if (!file.Open(path, CFile::modeRead | CFile::shareDenyNone, &problem)) {
        dbgWarn(AString().format("isJournalFile CFileException %08x %08x %s", problem.m_cause,
                                 problem.m_lOsError, problem.m_strFileName),
                DbgWarnSeverity::Info);
        return false;
    }
    char first = 0;
    return file.Read(&first, 1) == 1 && first == '\'';
}
